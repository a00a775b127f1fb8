#include "quests/dialogues/messenger_message.h"

#include <algorithm>

namespace Kelto::DialogueSystem {

using engine::Vec2;
using Kelto::Utils::TextHelper;

DESCRIBE(DialogueMessengerMessage) {
  FIELD(m_ImageAvatar).Optional();
  FIELDS(m_TextMessageContent, m_StartMessageAlignment, m_MessageAlignment, m_RectTransformBackground, m_View,
         m_StartMessage, m_ClampMessageToMaxWidth, m_MinHeight, m_MinWidth, m_MaxWidth, m_MessageVerticalPadding,
         m_BackgroundAddSize, m_MessageTextPadding, m_DurationSetSize, m_DurationSetText, m_DelaySetText, m_EaseSetSize,
         m_EaseSetText);
}

void DialogueMessengerMessage::KillTweens() {
  m_Size.Stop();
  m_Typing.Stop();
}

void DialogueMessengerMessage::Setup(DialoguePhraseConfig& config, bool needName, bool instantAnimation,
                                     std::function<void()> onEnd) {
  m_CurrentConfig = config;
  DialogueActorConfig* actor = config.Actor();
  if (m_ImageAvatar) m_ImageAvatar->Show(actor ? actor->Avatar() : engine::ui::Picture());
  std::string text = config.Text();
  std::string name = needName && actor ? actor->Name() : "";
  if (!name.empty()) {
    name = TextHelper::MarkupSizePercentText(TextHelper::MarkupColorText(name, actor->NameColor()), 115);
    text = TextHelper::MarkupBoldText(name) + "\n" + text;
  }
  auto showPhrase = [=, this] {
    SetText(text, m_MessageAlignment, false, instantAnimation, m_ClampMessageToMaxWidth, onEnd);
  };
  SetText(m_StartMessage.ToString(), m_StartMessageAlignment, true, instantAnimation, false, showPhrase);
}

void DialogueMessengerMessage::SetText(const std::string& targetText, engine::ui::Align alignment, bool instantSize,
                                       bool instantText, bool clampMessageToMaxWidth, std::function<void()> onEnd) {
  KillTweens();
  Vec2 background = GetBackgroundSize(GetTextSize(targetText), clampMessageToMaxWidth);
  m_TextMessageContent->SetAlign(alignment);
  if (instantSize || instantText || m_DurationSetSize <= 0)
    SetSizes(background);
  else
    (m_Size = engine::Tween(this))
        .Then(m_DurationSetSize, m_EaseSetSize, m_Background, background, [this](Vec2 size) { SetSizes(size); })
        .Play();

  if (instantText || m_DurationSetText <= 0) {
    m_TextMessageContent->SetVisibleCharacters(-1);
    if (onEnd) onEnd();
    return;
  }
  float count = float(m_TextMessageContent->CharacterCount());
  m_TextMessageContent->SetVisibleCharacters(0);
  (m_Typing = engine::Tween(this))
      .Wait(m_DelaySetText)
      .Then(m_DurationSetText, m_EaseSetText, 0.f, count,
            [this](float shown) { m_TextMessageContent->SetVisibleCharacters(int(shown)); })
      .Call([this, onEnd] {
        m_TextMessageContent->SetVisibleCharacters(-1);
        if (onEnd) onEnd();
      })
      .Play();
}

Vec2 DialogueMessengerMessage::GetTextSize(const std::string& text) {
  m_TextMessageContent->Show(text);
  Vec2 wanted = m_TextMessageContent->Wanted(m_MaxWidth - 2 * m_MessageTextPadding.x);
  return {std::clamp(wanted.x + m_MessageTextPadding.x, m_MinWidth, m_MaxWidth), wanted.y + m_MessageTextPadding.y};
}
Vec2 DialogueMessengerMessage::GetBackgroundSize(Vec2 size, bool clampToMaxWidth) const {
  float width = clampToMaxWidth ? m_MaxWidth : std::clamp(size.x + m_BackgroundAddSize.x, m_MinWidth, m_MaxWidth);
  return {width, std::max(size.y + m_BackgroundAddSize.y, m_MinHeight)};
}
Vec2 DialogueMessengerMessage::GetMessageSize(Vec2 size) const {
  auto* row = Get<engine::ui::RectTransform>();
  return {row ? row->Width() : size.x, size.y + m_MessageVerticalPadding};
}

void DialogueMessengerMessage::SetSizes(Vec2 background) {
  m_Background = background;
  m_RectTransformBackground->SetSize(background.x, background.y);
  if (auto* row = Get<engine::ui::RectTransform>()) row->SetSize(0, GetMessageSize(background).y);
}

void DialogueMessengerMessage::SetupType(DialogueMessengerMessageType type) { m_View = type; }

}  // namespace Kelto::DialogueSystem
