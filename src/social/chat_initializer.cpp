#include "social/chat_initializer.h"

#include "engine/platform/options.h"
#include "engine/text/localization.h"
#include "foundation/game_settings.h"
#include "foundation/ui/user_id.h"
#include "net/service/network_config.h"
#include "platform/bridge/device.h"
#include "platform/bridge/remote_config.h"
#include "records/remote_settings.h"
#include "social/chat/chat_module.h"
#include "social/chat/clan_module.h"
#include "social/chat/people_modules.h"
#include "social/chat/service_modules.h"

namespace Drav::Chat {

using Connections::ConnectionRegionData;
using Data::ChatLogin, Data::PlayerData;
using ChatClient = TesselChat::Chat;

DESCRIBE(ChatInitializer) { FIELDS(messagesLimit, messagesLimitIntervalMs, historyLimit); }

// ---- The identity ----

bool PrefsUserDataProvider::MeetChat(const std::string& id, bool isKnown) {
  ChatLogin::Meet(id);
  if (ChatLogin::IsProven()) ChatLogin::SettleCheck(isKnown);
  return !ChatLogin::IsInDoubt();
}
TesselChat::UserModel PrefsUserDataProvider::GetUserData() {
  TesselChat::UserModel user;
  user.UserId = PlayerData::GetUserIdentifier();
  user.UserName = PlayerData::GetNickName();
  user.ExtId = PlayerData::GetUserExtId();
  Kelto::Utils::PublicUserId::OnKnown(user.ExtId);
  return user;
}
engine::Task<void> PrefsUserDataProvider::UpdateUserData(TesselChat::UserModel userData) {
  const bool isTrusted = ChatLogin::IsTrusted();
  const std::string ownName = PlayerData::GetNickName();
  PlayerData::SetUserIdentifier(userData.UserId);
  PlayerData::SetUserExtId(userData.ExtId);
  Kelto::Utils::PublicUserId::OnKnown(userData.ExtId);
  if (TesselChat::IsGivenName(userData.UserName, userData.ExtId) && ownName != userData.UserName) {
    try {  // the chat has made up a name for the player, so the client asks it to take his own
      co_await ChatClient::UserManager->UpdateUserName(ownName);
      co_return;
    } catch (const TesselChat::ChatUnreachable& error) {
      engine::LogWarning("The chat hasn't stored the player's name. The next login tries again: {}", error.what());
      co_return;
    } catch (const TesselChat::ChatException& refusal) {
      engine::LogInfo("The player's name won't do in this chat: {}", refusal.what());
    }
  }
  if (isTrusted) PlayerData::SetNickName(userData.UserName);
}

// ---- Start-up ----

void ChatInitializer::OnCreate() {
  if (!RemoveIfSurplus()) SetDontDestroyOnLoad();
}
void ChatInitializer::OnDestroy() {
  if (!IsExists()) ChatClient::Reset();
}

bool ChatInitializer::IsConnected() const { return ChatClient::IsConnected(); }
void ChatInitializer::Disconnect() { ChatClient::Disconnect(); }
std::string ChatInitializer::GetPlayerLang() { return XPlatform::GetLanguageIsoCode(); }

TesselChat::ModuleList ChatInitializer::Modules(bool forGood) const {
  using namespace TesselChat;
  std::map<std::string, std::function<std::string()>> locations{
      {"$GARAGE$", [] { return engine::Translate("key_garage"); }},
      {"$SINGLE_PLAYER$", [] { return engine::Translate("key_singleplayer_game"); }},
  };
  bool mayJoin = RemoteConfig::Get(GameConstants::RC_NAME_CHAT_ENABLE_JOIN_FRIEND,
                                   GameConstants::RC_DEFAULT_CHAT_ENABLE_JOIN_FRIEND);
  ModuleList modules{std::make_shared<FriendsModule>(locations, mayJoin),
                     std::make_shared<ChatModule>(messagesLimit, messagesLimitIntervalMs, historyLimit),
                     std::make_shared<UtilsModule>(false), std::make_shared<UserEditorModule>()};
  if (!forGood) return modules;
  modules.insert(modules.begin() + 1, std::make_shared<BlacklistModule>());
  modules.push_back(std::make_shared<AnalyticsModule>());
  modules.push_back(std::make_shared<ClanModule>());
  return modules;
}

void ChatInitializer::Start(const ConnectionRegionData& data, std::shared_ptr<TesselChat::IUserDataProvider> provider,
                            const TesselChat::ModuleList& modules) {
  ChatClient::Disconnect();
  ChatClient::DetachAllModules();
  std::string endpoint = "wss://" + data.RegionUri + "/ws/";
  if (NetwotkConfig::Current().UseLocalHostServer())
    endpoint = "ws://" + data.RegionUri + ":" + engine::options.Text("chat-port") + "/ws/";
  ChatLogin::GoTo(endpoint);
  ChatClient::Init(endpoint, std::move(provider), modules,
                   RemoteConfig::Get(GameConstants::RC_NAME_CHAT_REGION_CODE, ""), GetPlayerLang());
  ChatClient::IsMobilePlatform = Kiv::GameSettings::IsMobilePlatform();
}

static const TesselChat::SocketManager* Socket() {
  return ChatClient::ConnectionManager ? ChatClient::ConnectionManager->Socket() : nullptr;
}

// Waits for the login. False if the connection fails or the login takes too long. A single long frame counts only as a
// moment, so that a slow start isn't taken for a slow server.
engine::Task<bool> ChatInitializer::LoggedIn(float timeout) {
  co_await engine::Until([] { return Socket() && (Socket()->IsOpen() || Socket()->IsClosed()); });
  double end = engine::loop.Time.Unscaled + double(timeout);
  co_await engine::Until([=] {
    const TesselChat::SocketManager* now = Socket();
    return !now || now->IsClosed() || now->IsConnected() || engine::loop.Time.Unscaled >= end;
  });
  co_return ChatClient::IsConnected();
}

engine::Task<bool> ChatInitializer::TryConnect(ConnectionRegionData data, int, int timeout) {
  if (m_TestConnectionModules.empty()) m_TestConnectionModules = Modules(false);
  Start(data, std::make_shared<TestConnectionUserDataProvider>(), m_TestConnectionModules);
  const bool loggedIn = co_await LoggedIn(float(timeout));
  m_IsBarring = Socket() && Socket()->IsBanned();
  ChatClient::Disconnect();
  co_return loggedIn;
}

engine::Task<bool> ChatInitializer::Connect(ConnectionRegionData data, float timeout) {
  if (m_Modules.empty()) m_Modules = Modules(true);
  Start(data, std::make_shared<PrefsUserDataProvider>(), m_Modules);
  return LoggedIn(timeout);
}

engine::Task<bool> ChatInitializer::TryConnectWithRegionConector(float timeout) {
  double end = engine::loop.Time.Unscaled + double(timeout);
  co_await engine::Until(
      [=] { return RegionConnector::Instance().IsInitialized() || engine::loop.Time.Unscaled >= end; });
  co_await Connect(RegionConnector::Instance().ConnectionData(), timeout);
  co_return IsConnected();
}

}  // namespace Drav::Chat
