#include "app/panels/region_button.h"

#include "app/bootstrap.h"
#include "app/data_transfer.h"
#include "app/region_connector.h"
#include "engine/text/localization.h"

namespace Drav::UI {

DESCRIBE(RegionButton) {}

bool IsServerHere() { return RegionConnector::Instance().ConnectionData().RegionUri == "localhost"; }

std::string ServerName() {
  return IsServerHere() ? engine::Translate("key_this_computer")
                        : RegionConnector::Instance().ConnectionData().RegionUri;
}

void RegionButton::OnStart() {
  auto& button = *Get<engine::ui::Button>();
  const RegionConnector& region = RegionConnector::Instance();
  if (!region.IsAway() || DataTransfer::CurrentMode() != SceneMode::Garage) {
    auto show = [&button] { button.SetTerm("settings_server", ServerName()); };
    show();
    engine::localization.OnLanguageChanged.Add(this, show);  // "this computer" has another name then
    return;
  }
  button.SetTerm("settings_server_home", region.ConnectionData().RegionKey, region.Home().RegionKey);
  button.SetFace("other");  // not the main one, which Enter presses: it starts the game anew
  button.OnClick.Add(this, [] { Boot::Bootstrap::Restart().Detach(); });  // the start tries his own region first
}

}  // namespace Drav::UI
