#pragma once
// The loading screen: fades the view out, shows a hint that changes, and fades the new scene in.
#include "app/loader.h"
#include "engine/ui/graphics.h"

namespace Drav::SceneManagment::Ui {

class UiLoaderPanel : public engine::Component, public ILoadingScreen {
  CLASS(UiLoaderPanel, engine::Component)
 public:
  void Show(const std::string& tip, std::function<void()> onFadeComplete, bool force) override;
  void Hide(std::function<void()> onComplete) override;
  void UpdateLocalization();
  void StartTips();
  void StopTips() { m_TipSteprun.Stop(); }

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  using Action = std::function<void()>;
  engine::Routine FadeInOut(Action inComplete, Action outComplete);
  engine::Routine RotateTips();

  engine::Ref<engine::SceneObject> m_Content;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextTips, m_TextLoading;
  engine::Ref<engine::ui::CanvasGroup> FadeImage;
  float FadeInTime = 0.5f, FadeTime = 0.5f, FadeOutTime = 0.5f;  // seconds; FadeTime: fully covered
  float m_TipChangeInterval = 2;
  engine::RoutineHandle m_TipSteprun, m_Fade;
  engine::Connections m_WhileEnabled;
};

}  // namespace Drav::SceneManagment::Ui
