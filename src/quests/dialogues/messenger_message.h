#pragma once
// One bubble of a conversation. First it shows that somebody types, then it grows while the phrase appears.
#include "engine/scene/states.h"
#include "engine/ui/graphics.h"
#include "quests/dialogues/dialogue.h"

namespace Kelto::DialogueSystem {

enum class DialogueMessengerMessageType : int32_t { Top, Middle, Bottom, Single };  // among bubbles of one speaker
ENUM(DialogueMessengerMessageType, Top, Middle, Bottom, Single)

class DialogueMessengerMessage : public engine::Component {
  CLASS(DialogueMessengerMessage, engine::Component)
 public:
  // onEnd runs once the whole phrase is seen.
  void Setup(DialoguePhraseConfig& config, bool needName, bool instantAnimation, std::function<void()> onEnd);
  void SetupType(DialogueMessengerMessageType type);
  void SetText(const std::string& targetText, engine::ui::Align alignment, bool instantSize, bool instantText,
               bool clampMessageToMaxWidth, std::function<void()> onEnd);
  void KillTweens();
  DialoguePhraseConfig* CurrentConfig() const { return m_CurrentConfig.get(); }

  engine::Vec2 GetTextSize(const std::string& text);
  engine::Vec2 GetBackgroundSize(engine::Vec2 size, bool clampToMaxWidth) const;
  engine::Vec2 GetMessageSize(engine::Vec2 size) const;

 protected:
  void OnDestroy() override { KillTweens(); }

 private:
  void SetSizes(engine::Vec2 background);
  engine::Ref<engine::ui::Image> m_ImageAvatar;
  engine::Ref<engine::ui::Text> m_TextMessageContent;
  engine::ui::Align m_StartMessageAlignment = engine::ui::Align::Center, m_MessageAlignment = engine::ui::Align::Start;
  engine::Ref<engine::ui::RectTransform> m_RectTransformBackground;  // its text lies inside by a margin
  engine::States<DialogueMessengerMessageType> m_View;
  UniversalString m_StartMessage{"..."};
  bool m_ClampMessageToMaxWidth = false;
  float m_MinHeight = 80, m_MinWidth = 120, m_MaxWidth = 400, m_MessageVerticalPadding = 10;
  engine::Vec2 m_BackgroundAddSize{10, 20}, m_MessageTextPadding{10, 20};
  float m_DurationSetSize = 0.35f, m_DurationSetText = 0.35f, m_DelaySetText = 0.05f;
  engine::Ease m_EaseSetSize = engine::Ease::Linear, m_EaseSetText = engine::Ease::Linear;

  engine::Ref<DialoguePhraseConfig> m_CurrentConfig;
  engine::Vec2 m_Background;
  engine::Tween m_Size, m_Typing;
};

}  // namespace Kelto::DialogueSystem
