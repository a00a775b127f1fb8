#pragma once
// Asio and Beast, for the sources of this folder alone: this header costs seconds of compile time. Three things keep it
// from costing more: the libraries are compiled once (asio_native.cpp), plain and TLS connections share one kind of
// stream, and all handlers at the socket have one type.
#include <boost/asio/any_completion_handler.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/ssl/error.hpp>
#include <boost/asio/ssl/stream.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/beast/core/role.hpp>
#include <memory>
#include <optional>

namespace engine {

namespace asio = boost::asio;
using asio::ip::tcp;
using ErrorCode = boost::system::error_code;
using Executor = asio::io_context::executor_type;
using Socket = asio::basic_stream_socket<tcp, Executor>;
using Acceptor = asio::basic_socket_acceptor<tcp, Executor>;
using Timer =
    asio::basic_waitable_timer<std::chrono::steady_clock, asio::wait_traits<std::chrono::steady_clock>, Executor>;

// A connection that may speak TLS and has a deadline. Copies name the same connection.
class Stream {
 public:
  using executor_type = Executor;
  using DoneHandler = asio::any_completion_handler<void(ErrorCode, size_t)>;
  using PlainHandler = asio::any_completion_handler<void(ErrorCode)>;

  explicit Stream(asio::io_context& context) : Stream(Socket(context)) {}
  explicit Stream(Socket socket);

  Socket& TcpSocket() { return m_State->Tcp; }
  executor_type get_executor() { return m_State->Tcp.get_executor(); }

  // Closes the connection when nobody moves or clears the deadline in time.
  void SetDeadline(int seconds);
  void ClearDeadline();
  bool TimedOut() const { return m_State->TimedOut; }
  void Close();
  void SetMost(size_t bytes) { m_State->Most = bytes; }  // reads fail once they have asked for more
  void PutBack(std::string_view bytes);                  // they are read first

  void Handshake(asio::ssl::context& context, bool server, PlainHandler done);
  SSL* Secure(asio::ssl::context& context);  // makes the TLS layer; Handshake then starts it

  template <class Buffers, class Handler> void async_read_some(const Buffers& buffers, Handler&& handler) {
    Read(asio::mutable_buffer(*asio::buffer_sequence_begin(buffers)), DoneHandler(std::forward<Handler>(handler)));
  }
  template <class Buffers, class Handler> void async_write_some(const Buffers& buffers, Handler&& handler) {
    WriteBuffers list;
    for (auto at = asio::buffer_sequence_begin(buffers); at != asio::buffer_sequence_end(buffers); ++at) {
      if (asio::const_buffer(*at).size() == 0) continue;
      if (list.Count == std::size(list.Items)) break;
      list.Items[list.Count++] = *at;
    }
    Write(list, DoneHandler(std::forward<Handler>(handler)));
  }

  // Beast's websocket calls these to end a connection.
  friend void beast_close_socket(Stream& stream) { stream.Close(); }
  friend void teardown(boost::beast::role_type, Stream& stream, ErrorCode& error) {
    stream.Close();
    error = {};
  }
  template <class Handler> friend void async_teardown(boost::beast::role_type, Stream& stream, Handler&& handler) {
    stream.Teardown(PlainHandler(std::forward<Handler>(handler)));
  }

 private:
  using Clock = Timer::clock_type;
  struct WriteBuffers {
    using value_type = asio::const_buffer;
    using const_iterator = const asio::const_buffer*;
    asio::const_buffer Items[64];
    size_t Count = 0;
    const_iterator begin() const { return Items; }
    const_iterator end() const { return Items + Count; }
  };
  struct State {
    Socket Tcp;
    std::optional<asio::ssl::stream<Socket&>> Tls;
    std::optional<Clock::time_point> Deadline;
    Timer Watch;
    bool Watched = false, TimedOut = false;
    size_t Most = SIZE_MAX;
    std::string PutBack;
    explicit State(Socket socket) : Tcp(std::move(socket)), Watch(Tcp.get_executor()) {}
  };
  static void WatchDeadline(const std::shared_ptr<State>& watched);
  void Read(asio::mutable_buffer buffer, DoneHandler done);
  void Write(const WriteBuffers& buffers, DoneHandler done);
  void Teardown(PlainHandler done);

  std::shared_ptr<State> m_State;
};

// The longest line in a body of chunks. Beast limits a message's header and body, but not the lines around its chunks.
// These must fit into the buffer that the message is read through, so the buffer gets this limit.
constexpr size_t LongestLine = 16 * 1024;

// Opens a listening socket; throws with a text that names the port.
Acceptor OpenAcceptor(asio::io_context& context, uint16_t port, bool loopbackOnly);

// Accepts for ever. Out of descriptors it waits a moment in place of spinning. The handler may refuse by dropping.
void AcceptLoop(Acceptor& acceptor, Timer& pause, std::function<void(Socket)> take, bool waited = false);

// When several fields have one name, the last counts: a proxy adds its own word behind what the sender made up.
template <class Fields> std::string LastField(const Fields& fields, const char* name) {
  auto [first, end] = fields.equal_range(name);
  return first == end ? "" : std::string(std::prev(end)->value());
}

}  // namespace engine
