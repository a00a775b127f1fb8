#pragma once
// The part of the network's client side that differs by platform. client_native.cpp has sockets and a thread of its
// own, on which it reports answers and news. client_web.cpp uses the browser, and reports them between two frames.
#include <functional>
#include <memory>

#include "engine/net/http_client.h"

namespace engine {

namespace ClientLimits {
constexpr int ConnectSeconds = 10, StallSeconds = 20;
constexpr size_t MaxAnswer = 16 * 1024 * 1024, MaxBacklog = 4 * 1024 * 1024;
}  // namespace ClientLimits

void StartRequest(HttpRequest request, Url url, std::function<void(HttpAnswer)> done);

// Is told what happens to a websocket, its end last and once.
struct ChannelSink {
  virtual ~ChannelSink() = default;
  virtual void Opened() = 0;
  virtual void Received(std::string message) = 0;
  virtual void Ended(uint16_t code, const std::string& error) = 0;
};

class Channel {
 public:
  virtual ~Channel() = default;
  virtual void Send(std::string message, bool binary) = 0;
  virtual void Close(uint16_t code) = 0;  // after what was sent before
};

// The platform holds the channel, and the channel its sink, until it has ended.
std::weak_ptr<Channel> StartChannel(const Url& url, std::shared_ptr<ChannelSink> sink);

}  // namespace engine
