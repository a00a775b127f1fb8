#include "engine/net/asio.h"

#include <sys/resource.h>

#include <boost/asio/impl/src.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/ssl/impl/src.hpp>
#include <boost/beast/src.hpp>

#include "engine/core/log.h"

namespace engine {

Stream::Stream(Socket socket) : m_State(std::make_shared<State>(std::move(socket))) {}

// A deadline moves with every request and is hardly ever reached. Setting the timer anew each time would cost more than
// the request, so it keeps running, and looks at the deadline of the moment when it fires.
void Stream::SetDeadline(int seconds) {
  m_State->Deadline = Clock::now() + std::chrono::seconds(seconds);
  if (!m_State->Watched || m_State->Deadline < m_State->Watch.expiry()) WatchDeadline(m_State);
}
void Stream::ClearDeadline() { m_State->Deadline.reset(); }

void Stream::WatchDeadline(const std::shared_ptr<State>& watched) {
  watched->Watched = true;
  watched->Watch.expires_at(*watched->Deadline);
  watched->Watch.async_wait([weak = std::weak_ptr(watched)](ErrorCode error) {
    auto state = weak.lock();
    if (error || !state) return;
    state->Watched = false;
    if (!state->Deadline) return;
    if (state->Deadline > Clock::now()) return WatchDeadline(state);
    state->TimedOut = true;
    state->Tcp.close(error);
  });
}

void Stream::Close() {
  ErrorCode ignored;
  m_State->Tcp.close(ignored);
}

SSL* Stream::Secure(asio::ssl::context& context) {
  m_State->Tls.emplace(m_State->Tcp, context);
  return m_State->Tls->native_handle();
}
void Stream::Handshake(asio::ssl::context& context, bool server, PlainHandler done) {
  if (!m_State->Tls) Secure(context);
  m_State->Tls->async_handshake(server ? asio::ssl::stream_base::server : asio::ssl::stream_base::client,
                                std::move(done));
}

void Stream::PutBack(std::string_view bytes) { m_State->PutBack = bytes; }

void Stream::Read(asio::mutable_buffer buffer, DoneHandler done) {
  if (buffer.size() > m_State->Most)
    return asio::post(get_executor(),
                      [done = std::move(done)]() mutable { std::move(done)(asio::error::message_size, 0); });
  m_State->Most -= buffer.size();
  if (!m_State->PutBack.empty()) {
    size_t size = asio::buffer_copy(buffer, asio::buffer(m_State->PutBack));
    m_State->PutBack.erase(0, size);
    asio::post(get_executor(), [done = std::move(done), size]() mutable { std::move(done)(ErrorCode(), size); });
  } else if (m_State->Tls)
    m_State->Tls->async_read_some(buffer, std::move(done));
  else
    m_State->Tcp.async_read_some(buffer, std::move(done));
}
void Stream::Write(const WriteBuffers& buffers, DoneHandler done) {
  if (m_State->Tls)
    m_State->Tls->async_write_some(buffers, std::move(done));
  else
    m_State->Tcp.async_write_some(buffers, std::move(done));
}

// The websocket's close handshake is over. The peer reads the end of the stream; a TLS goodbye would only add a wait.
void Stream::Teardown(PlainHandler done) {
  ErrorCode ignored;
  m_State->Tcp.shutdown(tcp::socket::shutdown_both, ignored);
  asio::post(get_executor(), [done = std::move(done)]() mutable { std::move(done)(ErrorCode()); });
}

Acceptor OpenAcceptor(asio::io_context& context, uint16_t port, bool loopbackOnly) {
  // Every connection takes a descriptor, and the usual limit of 1024 is soon reached.
  rlimit limit{};
  if (getrlimit(RLIMIT_NOFILE, &limit) == 0 && limit.rlim_cur < limit.rlim_max) {
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
  }
  try {
    tcp::endpoint end(loopbackOnly ? asio::ip::address_v4::loopback() : asio::ip::address_v4::any(), port);
    Acceptor acceptor(context, end.protocol());
    acceptor.set_option(asio::socket_base::reuse_address(true));
    acceptor.bind(end);
    acceptor.listen();
    return acceptor;
  } catch (const boost::system::system_error& error) {
    throw std::runtime_error("can't listen on port " + std::to_string(port) + ": " + error.code().message());
  }
}

void AcceptLoop(Acceptor& acceptor, Timer& pause, std::function<void(Socket)> take, bool waited) {
  acceptor.async_accept([&acceptor, &pause, take = std::move(take), waited](ErrorCode error, Socket socket) mutable {
    if (error == asio::error::operation_aborted || !acceptor.is_open()) return;
    if (!error) {
      take(std::move(socket));
      return AcceptLoop(acceptor, pause, std::move(take));
    }
    if (!waited) LogWarning("network: new connections have to wait: {}", error.message());
    pause.expires_after(std::chrono::milliseconds(100));
    pause.async_wait([&acceptor, &pause, take = std::move(take)](ErrorCode stopped) mutable {
      if (!stopped) AcceptLoop(acceptor, pause, std::move(take), true);
    });
  });
}

}  // namespace engine
