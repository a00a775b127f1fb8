#include "app/panels/google_auth_button.h"

#include "app/bootstrap.h"
#include "app/loader.h"
#include "app/panels/dialog_message.h"
#include "app/panels/region_button.h"
#include "app/services.h"
#include "data/game_data.h"
#include "data/local_user_identity.h"
#include "data/network_save_system.h"
#include "engine/platform/host.h"
#include "engine/platform/options.h"
#include "engine/scene/content.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "foundation/ui/boot_panels.h"

namespace Network::Client::Data {

DESCRIBE(GoogleAuthButton) {
  FIELDS(_buttonAuth, _enableInScenes);
  METHOD(StartAuth);
}

void GoogleAuthButton::OnStart() {
  if (std::ranges::count(_enableInScenes, engine::content.ActiveScene()) == 0 || GoogleLocalUserIdentity::IsAuth())
    Object().SetActive(false);
  else
    _buttonAuth->OnClick.Add(this, &GoogleAuthButton::OnClick);
}

// A server on the player's own computer keeps the progress in the data folder, beside the game's own files.
static std::string WhereSaved() {
  if (Drav::UI::IsServerHere() && !engine::ThisHost().IsPage)
    return engine::FormatText(engine::Translate("garage_saved_here"), engine::options.Text("data"));
  return engine::FormatText(engine::Translate("garage_where_saved"), Drav::UI::ServerName());
}

void GoogleAuthButton::OnClick() {
  using Drav::DialogMessage, Drav::DialogSystem::Style;
  std::string question = WhereSaved();
  if (engine::ThisHost().Forgets) question += " " + engine::Translate("garage_login_forgotten");
  DialogMessage::ShowAsync(question,
                           {DialogMessage::CreateCancelAction(),
                            DialogMessage::CreateAction([this] { StartAuth(); }, "garage_save_there", Style::Positive)})
      .Detach();
}

void GoogleAuthButton::StartAuth() {
  if (GoogleLocalUserIdentity::IsAuth() || std::exchange(_isAuthInProgress, true)) return;
  SignIn(this).Detach();
}

// Outlives the button: after the sign-in the game starts anew, also when the player has closed the panel meanwhile.
engine::Task<void> GoogleAuthButton::SignIn(engine::Ref<GoogleAuthButton> self) {
  bool success = co_await GoogleLocalUserIdentity::ManualAuthenticateAsync();
  if (!success) {
    if (self) self->_isAuthInProgress = false;
    Drav::services.ShowToast(engine::Translate("key_error_occurred_try_again"), 4);
    co_return;
  }
  Drav::GameData::Current().ForceSave();
  co_await Drav::Boot::Bootstrap::Restart();
  co_await engine::Until([] {
    return engine::content.ActiveScene() == Drav::Loader::GarageAddress && !Drav::Boot::UI::UIManager::Instance();
  });
  if (Drav::GameData::ConflictData()) co_return;  // he is asked which progress to keep
  // The start may have gone on without the server's saves, and a full server takes nothing.
  auto isKept = [] { return NetworkSaveSystem::IsInitialized() && NetworkSaveSystem::CopiedStamp() == 0; };
  const double last = engine::loop.Time.Real + (NetworkSaveSystem::IsInitialized() ? 15 : 0);
  co_await engine::Until([&] { return isKept() || engine::loop.Time.Real >= last; });
  Drav::services.ShowToast(engine::Translate(isKept() ? "garage_signed_in" : "garage_kept_here"), 5);
}

}  // namespace Network::Client::Data
