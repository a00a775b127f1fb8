#pragma once
// Each chat knows the player by a login that it made for him. Whoever has that is him there, so no other server may
// learn it, and none is forgotten because another chat doesn't know it.
#include <string>

namespace Drav::Data {

class ISaveProvider;

class ChatLogin {
 public:
  static std::string Present();  // at the chat that was met last; "" for somebody new there
  static void Keep(const std::string& login);

  // Earlier versions kept one login, and not whose it is. The first chat that knows the player by it gets it.
  static std::string Unclaimed();
  static void Meet(const std::string& chat, const std::string& knownAs);  // the player's external id there, or ""

  // Under which the device keeps something else of that chat. The oldest chat has the name alone, as in earlier
  // versions.
  static std::string Filed(const std::string& name);

  // Whether a value of this save has to stay on the device when the others go to the present region's server.
  static bool IsOfOtherChat(const ISaveProvider& save, const std::string& key);

 private:
  static inline std::string s_Chat;  // its id
};

}  // namespace Drav::Data
