#pragma once
// The button with which a guest signs in. The game then starts anew, and what the guest had moves to the account.
#include "engine/scene/address.h"
#include "engine/ui/widgets.h"

namespace Network::Client::Data {

class GoogleAuthButton : public engine::Component {
  CLASS(GoogleAuthButton, engine::Component)
 public:
  void StartAuth();

 private:
  void OnStart() override;
  void OnClick();
  static engine::Task<void> SignIn(engine::Ref<GoogleAuthButton> self);

  engine::Ref<engine::ui::Button> _buttonAuth;
  std::vector<engine::Address> _enableInScenes;
  bool _isAuthInProgress = false;
};

}  // namespace Network::Client::Data
