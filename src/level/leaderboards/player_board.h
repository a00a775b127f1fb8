#pragma once
// The players of the room, by score, and what can be done with them.
#include "engine/ui/scroll.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"
#include "social/ui/chat_dialogs.h"

namespace Kelto::PlayerRoomBoard {

class PlayerRoomBoardConfig : public engine::Asset {
  CLASS(PlayerRoomBoardConfig, engine::Asset)
 public:
  std::string LeaderboardID;  // of the room's table whose scores are shown
  Utils::UniversalString LeaderboardName;
  engine::ui::Picture LeaderboardIcon;
};

struct PlayerRoomBoardEntry {
  std::string userID, extID, name;
  int rank = 0, score = 0;
  bool isMine = false, isAdmin = false;
};

class PlayerRoomBoardEntryUI : public engine::Component {
  CLASS(PlayerRoomBoardEntryUI, engine::Component)
 public:
  using Callback = std::function<void(PlayerRoomBoardEntryUI&)>;
  void Display(const PlayerRoomBoardEntry& entry, Callback callback);
  const PlayerRoomBoardEntry& Entry() const { return _entry; }
  engine::SceneObject& ActionButton() const { return *_buttonAction; }
  void Click() { _callback(*this); }

 private:
  engine::Ref<engine::ui::Text> _textRank, _textName, _textScore;
  engine::Ref<engine::SceneObject> _buttonAction;
  engine::ui::Tint _normalColor = engine::ui::White, _highlightColor = engine::ui::White;
  PlayerRoomBoardEntry _entry;
  Callback _callback;
};

class PlayerBoardPopupReportUI : public TesselChat::UI::ChatDialog {
  CLASS(PlayerBoardPopupReportUI, ChatDialog)
 public:
  using Callback = std::function<void(bool sent, const std::string& description)>;
  void Show(const std::string& playerName, Callback callback);
  void Hide() { Object().SetActive(false); }
  void OnConfirm() override { End(true, Answer()); }
  void Close() override { End(false, ""); }

 private:
  void End(bool sent, const std::string& description);
  Callback m_Callback;
};

// The menu for one player.
class PlayerBoardPopupUI : public engine::Component {
  CLASS(PlayerBoardPopupUI, engine::Component)
 public:
  engine::Event<> OnHide;
  bool TryShow(const PlayerRoomBoardEntryUI& entryUI);  // false for the player himself
  bool IsShowed() const { return bool(m_Menu); }
  void Hide();

 private:
  void Report(const std::string& extId, const std::string& name);
  engine::Ref<PlayerBoardPopupReportUI> m_Report;
  engine::Ref<Drav::UI::PopupController> m_Menu;
};

class PlayerRoomBoardUI : public Drav::UI::BasePanel {  // opens only in a room
  CLASS(PlayerRoomBoardUI, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void UpdateBoard();
  std::vector<PlayerRoomBoardEntry> GetEntries() const;

 private:
  engine::Ref<PlayerRoomBoardConfig> m_Config;
  engine::Ref<engine::ui::Image> m_ImageTitle;
  engine::Ref<engine::ui::Text> m_TextTitle;
  engine::Ref<engine::ui::Rows> m_Entries;
  engine::Ref<PlayerBoardPopupUI> m_Popup;
  engine::Connections m_WhileOpen;
};

}  // namespace Kelto::PlayerRoomBoard
