#pragma once
// The logins by which chats know the player. Each chat makes a login for him, and anybody who has it can pass for him
// there. So the game sends a login only to the chat that made it, and keeps it even if another chat doesn't know it.
//
// A chat greets with proof of its id, and the login is filed under that. A chat of an earlier version greets plainly,
// and a stranger's chat can pretend to be one. So its login is filed under its address, and counts only there.
#include <string>

namespace Drav::Data {

class ISaveProvider;

class ChatLogin {
 public:
  // The game connects to the chat at this address. Then the chat greets: with proof of its id, or plainly, which is "".
  static void GoTo(const std::string& address);
  static void Meet(const std::string& id);
  static bool IsProven() { return s_Chat != s_Address; }
  static bool IsTrusted();       // the chat may tell the player's name: it has proved its id, or has his oldest login
  static std::string Present();  // the player's login at the chat that was met last; "" if he is new there
  static void Keep(const std::string& login);

  // Earlier versions kept one login, without noting which chat had made it. The first chat that knows its fingerprint
  // gets it. A stranger's chat could lie, so on a server that the player visits, the game asks him, too.
  static std::string Former();             // that login, or the one from this chat's plain greetings; "" for none
  static void SettleFormer(bool isKnown);  // the chat has said whether it knows the player by it
  static bool MustAskPlayer();
  static void Confirm();  // he has played there

  static std::string ForPlainGreeting();  // the login that the address names; "" for none
  static void Refuse();                   // the chat doesn't know that login

  // Returns the key of other data that belongs to the present chat, such as its cups. FiledOnDevice is for data that
  // the device keeps outside the saves, such as conversations. The oldest chat uses the plain name, as in earlier
  // versions.
  static std::string Filed(const std::string& name);
  static std::string FiledOnDevice(const std::string& name);

  // When a save moves to a server, the chat there becomes its oldest. This is the new key of a value, or "" if it
  // belongs to another chat and stays on the device.
  static std::string KeyOnServer(const ISaveProvider& save, const std::string& key);

 private:
  static bool IsOfOtherChat(const ISaveProvider& save, const std::string& key);
  static std::string FiledIn(const ISaveProvider& save, const std::string& name);
  static inline std::string s_Address = "@", s_Chat;  // s_Chat is the id of the present chat, or its address
  static inline bool s_IsUnknown = false;             // the present chat has said that it doesn't know the player
};

}  // namespace Drav::Data
