#pragma once
// Adverts in a level. The car stands while one covers the road, also in a room, where the game goes on. Full-screen
// adverts interrupt the driving: a panel announces them, and the player drives on when he taps it. Remote settings say
// in which modes they come, and how often.
#include "app/entry_point.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "level/driver_hold.h"
#include "records/remote_settings.h"
#include "records/scene_mode.h"

namespace Drav::Gameplay::Ad {

class FullScreenAdPanel : public Drav::UI::BasePanel {
  CLASS(FullScreenAdPanel, BasePanel)
 public:
  void SetTextTitle(const std::string& title) { m_TextTitle->Show(title); }
  void SetTextButton(const std::string& text) { m_ButtonClose->SetText(text); }
  void EnableButtonCloseWithText(const std::string& text, std::function<void()> onClick);
  void DisableButtonClose() { m_ButtonClose->Object().SetActive(false); }

 private:
  engine::Ref<engine::ui::Text> m_TextTitle;
  engine::Ref<engine::ui::Button> m_ButtonClose;
  engine::Connection m_Click;
};

}  // namespace Drav::Gameplay::Ad

namespace Drav::Gameplay::Advertisements {

// Repairs the player's car for an advert. `then` is called however the advert ends.
enum class RepairAdvert { Rewarded, Interstitial };
void RepairForAdvert(VehicleManagment::LevelManager& level, RepairAdvert kind, const std::string& placement,
                     std::function<void()> then = {});

class LevelAdManager : public engine::Component, public IInitializable {
  CLASS(LevelAdManager, engine::Component)
 public:
  void Initialize() override;
  bool IsInitialized() const override { return true; }

 private:
  void HoldCarDuringAdverts();
  bool TryInitFullScreenAd();  // false: none in this mode
  bool MayInterrupt() const;
  engine::Routine RunFullScreenAd();

  int m_FullScreenAdInterval = GameConstants::RC_DEFAULT_GAMEPLAY_FULL_SCREEN_AD_INTERVAL;  // seconds of driving
  std::vector<SceneMode> m_FullScreenAdModes;
  VehicleManagment::DriverHold m_Hold;
};

}  // namespace Drav::Gameplay::Advertisements
