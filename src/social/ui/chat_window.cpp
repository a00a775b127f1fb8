#include "social/ui/chat_window.h"

#include <algorithm>

#include "clans/clan_manager.h"
#include "clans/nickname_manager.h"
#include "engine/input/input.h"
#include "engine/text/date.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/ui/events.h"
#include "foundation/text_helper.h"
#include "foundation/ui/popup_controller.h"
#include "garage/ui_garage_controller.h"
#include "level/ui/ui_manager.h"
#include "social/chat/service_modules.h"
#include "social/ui/chat_dialogs.h"

namespace TesselChat::Modules::Chat::UI {

using Drav::Clans::ClanManager;
using engine::FormatText;
using engine::Translate;
using Kelto::Nickname::NicknameManager;
using TesselChat::UI::TellFailure;

DESCRIBE(MessageItemController) {
  FIELDS(m_Content, m_UserColor, m_OutUserColor);
  METHOD(ShowMenu);
}
DESCRIBE(ChatNavigationItemController) { FIELDS(m_Badge, m_BadgeCounter, m_BadgeLimit); }
DESCRIBE(ChatNavigationController) { FIELDS(m_GlobalChat, m_LocalChat, m_PrivateChat, m_ClanChat); }
DESCRIBE(ChatController) {
  FIELDS(m_Messages, m_MessageInput, m_ChatTitle, m_MessageInputLayout, m_NoDialogSelected, m_ConnectionDialog);
  METHOD(Send);
}
DESCRIBE(ChatPanel) {
  FIELDS(m_ChatController, m_Size);
  METHOD(Maximize);
  METHOD(Minimize);
}
DESCRIBE(ChatNotification) {
  FIELDS(m_Badge, m_BadgeCounter, _numberLimit);
  FIELDS(_colorFriendshipRequest, _colorPrivateChat, _colorClanChat, _colorGlobalChat);
}
DESCRIBE(ChatLogController) {
  FIELDS(m_View, m_LogItem, m_LogContainer, m_MostLines, m_Seconds);
  METHOD(OpenChat);
}

static int CountUnread(const ChatModule& chat, const ChatRoom& room) {
  return int(
      std::ranges::count_if(chat.GetHistory(room), [](const ChatEntry& entry) { return !entry.Content->IsRead; }));
}
static int CountUnreadOfFriends(const ChatModule& chat) {
  auto* friends = ChatClient::TryGetModule<FriendsModule>();
  int count = 0;
  if (friends)
    for (const User& user : friends->Friends()) count += CountUnread(chat, ChatRoom::Private(user.ExtID, ""));
  return count;
}
static std::string Limited(int count, int limit) {
  return count > limit ? std::to_string(limit) + "+" : std::to_string(count);
}
static const UserMessage* Words(const ChatEntry& entry) {
  return dynamic_cast<const UserMessage*>(entry.Content.get());
}

// ---- A line ----

void MessageItemController::SetMessage(const ChatEntry& message) {
  m_Message = message;
  const UserMessage* words = Words(message);
  if (words) m_Content->Show(TextOf(*words));
  if (auto* notice = dynamic_cast<const SystemMessage*>(message.Content.get())) m_Content->Show(TextOf(*notice));
  _isMenuEnabled = words && !words->IsOut && message.Type != TypeMessage::MSG_PRIVATE;
}

std::string MessageItemController::TextOf(const UserMessage& message) const {
  const std::string &from = m_Message.From, &room = m_Message.To;
  ClanManager* clans = ClanManager::Instance();
  bool isAdmin = clans && clans->IsClanChatRoom(room) ? clans->IsOwnerInClan(room, from)
                                                      : ChatClient::GetModule<ChatModule>().GetUser(room, from).IsAdmin;
  std::string name =
      NicknameManager::GetModifiedNickname(from, engine::ui::Escaped(message.Name), &message.Attributes, true);
  return fmt::format("{}<b>{}:</b> {}", isAdmin ? "<icon=star> " : "",
                     Kelto::Utils::TextHelper::MarkupColorText(name, message.IsOut ? m_OutUserColor : m_UserColor),
                     engine::ui::Escaped(message.Text));
}

std::string MessageItemController::TextOf(const SystemMessage& notice) {
  std::string name = engine::ui::Escaped(notice.UserName);
  switch (notice.Description) {
    case SystemDescType::MUTE: return FormatText(Translate("chat_system_mute_placeholder"), notice.Time / 60000);
    case SystemDescType::OBSCENT: return Translate("chat_system_obscent");
    case SystemDescType::REPORT:
      return notice.MaxCount == 0 ? Translate("chat_report_sent")
                                  : FormatText(Translate("chat_system_report_placeholder"), name, notice.MaxCount);
    case SystemDescType::KICK:
      return NicknameManager::IsThisPlayer(notice.UserExtId)
                 ? Translate("chat_system_report_kick")
                 : FormatText(Translate("chat_system_user_kicked_placeholder"), name);
    case SystemDescType::REPORT_REPEATED: return Translate("chat_report_sent");
    case SystemDescType::REPORT_LIMIT: return FormatText(Translate("chat_system_report_limit"), name);
    case SystemDescType::FLOOD: return Translate("chat_system_flood");
  }
  return {};
}

void MessageItemController::ShowMenu() {
  using Drav::UI::PopupController;
  using Button = PopupController::PopupButton;
  const UserMessage* words = Words(m_Message);
  if (!words || !_isMenuEnabled) return;
  std::string from = m_Message.From, room = m_Message.To;
  auto& chat = ChatClient::GetModule<ChatModule>();
  auto& friends = ChatClient::GetModule<FriendsModule>();
  auto* ignored = ChatClient::TryGetModule<BlacklistModule>();

  std::vector<Button> actions;
  if (std::ranges::count(friends.Friends(), from, &User::ExtID) == 0)
    actions.push_back(Button::Neutral(Translate("chat_add_to_friend"), [=] {
      TellFailure(ChatClient::GetModule<FriendsModule>().SendFriendRequest(from)).Detach();
    }));
  if (ignored && ignored->IsIgnored(from))
    actions.push_back(Button::Neutral(Translate("chat_not_ignore"), [=] {
      TellFailure(ChatClient::GetModule<BlacklistModule>().RemoveBlacklist(from)).Detach();
    }));
  else if (ignored)
    actions.push_back(Button::Neutral(Translate("chat_ignore"), [user = User{from, words->Name}] {
      Blacklist::UI::AddBlacklistDialogController::Show(user);
    }));
  actions.push_back(
      Button::Negative(Translate("chat_report"), [message = m_Message] { ReportDialogController::Show(message); }));
  ClanManager* clans = ClanManager::Instance();
  if (clans && clans->IsClanChatRoom(room)) {
    if (clans->IsOwner())
      actions.push_back(Button::Negative(Translate("key_exclude"), [=] { clans->ExcludeMember(from); }));
  } else if (chat.GetUser(room, ChatClient::UserManager->GetUser().ExtId).IsAdmin) {
    actions.push_back(Button::Negative(Translate("chat_kick"), [=] {
      TellFailure(ChatClient::GetModule<ChatModule>().KickUser(from, room)).Detach();
    }));
  }
  PopupController::Open(*this, actions);
}

// ---- Tabs ----

void ChatNavigationItemController::SetBadgeCounter(int count) {
  m_Badge->SetActive(count > 0);
  m_BadgeCounter->Show(Limited(count, m_BadgeLimit));
}

void ChatNavigationController::OnEnable() {
  if (!std::exchange(m_Bound, true)) {
    auto bind = [this](auto& tab, Navigation navigation) {
      tab->Button()->OnClick.Add(this, [this, navigation] { SelectChat(navigation); });
    };
    bind(m_GlobalChat, Navigation::GlobalChat);
    bind(m_LocalChat, Navigation::LocalChat);
    bind(m_PrivateChat, Navigation::PrivateChat);
    bind(m_ClanChat, Navigation::ClanChat);
  }
  CheckClanUI();
  auto* chat = ChatClient::TryGetModule<ChatModule>();
  m_LocalChat->Object().SetActive(chat && !chat->LocalRoom().IsNone());
  auto* friends = ChatClient::TryGetModule<FriendsModule>();
  if (!chat || !friends) return;
  m_WhileEnabled += chat->OnLocalRoomChange.Add(this, [this](const ChatRoom& room) {
    m_LocalChat->Object().SetActive(!room.IsNone());
    if (room.IsNone() && m_LocalChat->Button()->Get<engine::ui::Plate>()->Is(engine::ui::Plate::Selected))
      SelectChat(Navigation::GlobalChat);
  });
  m_WhileEnabled += chat->OnChatChange.Add(this, [this](const ChatRoom& room) { FollowChat(room); });
  m_WhileEnabled += chat->OnRoomUpdate.Add(this, [this](const ChatRoom&) { UpdateBadges(); });
  m_WhileEnabled += friends->OnFriendRequestsUpdate.Add(this, [this](auto&) { UpdateBadges(); });
  if (ClanManager* clans = ClanManager::Instance()) {
    m_WhileEnabled += clans->OnClanJoinOrSet.Add(this, [this] { CheckClanUI(); });
    m_WhileEnabled += clans->OnClanLeaved.Add(this, [this] { CheckClanUI(); });
  }
  UpdateBadges();
}

ChatRoom ChatNavigationController::RoomOf(Navigation navigation) const {
  auto& chat = ChatClient::GetModule<ChatModule>();
  switch (navigation) {
    case Navigation::LocalChat: return chat.LocalRoom();
    case Navigation::PrivateChat: return _privateChatRoom;
    case Navigation::ClanChat: return chat.ClanRoom();
    default: return ChatRoom::GlobalRoom();
  }
}
void ChatNavigationController::SelectChat(Navigation navigation) {
  auto* chat = ChatClient::TryGetModule<ChatModule>();
  if (chat && chat->CurrentChat() != RoomOf(navigation)) chat->SetCurrentChat(RoomOf(navigation));
}

void ChatNavigationController::FollowChat(const ChatRoom& room) {
  if (room.IsNone()) return;
  auto& chat = ChatClient::GetModule<ChatModule>();
  Navigation tab = Navigation::GlobalChat;
  if (room.Type == ChatType::PRIVATE) {
    _privateChatRoom = room;
    tab = Navigation::PrivateChat;
  } else if (room != ChatRoom::GlobalRoom()) {
    tab = room == chat.ClanRoom() ? Navigation::ClanChat : Navigation::LocalChat;
  }
  m_GlobalChat->Button()->SetSelected(tab == Navigation::GlobalChat);
  m_LocalChat->Button()->SetSelected(tab == Navigation::LocalChat);
  m_PrivateChat->Button()->SetSelected(tab == Navigation::PrivateChat);
  m_ClanChat->Button()->SetSelected(tab == Navigation::ClanChat);
}

void ChatNavigationController::UpdateBadges() {
  auto& chat = ChatClient::GetModule<ChatModule>();
  auto& friends = ChatClient::GetModule<FriendsModule>();
  m_GlobalChat->SetBadgeCounter(CountUnread(chat, ChatRoom::GlobalRoom()));
  m_LocalChat->SetBadgeCounter(CountUnread(chat, chat.LocalRoom()));
  m_ClanChat->SetBadgeCounter(CountUnread(chat, chat.ClanRoom()));
  m_PrivateChat->SetBadgeCounter(CountUnreadOfFriends(chat) + int(friends.FriendRequests().size()));
}

void ChatNavigationController::CheckClanUI() {
  ClanManager* clans = ClanManager::Instance();
  bool isInClan = clans && clans->IsInClan();
  bool wasSelected = m_ClanChat->Button()->Get<engine::ui::Plate>()->Is(engine::ui::Plate::Selected);
  m_ClanChat->Object().SetActive(isInClan);
  if (!isInClan && wasSelected) SelectChat(Navigation::GlobalChat);
}

// ---- A conversation ----

void ChatController::OnEnable() {
  m_Messages->StayAtEnd(true);
  m_WhileEnabled += m_MessageInput->OnSubmit.Add(this, [this](const std::string& text) {
    if (engine::input.Pressed(engine::Key::Return) || engine::input.Pressed(engine::Key::PadEnter)) SendMessage(text);
  });
  m_MessageInput->SetHint("chat_write");
  auto* chat = ChatClient::TryGetModule<ChatModule>();
  m_ConnectionDialog->SetActive(!chat || !ChatClient::ConnectionManager->IsConnected());
  if (!chat) return;
  m_WhileEnabled += ChatClient::ConnectionManager->OnConnectionStateChanged.Add(
      this, [this](bool connected) { m_ConnectionDialog->SetActive(!connected); });
  m_WhileEnabled += chat->OnChatChange.Add(this, [this](const ChatRoom&) { ShowChat(); });
  m_WhileEnabled += chat->OnMessage.Add(this, [this, chat](const ChatRoom& room, const ChatEntry&) {
    if (room != chat->CurrentChat()) return;
    LoadHistory();
    chat->MarkAsRead(room);
  });
  m_WhileEnabled += chat->OnMessageRemove.Add(this, [this](const ChatRemoveMessage&) { LoadHistory(); });
  if (auto* ignored = ChatClient::TryGetModule<BlacklistModule>())
    m_WhileEnabled += ignored->OnBlacklistUpdate.Add(this, [this](auto&) { LoadHistory(); });
}

void ChatController::ShowChat() {
  auto& chat = ChatClient::GetModule<ChatModule>();
  ChatRoom room = chat.CurrentChat().value_or(ChatRoom::None());
  std::string title = room.Type == ChatType::PRIVATE                    ? "chat_navigation_private"
                      : room.IsNone() || room == ChatRoom::GlobalRoom() ? "chat_navigation_global"
                      : room == chat.ClanRoom()                         ? "chat_navigation_clan"
                                                                        : "chat_navigation_local";
  if (room.Type == ChatType::PRIVATE && !room.Name.empty())
    m_ChatTitle->ShowPlain(room.Name);
  else
    m_ChatTitle->ShowTerm(title);
  m_MessageInputLayout->SetActive(!room.ID.empty());
  m_NoDialogSelected->SetActive(room.ID.empty());
  LoadHistory();
  chat.MarkAsRead(room);
}

void ChatController::LoadHistory() {
  auto& chat = ChatClient::GetModule<ChatModule>();
  auto* ignored = ChatClient::TryGetModule<BlacklistModule>();
  m_Shown = chat.GetHistory(chat.CurrentChat().value_or(ChatRoom::None()));
  std::erase_if(m_Shown, [ignored](const ChatEntry& entry) {  // private words of ignored players are still shown
    return ignored && entry.Type == TypeMessage::MSG && ignored->IsIgnored(entry.From);
  });
  m_Messages->Fill<MessageItemController>(
      int(m_Shown.size()), [this](MessageItemController& row, int index) { row.SetMessage(m_Shown[size_t(index)]); });
}

int ChatController::SecondsToWait() const {
  auto& chat = ChatClient::GetModule<ChatModule>();
  int64_t now = engine::DateTime::UtcNow().ToUnix() * 1000 + engine::DateTime::UtcNow().Millisecond, first = 0;
  int count = 0;
  for (const ChatEntry& entry : chat.GetHistory(chat.CurrentChat().value_or(ChatRoom::None()))) {
    const UserMessage* words = Words(entry);
    if (!words || !words->IsOut || now - entry.SendTime > chat.MessagesLimitInterval) continue;
    if (count++ == 0) first = entry.SendTime;
  }
  return count >= chat.MessagesLimit ? int((first + chat.MessagesLimitInterval - now) / 1000) : -1;
}

void ChatController::SendMessage(std::string text) {
  auto* chat = ChatClient::TryGetModule<ChatModule>();
  if (!chat || !chat->CurrentChat()) return;
  if (int wait = SecondsToWait(); wait >= 0)
    return TesselChat::UI::ShowToast(FormatText(Translate("chat_action_blocked"), wait));
  text = ChatMessage::NormalizeText(text);
  m_MessageInput->SetValue("", false);
  if (!text.empty()) Deliver(*chat->CurrentChat(), std::move(text)).Detach();
  FocusInput();
}
engine::Task<void> ChatController::Deliver(ChatRoom room, std::string text) {
  try {
    co_await ChatClient::GetModule<ChatModule>().SendMessage(room, text);
  } catch (const std::exception& error) {  // it isn't lost
    if (m_MessageInput->Value().empty()) m_MessageInput->SetValue(text, false);
    TesselChat::UI::ShowToast(TesselChat::UI::FailureText(error));
  }
}
void ChatController::FocusInput() {
  if (!ChatClient::IsMobilePlatform) m_MessageInput->Activate();
}

// ---- The window ----

Drav::UI::BasePanel& ChatPanel::Open() {
  BasePanel::Open();
  SetMinimized(true);
  auto* chat = ChatClient::TryGetModule<ChatModule>();
  if (chat && !chat->LocalRoom().IsNone()) chat->SetCurrentChat(chat->LocalRoom());
  if (chat && !chat->CurrentChat()) chat->SetCurrentChat(ChatRoom::GlobalRoom());
  m_ChatController->FocusInput();
  return *this;
}
void ChatPanel::SetMinimized(bool isMinimized) { m_Size = isMinimized ? ChatSize::Minimized : ChatSize::Maximized; }

// ---- What waits ----

void ChatNotification::OnStart() {
  m_Badge->SetActive(false);
  ChatClient::OnInitialized.Add(this, [this] {
    m_Listening.Clear();
    auto* chat = ChatClient::TryGetModule<ChatModule>();
    auto* friends = ChatClient::TryGetModule<FriendsModule>();
    if (!chat || !friends) return;
    m_Listening += chat->OnRoomUpdate.Add(this, [this](const ChatRoom&) { Refresh(); });
    m_Listening += friends->OnFriendRequestsUpdate.Add(this, [this](auto&) { Refresh(); });
  });
}
void ChatNotification::Refresh() {
  auto& chat = ChatClient::GetModule<ChatModule>();
  const std::pair<int, engine::ui::Tint> waiting[] = {
      {int(ChatClient::GetModule<FriendsModule>().FriendRequests().size()), _colorFriendshipRequest},
      {CountUnreadOfFriends(chat), _colorPrivateChat},
      {CountUnread(chat, chat.ClanRoom()), _colorClanChat},
      {CountUnread(chat, ChatRoom::GlobalRoom()), _colorGlobalChat}};
  auto first = std::ranges::find_if(waiting, [](auto& kind) { return kind.first > 0; });
  m_Badge->SetActive(first != std::end(waiting));
  if (first == std::end(waiting)) return;
  m_BadgeCounter->Show(Limited(first->first, _numberLimit));
  if (auto* plate = m_Badge->Get<engine::ui::Plate>()) plate->SetFill(first->second);
}

// ---- The last lines ----

void ChatLogController::OnStart() {
  m_Rows.Setup(*m_LogItem, *m_LogContainer);
  ChatClient::OnInitialized.Add(this, [this] {
    m_Listening.Clear();
    if (auto* chat = ChatClient::TryGetModule<ChatModule>())
      m_Listening += chat->OnMessage.Add(this, &ChatLogController::Add);
  });
}
void ChatLogController::Add(const ChatRoom& room, const ChatEntry& message) {
  auto& chat = ChatClient::GetModule<ChatModule>();
  if (room != (chat.LocalRoom().IsNone() ? ChatRoom::GlobalRoom() : chat.LocalRoom()) || !Words(message)) return;
  auto* ignored = ChatClient::TryGetModule<BlacklistModule>();
  if (ignored && ignored->IsIgnored(message.From)) return;
  m_Lines.emplace_back(engine::loop.Time.Unscaled, message);
  if (int(m_Lines.size()) > m_MostLines) m_Lines.erase(m_Lines.begin());
  m_Rows.Rebuild(m_Lines, [](MessageItemController& row, auto& line) { row.SetMessage(line.second); });
}

bool ChatLogController::IsWanted() const {
  auto* garage = Drav::EntryPoint::Get<Drav::Garage::UI::UiGarageController>();
  auto* level = Drav::EntryPoint::Get<Drav::Gameplay::UI::UiManager>();
  auto* panel = engine::world.FindFirst<ChatPanel>();
  auto lies = [](auto* popup) { return popup->IsOpen(); };
  if (garage && std::ranges::any_of(engine::world.FindAll<Drav::UI::BasePopupPanel>(), lies)) return false;
  return (!garage || garage->OpenedOnlyMainPanel()) && (!level || level->MainPanel->IsOpen()) &&
         (!panel || !panel->IsOpen());
}

void ChatLogController::OnUpdate() {
  m_View->SetActive(IsWanted());
  if (!m_Lines.empty() && engine::loop.Time.Unscaled - m_Lines.front().first > m_Seconds) {
    m_Lines.erase(m_Lines.begin());
    m_Rows.Rebuild(m_Lines, [](MessageItemController& row, auto& line) { row.SetMessage(line.second); });
  }
  if (engine::input.Pressed(engine::Key::T) && !engine::ui::events.IsTyping()) OpenChat();
}

void ChatLogController::OpenChat() {
  auto* level = Drav::EntryPoint::Get<Drav::Gameplay::UI::UiManager>();
  auto* garage = Drav::EntryPoint::Get<Drav::Garage::UI::UiGarageController>();
  if ((level && !level->CanOpenChat()) || (garage && !garage->CanOpenChat())) return;
  if (auto* panel = engine::world.FindFirst<ChatPanel>(); panel && !panel->IsOpen()) panel->Open();
}

}  // namespace TesselChat::Modules::Chat::UI
