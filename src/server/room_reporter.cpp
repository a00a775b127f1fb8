#include "server/room_reporter.h"

#include <algorithm>
#include <set>
#include <span>

#include "engine/net/http_client.h"
#include "net/service/network_config.h"
#include "net/service/room_news.h"
#include "net/service/service_server_client.h"

namespace Drav {

using Multiplayer::NetworkLogger;
using Peer = Multiplayer::Server::ServerNetworkPeer;

RoomReporter::RoomReporter(Multiplayer::Server::ServerManager& rooms) : m_Rooms(rooms) { Report().Detach(); }

// The chat reads 2 MB. All rooms fit into that, but not everybody whom their hosts may bar: each tells the newest. And
// of many new names some wait for the next time: first of all those of players who only change theirs, then those of
// the latest newcomers, so that a crowd that comes anew all the time hides nobody.
std::vector<RoomNews> RoomReporter::News() const {
  constexpr size_t mostBarred = 1500, mostNewNames = 200;
  size_t barringRooms = 1;
  std::vector<const Multiplayer::Server::PlayerServerView*> newcomers;
  auto isNewcomer = [](const auto* player) { return player->ProvedNames.Id.empty(); };
  for (const auto& lobby : m_Rooms.LobbyController.Lobbies())
    for (const auto& room : lobby->Rooms) {
      barringRooms += !room->Barred().empty();
      std::ranges::copy_if(room->Players, std::back_inserter(newcomers), isNewcomer);
    }
  const auto firstToWait = newcomers.begin() + ptrdiff_t(std::min(newcomers.size(), mostNewNames));
  std::ranges::nth_element(newcomers, firstToWait, {}, &Multiplayer::Server::PlayerServerView::Since);
  const std::set asked(newcomers.begin(), firstToWait);
  size_t ofOthers = mostNewNames - asked.size();
  std::vector<RoomNews> news;
  for (const auto& lobby : m_Rooms.LobbyController.Lobbies())
    for (const auto& room : lobby->Rooms) {
      RoomNews record{.Id = room->Id, .Size = room->MaxPlayers, .Host = room->HostUserId()};
      for (const auto* player : room->Players) {
        record.Players.push_back(player->UserId);
        const bool isRenamed = ofOthers > 0 && !isNewcomer(player) && !player->HasProvedNames();
        ofOthers -= isRenamed;
        if (isRenamed || asked.contains(player)) record.NewNames.push_back(player->Names());
      }
      const std::vector<std::string> barred = room->Barred();
      for (const std::string& userId : std::span(barred).last(std::min(barred.size(), mostBarred / barringRooms)))
        record.Barred[userId] = room->SecondsBarred(userId);
      news.push_back(std::move(record));
    }
  return news;
}

// Who has taken another name meanwhile is asked about again; until then he has the one that the chat gave, so that
// nobody stays who he says by saying something else each time. While the chat is away, and with an earlier one, which
// answers nothing, players have the names that their games give.
bool RoomReporter::TakeNames(const std::vector<RoomNews>& told, const std::string& answer) {
  std::vector<PlayerNames> his;  // in the order of the question
  const std::optional<engine::JsonValue> json = engine::ParseJson(answer);
  const bool isAnswered = json && json->IsList() && engine::FromJson(his, *json, engine::PlainFormat);
  auto next = his.begin();
  for (const RoomNews& room : told)
    for (const PlayerNames& given : room.NewNames) {
      if (isAnswered && next == his.end()) return true;
      const PlayerNames& names = isAnswered ? *next++ : given;
      auto* player = m_Rooms.LobbyController.FindPlayer(given.Id);
      if (!player || !player->Room) continue;
      const PlayerNames claimed = player->Names();
      const bool isLate = claimed != given;
      if (isLate && (!isAnswered || !player->ProvedNames.Id.empty())) continue;
      player->AskedNames = isLate && claimed != names ? claimed : PlayerNames();
      player->ProvedNames = isAnswered ? names : PlayerNames();
      const bool isNew = !player->Shows(names);
      if (isNew) {
        player->SetNames(player->CustomProperties, names);
        player->Room->SendToOthers(*player,
                                   Peer::RoomEventUserPropertiesChanged(player->UserId, player->CustomProperties));
      }
      player->Room->RenameScores(*player);
      if (names == given || isLate) continue;
      // His game, too, has to know better. All else is its own to say, and may be newer there.
      Multiplayer::PropertyContainer known({{std::string(Multiplayer::Keys::PROPERTY_PLAYER_USER_ID), player->UserId}});
      player->SetNames(known, names);
      m_Rooms.Answer(player->ClientId, Peer::RoomEventUserPropertiesChanged(player->UserId, known));
    }
  return isAnswered;
}

engine::Task<void> RoomReporter::Report() {
  constexpr double look = 0.1, longestPause = 2, pauseAfterFailure = 2, bytesPerSecond = 1e6;
  const std::string url = NetwotkConfig::Current().GetChatApiServerInternalRoomsFullUrl();
  std::string told;
  bool isTold = true, knowsPlayers = false;
  for (double next = 0;; co_await engine::Delay(look, engine::Clock::Real)) {
    const std::vector<RoomNews> rooms = News();
    std::string news = engine::Save(rooms, engine::PlainFormat);
    const bool isQuestion =
        knowsPlayers && std::ranges::any_of(rooms, [](const RoomNews& room) { return !room.NewNames.empty(); });
    if (engine::loop.Time.Real < next && (!isTold || (news == told && !isQuestion))) continue;
    told = std::move(news);
    const engine::HttpAnswer answer =
        co_await engine::Fetch({url, "POST", told, ServiceServer::Client::ServiceServer::Headers()});
    const bool wasTold = std::exchange(isTold, answer.Result == engine::HttpResult::Success);
    if (wasTold && !isTold)  // once, however long it lasts
      NetworkLogger::LogWarning("[RoomReporter] The chat isn't told who is in which room: {}", answer.Error);
    knowsPlayers = TakeNames(rooms, isTold ? answer.Body : "");
    if (isTold) co_await engine::Delay(double(told.size()) / bytesPerSecond, engine::Clock::Real);
    next = engine::loop.Time.Real + (isTold ? longestPause : pauseAfterFailure);
  }
}

}  // namespace Drav
