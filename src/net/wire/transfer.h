#pragma once
// How commands and the arguments of calls get from one side to the other: as lists of values in one packet. Commands
// travel in batches; a command that many receive is encoded once.
#include <functional>

#include "net/wire/command_message.h"
#include "net/wire/network_stream.h"

namespace Drav::Multiplayer::Common {

using ConnectionId = uint64_t;  // 0: nobody

class TransferBuilder {
 public:
  TransferBuilder& Write(Value value) {
    m_Data.push_back(std::move(value));
    return *this;
  }
  Nox::Serialization::Bytes Build(bool compress = true) const {
    return Nox::Serialization::BinarySerializer::SerializeArray(m_Data, compress);
  }
  void Reset() { m_Data.clear(); }

 private:
  std::vector<Value> m_Data;
};

class TransferReader {
 public:
  TransferReader() = default;
  explicit TransferReader(std::span<const uint8_t> bytes) { SetRequest(bytes); }
  TransferReader(std::span<const uint8_t> bytes, Nox::Serialization::ReadBudget& budget)
      : m_Data(Nox::Serialization::BinarySerializer::DeserializeArray(bytes, budget)) {}
  TransferReader& SetRequest(std::span<const uint8_t> bytes) {
    Reset();  // or after a damaged packet the last one could be read again
    m_Data = Nox::Serialization::BinarySerializer::DeserializeArray(bytes);
    return *this;
  }
  template <class T> ReadResult<T> ReadNext() { return Common::ReadNext<T>(m_Data, m_Position); }
  template <class T> T TakeNext() {  // moves out what is large
    ReadNext<T>();
    return m_Data[size_t(m_Position - 1)].template Take<T>();
  }
  void SetPosition(int index) { m_Position = index; }
  bool HasMoreData() const { return m_Position < int(m_Data.size()); }
  void Reset() {
    m_Data.clear();
    m_Position = 0;
  }

 private:
  std::vector<Value> m_Data;
  int m_Position = 0;
};

// Sends and receives batches of commands at one end of a connection. The owner of the connection sets the functions
// that send, and the command peer sets the one that receives.
class CommandTransfer {
 public:
  static constexpr size_t MaxCommandsToServer = 20, MaxCommandsToClient = 255;

  std::function<bool()> IsConnected;
  std::function<void(std::span<const uint8_t>)> ReceiveCommandsFromClientRPC;               // runs on the server
  std::function<void(ConnectionId, std::span<const uint8_t>)> ReceiveCommandFromServerRPC;  // runs on that client
  std::function<void(std::span<const uint8_t>)> ClientReceiverCommands;
  std::function<void(ConnectionId, std::span<const uint8_t>)> ServerReceiverCommands;

  // The surplus of a list that is too long is dropped. A batch to a client is compressed later, by the socket threads
  // with BinarySerializer::Compressed.
  void SendCommnadsToServer(std::vector<EncodedCommand>& commands, uint32_t tick);
  void ServerSendCommandsToClient(ConnectionId connection, std::vector<EncodedCommand>& commands, uint32_t tick);

  // Hands on the commands of a batch, one after another. An error in one of them is logged, and ends the batch.
  // None of a batch of more than `most` is handed on.
  static void ReceiveIncomingCommands(std::span<const uint8_t> batch,
                                      const std::function<void(CommandMessage)>& execute);
  static void ReceiveIncomingCommands(TransferReader& batch, const std::function<void(CommandMessage)>& execute,
                                      size_t most);

  std::span<const uint8_t> Write(std::span<const EncodedCommand> commands, uint32_t tick);  // valid until the next one

 private:
  Nox::Serialization::BinaryWriter m_Writer;
};

}  // namespace Drav::Multiplayer::Common
