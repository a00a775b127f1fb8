/*
 * Puts a server on this machine under load and sums up how quickly it answers. Load starts a
 * thread per client, and each thread takes its next text from `request`, lets Exchange send it and
 * wait for the whole answer, and notes the delay. Delays stay with their thread until it has
 * finished, then they are merged under a mutex. Once all threads are joined, Load sorts them and
 * takes its figures from the sorted list.
 */
#pragma once
// Clients for benchmarks of HTTP servers: each thread has one connection and sends request after request over it.
#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

struct LoadResult {
  double PerSecond = 0, Median = 0, Late = 0;  // milliseconds; Late: 99 % were quicker
  int Failed = 0;
  double OwnSeconds = 0;  // processor time of the clients
};

inline double ProcessSeconds(clockid_t clock = CLOCK_PROCESS_CPUTIME_ID) {
  timespec time{};
  clock_gettime(clock, &time);
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

inline std::string PostText(const std::string& path, const std::string& body) {
  return "POST " + path + " HTTP/1.1\r\nHost: x\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}
inline std::string GetText(const std::string& path) { return "GET " + path + " HTTP/1.1\r\nHost: x\r\n\r\n"; }

// One answer; false when it isn't a 200.
inline bool Exchange(int handle, const std::string& request) {
  // send may take only part of the text, hence the loop. MSG_NOSIGNAL turns a closed connection
  // into an error here instead of a signal that would end the process.
  for (size_t sent = 0; sent < request.size();) {
    ssize_t count = send(handle, request.data() + sent, request.size() - sent, MSG_NOSIGNAL);
    if (count <= 0) return false;
    sent += size_t(count);
  }
  std::string answer;
  char part[65536];
  for (;;) {
    ssize_t count = recv(handle, part, sizeof part, 0);
    if (count <= 0) return false;
    answer.append(part, size_t(count));
    // An answer is whole when the head, its blank line and the announced body are there: with the
    // head ending at 60 and a length of 200, that is 264 bytes. The server must send
    // Content-Length in just this spelling.
    size_t head = answer.find("\r\n\r\n"), length = answer.find("Content-Length: ");
    if (head != answer.npos && answer.size() >= head + 4 + std::stoul(answer.substr(length + 16)))
      return answer.compare(9, 3, "200") == 0;
  }
}

// `request` gives the next one of a client. With a rate, requests are due at their times, and waiting counts as delay.
inline LoadResult Load(uint16_t port, int clients, double seconds, double rate,
                       const std::function<std::string(int client, int number)>& request) {
  using Clock = std::chrono::steady_clock;
  std::vector<std::thread> threads;
  std::vector<double> delays;
  double ownSeconds = 0;
  std::mutex mutex;
  std::atomic<int> failed{0};
  // All clients share one start and one end.
  Clock::time_point start = Clock::now(), end = start + std::chrono::nanoseconds(int64_t(seconds * 1e9));
  for (int client = 0; client < clients; ++client)
    threads.emplace_back([&, client] {
      sockaddr_in to{};
      to.sin_family = AF_INET;
      to.sin_port = htons(port);
      to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
      int handle = socket(AF_INET, SOCK_STREAM, 0), yes = 1;
      // Without this, a small piece could be held back until earlier data is acknowledged, and
      // that wait would be measured as the server's.
      setsockopt(handle, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
      if (connect(handle, reinterpret_cast<sockaddr*>(&to), sizeof to)) return void(++failed);
      std::vector<double> own;
      Clock::time_point due = start;
      for (int number = 0;; ++number) {
        std::string text = request(client, number);
        if (rate > 0) {
          // The clients take turns: with 32 of them and a rate of 1000, request 2 of client 3 is
          // number 67 and is due 67 ms after the start.
          due = start + std::chrono::nanoseconds(int64_t((number * clients + client) * 1e9 / rate));
          std::this_thread::sleep_until(due);
        } else {
          due = Clock::now();
        }
        // Checked before sending, so a request that falls due after the end isn't sent, while one
        // under way is finished and counted.
        if (Clock::now() >= end) break;
        if (!Exchange(handle, text)) {
          ++failed;
          break;
        }
        own.push_back(std::chrono::duration<double, std::milli>(Clock::now() - due).count());
      }
      close(handle);
      std::lock_guard lock(mutex);
      delays.insert(delays.end(), own.begin(), own.end());
      // This clock belongs to the calling thread, so it must be read before the thread ends.
      ownSeconds += ProcessSeconds(CLOCK_THREAD_CPUTIME_ID);
    });
  for (std::thread& thread : threads) thread.join();
  std::sort(delays.begin(), delays.end());
  LoadResult result{double(delays.size()) / seconds, 0, 0, failed, ownSeconds};
  // Of 200 sorted delays these are numbers 100 and 198, counted from 0. Without any, both stay 0.
  if (!delays.empty()) result.Median = delays[delays.size() / 2], result.Late = delays[delays.size() * 99 / 100];
  return result;
}
