#include "social/clans/nickname_manager.h"

#include <charconv>

#include "economy/privileges.h"
#include "engine/text/unicode.h"
#include "engine/ui/typeset.h"
#include "foundation/text_helper.h"
#include "social/chat/user_manager.h"
#include "social/chat_attributes.h"
#include "social/clans/clan_manager.h"
#include "social/clans/client_attributes.h"

namespace Kelto::Nickname {

using Drav::Clans::ClanManager;
using TesselChat::Attributes::ChatAttributesConsts;

static const TesselChat::UserModel* ClientUser() {
  auto& manager = TesselChat::Chat::UserManager;
  return manager ? &manager->GetUser() : nullptr;
}

bool NicknameManager::IsThisPlayer(const std::string& extId) {
  const TesselChat::UserModel* user = ClientUser();
  return user && user->ExtId == extId;
}

void NicknameManager::LogAttributes(const std::string& userName, const Attributes* attributes) {
  if (!attributes || attributes->empty())
    return engine::LogInfo("[NicknameManager] User: {} | No attributes", userName);
  for (auto& [key, value] : *attributes)
    engine::LogInfo("[NicknameManager] User: {} | Attribute - Key: {}, Value: {}", userName, key, value);
}

static std::string AddPremium(std::string name, const NicknameManager::Attributes& attributes) {
  auto premium = attributes.find(ChatAttributesConsts::KEY_PREMIUM);
  if (premium == attributes.end() || engine::ToLower(engine::Trim(premium->second)) != "true") return name;
  auto color = attributes.find(ChatAttributesConsts::KEY_PREMIUM_NICKNAME_INDEX_COLOR);
  if (color != attributes.end()) {
    std::string_view text = engine::Trim(color->second);
    int index = -1;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), index);
    if (error == std::errc() && end == text.data() + text.size() && index >= 0)
      name = Kelto::Utils::TextHelper::MarkupColorText(name, Drav::PrivilegePremiumHelper::GetColorTextPremium(index));
  }
  return Drav::PrivilegePremiumHelper::GetSpriteTextPremium() + " " + name;
}

std::string NicknameManager::GetModifiedNickname(const std::string& extId, const std::string& userName,
                                                 const Attributes* attributes, bool tryAddClanTag) {
  if (extId.empty()) return userName;
  // The player's own attributes are known here before the chat server has them.
  if (IsThisPlayer(extId)) attributes = &TesselChat::Attributes::ClientAttributesController::ClientAttributes;
  std::string name = attributes ? AddPremium(userName, *attributes) : userName;
  ClanManager* clans = tryAddClanTag ? ClanManager::Instance() : nullptr;
  if (auto clan = clans ? clans->GetClanByMemberExtId(extId) : nullptr; clan && clan->IsValid())
    name = engine::ui::Escaped(clan->TagInBrackets()) + " " + name;
  return name;
}

std::string NicknameManager::GetClientModifiedNickname() {
  const TesselChat::UserModel* user = ClientUser();
  return user ? GetModifiedNickname(user->ExtId, engine::ui::Escaped(user->UserName)) : std::string();
}
std::string NicknameManager::GetClientNickname() {
  const TesselChat::UserModel* user = ClientUser();
  return user ? user->UserName : std::string();
}

}  // namespace Kelto::Nickname
