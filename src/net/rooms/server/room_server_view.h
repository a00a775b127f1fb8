#pragma once
// One room on the game server: its properties, members, those who wait to enter, the objects in it, and the commands
// that bring a late joiner up to date.
#include <deque>
#include <map>

#include "net/rooms/server/player_server_view.h"
#include "net/wire/allowance.h"

namespace Drav::Multiplayer::Server {

class ServerManager;

namespace Rooms {

// The timed events of a room, as far as the room layer drives them.
struct IRoomEvents {
  virtual ~IRoomEvents() = default;
  virtual void Update() = 0;  // once a frame
  virtual void RegisterMember(PlayerServerView& player) = 0;
  virtual void UnregisterMember(PlayerServerView& player) = 0;
  virtual void RenameMember(const std::string& userId, const std::string& name) = 0;
  virtual std::string_view CurrentEventId() const = 0;  // empty: none
  virtual void SetClientEventData(PlayerServerView& player, const Common::GameEvents::ValueMap& payload) = 0;
  virtual void SetClientEventCmd(PlayerServerView& player, Common::GameEvents::EventClientCmdFlags flag,
                                 const Value& value) = 0;
};

class RoomServerView : public RoomInfo {
 public:
  RoomServerView(const RoomOptions& options, ServerManager& server, Lobbies::LobbyServerView& lobby);
  ~RoomServerView();
  RoomServerView(const RoomServerView&) = delete;

  Lobbies::LobbyServerView& Lobby;
  std::string MakersAddress;
  int64_t CreatedRoomTimestamp = 0, LastChangedRoomTimestamp = 0;  // Unix seconds; the last change of members
  int32_t LifeTimeWaitOnEnter = 0, LifeTimeWaitOnLeave = 0;
  std::vector<std::string> CustomRoomPropertiesForLobby;
  PropertyContainer CustomProperties;
  std::vector<PlayerServerView*> Players;  // in the order of their entry
  std::map<int32_t, RoomObjectServerInfo> RoomObjectsInfo;
  bool AreScoresLate = false;  // the players are told of them soon
  engine::Event<RoomServerView&, PlayerServerView&> OnJoin, OnLeave;

  bool IsFull() const { return int(Players.size()) >= MaxPlayers; }
  // The maker while he is here, or else the member who came first. Everybody reads it in a property.
  std::string HostUserId() const { return CustomProperties.GetPropertyOr<std::string>(Keys::ROOM_PROPERTIES_HOST); }
  void Bar(const std::string& userId, int seconds);
  int SecondsBarred(const std::string& userId) const;
  std::map<std::string, int32_t> Barred() const;  // the seconds for which each player still has to stay out
  bool ContainsPlayerById(const PlayerServerView& player) const { return player.Room == this; }
  RoomInfo CloneAsRoomInfo() const;  // without the owner
  std::string ToDebugString() const;

  // A member sends whole score tables. The server takes only his own row from each, and the table's UpdateRule decides
  // whether it replaces his earlier one. False: nothing has changed.
  bool TakeScores(const PlayerServerView& player, const PropertyContainer& sent);
  void RenameInLists(const PlayerServerView& player);  // his scores and the event show the name that he has now

  // Players enter one after another. Each gets an answer, unless he has gone meanwhile. If he is in another room, he
  // leaves that one only when he is let in here.
  void AddPlayerToJoinQueue(PlayerServerView& player);
  void RemovePlayerFromJoinQueue(const PlayerServerView& player);
  void RefuseWaiting();             // because the room is removed
  void Update();                    // once a frame
  bool Expired(int64_t now) const;  // empty for longer than an empty room lives
  // Nobody has been in yet. The list leaves such a room out, because strangers' programs could fill it before its maker
  // is in.
  bool IsUnused() const { return Players.empty() && CreatedRoomTimestamp == LastChangedRoomTimestamp; }

  void DropTakenExternalId(PlayerServerView& player) const;  // if another member has it
  void RemovePlayer(PlayerServerView& player);               // with his objects; the others are told
  // All players of one address share an allowance for what they send to the others in this room. It outlasts their
  // visits, so taking turns gains them nothing. When it is used up, the server disconnects nobody, because some of them
  // may be innocent. The others miss some movements and dents of their cars, and get the rest within a second.
  Common::Allowance& ShareOf(const PlayerServerView& sender);
  // False: too little of that allowance is left. With mustArrive the command goes out all the same.
  bool Relay(const PlayerServerView& sender, const EncodedCommand& command, bool mustArrive = false);
  void TellWhatIsLate();  // once a second: what that allowance has delayed
  void SendToOthers(const PlayerServerView& sender, const EncodedCommand& command) const;
  void SendToAll(const EncodedCommand& command) const;

  int32_t AllocateViewId();
  void AddRoomObject(RoomObjectServerInfo info);
  const RoomObjectServerInfo* GetRoomObjectById(int32_t viewId) const;
  void RemoveRoomObject(int32_t viewId);
  std::vector<const RoomObjectServerInfo*> ObjectsOf(const PlayerServerView& owner) const;

  // The newest command under each key of each player, kept for those who join later.
  void BufferedCommand(const PlayerServerView& sender, const std::string& bufferKey, EncodedCommand command);
  void RemoveBufferedCommand(const PlayerServerView& sender, std::string_view bufferKey);
  std::vector<EncodedCommand> GetAllBufferedCommands(const PlayerServerView& newUser) const;

  IRoomEvents* Events() const { return m_EventManager.get(); }

 private:
  struct PlayerServerViewQueueData {
    PlayerServerView* Player;
    const RoomServerView* From;
  };
  struct BarredPlayer {
    std::string UserId;
    double Until;  // real time
  };
  struct Buffered {
    std::string UserId, Key;
    EncodedCommand Command;
  };
  void SetProperties(const PropertyContainer& ofMaker);
  void ProccesJoinQueue();
  void AddPlayer(PlayerServerView& player);
  void RoomChanged();
  void SetHost(const std::string& userId, const PlayerServerView* informed = nullptr);
  void WriteObjectsProperty();

  ServerManager& m_Server;
  std::deque<PlayerServerViewQueueData> m_QueueJoinRoom;
  std::vector<BarredPlayer> m_Barred;  // the oldest first
  double m_NextAdmission = 0;          // game time
  int32_t m_LastUsedViewId = 0;
  std::vector<Buffered> m_BufferedCommands;
  std::map<std::string, Common::Allowance> m_Shares;  // by address
  std::unique_ptr<IRoomEvents> m_EventManager;
};

}  // namespace Rooms
using Rooms::IRoomEvents;
using Rooms::RoomServerView;

}  // namespace Drav::Multiplayer::Server
