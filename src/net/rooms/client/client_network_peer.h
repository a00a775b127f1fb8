#pragma once
// The client's end of the command protocol: a queue of commands to send, a queue of received ones, and a function for
// each request. If the client's state doesn't allow a request, it is refused with a line in the log.
#include <deque>

#include "net/rooms/room_calls.h"

namespace Drav::Multiplayer::Bootstrap {
class Networker;
}

namespace Drav::Multiplayer::Client {

class ClientNetworkPeer {
 public:
  static constexpr int MaxDatagrams = 10;  // batches in a frame

  // How many times a second the client sends its commands, and the state of its objects.
  static int SendRate() { return Invert(sendFrequency); }
  static void SetSendRate(int rate) { sendFrequency = Invert(rate); }
  static int SerializationRate() { return Invert(serializationFrequency); }
  static void SetSerializationRate(int rate) { serializationFrequency = Invert(rate); }
  // At or below this scale of time, received commands run late in the frame instead of in the physics steps.
  static inline float MinimalTimeScaleToDispatchInFixedUpdate = -1;

  explicit ClientNetworkPeer(Bootstrap::Networker& networker) : m_Networker(networker) {}

  void ReceiveIncomingCommands(std::span<const uint8_t> batch);
  void DispatchIncomingCommands();  // each physics step
  void SendInFrame();               // each frame, late
  void SendOutgoingCommands();      // one batch
  void DropIncoming();              // drops waiting commands of a room that the player has left
  void Reset();
  size_t Incoming() const { return CommandQueueToExecute.size(); }
  size_t Outgoing() const { return m_OutgoingCommandQueue.size(); }

  // True: it was queued.
  bool CmdLobbyJoinOrCreate(const std::string& userId, const std::string& userName, const std::string& lobbyName,
                            const std::string& chatUserId);
  bool CmdLobbyEventUpdate(const std::string& lobbyName);
  bool CmdRoomCreate(const std::string& lobbyName, const RoomOptions& options);
  bool CmdRoomJoin(const std::string& lobbyName, const std::string& roomId, const PropertyContainer& userProperties);
  bool CmdRoomLeave();
  bool CmdRoomEventPropertiesChanged(const PropertyContainer& roomProperties);
  bool CmdRoomEventUserPropertiesChanged(const PropertyContainer& userProperties);
  bool CmdRoomEventObjectInstantiate(const std::string& userId, int32_t instantiateId,
                                     const ObjectSourceData& sourceData, const engine::Vec3& position,
                                     const engine::Quat& rotation);
  bool CmdRoomEventObjectStream(std::vector<SerializeViewData> roomObjectData);
  bool CmdRoomEventObjectDestroy(int32_t roomObjectViewId, const std::string& bufferedKey);
  bool CmdRoomGetBufferedCommands(const std::string& userId);
  bool CmdRoomEventRPC(Nox::Serialization::Bytes rpcData);
  bool CmdGameEventsRegisterPlayerAsMember();
  bool CmdGameEventsUnregisterPlayerAsMember();
  bool CmdGameEventsSendData(const std::string& unqueEventId, const Common::GameEvents::ValueMap& payload);
  bool CmdGameEventsSendCmd(const std::string& unqueEventId, Common::GameEvents::EventClientCmdFlags flag, Value value);
  bool CmdClanTournamentSendScore(const std::string& clanId, const std::string& eventId, int32_t score);
  bool CmdClanTournamentGetData();

 private:
  // Turns times a second into the milliseconds between them, and back.
  static int Invert(int value) { return value == 0 ? 0 : 1000 / value; }
  static double UpdateInterval() { return sendFrequency / 1000.0; }  // seconds
  // A little early, since a frame hardly ever ends at the very moment.
  static double UpdateIntervalOnSerialize() { return (Invert(SerializationRate()) - 8) / 1000.0; }
  static inline int sendFrequency = 30, serializationFrequency = 80;  // milliseconds

  struct Entry {
    PayloadFlag Flag;
    Value Content;
    const char* Required = nullptr;  // the name of a text that must not be empty
  };
  bool Queue(const char* request, OpCode opCode, const std::vector<Entry>& entries);
  bool QueueInRoom(const char* request, OpCode opCode, std::vector<Entry> entries);  // names lobby and room first
  bool Refuse(const char* request, const std::string& why);
  void ExecuteCommand(NetworkCommand& command);
  void DropOlderState(const NetworkCommand& newest);
  bool HasComeAndGone(const NetworkCommand& leave);
  template <class F> void Drop(F isOld);  // of the commands that wait
  void UpdateViews();

  Bootstrap::Networker& m_Networker;
  Common::NetworkCommandPool m_CommandPool;
  std::deque<NetworkCommand*> CommandQueueToExecute;
  std::deque<EncodedCommand> m_OutgoingCommandQueue;
  std::vector<EncodedCommand> m_OutgoingCommandListForSend;
  Common::NetworkStream StreamWrite{true};
  bool m_SendAsap = false;
  double m_LastSend = 0, m_LastViewUpdate = 0;  // real time
};

}  // namespace Drav::Multiplayer::Client
