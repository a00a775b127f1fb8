#include "server/room_reporter.h"

#include "engine/net/http_client.h"
#include "net/service/network_config.h"
#include "net/service/room_news.h"
#include "net/service/service_server_client.h"

namespace Drav {

using Multiplayer::NetworkLogger;
using Peer = Multiplayer::Server::ServerNetworkPeer;

RoomReporter::RoomReporter(Multiplayer::Server::ServerManager& rooms) : m_Rooms(rooms) { Report().Detach(); }

// The chat takes no more than 4 MB at once. So when the names take 1 MB, those of the other rooms wait for the next
// news, which begins with them. Their turn comes even if players in the first rooms claim new names all the time.
std::vector<RoomNews> RoomReporter::News(size_t firstNamed, size_t& nextNamed) const {
  constexpr size_t mostNames = 1000000;
  size_t names = 0;
  nextNamed = 0;
  std::vector<RoomNews> news;
  for (const auto& lobby : m_Rooms.LobbyController.Lobbies())
    for (const auto& room : lobby->Rooms) {
      const bool isNamed = news.size() >= firstNamed && names < mostNames;
      if (isNamed) nextNamed = news.size() + 1;
      RoomNews record{.Id = room->Id, .Size = room->MaxPlayers, .Host = room->HostUserId(), .Barred = room->Barred()};
      for (const auto* player : room->Players) {
        record.Players.push_back(player->UserId);
        if (!isNamed || player->IsAnswered) continue;
        record.NewNames.push_back(player->Claimed);
        names += engine::Save(player->Claimed, engine::PlainFormat).size();
      }
      news.push_back(std::move(record));
    }
  if (nextNamed == news.size()) nextNamed = 0;
  return news;
}

// Players have the names that their games claim while the chat is away, and with a chat of an earlier version, which
// sends none.
void RoomReporter::TakeNames(const std::vector<RoomNews>& told, const std::string& answer) {
  std::vector<PlayerNames> real;  // in the order in which the chat was asked
  const std::optional<engine::JsonValue> json = engine::ParseJson(answer);
  const bool isAnswered = json && json->IsList() && engine::FromJson(real, *json, engine::PlainFormat);
  auto next = real.begin();
  for (const RoomNews& room : told)
    for (const PlayerNames& asked : room.NewNames) {
      if (isAnswered && next == real.end()) return;
      const PlayerNames names = isAnswered ? *next++ : PlayerNames();
      auto* player = m_Rooms.LobbyController.FindPlayer(asked.Id);
      if (!player || !player->Room) continue;
      const PlayerNames before = player->Names();
      const bool isFirst = player->Proved.Id.empty();
      player->Proved = names;
      player->IsAnswered = isAnswered && player->Claimed == asked;
      if (player->Names() != before)
        player->Room->SendToOthers(*player,
                                   Peer::RoomEventUserPropertiesChanged(player->UserId, player->PublicProperties()));
      if (!isAnswered) continue;
      if (isFirst) player->Room->RenameInLists(*player);
      if (names == asked || !player->IsAnswered) continue;
      // His game is told his real names, too. It isn't sent his other properties, as its own may be newer.
      Multiplayer::PropertyContainer known({{std::string(Multiplayer::Keys::PROPERTY_PLAYER_USER_ID), player->UserId}});
      player->SetNames(known, names);
      m_Rooms.ServerNetworkPeer.EnqueueCommand(player->ClientId,
                                               Peer::RoomEventUserPropertiesChanged(player->UserId, known));
    }
}

engine::Task<void> RoomReporter::Report() {
  constexpr double look = 0.1, longestPause = 2, bytesPerSecond = 1e6;
  const std::string url = NetwotkConfig::Current().GetChatApiServerInternalRoomsFullUrl();
  std::string told;
  bool isTold = true;
  size_t firstNamed = 0, nextNamed = 0;
  for (double next = 0;; co_await engine::Delay(look, engine::Clock::Real)) {
    const std::vector<RoomNews> rooms = News(firstNamed, nextNamed);
    std::string news = engine::Save(rooms, engine::PlainFormat);
    if (engine::loop.Time.Real < next && (!isTold || news == told)) continue;
    told = std::move(news);
    firstNamed = nextNamed;
    const engine::HttpAnswer answer =
        co_await engine::Fetch({url, "POST", told, ServiceServer::Client::ServiceServer::Headers()});
    const bool wasTold = std::exchange(isTold, answer.Result == engine::HttpResult::Success);
    if (wasTold && !isTold)  // once, however long it lasts
      NetworkLogger::LogWarning("[RoomReporter] The chat isn't told who is in which room: {}", answer.Error);
    TakeNames(rooms, isTold ? answer.Body : "");
    if (isTold) co_await engine::Delay(double(told.size()) / bytesPerSecond, engine::Clock::Real);
    next = engine::loop.Time.Real + longestPause;
  }
}

}  // namespace Drav
