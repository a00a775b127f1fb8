#pragma once
// Plain connections to the servers, for tests with clients that break the rules which the game keeps.
#include <arpa/inet.h>
#include <fmt/format.h>
#include <netinet/tcp.h>
#include <unistd.h>

#include <atomic>
#include <string>
#include <utility>

#include "engine/types/json.h"

namespace Bare {

class Line {  // reads only what the test asks for
 public:
  // `machine` stands for another computer: the servers take each address of 127.0.0.x for one.
  explicit Line(int port, int machine = 1) {
    const sockaddr_in address{AF_INET, htons(uint16_t(port)), {htonl(INADDR_LOOPBACK)}};
    const sockaddr_in own{AF_INET, 0, {htonl(INADDR_LOOPBACK - 1 + uint32_t(machine))}};
    if (machine != 1) bind(m_Handle, reinterpret_cast<const sockaddr*>(&own), sizeof own);
    const timeval patience{30, 0};
    const int yes = 1;
    for (int option : {SO_RCVTIMEO, SO_SNDTIMEO}) setsockopt(m_Handle, SOL_SOCKET, option, &patience, sizeof patience);
    setsockopt(m_Handle, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    IsOpen = connect(m_Handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
  }
  Line(const Line&) = delete;
  ~Line() { close(m_Handle); }
  bool IsOpen = false;

  void Write(std::string_view bytes) {
    IsOpen = IsOpen && send(m_Handle, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size());
  }
  std::string Read(size_t count) {
    std::string bytes(count, '\0');
    IsOpen = IsOpen && (count == 0 || recv(m_Handle, bytes.data(), count, MSG_WAITALL) == ssize_t(count));
    return bytes;
  }
  std::string ReadHead() {
    std::string head;
    while (IsOpen && !head.ends_with("\r\n\r\n")) head += Read(1);
    return head;
  }

 private:
  int m_Handle = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

inline std::string PostHead(const std::string& path, size_t length, const std::string& login = "") {
  return fmt::format("POST {} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer {}\r\nContent-Length: {}\r\n\r\n", path,
                     login, length);
}
inline int StatusOf(const std::string& answerHead) {  // 0: there was none
  return answerHead.starts_with("HTTP/1.1 ") ? std::atoi(answerHead.c_str() + 9) : 0;
}
inline int Post(int port, const std::string& path, const std::string& body, const std::string& login = "") {
  Line line(port);
  line.Write(PostHead(path, body.size(), login) + body);
  return StatusOf(line.ReadHead());
}
struct WebSocket : Line {
  WebSocket(int port, const char* path, int machine = 1) : Line(port, machine) {
    Write(
        fmt::format("GET {} HTTP/1.1\r\nHost: x\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                    "Sec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\nSec-WebSocket-Version: 13\r\n\r\n",
                    path));
    IsOpen = ReadHead().starts_with("HTTP/1.1 101");
  }
  void WriteFrame(bool isText, std::string_view content) {  // of less than 64 KB; a mask of zeros changes nothing
    std::string frame{char(isText ? 0x81 : 0x82), char(0x80 | std::min<size_t>(content.size(), 126))};
    if (content.size() >= 126) frame += {char(content.size() >> 8), char(content.size())};
    Write(frame.append(4, '\0').append(content));
  }
  std::string ReadFrame() {
    const std::string head = Read(2);
    size_t size = head[1] & 127;
    if (size >= 126)
      for (char byte : Read(std::exchange(size, 0) == 126 ? 2 : 8)) size = size << 8 | uint8_t(byte);
    if ((head[0] & 15) == 8) IsOpen = false;
    std::string content = Read(size);
    if ((head[0] & 15) != 9) return content;
    // The server drops a client that leaves its pings unanswered.
    Write(std::string{char(0x8a), char(0x80 | content.size())}.append(4, '\0').append(content));
    return ReadFrame();
  }
};

struct ChatLine : WebSocket {
  explicit ChatLine(int port, int machine = 1, const std::string& login = "")
      : WebSocket(port, ("/ws/?userId=" + login).c_str(), machine), ServicePort(port + 1) {
    const engine::JsonValue greeting = engine::ParseJson(ReadFrame()).value_or(engine::JsonValue());
    Login = greeting["content"]["id"].AsString();
    ExtId = greeting["content"]["extId"].AsString();
  }
  int ServicePort;
  std::string Login, ExtId;

  void Say(const char* type, const std::string& content, int times = 1) {
    for (int i = 0; i < times; ++i)
      WriteFrame(true, fmt::format(R"({{"type":"{}","to":"global","content":{}}})", type, content));
  }
  bool IsAnswered() {
    WriteFrame(true, R"({"type":"PING_PONG","requestId":"is anybody there"})");
    while (IsOpen && ReadFrame().find("is anybody there") == std::string::npos) continue;
    return IsOpen;
  }
  void Found(const std::string& icon = "1") {
    Say("CLAN_CREATE",
        fmt::format(R"({{"clanName":"G{}","clanDesc":"We drive.","clanIcon":"{}"}})", Login.substr(0, 8), icon));
    IsAnswered();
  }
  engine::JsonValue Answer(const char* type, const std::string& content) {
    static std::atomic<int> asked = 0;  // the same id would be the same request
    const std::string id = fmt::format(R"("requestId":"{}")", int(++asked));
    WriteFrame(true, fmt::format(R"({{"type":"{}",{},"content":{}}})", type, id, content));
    for (std::string frame; IsOpen;)
      if (frame = ReadFrame(); frame.find(id) != std::string::npos) return engine::ParseJson(frame).value()["content"];
    return engine::ParseJson(R"({"desc":"no answer"})").value();
  }
  std::string Ask(const char* type, const std::string& content) {  // "", or the word of the refusal
    return Answer(type, content)["desc"].AsString();
  }
  std::string Enter(const std::string& room) {
    return Ask("CONNECT_TO_ROOM", fmt::format(R"({{"roomId":"{}"}})", room));
  }
  void Set(const std::string& key, size_t length) {
    Post(ServicePort, "/ws/api/v1/websocket/user/attribute",
         fmt::format(R"({{"userId":"{}","key":"{}","value":"{}"}})", Login, key, std::string(length, 'x')));
  }
};

}  // namespace Bare
