#include "level/leaderboards/player_board.h"

#include <algorithm>

#include "driver/car_controller_input.h"
#include "engine/text/localization.h"
#include "level/leaderboards/room_leaderboards.h"
#include "level/level_manager.h"
#include "level/room/room_kick.h"

namespace Kelto::PlayerRoomBoard {

using Drav::Gameplay::Multiplayer::Leaderboard::RoomLeaderboardModule;
using Drav::Multiplayer::Client::Gameplay::Room::LevelRoomManager;
using TesselChat::ChatClient;

DESCRIBE(PlayerRoomBoardConfig) { FIELDS(LeaderboardID, LeaderboardName, LeaderboardIcon); }
DESCRIBE(PlayerRoomBoardEntryUI) {
  FIELDS(_textRank, _textName, _textScore, _buttonAction, _normalColor, _highlightColor);
  METHOD(Click);
}
DESCRIBE(PlayerBoardPopupReportUI) {}
DESCRIBE(PlayerBoardPopupUI) { FIELD(m_Report); }
DESCRIBE(PlayerRoomBoardUI) { FIELDS(m_Config, m_ImageTitle, m_TextTitle, m_Entries, m_Popup); }

static LevelRoomManager* Room() {  // none in a level that is played alone
  LevelRoomManager* room = engine::Ref(Drav::EntryPoint::Get<Drav::LevelManager>())->LevelRoomManager.get();
  return room && room->CurrentRoom() ? room : nullptr;
}

void PlayerRoomBoardEntryUI::Display(const PlayerRoomBoardEntry& entry, Callback callback) {
  _entry = entry;
  _callback = std::move(callback);
  _textRank->Show(std::to_string(entry.rank));
  _textName->Show((entry.isAdmin ? Drav::TextHelper::GetSpriteText("Admin") + " " : "") +
                  engine::ui::Escaped(entry.name));
  _textScore->Show(std::to_string(entry.score));
  _buttonAction->SetActive(!entry.isMine);
  Get<engine::ui::Plate>()->SetFill(entry.isMine ? _highlightColor : _normalColor);
}

void PlayerBoardPopupReportUI::Show(const std::string& playerName, Callback callback) {
  title->ShowTerm("chat_report_whom", engine::ui::Escaped(playerName));
  m_Callback = std::move(callback);
  Object().SetActive(true);
  Ask();
}
void PlayerBoardPopupReportUI::End(bool sent, const std::string& description) {
  if (Callback callback = std::exchange(m_Callback, {})) callback(sent, description);
  Hide();
}

// Nothing on the board shows what became of an action, so the player is told.
static engine::Task<void> Act(const char* what, std::function<engine::Task<void>()> request, std::string done) {
  try {
    co_await request();
    TesselChat::UI::ShowToast(done);
  } catch (const std::exception& error) {
    engine::LogError("[Board] {} e: {}", what, error.what());
    TesselChat::UI::ShowToast(TesselChat::UI::FailureText(error));
  }
}

bool PlayerBoardPopupUI::TryShow(const PlayerRoomBoardEntryUI& entryUI) {
  using namespace TesselChat;
  namespace UI = TesselChat::UI;
  using Drav::Multiplayer::Client::Gameplay::Room::LocalRoomPlayerKickModule;
  const std::string id = entryUI.Entry().extID, user = entryUI.Entry().userID, name = entryUI.Entry().name;
  auto* me = Room() ? Room()->LocalPlayer() : nullptr;
  if (!me || me->ExtId == id) return false;
  auto action = [&name](const char* what, const char* doneTerm, auto request) {
    return [=, done = UI::TextAbout(doneTerm, name)] { Act(what, request, done).Detach(); };
  };
  auto askFriend = [id] { return ChatClient::GetModule<FriendsModule>().SendFriendRequest(id); };
  auto ignore = [id] { return ChatClient::GetModule<BlacklistModule>().AddBlacklist(id); };
  auto listen = [id] { return ChatClient::GetModule<BlacklistModule>().RemoveBlacklist(id); };
  auto kick = [user] {
    if (auto* room = Room()) room->TryGetModule<LocalRoomPlayerKickModule>()->Kick(user);
  };

  UI::PlayerMenu menu(*this);
  if (!UI::IsFriend(id)) menu.Add("chat_add_to_friend", action("Add Friend", "chat_friend_asked", askFriend));
  menu.AddIgnoring(id, action("Add Blacklist", "chat_now_ignored", ignore),
                   action("Remove Blacklist", "chat_now_heard", listen));
  menu.AddNegative("chat_report", [this, id, name] { Report(id, name); });
  if (Room()->CurrentRoom()->HostUserId() == me->UserId) menu.AddNegative("chat_kick", kick);
  m_Menu = menu.Show(entryUI.ActionButton(), [this] {
    m_Menu = nullptr;
    OnHide();
  });
  return IsShowed();
}

void PlayerBoardPopupUI::Report(const std::string& extId, const std::string& name) {
  if (!Room()) return;
  m_Report->Show(name, [extId, roomId = Room()->CurrentRoom()->Id](bool sent, const std::string& description) {
    auto report = [=] {
      return ChatClient::GetModule<TesselChat::ChatModule>().Report(extId, description, "", roomId);
    };
    if (sent) Act("Report", report, engine::Translate("chat_report_sent")).Detach();
  });
}

void PlayerBoardPopupUI::Hide() {
  m_Report->Hide();
  if (m_Menu) m_Menu->Close();
}

Drav::UI::BasePanel& PlayerRoomBoardUI::Open() {
  LevelRoomManager* room = Room();
  if (!room || IsOpen()) return *this;
  BasePanel::Open();
  const engine::Ref scores = room->TryGetModule<RoomLeaderboardModule>();
  m_WhileOpen += scores->OnLeaderboardUpdated.Add(this, [this](const std::string& id) {
    if (id == m_Config->LeaderboardID && !m_Popup->IsShowed()) UpdateBoard();  // no row moves under its menu
  });
  auto playersChanged = [this](auto&&...) {
    if (m_Popup->IsShowed()) m_Popup->Hide();
    UpdateBoard();
  };
  m_WhileOpen += room->Net().ClientRoomEvents.OnPlayerEnterRoom.Add(this, playersChanged);
  m_WhileOpen += room->Net().ClientRoomEvents.OnPlayerLeaveRoom.Add(this, playersChanged);
  m_WhileOpen += room->Net().ClientRoomEvents.OnRoomPropertiesChanged.Add(this, [this](auto&) {
    if (!m_Popup->IsShowed()) UpdateBoard();  // there may be another host
  });
  m_WhileOpen += m_Popup->OnHide.Add(this, &PlayerRoomBoardUI::UpdateBoard);
  UpdateBoard();
  return *this;
}

void PlayerRoomBoardUI::Close() {
  if (!IsOpen()) return;
  m_WhileOpen.Clear();
  m_Popup->Hide();
  BasePanel::Close();
}

void PlayerRoomBoardUI::UpdateBoard() {
  m_TextTitle->Show(m_Config->LeaderboardName.ToString());
  m_ImageTitle->Show(m_Config->LeaderboardIcon);
  std::vector<PlayerRoomBoardEntry> entries = GetEntries();
  m_Entries->Fill<PlayerRoomBoardEntryUI>(int(entries.size()), [&](PlayerRoomBoardEntryUI& row, int index) {
    row.Display(entries[size_t(index)], [this](PlayerRoomBoardEntryUI& chosen) { m_Popup->TryShow(chosen); });
  });
}

std::vector<PlayerRoomBoardEntry> PlayerRoomBoardUI::GetEntries() const {
  std::vector<PlayerRoomBoardEntry> entries;
  LevelRoomManager* room = Room();
  if (!room) return entries;
  const engine::Ref scores = room->TryGetModule<RoomLeaderboardModule>();
  auto table = scores->TryGetLeaderboard(m_Config->LeaderboardID);
  for (auto& player : room->CurrentRoom()->Players) {
    PlayerRoomBoardEntry entry{.userID = player->UserId, .extID = player->ExtId, .name = player->Name};
    entry.isMine = player->EqualsByUserId(room->LocalPlayer());
    entry.isAdmin = player->UserId == room->CurrentRoom()->HostUserId();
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
