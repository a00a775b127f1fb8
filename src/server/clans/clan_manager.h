#pragma once
// The game server's view of the clans, which belong to the chat server: it is asked for the whole list at the start and
// pushes it at every change. Main thread only, but for OnClansReceivedHandlerAsync.
#include <map>
#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "engine/loop/task.h"
#include "engine/types/document.h"
#include "net/service/clan.h"

namespace Network::Server::Clans {

using ClanRecord = TesselChat::Modules::Clan::Scripts::Clan;
using TesselChat::Modules::Clan::Scripts::ClanMember;

class ServerClanView {
 public:
  explicit ServerClanView(ClanRecord clan) : m_Clan(std::make_shared<const ClanRecord>(std::move(clan))) {}
  const std::string& Id() const { return m_Clan->ID; }
  const std::string& Name() const { return m_Clan->Name; }
  const std::string& ClanTag() const { return m_Clan->ClanTag; }
  const std::string& Description() const { return m_Clan->Description; }
  const std::string& Icon() const { return m_Clan->Icon; }
  const std::vector<ClanMember>& Members() const { return m_Clan->MembersExt; }
  const std::map<std::string, std::string>& Attributes() const { return m_Clan->Attributes; }
  bool HasMember(const std::string& extId) const;

 private:
  std::shared_ptr<const ClanRecord> m_Clan;
};

using ClanMap = std::map<std::string, ServerClanView>;  // by id

struct IClanProvider {
  virtual ~IClanProvider() = default;
  virtual const ClanMap& Clans() const = 0;
  engine::Event<const ClanMap&> OnClansUpdate;
  virtual engine::Task<void> InitializeAsync(engine::CancelToken token) = 0;
  virtual const ServerClanView* TryGetClanById(const std::string& clanId) const = 0;
};

// Values that are kept with a clan, as its attributes on the chat server.
struct IClanDataProvider {
  virtual ~IClanDataProvider() = default;
  // As of the last clan list: what was just set shows when the chat server has sent the next one.
  template <class T> std::optional<T> GetAsync(const std::string& clanId, const std::string& key) const {
    const std::string* text = Find(clanId, key);
    std::optional<engine::JsonValue> json = text ? engine::ParseJson(*text) : std::nullopt;
    T value{};
    if (!json || json->IsNull() || !engine::FieldReader("", engine::PlainFormat).Read(value, *json)) return {};
    return value;
  }
  // True when the chat server has stored it.
  template <class T> engine::Task<bool> SetAsync(std::string clanId, std::string key, const T& value) {
    return Send(std::move(clanId), std::move(key), engine::Save(value, engine::PlainFormat));
  }

 protected:
  virtual const std::string* Find(const std::string& clanId, const std::string& key) const = 0;
  virtual engine::Task<bool> Send(std::string clanId, std::string key, std::string value) = 0;
};

class ClanManager {
 public:
  ClanManager();
  ~ClanManager() { Dispose(); }
  engine::Event<const ClanMap&> OnClansUpdate;
  std::unique_ptr<IClanDataProvider> DataProvider;

  engine::Task<void> InitializeAsync(engine::CancelToken token = {});
  const ClanMap& Clans() const { return m_ClanProvider->Clans(); }
  const ServerClanView* TryGetClanById(const std::string& clanId) const {
    return m_ClanProvider->TryGetClanById(clanId);
  }
  void Dispose();
  static inline ClanManager* Current = nullptr;  // the running server's

 private:
  void HandleClansUpdate(const ClanMap& clans) { OnClansUpdate(clans); }

  std::unique_ptr<IClanProvider> m_ClanProvider;
  engine::Connections m_Connections;
};

}  // namespace Network::Server::Clans

namespace Network::Server::Clans::ProviderEvents {

struct ChatServerClanProviderEvents {
  static inline engine::Event<const std::vector<ServerClanView>&> OnClansReceived;
  // For the service's workers: raises the event on the main thread and returns when that is done. False: it never was.
  static bool OnClansReceivedHandlerAsync(const std::vector<ServerClanView>& clans);
};

}  // namespace Network::Server::Clans::ProviderEvents

namespace Network::Server::Clans::Implementations {

class ChatServerClanProvider final : public IClanProvider {
 public:
  ~ChatServerClanProvider() override { DisposeInternal(); }
  const ClanMap& Clans() const override { return m_ClanDatas; }
  engine::Task<void> InitializeAsync(engine::CancelToken token) override;
  const ServerClanView* TryGetClanById(const std::string& clanId) const override;

 private:
  engine::Task<void> FetchClansFromServer(engine::CancelToken token);
  void ClansUpdateHandler(const std::vector<ServerClanView>& clans);
  void DisposeInternal();

  ClanMap m_ClanDatas;
  bool m_Disposed = false, m_HasList = false;
  engine::Connections m_Connections;
  engine::CancelSource m_Life;
};

class ClanAtributesDataProvider final : public IClanDataProvider {
 public:
  explicit ClanAtributesDataProvider(const ClanManager& manager) : m_ClanManager(manager) {}

 protected:
  const std::string* Find(const std::string& clanId, const std::string& key) const override;
  engine::Task<bool> Send(std::string clanId, std::string key, std::string value) override;

 private:
  const ClanManager& m_ClanManager;
};

}  // namespace Network::Server::Clans::Implementations
