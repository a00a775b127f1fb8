#include "testing/plain_greeting.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <map>
#include <stdexcept>
#include <string>
#include <vector>

static sockaddr_in OnThisMachine(uint16_t port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  return address;
}

PlainGreeting::PlainGreeting(uint16_t port, uint16_t chat) {
  m_Listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const int yes = 1;
  setsockopt(m_Listener, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  const sockaddr_in address = OnThisMachine(port);
  if (bind(m_Listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      listen(m_Listener, 64) != 0 || pipe2(m_End, O_CLOEXEC) != 0)
    throw std::runtime_error("The port can't be had");
  m_Thread = std::thread([this, chat] { Serve(chat); });
}

PlainGreeting::~PlainGreeting() {
  close(m_End[1]);
  m_Thread.join();
  close(m_End[0]);
  close(m_Listener);
}

// Hides from the chat what newer games ask in the first line of a request.
static void HideQuestion(std::string& request) {
  for (const char* word : {"question=", "known="})
    if (const size_t at = request.find(word); at < request.find('\n')) request[at] = '_';
}

void PlainGreeting::Serve(uint16_t chat) {
  std::map<int, int> others;  // both ends of each line
  std::vector<int> fresh;     // those who haven't asked yet
  auto hangUp = [&](int line) {
    const int other = others[line];
    for (int end : {line, other}) {
      others.erase(end);
      std::erase(fresh, end);
      close(end);
    }
  };
  for (;;) {
    std::vector<pollfd> waiting{{m_End[0], POLLIN, 0}, {m_Listener, POLLIN, 0}};
    for (auto [line, other] : others) waiting.push_back({line, POLLIN, 0});
    poll(waiting.data(), waiting.size(), -1);
    if (waiting[0].revents) break;
    for (const pollfd& ready : waiting) {
      if (!ready.revents) continue;
      if (ready.fd == m_Listener) {
        const int player = accept4(m_Listener, nullptr, nullptr, SOCK_CLOEXEC),
                  server = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        const sockaddr_in address = OnThisMachine(chat);
        others[player] = server;
        others[server] = player;
        fresh.push_back(player);
        if (connect(server, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) hangUp(player);
      } else if (others.contains(ready.fd)) {
        std::string bytes(65536, '\0');
        const ssize_t size = recv(ready.fd, bytes.data(), bytes.size(), 0);
        bytes.resize(size_t(std::max<ssize_t>(size, 0)));
        if (std::erase(fresh, ready.fd) > 0) HideQuestion(bytes);
        if (size <= 0 || send(others[ready.fd], bytes.data(), bytes.size(), MSG_NOSIGNAL) != size) hangUp(ready.fd);
      }
    }
  }
  while (!others.empty()) hangUp(others.begin()->first);
}
