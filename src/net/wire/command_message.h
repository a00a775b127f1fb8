#pragma once
// The commands in which client and server talk: what a command is (OpCode), and its values by flag.
#include <memory>
#include <mutex>

#include "net/wire/binary_converter.h"
#include "net/wire/response_code.h"

namespace Drav::Multiplayer::Common {

using Nox::Serialization::NonAllocDictionary;
using Nox::Serialization::Value;

enum class OpCode : uint8_t {
  None,
  LobbyJoinOrCreate,
  LobbyEventUpdate,
  RoomCreate,
  RoomJoin,
  RoomLeave,
  RoomEventUserLeave,
  RoomEventUserEnter,
  RoomEventPropertiesChanged,
  RoomEventUserPropertiesChanged,
  RoomEventObjectInstantiate,
  RoomEventObjectStream,
  RoomEventObjectDestroy,
  RoomGetBufferedCommands,
  RoomEventRPC,
  RoomNotification,
  RoomRegAsMember_GE,
  RoomUnregAsMember_GE,
  RoomSync_GE,
  RoomReceiveReward_GE,
  RoomClientEventData_GE,
  RoomClientEventCommand_GE,
  CT_SendScore,
  CT_GetData
};
ENUM(OpCode, None, LobbyJoinOrCreate, LobbyEventUpdate, RoomCreate, RoomJoin, RoomLeave, RoomEventUserLeave,
     RoomEventUserEnter, RoomEventPropertiesChanged, RoomEventUserPropertiesChanged, RoomEventObjectInstantiate,
     RoomEventObjectStream, RoomEventObjectDestroy, RoomGetBufferedCommands, RoomEventRPC, RoomNotification,
     RoomRegAsMember_GE, RoomUnregAsMember_GE, RoomSync_GE, RoomReceiveReward_GE, RoomClientEventData_GE,
     RoomClientEventCommand_GE, CT_SendScore, CT_GetData)

enum class PayloadFlag : uint8_t {
  ExecuteImmediately,  // a marker without a value
  ServerReponceCode,
  BufferedKey,
  LobbyName,
  RoomOptions,
  RoomInfo,
  RoomId,
  RoomProperties,
  RoomUsersProperties,
  RoomObjectViewId,
  RoomObjectData,
  RoomRpcData,
  OwnerUserId,
  Data,
  Position,
  Rotation,
  InstantiateId,
  UnqueEventId,
  UserId,
  UserName,
  UserProperties,
  Type,
  Value,
  Id,
  AdditionalId,
  Time,
  Text,
  AdditionalText,
  FormatedArgs,
  AdditionalFormatedArgs,
  ChatUserId  // sent to join a lobby: the player's chat login, which proves his user id; the server doesn't keep it
};

enum class DisconnectCause : uint8_t {
  None,
  UnknownServerError,
  UnknownClientError,
  ServerTimeout,
  ClientTimeout,
  ServerDisconnected,
  ApplicationQuit,
  ConnectionAnotherDevice,
  Banned  // never on the wire
};
ENUM(DisconnectCause, None, UnknownServerError, UnknownClientError, ServerTimeout, ClientTimeout, ServerDisconnected,
     ApplicationQuit, ConnectionAnotherDevice, Banned)

// The content of a command, the same for commands to send and for received ones.
struct CommandContent {
  Common::OpCode OpCode = Common::OpCode::None;
  NonAllocDictionary Payload;  // by PayloadFlag, in the order of the wire; an empty one isn't sent
  uint32_t SendedInTick = 0;   // the sender's tick when the message went into a batch

  bool HasFlag(PayloadFlag flag) const { return Payload.Contains(uint8_t(flag)); }
  // The default of T for an absent flag; fails for a value of another type.
  template <class T> const T& GetFlagValue(PayloadFlag flag) const {
    if (const Value* value = Payload.Find(uint8_t(flag))) return value->As<T>();
    static const T absent{};
    return absent;
  }
  bool TryGetFlagValue(PayloadFlag flag, Value& value) const {
    const Value* held = Payload.Find(uint8_t(flag));
    value = held ? *held : Value();
    return held;
  }
  std::string ToDebugString() const;
};

struct CommandMessage : CommandContent {
  static constexpr bool IsValueType = true;
  void AddPayload(PayloadFlag flag, Value value = {});  // fails when the flag is there already
};

class CommandMessageBuilder {
 public:
  CommandMessageBuilder() = default;
  explicit CommandMessageBuilder(Common::OpCode opCode) { WithOpCode(opCode); }
  CommandMessageBuilder& WithOpCode(Common::OpCode opCode) {
    m_OpCode = opCode;
    return *this;
  }
  CommandMessageBuilder& WithFlagValue(PayloadFlag flag, Value value) {
    m_Payload[uint8_t(flag)] = std::move(value);
    return *this;
  }
  CommandMessageBuilder& WithFlag(PayloadFlag flag) { return WithFlagValue(flag, {}); }
  CommandMessageBuilder& WithPayload(const NonAllocDictionary& payload) {
    for (const auto& [flag, value] : payload) m_Payload[flag] = value;
    return *this;
  }
  CommandMessageBuilder& ExecuteImmediately(bool execute) {
    m_ExecuteImmediately = execute;
    return *this;
  }
  CommandMessage Build();  // fails without an opcode; afterwards the builder is as new
  void Reset();

 private:
  std::optional<Common::OpCode> m_OpCode;
  NonAllocDictionary m_Payload;
  bool m_ExecuteImmediately = false;
};

// A command that arrived. It goes back to its pool after its handler has run, so nobody keeps a reference to it.
struct NetworkCommand : CommandContent {
  uint32_t ReceivedInTick = 0;
  bool ExecuteImmediately() const { return HasFlag(PayloadFlag::ExecuteImmediately); }
  void Release();
  void Reset();

 private:
  friend class NetworkCommandPool;
  class NetworkCommandPool* m_NetworkCommandPool = nullptr;
};

class NetworkCommandPool {
 public:
  NetworkCommand& Get(CommandMessage message, uint32_t receivedInTick);
  void Release(NetworkCommand& command);

 private:
  std::mutex m_Lock;
  std::vector<std::unique_ptr<NetworkCommand>> m_All;
  std::vector<NetworkCommand*> m_Idle;
};

// A command in its wire form: written once, then copied into the batches of all its receivers.
using EncodedCommand = std::shared_ptr<const Nox::Serialization::Bytes>;
EncodedCommand Encode(const CommandMessage& message);

struct CommandMessageConverter : Nox::Serialization::BinaryConverter<CommandMessage> {
  static constexpr size_t TickOffset = 1;  // of the sender's tick within the wire form
  using BinaryConverter::Read;
  using BinaryConverter::Write;
  void Write(Nox::Serialization::BinaryWriter& writer, const CommandMessage& message) const override;
  bool Read(Nox::Serialization::BinaryReader& reader, CommandMessage& message) const override;
};
using ResponseCodeConverter = Nox::Serialization::EnumConverter<ResponseCode>;

}  // namespace Drav::Multiplayer::Common

namespace Drav::Multiplayer {
using Common::DisconnectCause;
using Common::OpCode;
using Common::PayloadFlag;
}  // namespace Drav::Multiplayer
