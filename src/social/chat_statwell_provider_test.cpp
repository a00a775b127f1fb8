#include "social/chat_statwell_provider.h"

#include "app/region_connector.h"
#include "platform/bridge/flag_service.h"
#include "platform/bridge/remote_config.h"
#include "social/testing.h"

namespace {

struct AnyRegion final : Drav::Connections::IUriConnector {
  bool IsConnected() const override { return false; }
  void Disconnect() override {}
  engine::Task<bool> TryConnect(Drav::Connections::ConnectionRegionData, int, int) override { co_return true; }
};

}  // namespace

TEST_CASE("analytics wait for the chat, and then arrive in order: events before attributes") {
  using namespace Vandor::Yandex::RemoteConfiguration;
  using TesselChat::Content, TesselChat::TypeMessage;
  Drav::Chat::Testing::ChatWorld world;
  std::vector<std::string> heard;
  world.Server->OnAnalytics.Add([&](const TesselChat::Message& report) {
    const engine::JsonValue& attributes = report.Content["attributes"];
    if (report.Type == TypeMessage::EVENT)
      heard.push_back(engine::WriteJson(report.Content));
    else if (attributes.Find("car"))
      heard.push_back(attributes["car"].AsString() + (attributes["touch"].AsBool() ? " touch" : ""));
  });

  Kelto::Statwell::ChatStatwellProvider provider;
  provider.Init();
  provider.SetUserAttributes(Content({{"touch", true}}));
  provider.SetUserAttribute("car", "saloon");
  provider.SendEvent("shop_open", engine::JsonValue::Record());
  provider.SendEvent("car_buy", Content({{"price", 900}}));
  REQUIRE(world.Login());
  CHECK(heard.empty());  // no region is chosen yet

  auto& regions = Drav::Connections::RegionConnector::Instance();
  // To test a region, the chat would end its present connection.
  engine::Replaced probe(Drav::RegionConnector::ChatConnector, [] { return nullptr; });
  regions.SetNetworkerConnector(std::make_unique<AnyRegion>());
  RemoteConfigState::Service = std::make_shared<EditorFlagService>();
  Drav::RemoteConfig::Fetch();
  regions.TryConnect().Detach();
  REQUIRE(world.StepUntil([&] { return heard.size() == 4; }));
  provider.SendEvent("late", {});
  REQUIRE(world.StepUntil([&] { return heard.size() == 5; }));
  CHECK(heard == std::vector<std::string>{R"({"eventName":"shop_open"})",
                                          R"({"eventName":"car_buy","parameters":{"price":900}})", "saloon",
                                          "saloon touch", R"({"eventName":"late"})"});
}
