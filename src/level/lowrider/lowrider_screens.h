#pragma once
// The screens of the lowrider game: a track that arrows run along, points and series, and buttons for fingers.
#include <functional>

#include "driver/mobile_controls.h"
#include "engine/loop/tween.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"
#include "net/wire/lowrider_type_item.h"

namespace Drav::Gameplay::LowriderGame::UI {

using Drav::UI::BasePanel;

class LowriderUIItem : public engine::Component {  // one arrow
  CLASS(LowriderUIItem, engine::Component)
 public:
  struct ViewData {
    CLASS(ViewData, void)
    engine::ui::Picture icon;
    engine::ui::Tint color = engine::ui::White;
    float rotationZ = 0;  // degrees, counter-clockwise
  };
  struct ViewSettings {
    CLASS(ViewSettings, void)
    ViewData left, right, up, down, upLeft, upRight, downLeft, downRight;
  };

  void SetType(TypeItem type);  // throws std::out_of_range for none
  void SetSize(engine::Vec2 size);
  void SetAnchoredPosition(engine::Vec2 position);  // of the middle of its foot, from the track's lower left corner
  void PlayWinAnimation(std::function<void()> onEnd = {}) { m_WinAnimator->Play({}, {}, std::move(onEnd)); }
  void PlayFailAnimation(std::function<void()> onEnd = {}) { m_FailAnimator->Play({}, {}, std::move(onEnd)); }

 private:
  engine::Ref<engine::ui::Image> m_Image;
  engine::Ref<Drav::UI::UiAnimator> m_WinAnimator, m_FailAnimator;
  ViewSettings m_Settings;
};

class ViewportPanel : public BasePanel {
  CLASS(ViewportPanel, BasePanel)
 public:
  engine::Ref<engine::ui::RectTransform> Viewport, Target;
  engine::Ref<engine::ui::Plate> TargetImage;
  engine::Ref<engine::SceneObject> Content;
  engine::Event<> OnOpenTutorial, OnCloseTutorial;

  void OpenTutorial(bool isOpen);
  bool IsOpenedTutorial() const { return m_PanelTutorial->ActiveSelf(); }
  void ShowAddedScore(int score, bool animate);
  void SetProgressBar(float value);
  void ShowRandomComment(const std::string& comment, engine::ui::Tint color);
  void ClearComment();
  void AddListenerButtonExit(std::function<void()> listener);
  void SetScore(const std::string& text) { m_TextScore->Show(text); }
  void SetMultuplier(const std::string& text) { m_TextMultuplier->Show(text); }
  void PlayAnimation() { m_MultipluerAnimation->Play(); }

 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Text> m_TextScore, m_TextMultuplier, m_TextComment, m_TextPositiveScore;
  engine::Ref<engine::ui::Progress> m_SliderProgressBarFireMultiplier;
  engine::Ref<engine::ui::Button> m_ButtonLowriderGameEnd, m_ButtonLowriderGameTutorialOpen,
      m_ButtonLowriderGameTutorialClose;
  engine::Ref<engine::SceneObject> m_PanelComment, m_PanelTutorial, m_PanelTextPositiveScore, m_PanelTextNegativeScore;
  engine::Ref<engine::ui::RectTransform> m_RectAddedScore;
  engine::Ref<Drav::UI::UiAnimator> m_MultipluerAnimation;
  engine::Tween m_ScorePop;
};

class MobileInputPanel : public BasePanel {
  CLASS(MobileInputPanel, BasePanel)
 public:
  engine::Ref<Kiv::ButtonCustom> ButtonUp, ButtonDown, ButtonLeft, ButtonRight;
};

class LowriderUiManager : public BasePanel {  // the whole canvas
  CLASS(LowriderUiManager, BasePanel)
 public:
  engine::Ref<UI::ViewportPanel> ViewportPanel;
};

}  // namespace Drav::Gameplay::LowriderGame::UI
