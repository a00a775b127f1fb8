#pragma once
// Components that designers drop onto things of the interface, each doing one job.
#include "engine/render/effects.h"
#include "engine/ui/widgets.h"
#include "foundation/attributes.h"
#include "foundation/text_helper.h"

namespace Kelto::Utils {

// The id that friends find a player by. Whoever knows it (the chat) says it here.
struct PublicUserId {
  static inline engine::ReplayEvent<const std::string&> OnKnown;
};

class ButtonUserID : public engine::Component {  // shows the id, and copies it when it is pressed
  CLASS(ButtonUserID, engine::Component)
 public:
  void CopyUserID();

 protected:
  void OnEnable() override;
  void OnStart() override;

 private:
  void UpdateTextUserID();
  engine::Ref<engine::ui::Text> _textUserID;
  UniversalString _formatUserID{"ID: {0} <sprite name=Copy>"};
  std::string _userID;
  bool _inited = false;
};

class ImageSpriteAnimator : public engine::Component {  // shows pictures in turn
  CLASS(ImageSpriteAnimator, engine::Component)
 public:
  void StartAnimation();
  void StopAnimation() { _cts.Cancel(); }

 protected:
  void OnEnable() override { StartAnimation(); }
  void OnDisable() override { StopAnimation(); }

 private:
  engine::Task<void> Animate(engine::CancelToken token);
  engine::Ref<engine::ui::Image> _image;
  std::vector<std::string> _sprites;
  Drav::RangeValidationAttribute<float, 0.01> _delayBetweenChange = 0.1f;
  size_t _currentIndexSprite = 0;  // it goes on from there when it is switched on again
  engine::CancelSource _cts;
};

class LayoutGroupAutoUpdater : public engine::Component {  // lays out anew after texts have changed their language
  CLASS(LayoutGroupAutoUpdater, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  engine::Task<void> UpdateLayoutGroup();
  engine::Ref<engine::ui::RectTransform> _layoutGroup;
  engine::Connections m_WhileEnabled;
};

class PlatformRectAdjuster : public engine::Component {  // another place on phones
  CLASS(PlatformRectAdjuster, engine::Component)
 public:
  struct RectData {
    CLASS(RectData, void)
   public:
    engine::Vec2 anchoredPosition, sizeDelta, anchorMin, anchorMax, pivot{0.5f, 0.5f};
    float rotation = 0;  // degrees
    engine::Vec3 scale = engine::Vec3::One;
    void Apply(engine::ui::RectTransform* rect) const;
    void Record(const engine::ui::RectTransform* rect);
  };

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::RectTransform> _rectTransform;
  RectData _rectDataPC, _rectDataMobile;
};

class GameVersionAutoText : public engine::Component {
  CLASS(GameVersionAutoText, engine::Component)
 protected:
  void OnEnable() override;

 private:
  engine::Ref<engine::ui::Text> _text;
  UniversalString _versionText{"v. {0}"};
};

class SpriteAutoResizer : public engine::Component {  // scales a picture in the world to a size
  CLASS(SpriteAutoResizer, engine::Component)
 public:
  void SetSprite(const std::string& texture);
  void AutoResize();

 private:
  engine::Vec2 _targetSize{1, 1};
};

}  // namespace Kelto::Utils
