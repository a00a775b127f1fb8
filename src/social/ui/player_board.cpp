#include "social/ui/player_board.h"

#include <algorithm>

#include "engine/text/localization.h"
#include "foundation/extensions.h"
#include "foundation/ui/popup_controller.h"
#include "level/level_manager.h"
#include "net/rooms/level/local_player.h"
#include "social/ui/chat_dialogs.h"
#include "vehicle_sim/car_controller_input.h"

namespace Kelto::PlayerRoomBoard {

using engine::Translate;
using TesselChat::ChatClient;
using LevelRoomManager = Drav::Multiplayer::Client::Gameplay::Room::LevelRoomManager;

DESCRIBE(PlayerRoomBoardEntryUI) {
  FIELDS(m_TextRank, m_TextName, m_TextScore, m_ButtonAction);
  METHOD(ShowMenu);
}
DESCRIBE(PlayerRoomBoardUI) { FIELDS(m_LeaderboardID, m_LeaderboardName, m_TextTitle, m_Entries); }

static LevelRoomManager* Room() {  // none in a level that is played alone
  auto* level = Drav::EntryPoint::Get<Drav::LevelManager>();
  LevelRoomManager* room = level ? level->LevelRoomManager.get() : nullptr;
  return room && room->CurrentRoom() ? room : nullptr;
}
static bool IsAdmin(const std::string& extId) {
  auto* chat = ChatClient::TryGetModule<TesselChat::ChatModule>();
  return chat && Room() && chat->GetUser(Room()->CurrentRoom()->Id, extId).IsAdmin;
}

// ---- A player ----

void PlayerRoomBoardEntryUI::Display(const PlayerRoomBoardEntry& entry) {
  m_Entry = entry;
  m_TextRank->Show(std::to_string(entry.rank));
  m_TextName->Show((entry.isAdmin ? "<icon=star> " : "") + engine::ui::Escaped(entry.name));
  m_TextScore->Show(Drav::IntExtensions::ToNumberString(entry.score));
  m_ButtonAction->SetActive(!entry.isMine);
  if (auto* plate = Get<engine::ui::Plate>()) plate->Set(engine::ui::Plate::Selected, entry.isMine);
}

void PlayerRoomBoardEntryUI::ShowMenu() {
  using Drav::UI::PopupController;
  using Button = PopupController::PopupButton;
  using namespace TesselChat;
  auto* friends = ChatClient::TryGetModule<FriendsModule>();
  auto* ignored = ChatClient::TryGetModule<BlacklistModule>();
  if (m_Entry.isMine || !Room()) return;
  auto tell = [](engine::Task<void> task) { TesselChat::UI::TellFailure(std::move(task)).Detach(); };
  std::string id = m_Entry.extID, user = m_Entry.userID;
  std::vector<Button> actions;
  if (friends && std::ranges::count(friends->Friends(), id, &User::ExtID) == 0)
    actions.push_back(Button::Neutral(Translate("chat_add_to_friend"), [=] { tell(friends->SendFriendRequest(id)); }));
  if (ignored && ignored->IsIgnored(id))
    actions.push_back(Button::Neutral(Translate("chat_not_ignore"), [=] { tell(ignored->RemoveBlacklist(id)); }));
  else if (ignored)
    actions.push_back(Button::Neutral(Translate("chat_ignore"), [=] { tell(ignored->AddBlacklist(id)); }));
  actions.push_back(Button::Negative(Translate("chat_report"), [=] {
    if (Room()) Modules::Chat::UI::ReportDialogController::Show(id, "", Room()->CurrentRoom()->Id);
  }));
  if (Room()->LocalPlayer() && IsAdmin(Room()->LocalPlayer()->ExtId))
    actions.push_back(Button::Negative(Translate("chat_kick"), [=] {
      using Drav::Multiplayer::Client::Gameplay::Room::LocalRoomPlayerKickModule;
      auto* kicker = Room() ? Room()->TryGetModule<LocalRoomPlayerKickModule>() : nullptr;
      if (kicker) kicker->Kick(user);
    }));
  PopupController::Open(*this, actions);
}

// ---- The board ----

Drav::UI::BasePanel& PlayerRoomBoardUI::Open() {
  LevelRoomManager* room = Room();
  if (!room || IsOpen()) return *this;
  BasePanel::Open();
  LetLookAround(false);
  m_TextTitle->Show(m_LeaderboardName.ToString());
  if (auto* scores = room->TryGetModule<RoomLeaderboardModule>())
    m_WhileOpen += scores->OnLeaderboardUpdated.Add(this, [this](const std::string& id) {
      if (id == m_LeaderboardID) UpdateBoard();
    });
  m_WhileOpen += room->Net().ClientRoomEvents.OnPlayerEnterRoom.Add(this, [this](auto&&...) { UpdateBoard(); });
  m_WhileOpen += room->Net().ClientRoomEvents.OnPlayerLeaveRoom.Add(this, [this](auto&&...) { UpdateBoard(); });
  UpdateBoard();
  return *this;
}
void PlayerRoomBoardUI::Close() {
  if (IsOpen()) LetLookAround(true);
  BasePanel::Close();
}
void PlayerRoomBoardUI::OnDisable() {
  BasePanel::OnDisable();
  m_WhileOpen.Clear();
}
void PlayerRoomBoardUI::LetLookAround(bool look) {
  auto* level = Drav::EntryPoint::Get<Drav::LevelManager>();
  if (level && level->CarControllerInput) level->CarControllerInput->CanReciveCameraInput = look;
}

void PlayerRoomBoardUI::UpdateBoard() {
  m_Shown = GetEntries();
  m_Entries->Fill<PlayerRoomBoardEntryUI>(
      int(m_Shown.size()), [this](PlayerRoomBoardEntryUI& row, int index) { row.Display(m_Shown[size_t(index)]); });
}

std::vector<PlayerRoomBoardEntry> PlayerRoomBoardUI::GetEntries() const {
  std::vector<PlayerRoomBoardEntry> entries;
  LevelRoomManager* room = Room();
  if (!room) return entries;
  auto* scores = room->TryGetModule<RoomLeaderboardModule>();
  auto table = scores ? scores->TryGetLeaderboard(m_LeaderboardID) : std::nullopt;
  for (auto& player : room->CurrentRoom()->Players) {
    PlayerRoomBoardEntry entry{.userID = player->UserId, .extID = player->ExtId, .name = player->Name};
    entry.isMine = player->EqualsByUserId(room->LocalPlayer());
    entry.isAdmin = IsAdmin(player->ExtId);
    if (table)
      for (auto& score : table->Entries)
        if (score.UserId == player->UserId) entry.score = score.Score;
    entries.push_back(std::move(entry));
  }
  using Drav::Multiplayer::Client::Rooms::Leaderboard::SortType;
  bool leastFirst = table && !table->Entries.empty() && table->SortType == SortType::Ascending;
  std::ranges::stable_sort(entries,
                           [&](auto& a, auto& b) { return leastFirst ? a.score < b.score : a.score > b.score; });
  for (size_t i = 0; i < entries.size(); ++i) entries[i].rank = int(i) + 1;
  return entries;
}

}  // namespace Kelto::PlayerRoomBoard
