// Frames and requests of three players against the chat server. Whatever they send, all that it sends is JSON of a
// bounded length, and after a restart it has the same gangs.
// A step is who sends it, then a frame, or a path with a body behind a blank, or nothing: then he connects anew.
#include "engine/net/token.h"
#include "engine/platform/options.h"
#include "script.h"
#include "server/chat/testing.h"

using namespace ChatHost;
using Testing::Player;

// Runs each input against a new chat rig with three connected players. A step's first byte chooses
// the player, its placeholders are replaced by ids that exist just in this run, and the rest is
// sent as a frame, sent as a request, or, if nothing is left, makes him reconnect. The server gets
// a step of its own after each. At the end all frames the players received are checked, and the
// list of gangs is compared before and after a restart.
static const std::string s_AllGangs = "/quenda2-ws/api/v1/websocket/clans";

// Gives every step to each of the three players by putting 0, 1 or 2 before it: 7 + 28 steps
// become 105. The empty step is then a lone digit, which StepsOf keeps, as it drops only steps
// without a byte.
std::vector<std::string> SoundSteps() {
  std::vector<std::string> steps{
      R"(/ws/api/v1/websocket/user/attribute {"userId":"$LOGIN","key":"hasPremium","value":"True"})",
      R"(/quenda2-ws/api/v1/websocket/clan/attribute {"clanId":"$GANG","key":"tournaments_history","value":"[]"})",
      R"(/rest/v1/public/leaderboard/save {"leaderboardName":"b_1","userName":"n","userId":"$ID","points":7,"avatarUrl":null})",
      "/rest/v1/public/leaderboard/b_1/top?limit=2",
      "/rest/v1/public/leaderboard/b_1/position?userId=$ID",
      "/rest/v1/public/leaderboard/b_1/player?userId=$ID",
      ""};
  // The contents are pasted unescaped into an envelope addressed to $NEXT. MSG uses this to close
  // its object and add a second "to", the room r.
  const std::pair<const char*, const char*> frames[] = {
      {"PING_PONG", "null"},
      {"UPDATE_USER_INFO", R"({"userName":"Anna"})"},
      {"CHECK_OBSCENT", R"("a word")"},
      {"MSG_PRIVATE", R"({"text":"psst"})"},
      {"MSG", R"({"text":"hello"},"to":"r")"},
      {"CONNECT_TO_ROOM", R"({"roomId":"r","maxPlayers":"2"})"},
      {"CONNECT_TO_ROOM", R"({"roomId":"$GANG"})"},
      {"DISCONNECT_FROM_ROOM", R"({"roomId":"r"})"},
      {"KICK_USER", R"({"roomId":"r","kickUserExtId":"$NEXT"})"},
      {"REPORT_USER", R"({"roomId":"r","userExtId":"$NEXT","desc":"rude","msgId":"1"})"},
      {"CHANGE_LOCATION", R"({"locationId":"town","roomId":"r","name":"Room"})"},
      {"SEND_FRIENDS_REQUEST", "null"},
      {"ACCEPT_FRIENDS_REQUEST", R"({"requestId":"$LAST>$OWN"})"},
      {"DECLINE_FRIENDS_REQUEST", R"({"requestId":"$LAST>$OWN"})"},
      {"REMOVE_SEND_FRIENDS_REQUEST", R"({"requestId":"$OWN>$NEXT"})"},
      {"REMOVE_FRIEND", R"({"userExtId":"$NEXT"})"},
      {"ADD_BLACK_LIST", R"({"userExtId":"$LAST"})"},
      {"REMOVE_BLACK_LIST", R"({"userExtId":"$LAST"})"},
      {"CLAN_CREATE", R"({"clanName":"Road","clanDesc":"We drive.","clanTag":"RD","clanIcon":"1"})"},
      {"CLAN_JOIN_REQUEST", R"({"clanId":"$GANG"})"},
      {"CLAN_REMOVE_JOIN_REQUEST", R"({"clanId":"$GANG"})"},
      {"CLAN_LEAVE", R"("")"},
      {"CLAN_ADD_XP", R"({"xp":2000000000})"},
      {"CLAN_ADMIN_REQUEST_ACCEPT", R"({"requestId":"$REQUEST"})"},
      {"CLAN_ADMIN_REQUEST_DECLINE", R"({"requestId":"$REQUEST"})"},
      {"CLAN_ADMIN_KICK", R"({"userId":"$NEXT"})"},
      {"CLAN_ADMIN_UPDATE_DESCRIPTION", R"({"clanDesc":"Fast."})"},
      {"CLAN_ADMIN_TRANSFER_OWNERSHIP", R"({"newOwnerExtId":"$NEXT"})"}};
  for (auto [type, content] : frames)
    steps.push_back(fmt::format(R"({{"to":"$NEXT","content":{},"type":"{}","requestId":"q"}})", content, type));
  std::vector<std::string> ofEach;
  for (const char* who : {"0", "1", "2"})
    for (const std::string& step : steps) ofEach.push_back(who + step);
  return ofEach;
}

