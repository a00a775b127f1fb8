/*
 * Builds, pools and serializes commands. On the sending side a builder yields a CommandMessage,
 * which Encode turns into shared bytes through CommandMessageConverter. On the receiving side the
 * pool moves a decoded message into a reusable NetworkCommand, which Release empties and makes
 * available again.
 */
#include "net/wire/command_message.h"

namespace Drav::Multiplayer::Common {

using namespace Nox::Serialization;

std::string CommandContent::ToDebugString() const {
  std::string entries;
  for (const auto& [flag, value] : Payload)
    entries += fmt::format("{}{}: {}", entries.empty() ? "" : ",\n", flag, value.ToString());
  return fmt::format("Command, OpCode: {}({})\nSendedInTick: {}\nPayloadCount ({}) key|value:\n{}",
                     engine::EnumText(OpCode), int(OpCode), SendedInTick, Payload.Count(), entries);
}

void CommandMessage::AddPayload(PayloadFlag flag, Value value) {
  if (HasFlag(flag)) throw WireError(fmt::format("Duplicate key {}", int(flag)));
  Payload[uint8_t(flag)] = std::move(value);
}

CommandMessage CommandMessageBuilder::Build() {
  if (!m_OpCode) throw WireError("OpCode is required");
  CommandMessage message;
  message.OpCode = *m_OpCode;
  message.Payload = std::move(m_Payload);
  // Kept in a local because Reset clears it.
  bool immediately = m_ExecuteImmediately;
  Reset();
  // Throws if the payload already holds this flag, by which time the builder has been reset.
  if (immediately) message.AddPayload(PayloadFlag::ExecuteImmediately);
  return message;
}

void CommandMessageBuilder::Reset() {
  m_OpCode.reset();
  m_Payload.Clear();
  m_ExecuteImmediately = false;
}

void NetworkCommand::Release() {
  // A command that didn't come from a pool has none, and nothing happens.
  if (m_NetworkCommandPool) m_NetworkCommandPool->Release(*this);
}
void NetworkCommand::Reset() {
  Payload.Clear();
  OpCode = Common::OpCode::None;
}

NetworkCommand& NetworkCommandPool::Get(CommandMessage message, uint32_t receivedInTick) {
  std::lock_guard lock(m_Lock);
  // m_All owns the commands and m_Idle only points to them. Each is allocated by itself, so its
  // address holds while m_All grows.
  if (m_Idle.empty()) m_Idle.push_back(m_All.emplace_back(std::make_unique<NetworkCommand>()).get());
  NetworkCommand& command = *m_Idle.back();
  m_Idle.pop_back();
  // Replaces opcode, payload and sender's tick together, so nothing of the previous use remains in
  // them.
  static_cast<CommandContent&>(command) = std::move(message);
  command.ReceivedInTick = receivedInTick;
  command.m_NetworkCommandPool = this;
  return command;
}

// To be called once for each Get: a second call would list the command twice, and two later
// callers would share it.
void NetworkCommandPool::Release(NetworkCommand& command) {
  std::lock_guard lock(m_Lock);
  command.Reset();
  m_Idle.push_back(&command);
}

EncodedCommand Encode(const CommandMessage& message) {
  BinaryWriter writer;
  writer.Write(message);
  return std::make_shared<const Bytes>(writer.Take());
}

// The one-byte opcode must stay first, as TickOffset relies on it. A command without payload takes
// six bytes: opcode, four of tick, and a zero id.
void CommandMessageConverter::Write(BinaryWriter& writer, const CommandMessage& message) const {
  writer(message.OpCode, message.SendedInTick);
  if (message.Payload.Empty()) return writer.Byte(0);
  writer.Byte(BinaryWriter::IdOf(WireTypeOf<NonAllocDictionary>()));
  writer.Write(message.Payload);
}

bool CommandMessageConverter::Read(BinaryReader& reader, CommandMessage& message) const {
  reader(message.OpCode, message.SendedInTick);
  const WireType& expected = WireTypeOf<NonAllocDictionary>();
  // A zero id leaves message.Payload as the caller passed it.
  uint8_t id = *reader.Take(1);
  if (id == expected.Id)
    reader.Read(message.Payload);
  else if (id != 0)
    FailElement(id, expected, "Unknown type ID: {}");
  return true;
}

}  // namespace Drav::Multiplayer::Common
