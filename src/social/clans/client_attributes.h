#pragma once
// Tells the chat server how others see the player's name: whether he has premium, and the colour that he chose.
#include "app/entry_point.h"
#include "economy/privileges.h"
#include "social/clans/nickname_manager.h"

namespace TesselChat::Attributes {

class ClientAttributesController : public engine::Component, public Drav::IInitializable {
  CLASS(ClientAttributesController, engine::Component)
 public:
  static inline Kelto::Nickname::NicknameManager::Attributes ClientAttributes;
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  void UpdateClientAttributes(bool needSendToServer);
  static void SendAttributesToServer();  // does nothing before the login, or if the chat has them already
};

}  // namespace TesselChat::Attributes
