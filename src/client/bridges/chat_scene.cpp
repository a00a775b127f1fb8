#include "client/bridges/chat_scene.h"

#include "app/loader.h"
#include "app/panels/dialog_message.h"
#include "engine/scene/content.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "garage/livery/editor_livery_painter_ui.h"
#include "garage/ui_garage_controller.h"
#include "level/level_manager.h"
#include "level/ui/ui_manager.h"
#include "social/ui/chat_window.h"

namespace Drav::Chat {

using Gameplay::VehicleManagment::DriverHold;
using Kelto::LiveryCreatorSystem::EditorLiveryPainterUI;
using TesselChat::ChatClient;
using TesselChat::Modules::Chat::UI::ChatPanel;

DESCRIBE(ChatSceneController) { FIELD(joinUserIndicator); }

void ChatSceneController::OnStart() {
  ChatClient::OnInitialized.Add(this, [this] {
    m_Listening.Clear();
    auto* friends = ChatClient::TryGetModule<TesselChat::FriendsModule>();
    if (!friends) return;
    m_Listening += friends->OnRequestJoinToUser.Add(this, [this](const TesselChat::User& user) { JoinToUser(user); });
    Bind();
  });
  if (auto* helper = engine::world.FindFirst<ChatJoinUserHelper>()) helper->SetJoinUserCallback(this);
}
void ChatSceneController::OnDestroy() {
  if (auto* helper = engine::world.FindFirst<ChatJoinUserHelper>()) helper->SetJoinUserCallback(nullptr);
}

void ChatSceneController::JoinToUser(const TesselChat::User& user) {
  auto join = [self = engine::Ref(this), user] {
    auto* helper = engine::world.FindFirst<ChatJoinUserHelper>();
    if (!self || !helper) return;
    self->ShowJoining(true);
    helper->JoinToUser(user).Detach();
  };
  if (auto* level = EntryPoint::Get<LevelManager>())
    return level->AskToLeave(Leaving::Room, join, "chat_join_friend_prefix");
  auto leaveGarage = [join] {
    if (!Garage::UI::UiGarageController::IsRoomInBackground()) return join();
    DialogMessage::ShowAsync(
        engine::Translate("chat_room_lost"),
        {DialogMessage::CreateCancelAction({}, DialogSystem::Style::Negative),
         DialogMessage::CreateAction(join, "chat_join_friend_prefix", DialogSystem::Style::Positive)})
        .Detach();
  };
  if (auto* stickers = engine::world.FindFirst<EditorLiveryPainterUI>())
    stickers->AskToLeave(leaveGarage);
  else
    leaveGarage();
}
void ChatSceneController::OnJoinError(int code, const std::string& message) {
  if (code == ChatJoinUserHelper::RoomNotFound)
    Toast::Show(engine::Translate("key_room_join_not_found"));
  else if (code == ChatJoinUserHelper::Refused)
    Toast::Show(message);
  else if (code != ChatJoinUserHelper::GivenUp)
    Toast::Show(fmt::format("{} {}", engine::Translate("key_room_join_error"), code));
  ShowJoining(false);
}
// The loader now changes the scene, and with it this indicator goes. If this game doesn't have the room's level,
// nothing loads, so the indicator is hidden here.
void ChatSceneController::OnJoinSuccess() {
  if (!Loader::Instance().IsLoading()) ShowJoining(false);
}
void ChatSceneController::OnGiveUp() { ShowWay("chat_staying", false); }
void ChatSceneController::ShowWay(const char* term, bool canGiveUp) {
  joinUserIndicator->GetInChildren<engine::ui::Text>()->ShowTerm(term);
  joinUserIndicator->GetInChildren<engine::ui::Button>()->SetInteractable(canGiveUp);
}
void ChatSceneController::ShowJoining(bool isJoining) {
  joinUserIndicator->SetActive(isJoining);
  if (isJoining) ShowWay("chat_joining", true);
  auto* level = isJoining ? EntryPoint::Get<LevelManager>() : nullptr;
  m_HoldOfJoining = level ? level->Take(DriverHold::Road) : DriverHold();
}

}  // namespace Drav::Chat

namespace Drav::Garage::UI::Chat {
DESCRIBE(ChatGarageController) {}
}  // namespace Drav::Garage::UI::Chat

namespace Drav::Gameplay::UI::Chat {

using VehicleManagment::DriverHold;

DESCRIBE(ChatGameplayController) {}

void ChatGameplayController::Bind() {
  if (auto* panel = engine::world.FindFirst<TesselChat::Modules::Chat::UI::ChatPanel>()) {
    m_Listening += panel->OnOpen.Add(this, [this] { OnOpen(); });
    m_Listening += panel->OnClose.Add(this, [this] { OnClose(); });
    if (panel->IsOpen()) OnOpen();
  }
}

void ChatGameplayController::OnOpen() {
  if (auto* level = EntryPoint::Get<LevelManager>()) m_Hold = level->Take(DriverHold::Driving | DriverHold::Looking);
  // Where fingers play, the game's phone would lie over the chat and hide its button to close it.
  auto* hud = EntryPoint::Get<UiManager>();
  if (hud && engine::content.Phone) hud->GamePhone->Close();
}

}  // namespace Drav::Gameplay::UI::Chat
