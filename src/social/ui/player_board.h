#pragma once
// Who is in the room, by score, and what can be done with them.
#include "engine/ui/scroll.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"
#include "level/leaderboards/room_leaderboards.h"

namespace Kelto::PlayerRoomBoard {

struct PlayerRoomBoardEntry {
  std::string userID, extID, name;
  int rank = 0, score = 0;
  bool isMine = false, isAdmin = false;
};

class PlayerRoomBoardEntryUI : public engine::Component {
  CLASS(PlayerRoomBoardEntryUI, engine::Component)
 public:
  void Display(const PlayerRoomBoardEntry& entry);
  void ShowMenu();

 private:
  engine::Ref<engine::ui::Text> m_TextRank, m_TextName, m_TextScore;
  engine::Ref<engine::SceneObject> m_ButtonAction;
  PlayerRoomBoardEntry m_Entry;
};

class PlayerRoomBoardUI : public Drav::UI::BasePanel {
  CLASS(PlayerRoomBoardUI, BasePanel)
 public:
  BasePanel& Open() override;
  void Close() override;
  std::vector<PlayerRoomBoardEntry> GetEntries() const;

 protected:
  void OnDisable() override;

 private:
  using RoomLeaderboardModule = Drav::Gameplay::Multiplayer::Leaderboard::RoomLeaderboardModule;
  void UpdateBoard();
  static void LetLookAround(bool look);

  std::string m_LeaderboardID;
  Utils::UniversalString m_LeaderboardName;
  engine::Ref<engine::ui::Text> m_TextTitle;
  engine::Ref<engine::ui::List> m_Entries;
  std::vector<PlayerRoomBoardEntry> m_Shown;
  engine::Connections m_WhileOpen;
};

}  // namespace Kelto::PlayerRoomBoard
