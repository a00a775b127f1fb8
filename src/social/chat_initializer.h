#pragma once
// Builds the chat's modules and connects the game to a region's chat server: first to test whether the region answers,
// then for good. Lives for the whole run.
#include "app/region_connector.h"
#include "data/chat_login.h"
#include "data/player_data.h"
#include "social/chat/user_manager.h"

namespace Drav::Chat {

// The chat identities in the player's saved data.
class PrefsUserDataProvider final : public TesselChat::IUserDataProvider {
 public:
  std::string LoginToCheck() override { return Data::ChatLogin::LoginToCheck(); }
  bool MeetChat(const std::string& id, bool isKnown) override;
  std::string LoginInUrl() override { return Data::ChatLogin::LoginInUrl(); }
  void ClearUserData() override { Data::ChatLogin::ForgetLoginInUrl(); }
  TesselChat::UserModel GetUserData() override;
  std::string Filed(const std::string& name) override { return Data::ChatLogin::FiledOnDevice(name); }
  engine::Task<void> UpdateUserData(TesselChat::UserModel userData) override;
  void TakeName(const std::string& name) override { Data::PlayerData::SetNickName(name); }
};

// Connects without an identity, so that testing a region never sends the player's login. The game still notes which
// chat it met, because that decides which saved data may be copied to the region's server.
class TestConnectionUserDataProvider final : public TesselChat::IUserDataProvider {
 public:
  bool MeetChat(const std::string& id, bool) override { return Data::ChatLogin::Meet(id), true; }
  TesselChat::UserModel GetUserData() override { return {}; }
  engine::Task<void> UpdateUserData(TesselChat::UserModel) override { return {}; }
};

class ChatInitializer : public SingletoneBase<ChatInitializer>, public Connections::IUriConnector {
  CLASS(ChatInitializer, engine::Component)
 public:
  bool IsConnected() const override;
  void Disconnect() override;
  engine::Task<bool> TryConnect(Connections::ConnectionRegionData data, int attempts, int timeout) override;
  bool IsBarring() const override { return m_IsBarring; }
  engine::Task<bool> Connect(Connections::ConnectionRegionData data, float timeout);
  engine::Task<bool> TryConnectWithRegionConector(float timeout);  // waits until the region is known
  static std::string GetPlayerLang();

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  TesselChat::ModuleList Modules(bool forGood) const;
  static void Start(const Connections::ConnectionRegionData& data,
                    std::shared_ptr<TesselChat::IUserDataProvider> provider, const TesselChat::ModuleList& modules);
  static engine::Task<bool> LoggedIn(float timeout);

  int messagesLimit = 5, messagesLimitIntervalMs = 10000;  // more is a flood
  int historyLimit = 50;                                   // messages a conversation
  TesselChat::ModuleList m_Modules, m_TestConnectionModules;
  bool m_IsBarring = false;  // the chat that was tested last has banned the player
};

}  // namespace Drav::Chat
