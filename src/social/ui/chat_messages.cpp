#include "social/ui/chat_messages.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/text/localization.h"
#include "social/clans/clan_manager.h"
#include "social/clans/nickname_manager.h"
#include "social/ui/chat_dialogs.h"

namespace TesselChat::Modules::Chat::UI {

using Drav::Clans::ClanManager;
using namespace TesselChat::UI;

DESCRIBE(ChatLine) { FIELDS(placeholder, adminIndicator, UserColor, OutUserColor, content); }
DESCRIBE(ChatLogItemController) {}
DESCRIBE(MessageItemController) {
  FIELDS(menuTarget, selectionOutline);
  METHOD(ShowMenu);
}
DESCRIBE(SystemMessageItemController) { FIELD(content); }

bool IsFromIgnored(const ChatEntry& entry) { return entry.Type == TypeMessage::MSG && IsIgnored(entry.From); }

void ChatLine::Write(bool isAdmin, const std::string& userName, const UserMessage& message) {
  const uint32_t tint = (message.IsOut ? OutUserColor : UserColor).Value;  // red is the lowest byte
  std::string color = fmt::format("{:02X}{:02X}{:02X}", tint & 255, tint >> 8 & 255, tint >> 16 & 255);
  content->Show(engine::FormatText(placeholder, isAdmin ? adminIndicator : "", color, userName,
                                   engine::ui::Escaped(message.Text)));
}

// ---- A player's words ----

void MessageItemController::SetMessage(const ChatEntry& chatMessage, engine::ui::Tint containerColor) {
  _message = chatMessage;
  const UserMessage* words = WordsOf(_message);
  if (!words) return;
  Get<engine::ui::Plate>()->SetFill(containerColor);
  const std::string &from = _message.From, &room = _message.To;
  if (ClanManager* clans = ClanManager::Instance())
    Write(clans->IsOwnerInClan(room, from), DecoratedName(from, words->Name, words->Attributes), *words);
  else
    Write(ChatClient::GetModule<ChatModule>().GetUser(room, from).IsAdmin, engine::ui::Escaped(words->Name), *words);
  _isMenuEnabled = !words->IsOut && _message.Type != TypeMessage::MSG_PRIVATE;
  menuTarget->SetActive(_isMenuEnabled);
}

void MessageItemController::ShowMenu() {
  if (!_isMenuEnabled) return;
  const std::string &from = _message.From, &room = _message.To;
  PlayerMenu menu(*this);
  if (!IsFriend(from)) menu.Add("chat_add_to_friend", [this] { AddFriend(); });
  menu.AddIgnoring(from, [this] { AddBlacklist(); }, [this] { RemoveBlacklist(); });
  menu.AddNegative("chat_report", [this] { Report(); });
  if (ClanManager* clans = ClanManager::Instance(); clans && clans->IsClanChatRoom(room)) {
    if (clans->IsOwner()) menu.AddNegative("key_exclude", [this] { ExcludeClanMember(); });
  } else if (ChatClient::GetModule<ChatModule>().GetUser(room, ChatClient::UserManager->GetUser().ExtId).IsAdmin) {
    menu.AddNegative("chat_kick", [this] { KickUser(); });
  }
  selectionOutline->SetActive(true);
  menu.Show(*menuTarget, [this] { selectionOutline->SetActive(false); });
}

void MessageItemController::AddFriend() {
  TellOutcome(ChatClient::GetModule<FriendsModule>().SendFriendRequest(_message.From),
              TextAbout("chat_friend_asked", WordsOf(_message)->Name))
      .Detach();
}
void MessageItemController::AddBlacklist() {
  ChatDialog::New<Blacklist::UI::AddBlacklistDialogController>().Show({_message.From, WordsOf(_message)->Name});
}
void MessageItemController::RemoveBlacklist() {
  TellFailure(ChatClient::GetModule<BlacklistModule>().RemoveBlacklist(_message.From)).Detach();
}
void MessageItemController::Report() { ChatDialog::New<ReportDialogController>().Show(_message); }
void MessageItemController::KickUser() {
  TellFailure(ChatClient::GetModule<ChatModule>().KickUser(_message.From, _message.To)).Detach();
}
void MessageItemController::ExcludeClanMember() {
  if (ClanManager* clans = ClanManager::Instance()) clans->ExcludeMember(_message.From);
}

// ---- The server's notices ----

void SystemMessageItemController::SetMessage(const ChatEntry& chatMessage) {
  auto* notice = dynamic_cast<const SystemMessage*>(chatMessage.Content.get());
  if (!notice) return;
  std::string name = engine::ui::Escaped(notice->UserName);
  switch (notice->Description) {
    case SystemDescType::MUTE: return content->ShowTerm("chat_system_mute_placeholder", notice->Time / 60000);
    case SystemDescType::OBSCENT: return content->ShowTerm("chat_system_obscent");
    case SystemDescType::REPORT:
      if (notice->MaxCount == 0) return content->ShowTerm("chat_report_sent");
      return content->ShowTerm("chat_system_report_placeholder", name, notice->MaxCount);
    case SystemDescType::KICK:
      if (Kelto::Nickname::NicknameManager::IsThisPlayer(notice->UserExtId))
        return content->ShowTerm("chat_system_report_kick");
      return content->ShowTerm("chat_system_user_kicked_placeholder", name);
    case SystemDescType::REPORT_REPEATED: return content->ShowTerm("chat_report_sent", name);
    case SystemDescType::REPORT_LIMIT: return content->ShowTerm("chat_system_report_limit", name);
    case SystemDescType::FLOOD: return content->ShowTerm("chat_system_flood");
  }
}

// ---- Colours ----

engine::Color UsersColors::GetUserColor(const std::string& extId) {
  if (auto known = UserColors.find(extId); known != UserColors.end()) return known->second;
  constexpr int patience = 200;  // after so many tries, it takes any bright colour
  for (int attempt = 0;; ++attempt) {
    auto part = [] { return engine::random.Range(0.f, 1.f); };
    engine::Color color{part(), part(), part(), 1};
    if (!IsColorTooDark(color) && (attempt >= patience || !IsColorTooSimilar(color))) return UserColors[extId] = color;
  }
}
bool UsersColors::IsColorTooSimilar(const engine::Color& color) {
  return std::ranges::any_of(UserColors, [&](auto& user) {
    const engine::Color& other = user.second;
    return std::max({std::abs(other.r - color.r), std::abs(other.g - color.g), std::abs(other.b - color.b)}) <
           ColorStep;
  });
}
bool UsersColors::IsColorTooDark(const engine::Color& color) {
  return std::max({color.r, color.g, color.b}) < MinColorValue;
}

}  // namespace TesselChat::Modules::Chat::UI
