#pragma once
// For tests of the client's start and of scene changes: a program without content, a server that answers or doesn't,
// and everything back as it was afterwards.

#include "app/bootstrap.h"
#include "app/content_manager.h"
#include "app/data_transfer.h"
#include "app/loader.h"
#include "app/region_connector.h"
#include "app/services.h"
#include "app/testing_services.h"
#include "app/time_manager.h"
#include "data/game_data.h"
#include "data/text_save_provider.h"
#include "engine/platform/files.h"
#include "platform/bridge/flag_service.h"
#include "testing/folder.h"

namespace Drav::Testing {

struct FakeServer final : Connections::IUriConnector {
  static inline bool Answers = true;
  static inline std::string Asked;  // keys of the regions, in order
  engine::Task<bool> TryConnect(Connections::ConnectionRegionData data, int, int) override {
    Asked += data.RegionKey + " ";
    co_await engine::NextFrame();
    co_return Answers;
  }
  bool IsConnected() const override { return false; }
  void Disconnect() override {}
};

class Client {
 public:
  std::shared_ptr<Data::MemorySaveProvider> Save = std::make_shared<Data::MemorySaveProvider>();
  std::vector<std::string> Dialogs, Toasts;  // what the player was told
  std::function<void()> Press;               // the button of the open dialog

  Client() {
    FreshApplication();
    engine::SetDataFolder(m_Folder.Path);
    engine::content.Clear();
    UseRemoteValues({});
    Data::GameData::UseForTests(Save);
    FakeServer::Answers = true;
    FakeServer::Asked.clear();
    RegionConnector::Instance().SetNetworkerConnector(std::make_unique<FakeServer>());
    services.AskServerTime = []() -> engine::Task<std::optional<int64_t>> {
      co_await engine::NextFrame();
      co_return FakeServer::Answers ? std::optional<int64_t>(1'000'000) : std::nullopt;
    };
    services.ShowInformation = [this](std::string text, std::string, std::function<void()> onPressed) {
      Dialogs.push_back(text);
      Press = onPressed;
    };
    services.ShowToast = [this](std::string text, float) { Toasts.push_back(text); };
  }
  ~Client() {
    engine::world.Quit();
    engine::content.Clear();
    FreshApplication();
  }
  static void UseRemoteValues(Vandor::Yandex::RemoteConfiguration::Flags values) {
    using namespace Vandor::Yandex::RemoteConfiguration;
    RemoteConfigState::Service = std::make_shared<EditorFlagService>();
    RemoteConfigState::Merged = std::move(values);
  }

  template <class F> bool RunUntil(F done, float seconds = 30) {
    for (float time = 0; time < seconds && !done(); time += 0.1f) engine::world.Frame(0.1);
    return done();
  }
  void Run(float seconds) {
    RunUntil([] { return false; }, seconds);
  }
  bool HasDialog() const { return bool(Press); }
  void PressButton() { std::exchange(Press, nullptr)(); }

 private:
  TestFolder m_Folder;
  // There is neither a chat nor a garage.
  engine::Replaced<Connections::IUriConnector*()> m_Probe{RegionConnector::ChatConnector, [] { return nullptr; }};
  engine::Replaced<engine::Task<void>(float)> m_Chat{services.ConnectChat, [](float) { return engine::Task<void>(); }};
  engine::Replaced<void()> m_ChatRoom{services.LeaveLocalChatRoom, [] {}};
  engine::Replaced<engine::Connection(void (*)())> m_Car{services.UserVehicleInitialized,
                                                         [](void (*)()) { return engine::Connection(); }};
};

}  // namespace Drav::Testing
