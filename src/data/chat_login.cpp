#include "data/chat_login.h"

#include "data/game_data.h"
#include "records/save_keys.h"

namespace Drav::Data {

// A chat's login stands under the first key and the chat's id. The bare key, where earlier versions look, holds the
// oldest login; the second key says which chat's that is.
static const std::string s_Login = GameConstants::SAVE_KEY_PLAYER_IDENTIFIER,
                         s_Owner = GameConstants::SAVE_KEY_PLAYER_IDENTIFIER_OWNER;

static std::string Read(const std::string& key) { return GameData::Current().GetString(key, ""); }
static void Write(const std::string& key, const std::string& text) { GameData::Current().SetString(key, text); }

std::string ChatLogin::Unclaimed() { return Read(s_Owner).empty() ? Read(s_Login) : ""; }
std::string ChatLogin::Present() { return s_Chat.empty() ? Unclaimed() : Read(s_Login + s_Chat); }

void ChatLogin::Keep(const std::string& login) {
  if (!s_Chat.empty()) Write(s_Login + s_Chat, login);
  if (const std::string unclaimed = Unclaimed(); !Read(s_Owner).empty() || (!unclaimed.empty() && unclaimed != login))
    return;
  Write(s_Login, login);
  Write(s_Owner, s_Chat);
}

void ChatLogin::Meet(const std::string& chat, const std::string& knownAs) {
  s_Chat = chat;
  const std::string unclaimed = Unclaimed();
  const bool isKnown = !knownAs.empty() && knownAs == Read(GameConstants::SAVE_KEY_PLAYER_EXT_ID);
  if (isKnown && !unclaimed.empty() && Present().empty()) Keep(unclaimed);
}

std::string ChatLogin::Filed(const std::string& name) {
  const std::string owner = Read(s_Owner);
  return owner.empty() || owner == s_Chat ? name : name + "_" + s_Chat;
}

bool ChatLogin::IsOfOtherChat(const ISaveProvider& save, const std::string& key) {
  if (!key.starts_with(s_Login) || key == s_Login + s_Chat) return false;
  const std::string owner = save.GetString(s_Owner, "");
  return (key != s_Login && key != s_Owner) || (!owner.empty() && owner != s_Chat);
}

}  // namespace Drav::Data
