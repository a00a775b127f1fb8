#pragma once
// What the chat server tells others about this player's name: that he has premium, and the colour he chose.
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
  static void SendAttributesToServer();  // once the chat knows the player, and unless it has them already
};

}  // namespace TesselChat::Attributes
