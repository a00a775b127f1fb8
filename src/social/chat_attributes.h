#pragma once
// The small texts that the chat server hands out with a player, so that others see his name decorated as he does.
#include <string>

#include "engine/loop/task.h"
#include "engine/types/json.h"

namespace TesselChat {
std::string ChatServerAddress();  // for what the region's chat server is asked over HTTP
}

namespace TesselChat::Attributes {

struct ChatAttributesConsts {
  static constexpr const char* KEY_PREMIUM = "hasPremium";                                  // "True" or "False"
  static constexpr const char* KEY_PREMIUM_NICKNAME_INDEX_COLOR = "premiumNickIndexColor";  // a number
};

class ChatAttributesApi {
 public:
  static engine::Task<bool> TryInit();  // waits until the region is known
  // True: the chat has it.
  static engine::Task<bool> SaveUserAttribute(std::string userId, std::string key, std::string value);

 private:
  static constexpr const char* URL_SUFFIX = "/ws/api/v1/websocket";
  static engine::Task<bool> SendPostRequest(engine::JsonValue jsonData);
};

}  // namespace TesselChat::Attributes
