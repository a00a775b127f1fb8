/*
 * Decides from the client's state which commands may be sent and which may be executed. A table
 * gives each OpCode a condition for either direction and, for a request, the state in which its
 * answer is awaited. Once a request is queued, the client enters that state, which lets the answer
 * through and holds back a second request. A member of a room is the exception: his requests to
 * join or leave pass without the table.
 */
#include "net/rooms/client/client_manager.h"

namespace Drav::Multiplayer::Client {
namespace {

enum class When : uint8_t { Never, Always, InState };
struct Gate {
  OpCode Code;
  When Send;
  ClientState SendState;
  When Execute;
  ClientState ExecuteState;
  ClientState Awaiting = ClientState::None;  // the state while the answer is awaited
};

using enum ClientState;
using enum When;
// GateOf finds a row by its position, so the rows must stand in the numeric order of OpCode,
// without gaps. A misplaced row would give one command the conditions of another.
constexpr Gate s_Gates[] = {
    {OpCode::None, Never, {}, Never, {}},
    {OpCode::LobbyJoinOrCreate, InState, Connected, InState, JoiningOnLobby, JoiningOnLobby},
    {OpCode::LobbyEventUpdate, InState, JoinedOnLobby, InState, JoinedOnLobby},
    {OpCode::RoomCreate, InState, JoinedOnLobby, InState, CreatingRoom, CreatingRoom},
    {OpCode::RoomJoin, InState, JoinedOnLobby, InState, JoiningOnRoom, JoiningOnRoom},
    {OpCode::RoomLeave, InState, JoinedOnRoom, InState, LeavingRoom, LeavingRoom},
    {OpCode::RoomEventUserLeave, Never, {}, InState, JoinedOnRoom},
    {OpCode::RoomEventUserEnter, Never, {}, InState, JoinedOnRoom},
    {OpCode::RoomEventPropertiesChanged, InState, JoinedOnRoom, InState, JoinedOnRoom},
    {OpCode::RoomEventUserPropertiesChanged, InState, JoinedOnRoom, InState, JoinedOnRoom},
    {OpCode::RoomEventObjectInstantiate, InState, JoinedOnRoom, InState, JoinedOnRoom},
    {OpCode::RoomEventObjectStream, InState, JoinedOnRoom, InState, JoinedOnRoom},
    {OpCode::RoomEventObjectDestroy, InState, JoinedOnRoom, InState, JoinedOnRoom},
    {OpCode::RoomGetBufferedCommands, InState, JoinedOnRoom, Never, {}},
    {OpCode::RoomEventRPC, InState, JoinedOnRoom, InState, JoinedOnRoom},
    {OpCode::RoomNotification, Never, {}, InState, JoinedOnRoom},
    {OpCode::RoomRegAsMember_GE, InState, JoinedOnRoom, Never, {}},
    {OpCode::RoomUnregAsMember_GE, InState, JoinedOnRoom, Never, {}},
    {OpCode::RoomSync_GE, Never, {}, InState, JoinedOnRoom},
    {OpCode::RoomReceiveReward_GE, Never, {}, InState, JoinedOnRoom},
    {OpCode::RoomClientEventData_GE, InState, JoinedOnRoom, Never, {}},
    {OpCode::RoomClientEventCommand_GE, InState, JoinedOnRoom, Never, {}},
    {OpCode::CT_SendScore, Always, {}, Never, {}},
    {OpCode::CT_GetData, Always, {}, Always, {}},
};

// Never is logged as an error. A command that merely comes in the wrong state is refused without a
// log here.
bool Passes(When when, ClientState wanted, ClientState state, const char* gate, OpCode opCode) {
  if (when == Never) NetworkLogger::LogError("[{}] OpCode {}, unknown command", gate, engine::EnumText(opCode));
  return when == Always || (when == InState && state == wanted);
}
// A code past the end of the table gets the first row, which refuses both directions.
const Gate& GateOf(OpCode opCode) { return size_t(opCode) < std::size(s_Gates) ? s_Gates[size_t(opCode)] : s_Gates[0]; }

}  // namespace

// A member may ask for another room. He stays where he is until he is let in there, or the host removes him.
static bool IsForMember(OpCode opCode, ClientState state) {
  // By its gate RoomLeave is executed in LeavingRoom. A removal by the host finds the client in
  // JoinedOnRoom and passes here.
  return state == JoinedOnRoom && (opCode == OpCode::RoomJoin || opCode == OpCode::RoomLeave);
}

bool ClientManager::CanSendCommandsToServer(OpCode opCode) const {
  if (IsConnected && IsForMember(opCode, ClientState)) return true;
  const Gate& gate = GateOf(opCode);
  return IsConnected && Passes(gate.Send, gate.SendState, ClientState, "CanSendCommandsToServer", opCode);
}
bool ClientManager::CanExecuteCommand(OpCode opCode) const {
  if (IsConnected && IsForMember(opCode, ClientState)) return true;
  const Gate& gate = GateOf(opCode);
  return IsConnected && Passes(gate.Execute, gate.ExecuteState, ClientState, "CanExecuteCommand", opCode);
}
void ClientManager::AwaitAnswer(OpCode opCode) {
  if (opCode == OpCode::RoomJoin) Joined = {};
  // A member who asks for another room stays JoinedOnRoom, so his room's commands still pass while
  // he waits.
  if (!IsRequest(opCode) || (opCode == OpCode::RoomJoin && ClientState == JoinedOnRoom)) return;
  ClientState = GateOf(opCode).Awaiting;
}
bool ClientManager::IsRequest(OpCode opCode) { return GateOf(opCode).Awaiting != None; }

}  // namespace Drav::Multiplayer::Client
