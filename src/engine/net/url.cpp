#include <fmt/format.h>

#include <charconv>

#include "engine/net/http_client.h"

namespace engine {

std::string Url::Authority() const {
  std::string host = Host.find(':') == std::string::npos ? Host : "[" + Host + "]";
  return Port == (Secure ? "443" : "80") ? host : host + ":" + Port;
}

bool ParseUrl(std::string_view text, Url& url) {
  size_t colon = text.find("://");
  if (colon == text.npos) return false;
  for (unsigned char c : text)
    if (c <= ' ' || c == 127) return false;  // they could end the request's first line
  std::string_view scheme = text.substr(0, colon), rest = text.substr(colon + 3);
  url.Secure = scheme == "https" || scheme == "wss";
  if (!url.Secure && scheme != "http" && scheme != "ws") return false;

  size_t pathAt = std::min(rest.find_first_of("/?#"), rest.size());
  std::string_view host = rest.substr(0, pathAt), target = rest.substr(pathAt);
  target = target.substr(0, target.find('#'));
  url.Target = (target.starts_with('/') ? "" : "/") + std::string(target);

  url.Port = url.Secure ? "443" : "80";
  size_t bracket = host.find(']'), portAt = host.rfind(':');
  if (portAt != host.npos && (bracket == host.npos || portAt > bracket)) {
    url.Port = host.substr(portAt + 1);
    host = host.substr(0, portAt);
    unsigned port = 0;
    auto [end, error] = std::from_chars(url.Port.data(), url.Port.data() + url.Port.size(), port);
    if (error != std::errc() || *end || port == 0 || port > 65535) return false;
  }
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
  url.Host = host;
  return !host.empty() && host.find_first_of("@[]") == host.npos;
}

std::string UrlEncoded(std::string_view text) {
  std::string encoded;
  for (unsigned char c : text) {
    bool plain = (c >= '0' && c <= '9') || ((c | 32) >= 'a' && (c | 32) <= 'z') ||
                 std::string_view("-_.~").find(char(c)) != std::string_view::npos;
    encoded += plain ? std::string(1, char(c)) : fmt::format("%{:02X}", c);
  }
  return encoded;
}
std::string UrlDecoded(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    unsigned char byte = 0;
    const char* digits = text.data() + i + 1;
    bool escaped =
        text[i] == '%' && i + 2 < text.size() && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
    plain += escaped ? char(byte) : text[i];
    if (escaped) i += 2;
  }
  return plain;
}
std::string QueryValue(std::string_view target, std::string_view name) {
  size_t at = target.find('?');
  while (at != target.npos) {
    size_t end = std::min(target.find('&', at + 1), target.size());
    std::string_view part = target.substr(at + 1, end - at - 1);
    if (part.starts_with(name) && part.substr(name.size()).starts_with('='))
      return UrlDecoded(part.substr(name.size() + 1));
    at = end == target.size() ? target.npos : end;
  }
  return {};
}

}  // namespace engine
