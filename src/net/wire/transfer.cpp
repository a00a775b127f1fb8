#include "net/wire/transfer.h"

#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Common {

using namespace Nox::Serialization;

std::span<const uint8_t> CommandTransfer::Write(std::span<const EncodedCommand> commands, uint32_t tick) {
  m_Writer.Clear();
  BinarySerializer::WriteHeader(m_Writer);
  m_Writer.Write(int32_t(2));
  m_Writer.WriteValue(uint8_t(commands.size()));
  m_Writer.Byte(BinaryWriter::IdOf(WireTypeOf<std::vector<CommandMessage>>()));
  m_Writer.Write(int32_t(commands.size()));
  const uint8_t id = BinaryWriter::IdOf(WireTypeOf<CommandMessage>());
  for (const EncodedCommand& command : commands) {
    uint8_t* place = m_Writer.Claim(1 + command->size());
    *place = id;
    std::memcpy(place + 1, command->data(), command->size());
    std::memcpy(place + 1 + CommandMessageConverter::TickOffset, &tick, sizeof tick);
  }
  return m_Writer.Written();
}

void CommandTransfer::SendCommnadsToServer(std::vector<EncodedCommand>& commands, uint32_t tick) {
  if (!IsConnected || !IsConnected()) return;
  if (commands.empty()) return NetworkLogger::LogError("[CanSendCommandsToServer] ListCommands is null or empty");
  if (commands.size() > MaxCommandsToServer) {
    NetworkLogger::LogError(
        "[ValidateCommnadsToServer] ListCommands count ({}) is greater than {}, ({}) commands will be lost!",
        commands.size(), MaxCommandsToServer, commands.size() - MaxCommandsToServer);
    commands.resize(MaxCommandsToServer);
  }
  try {
    ReceiveCommandsFromClientRPC(BinarySerializer::Compressed(Write(commands, tick)));
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[SendCommnadsToServer] Sending commands failed: {}", error.what());
  }
}

void CommandTransfer::ServerSendCommandsToClient(ConnectionId connection, std::vector<EncodedCommand>& commands,
                                                 uint32_t tick) {
  if (!connection) return NetworkLogger::LogError("[ServerSendCommands] Connection is null");
  if (commands.empty()) return NetworkLogger::LogError("[ServerSendCommands] ListCommands is null or empty");
  if (commands.size() > MaxCommandsToClient) {
    NetworkLogger::LogError(
        "[ServerSendCommands] ListCommands count ({}) is greater than {}, ({}) commands will be lost!", commands.size(),
        MaxCommandsToClient, commands.size() - MaxCommandsToClient);
    commands.resize(MaxCommandsToClient);
  }
  try {
    ReceiveCommandFromServerRPC(connection, Write(commands, tick));
  } catch (const std::exception& error) {
    NetworkLogger::LogError("[ServerSendCommands] Sending commands failed: {}", error.what());
  }
}

static void LogFailedBatch(const std::exception& error) {
  NetworkLogger::LogError("[ReceiveIncomingCommands] Failed deserializing command, Exception: {}", error.what());
}

void CommandTransfer::ReceiveIncomingCommands(std::span<const uint8_t> batch,
                                              const std::function<void(CommandMessage)>& execute) {
  try {
    // Nine strangers can fill a batch with more than 4 MB of properties. A client that refused it would also miss what
    // else it says, such as who has left.
    ReadBudget budget{.Memory = 16 << 20};
    TransferReader reader(batch, budget);
    ReceiveIncomingCommands(reader, execute, MaxCommandsToClient);
  } catch (const std::exception& error) {
    LogFailedBatch(error);
  }
}

void CommandTransfer::ReceiveIncomingCommands(TransferReader& reader,
                                              const std::function<void(CommandMessage)>& execute, size_t most) {
  try {
    auto count = reader.ReadNext<uint8_t>();
    if (count == 0) return NetworkLogger::LogWarning("[ReceiveIncomingCommands] received command count is 0");
    if (count > most) throw WireError(fmt::format("{} commands in a batch, where {} are allowed", count, most));
    auto commands = reader.TakeNext<std::vector<CommandMessage>>();
    if (commands.empty())
      return NetworkLogger::LogError(
          "[ReceiveIncomingCommands] received command messages count is 0 or null. ignoring command...");
    for (size_t i = 0; i < count; ++i) {
      if (i == commands.size())
        throw WireError(fmt::format("{} commands are stated, but only {} were sent", count, commands.size()));
      execute(std::move(commands[i]));
    }
  } catch (const std::exception& error) {
    LogFailedBatch(error);
  }
}

}  // namespace Drav::Multiplayer::Common
