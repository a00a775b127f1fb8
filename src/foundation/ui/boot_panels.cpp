/*
 * Shows the loading screen's texts and changes its hint at an interval. Enabling the panel starts
 * the rotation and listens for language changes, and disabling it ends both. The manager survives
 * scene changes and fills in the texts at its start.
 */
#include "foundation/ui/boot_panels.h"

#include "engine/text/localization.h"

namespace Drav::Boot::UI {

DESCRIBE_AS(LoadingPanel, "BootLoadingPanel") { FIELDS(m_TextTitle, m_TextTips, m_TextLoading, m_TipChangeInterval); }
DESCRIBE_AS(UIManager, "BootUIManager") { FIELD(m_LoadingPanel).Optional(); }

void UIManager::OnStart() {
  SetDontDestroyOnLoad();
  if (m_LoadingPanel) m_LoadingPanel->UpdateLocalization();
}

void LoadingPanel::UpdateLocalization() {
  m_TextTitle->Show(engine::Translate("key_hint_from_nika"));
  m_TextLoading->Show(engine::Translate("key_loading") + "...");
  ShowTip();
}
void LoadingPanel::ShowTip() { m_TextTips->Show(NextTip()); }
engine::Routine LoadingPanel::RotateTips() {
  for (;;) {
    ShowTip();
    co_await engine::Delay(m_TipChangeInterval);
  }
}
void LoadingPanel::StartTipsRotation() {
  // A second start replaces the running rotation, so two never change the hint at once.
  StopTipsRotation();
  m_TipsSteprun = StartRoutine(RotateTips());
}
// Does no harm when no rotation runs, which StartTipsRotation relies on.
void LoadingPanel::StopTipsRotation() {
  m_TipsSteprun.Stop();
  m_TipsSteprun = {};
}
void LoadingPanel::OnEnable() {
  BasePanel::OnEnable();
  m_LanguageChanged = engine::localization.OnLanguageChanged.Add(this, &LoadingPanel::UpdateLocalization);
  StartTipsRotation();
}
void LoadingPanel::OnDisable() {
  BasePanel::OnDisable();
  m_LanguageChanged.Disconnect();
  StopTipsRotation();
}

}  // namespace Drav::Boot::UI
