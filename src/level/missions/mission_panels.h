#pragma once
// The card of the running mission, beside the road.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "level/missions/missions_manager.h"

namespace Drav::Gameplay::Missions::Ui {

using Drav::UI::BasePanel;

class MiniMissionPanel : public BasePanel {
  CLASS(MiniMissionPanel, BasePanel)
 public:
  void SetTextDescription(const std::string& description) { m_TextDescription->Show(description); }
  void SetTextDescriptionCompleted(const std::string& description) { m_TextDescriptionCompleted->Show(description); }
  void SetTextProgress(const std::string& progress) { m_TextProgress->Show(progress); }
  void SetProgressBarValue01(float value) { m_SliderProgressBar->Set(engine::Clamp01(value)); }
  void SetTextReward(int reward) { m_TextReward->Show(std::to_string(reward)); }
  void SetSimpleView();
  void SetCompletedViewWithButton(const std::string& descriprion, std::function<void()> onClick);
  void SetDailyCompletedView();
  void Claim();  // the button; once for each mission

 private:
  enum class Look : uint8_t { Simple, Completed, DayDone };
  void Show(Look look);
  engine::ui::Tint m_DescriptionNormal{0xFFFFFFFF}, m_DescriptionCompleted{0xFF00FF00};
  engine::Ref<engine::ui::Text> m_TextDescription, m_TextDescriptionCompleted, m_TextProgress, m_TextReward;
  engine::Ref<engine::ui::Progress> m_SliderProgressBar;
  engine::Ref<engine::ui::Button> m_ButtonClaim;
  engine::Ref<engine::SceneObject> m_ImageAd, m_Frame;
  std::function<void()> m_OnClickClaim;
};

// Keeps the card in step with the missions, and hides it while the game is paused or something covers the road.
class MissionPanel : public BasePanel {
  CLASS(MissionPanel, BasePanel)
 public:
  void Close() override { MiniPanel->Close(); }

 protected:
  void OnStart() override;
  void OnUpdate() override;

 private:
  void Refresh();
  void SetShown(bool shown);
  void Hide();
  void Restore();
  engine::Ref<MiniMissionPanel> MiniPanel;
  engine::Ref<MissionsManager> m_Missions;
  bool m_IsCovered = false;
  bool m_IsMiniPanelOpenPause = false;  // it comes back when the road is free again
};

}  // namespace Drav::Gameplay::Missions::Ui