// An empty list gives an empty id, so the placeholder vanishes and the server is asked about a
// gang or request without a name.
static std::string FirstId(const engine::JsonValue& list) {
  return list.Size() ? list.Items()[0]["id"].AsString() : "";
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::vector<std::string> steps = StepsOf(data, size);
  engine::options.Set("content", "content");
  Testing::ChatRig chat;
  Player* players[] = {&chat.Connect(), &chat.Connect(), &chat.Connect()};
  for (std::string& step : steps) {
    // Any byte will do, so damage to it still chooses a player: '0' is 48, and 48 % 3 = 0. There
    // is a first byte, since StepsOf gives no empty steps.
    const size_t who = uint8_t(step[0]) % 3;
    // A reference to the place in the array, so that a new connection takes the place of the old
    // one for all later steps.
    Player*& he = players[who];
    step.erase(0, 1);
    // The others are named in relation to the sender: for player 2, $NEXT is player 0 and $LAST is
    // player 1. The same script thus works whoever sends it.
    Fill(step, "$OWN", he->ExtId);
    Fill(step, "$NEXT", players[(who + 1) % 3]->ExtId);
    Fill(step, "$LAST", players[(who + 2) % 3]->ExtId);
    Fill(step, "$LOGIN", he->Login);
    Fill(step, "$ID", engine::Fingerprint(he->Login));
    // Looked up at the moment of sending, in the newest list that this player was sent, since
    // gangs come and go with the steps before.
    if (step.find("$GANG") != step.npos) Fill(step, "$GANG", FirstId(he->Last(TypeMessage::CLAN_LIST)));
    if (step.find("$REQUEST") != step.npos)
      Fill(step, "$REQUEST", FirstId(he->Last(TypeMessage::CLAN_ADMIN_REQUEST_LIST)));
    if (step.empty()) {
      chat.HangUp(*he);
      he = &chat.Connect(std::string(he->Login));
    } else if (step.starts_with('/')) {
      // Without a blank, find gives npos, and min makes that the whole step: all path and no body.
      // Otherwise the body keeps its leading blank, which JSON allows: "/a {}" becomes "/a" and "
      // {}".
      const size_t blank = std::min(step.find(' '), step.size());
      const engine::HttpReply reply =
          chat.Http(step.substr(0, blank), step.substr(blank), {{"Authorization", "Bearer " + he->Login}});
      // Refusals below 500 are fine for damaged input. A body may be missing, but if there is one
      // it has to parse.
      Require(reply.Status < 500 && (reply.Body.empty() || engine::ParseJson(reply.Body)),
              "a request is answered or refused");
    } else {
      chat.Send(*he, step);
    }
    chat.Step();
  }
  // Goes through the rig's own players, because the three pointers above know just the latest
  // connection of each.
  for (const Player& player : chat.Players)
    for (const engine::Packet& frame : player.Frames)
      Require(frame.Encoded().size() < 32 * 1024 && engine::ParseJson(Player::TextOf(frame)),
              "frames are short and sound");
  // Compared as text, so the order of the gangs and of their members has to survive the restart as
  // well as their values.
  const std::string gangs = chat.Http(s_AllGangs, "").Body;
  chat.Restart();
  Require(chat.Http(s_AllGangs, "").Body == gangs, "the gangs outlive a restart");
  return 0;
}
