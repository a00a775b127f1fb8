#pragma once
// The routes of every client: a sign of life, the clock, and the cloud saves. A token proves whose save a client
// may read and replace.
#include <mutex>

#include "net/service/address_budget.h"
#include "records/save_records.h"
#include "server/service/http_service_server.h"

namespace Drav::ServiceServer {

class Ping final : public BaseRequestHandler {
 public:
  static constexpr RequestAttribute Route{"/ping", "Ping"};
  bool IsEncryptResponse() const override { return false; }
  bool IsTargetMethod(std::string_view method) const override { return method == "GET"; }
  bool IsInstant() const override { return true; }
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

class GetServerTime final : public BaseRequestHandler {
 public:
  static constexpr RequestAttribute Route{"/servertime", "GetServerTime"};
  bool IsTargetMethod(std::string_view method) const override { return method == "GET"; }
  bool IsInstant() const override { return true; }
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

// Tells the game which database this server has, so that the game sends only the logins and saves that belong to it.
class WhoIsThere final : public BaseRequestHandler {
 public:
  static constexpr RequestAttribute Route{"/whoisthere", "WhoIsThere"};
  bool IsTargetMethod(std::string_view method) const override { return method == "POST"; }
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

class GetSaves final : public BaseRequestHandler {
 public:
  static constexpr RequestAttribute Route{"/getsaves", "GetSaves"};
  bool IsTargetMethod(std::string_view method) const override { return method == "POST"; }
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;
};

class SetSaves final : public BaseRequestHandler {
 public:
  static constexpr RequestAttribute Route{"/setsaves", "SetSaves"};
  bool IsTargetMethod(std::string_view method) const override { return method == "POST"; }
  std::string ProcessRequest(const Request& request, HttpResponse& response) override;

 private:
  void ChargeGrowth(const std::string& address, size_t bytes);
  std::mutex m_Mutex;
  // New accounts are free, so their saves could fill the disk. A full one has 35 KB: that is room for the first day of
  // two thousand players, and for five thousand more on each day.
  AddressBudget m_Growing{{64 * 1024 * 1024, 2 * 1024}};
};

}  // namespace Drav::ServiceServer
