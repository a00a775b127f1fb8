#pragma once
// Each chat knows the player by a login that it made for him. Whoever has that is him there, so no other server may
// learn it, and none is forgotten because another chat doesn't know it.
//
// A chat proves who it is. One of an earlier version can't, and any stranger's may pretend to be such a one: it is
// known by its address, and what it gives counts there alone.
#include <string>

namespace Drav::Data {

class ISaveProvider;

class ChatLogin {
 public:
  static void GoTo(const std::string& address);
  static void Meet(const std::string& id);  // the chat there; "" when it can't say who it is
  static bool IsProven() { return s_Chat != s_Address; }
  static bool IsTrusted();       // to know the player's name: it is proven, or the one that he had a login of before
  static std::string Present();  // at the chat that was met last; "" for somebody new there
  static void Keep(const std::string& login);

  // A login from before this chat could say who it is. Earlier versions kept one, and not whose it is; the first chat
  // that knows the player by it gets it. What it needs for that is public, though, so one that he visits gets nothing
  // until he has confirmed that he has played there.
  static std::string Former();      // "" for none
  static void Claim(bool isKnown);  // the chat that was met has said whether it knows that one
  static bool IsInDoubt();
  static void Confirm();

  static std::string ForEarlierChat();  // which has to be told at once; "" for another one, or for nothing
  static void Refuse();                 // it doesn't know that login

  // Under which the save keeps something else of that chat, and the device beside all saves. The oldest chat has the
  // name alone, as in earlier versions.
  static std::string Filed(const std::string& name);
  static std::string FiledOnDevice(const std::string& name);

  // Under which a value of this save goes to the present region's server, where the present chat will be the oldest.
  // "": it is another chat's and stays on the device.
  static std::string KeyOnServer(const ISaveProvider& save, const std::string& key);

 private:
  static bool IsOfOtherChat(const ISaveProvider& save, const std::string& key);
  static std::string FiledIn(const ISaveProvider& save, const std::string& name);
  static inline std::string s_Address = "@", s_Chat;  // s_Chat: its id, or that address
  static inline bool s_MayKnow = true;                // the unclaimed login
};

}  // namespace Drav::Data
