#pragma once
// Connects the chat with its scene: the player can join friends in their rooms, and in a level his car stays where it
// is while he writes.
#include "engine/scene/scene.h"
#include "level/driver_hold.h"
#include "social/chat/people_modules.h"
#include "social/chat_join_user_helper.h"

namespace Drav::Chat {

class ChatSceneController : public engine::Component, public ChatJoinUserHelper::IJoinUserCallback {
  CLASS(ChatSceneController, engine::Component)
 public:
  void OnJoinError(int code, const std::string& message) override;
  void OnJoinSuccess() override;
  void OnGiveUp() override;
  void JoinToUser(const TesselChat::User& user);  // asks first if the player would lose something

 protected:
  void OnStart() override;
  void OnDestroy() override;
  virtual void Bind() {}  // called when the chat is ready
  engine::Connections m_Listening;

 private:
  void ShowJoining(bool isJoining);
  void ShowWay(const char* term, bool canGiveUp);
  engine::Ref<engine::SceneObject> joinUserIndicator;
  Gameplay::VehicleManagment::DriverHold m_HoldOfJoining;
};

}  // namespace Drav::Chat

namespace Drav::Garage::UI::Chat {
class ChatGarageController : public Drav::Chat::ChatSceneController {
  CLASS(ChatGarageController, ChatSceneController)
};
}  // namespace Drav::Garage::UI::Chat

namespace Drav::Gameplay::UI::Chat {
class ChatGameplayController : public Drav::Chat::ChatSceneController {
  CLASS(ChatGameplayController, ChatSceneController)
 public:
  void OnOpen();
  void OnClose() { m_Hold = {}; }

 protected:
  void Bind() override;

 private:
  VehicleManagment::DriverHold m_Hold;  // while the player writes
};
}  // namespace Drav::Gameplay::UI::Chat
