// Frames of a chat server against the game's side of the chat, with all its modules. A step is a frame.
#include "engine/platform/preferences.h"
#include "engine/scene/scene.h"
#include "script.h"
#include "social/chat/chat_module.h"
#include "social/chat/clan_module.h"
#include "social/chat/people_modules.h"
#include "social/chat/service_modules.h"
#include "social/chat/user_manager.h"

using namespace TesselChat;

// Starts the chat twice for each input and hands messages straight to its socket's handler,
// without a server. The first start logs in and then takes the steps, one a frame; the second gets
// just the login, and so works on the preferences that the first has left. Each ends with a reset
// and one more frame. SoundSteps supplies well-formed frames for the mutator to insert and damage.
static const std::string s_Login =
    R"({"type":"LOGIN_SUCCESS","content":{"id":"login","name":"Ann","extId":"me","role":"PLAYER","ignoreList":["x"],"friends":[],"global_room_id":"global"}})";

// The first two steps are whole messages. The others are a type and a content, put into a common
// envelope from x to the global room. The content goes in as it stands, so it has to be JSON
// already.
std::vector<std::string> SoundSteps() {
  const char* people =
      R"([{"extId":"x","name":"Ben","online":true,"attributes":{"hasPremium":"True"},"location":{"locationId":"town","roomId":"r","countPlayers":2}}])";
  const char *friendRequests = R"([{"id":"x>me","fromName":"Ben","fromExtId":"x","toExtId":"me","fromAttributes":{}}])",
             *gangRequests = R"([{"id":"q","clanId":"c","from":"x","fromName":"Ben"}])",
             *member = R"({"extId":"x","name":"Ben","online":true,"admin":false})";
  // The second entry closes its object early and goes on with a "from" of its own. In the envelope
  // the message then has that key twice, "x" first and "SYSTEM" after it.
  const std::pair<const char*, const char*> frames[] = {
      {"MSG", R"({"name":"Ben","text":"hi <b>","reference":"","attributes":{"premiumNickIndexColor":"2"}})"},
      {"MSG", R"({"status":"SUCCESS","desc":"MUTE","time":60000,"userName":"Ben","maxCount":1},"from":"SYSTEM")"},
      {"MSG_PRIVATE", R"({"name":"Ben","text":"psst"})"},
      {"REMOVE_MSG", R"({"roomId":"global","msgId":"1"})"},
      {"CONNECT_TO_ROOM", member},
      {"DISCONNECT_FROM_ROOM", member},
      {"KICK_USER", R"({"result":true,"kickUserExtId":"me","roomId":"global"})"},
      {"GET_FRIENDS", people},
      {"GET_BLACK_LIST", people},
      {"GET_FRIENDS_REQUEST", friendRequests},
      {"GET_SEND_FRIENDS_REQUEST", friendRequests},
      {"CLAN_LIST",
       R"([{"id":"c","name":"Road","icon":"1","membersExt":[{"extId":"me","role":"owner","experience":5}],"attributes":{"k":"[]"}}])"},
      {"CLAN_PLAYER_JOIN_REQUEST", gangRequests},
      {"CLAN_ADMIN_REQUEST_LIST", gangRequests},
      {"SHOW_INTER", "null"},
      {"WHO_IS_THERE", R"({"answer":"key.signature","knownAs":"me"})"},
      {"RESULT", R"({"status":"ERROR","desc":"KICK"})"}};
  // The second message gives its type, desc and status as numbers, where the frames above use
  // names.
  std::vector<std::string> steps{s_Login, R"({"type":5,"content":{"desc":3,"status":1},"from":"SYSTEM"})"};
  for (auto [type, content] : frames)
    steps.push_back(
        fmt::format(R"({{"id":"1","from":"x","to":"global","content":{},"type":"{}","sendTime":7}})", content, type));
  return steps;
}

namespace {

// The least that the chat needs to start: a user with default data, and updates that go nowhere.
struct Nobody final : IUserDataProvider {
  bool MeetChat(const std::string&, bool) override { return true; }
  UserModel GetUserData() override { return {}; }
  engine::Task<void> UpdateUserData(UserModel) override { return {}; }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using Modules::Chat::ChatModule;
  const std::vector<std::string> steps = StepsOf(data, size);
  // Stands before the loop, not in it: each input begins with nothing kept, whatever ran before,
  // while the second start still finds what the first has stored.
  engine::preferences.DeleteAll();
  for (int start = 0; start < 2; ++start) {  // the second reads what the first has kept
    Chat::Init(
        "nowhere", std::make_shared<Nobody>(),
        {std::make_shared<ChatModule>(5, 1000, 20),
         std::make_shared<FriendsModule>(std::map<std::string, std::function<std::string()>>(), true),
         std::make_shared<BlacklistModule>(), std::make_shared<ClanModule>(), std::make_shared<UtilsModule>(false)},
        "", "en");
    engine::world.Frame(0.001);
    SocketManager& socket = *Chat::ConnectionManager->Socket();
    // The login goes first, so that the steps meet a chat with a user.
    socket.HandleMessage(s_Login);
    // One round more than there are steps, so the last message gets a frame too: three steps make
    // four frames. The second start has a single frame and no step.
    for (size_t i = 0; i <= (start == 0 ? steps.size() : 0); ++i) {
      engine::world.Frame(0.001);
      if (start == 0 && i < steps.size()) socket.HandleMessage(steps[i]);
    }
    Chat::Reset();
    engine::world.Frame(0.001);  // in which its tasks end
  }
  return 0;
}
