// Requests and websockets through the browser; web/page/network.js is the other half.
#include <emscripten.h>

#include <map>

#include "engine/core/log.h"
#include "engine/net/client.h"
#include "engine/types/json.h"

// clang-format off
EM_JS(void, PageFetch, (int id, const char* request, const char* body, size_t size), {
  Module.page.network.fetch(id, JSON.parse(UTF8ToString(request)), HEAPU8.slice(body, body + size));
});
EM_JS(void, PageOpenChannel, (int id, const char* url, int seconds, size_t backlog), {
  Module.page.network.open(id, UTF8ToString(url), seconds, backlog);
});
EM_JS(void, PageSend, (int id, const char* message, size_t size, bool binary), {
  Module.page.network.send(id, HEAPU8.slice(message, message + size), binary);
});
EM_JS(void, PageCloseChannel, (int id, int code), { Module.page.network.close(id, code); });
// clang-format on

namespace engine {
namespace {

struct PageChannel final : Channel {
  int Id = 0;
  std::shared_ptr<ChannelSink> Sink;
  void Send(std::string message, bool binary) override { PageSend(Id, message.data(), message.size(), binary); }
  void Close(uint16_t code) override { PageCloseChannel(Id, code); }
};

int s_LastPageCall = 0;
std::map<int, std::function<void(HttpAnswer)>> s_PageRequests;
std::map<int, std::shared_ptr<PageChannel>> s_PageChannels;

std::string Spelled(const Url& url, std::string_view scheme) {
  return fmt::format("{}{}://{}{}", scheme, url.Secure ? "s" : "", url.Authority(), url.Target);
}

}  // namespace

void TrustAuthority(const std::string& pemFile) { LogWarning("network: whom a page trusts is up to the browser"); }

void StartRequest(HttpRequest request, Url url, std::function<void(HttpAnswer)> done) {
  JsonValue head = JsonValue::Record(), headers = JsonValue::Record();
  for (auto& [name, value] : request.Headers) headers.Set(name, value);
  head.Set("url", Spelled(url, "http"));
  head.Set("method", request.Method);
  head.Set("headers", std::move(headers));
  head.Set("seconds", ClientLimits::StallSeconds);
  head.Set("most", int(ClientLimits::MaxAnswer));
  s_PageRequests.emplace(++s_LastPageCall, std::move(done));
  PageFetch(s_LastPageCall, WriteJson(head).c_str(), request.Body.data(), request.Body.size());
}

std::weak_ptr<Channel> StartChannel(const Url& url, std::shared_ptr<ChannelSink> sink) {
  auto channel = std::make_shared<PageChannel>();
  channel->Id = ++s_LastPageCall;
  channel->Sink = std::move(sink);
  s_PageChannels.emplace(channel->Id, channel);
  PageOpenChannel(channel->Id, Spelled(url, "ws").c_str(), ClientLimits::ConnectSeconds, ClientLimits::MaxBacklog);
  return channel;
}

extern "C" {

// Status 0: there was no answer, and the text says why.
EMSCRIPTEN_KEEPALIVE void RequestAnswered(int id, int status, const char* text, size_t size) {
  HttpAnswer answer{.Status = status};
  (status == 0 ? answer.Error : answer.Body).assign(text, size);
  if (status >= 400) {
    answer.Result = HttpResult::ProtocolError;
    answer.Error = fmt::format("status {}", status);
  } else if (status != 0) {
    answer.Result = HttpResult::Success;
  }
  s_PageRequests.extract(id).mapped()(std::move(answer));
}

EMSCRIPTEN_KEEPALIVE void ChannelOpened(int id) { s_PageChannels.at(id)->Sink->Opened(); }

EMSCRIPTEN_KEEPALIVE void ChannelReceived(int id, const char* message, size_t size) {
  s_PageChannels.at(id)->Sink->Received({message, size});
}

EMSCRIPTEN_KEEPALIVE void ChannelEnded(int id, int code, const char* error, size_t size) {
  s_PageChannels.extract(id).mapped()->Sink->Ended(uint16_t(code), {error, size});
}
}

}  // namespace engine
