#pragma once
// The panels that the player sees while the program starts: a title, changing hints, and a sign that it is loading.
#include <functional>

#include "engine/core/hook.h"
#include "engine/ui/graphics.h"
#include "foundation/singletons.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Boot::UI {

class LoadingPanel : public Drav::UI::BasePanel {
  CLASS(LoadingPanel, BasePanel)
 public:
  void Initialize() { UpdateLocalization(); }
  void UpdateLocalization();
  void StartTipsRotation();
  void StopTipsRotation();
  static inline engine::Hook<std::string()> NextTip{
      "LoadingPanel::NextTip"};  // the loader's hints, which belong to the application

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Routine RotateTips();
  void ShowTip();
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextTips, m_TextLoading;
  float m_TipChangeInterval = 2;
  engine::RoutineHandle m_TipsSteprun;
  engine::Connection m_LanguageChanged;
};

// Keeps the panel open until the boot sequence destroys it, also while the first scene changes.
class UIManager : public SingletoneNulleble<UIManager> {
  CLASS(UIManager, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Ref<LoadingPanel> m_LoadingPanel;
};

}  // namespace Drav::Boot::UI
