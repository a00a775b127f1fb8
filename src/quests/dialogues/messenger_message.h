#pragma once
// A single bubble of a conversation. First it shows that somebody is typing, then it grows while the phrase appears.
#include "engine/scene/states.h"
#include "engine/ui/graphics.h"
#include "quests/dialogues/dialogue.h"

namespace Kelto::DialogueSystem {

enum class DialogueMessengerMessageType : int32_t { Top, Middle, Bottom, Single };  // place in its speaker's row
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
  bool IsAnimating() const { return _size.Playing() || _typing.Playing(); }
  DialoguePhraseConfig* CurrentConfig() const { return _currentConfig.get(); }

  engine::Vec2 GetTextSize(const std::string& text);
  engine::Vec2 GetBackgroundSize(engine::Vec2 size, bool clampToMaxWidth) const;
  engine::Vec2 GetMessageSize(engine::Vec2 size) const;

 protected:
  void OnDestroy() override { KillTweens(); }

 private:
  void SetSizes(engine::Vec2 background);
  engine::Ref<engine::ui::Image> _imageAvatar;
  engine::Ref<engine::ui::Text> _textMessageContent;
  engine::ui::Align _startMessageAlignment = engine::ui::Align::Center, _messageAlignment = engine::ui::Align::Start;
  engine::Ref<engine::ui::RectTransform> _rectTransformBackground;  // its text lies inside by a margin
  engine::States<DialogueMessengerMessageType> _view;
  UniversalString _startMessage{"..."};
  bool _clampMessageToMaxWidth = false;
  float _minHeight = 80, _minWidth = 120, _maxWidth = 400, _messageVerticalPadding = 10;
  engine::Vec2 _backgroundAddSize{10, 20}, _messageTextPadding{10, 20};
  float _durationSetSize = 0.35f, _durationSetText = 0.35f, _delaySetText = 0.05f;
  engine::Ease _easeSetSize = engine::Ease::Linear, _easeSetText = engine::Ease::Linear;

  engine::Ref<DialoguePhraseConfig> _currentConfig;
  engine::Vec2 _background;
  engine::Tween _size, _typing;
};

}  // namespace Kelto::DialogueSystem
