#pragma once
// Small texts that the chat server sends along with a player's name, so that others see it decorated as he does.
#include <string>

#include "engine/loop/task.h"
#include "engine/types/json.h"

namespace TesselChat {
std::string ChatServerAddress();  // the address for HTTP requests to the region's chat server
}

namespace TesselChat::Attributes {

struct ChatAttributesConsts {
  static constexpr const char* KEY_PREMIUM = "hasPremium";                                  // "True" or "False"
  static constexpr const char* KEY_PREMIUM_NICKNAME_INDEX_COLOR = "premiumNickIndexColor";  // a number
};

class ChatAttributesApi {
 public:
  static engine::Task<bool> TryInit();  // waits until the region is known
  // Returns true if the chat server has stored the attribute.
  static engine::Task<bool> SaveUserAttribute(std::string userId, std::string key, std::string value);

 private:
  static constexpr const char* URL_SUFFIX = "/ws/api/v1/websocket";
  static engine::Task<bool> SendPostRequest(engine::JsonValue jsonData);
};

}  // namespace TesselChat::Attributes
