/*
 * Shows the player's friends, the requests in both directions, the players he ignores, and his own
 * name and ID. The list controllers set up their rows when enabled, subscribe to module events and
 * rebuild whole lists from what the modules hold or send. Rows keep the ID or user they were last
 * given, and their buttons pass it to a module or a dialog. Failures of requests and of removals
 * from the ignore list go through TellFailure. Most of it copes with a chat module that isn't
 * there by asking TryGetModule first.
 */
#include "social/ui/people_panels.h"

#include <algorithm>

#include "app/data_transfer.h"
#include "clans/clan_manager.h"
#include "clans/nickname_manager.h"
#include "engine/input/input.h"
#include "engine/text/localization.h"
#include "foundation/ui/popup_controller.h"
#include "social/ui/chat_dialogs.h"

namespace TesselChat::Modules {

using engine::Translate;
using Kelto::Nickname::NicknameManager;
using TesselChat::UI::TellFailure;

namespace Friends::UI {

DESCRIBE(FriendItemController) {
  FIELDS(m_Title, m_Subtitle, m_Badge, m_BadgeCounter);
  FIELD(m_SelectedIndicator).Optional();
  METHOD(OpenChat);
  METHOD(ShowMenu);
}
DESCRIBE(FriendRequestItemController) {
  FIELDS(m_Title, m_ButtonAccept);
  METHOD(Accept);
  METHOD(Decline);
}
DESCRIBE(FriendsController) {
  FIELDS(m_Friend, m_Request, m_Friends, m_Requests, m_MyRequests, m_NoItems);
  METHOD(AddFriend);
}

// ---- A friend ----

void FriendItemController::OnCreate() {
  // The modules are looked up only after the client has been initialized. Without a chat module
  // the row subscribes to nothing.
  ChatClient::OnInitialized.Add(this, [this] {
    auto* chat = ChatClient::TryGetModule<ChatModule>();
    if (!chat) return;
    chat->OnRoomUpdate.Add(this, [this](const ChatRoom& room) {
      if (room == m_UserRoom) UpdateBadge();
    });
    chat->OnMessage.Add(this, [this](const ChatRoom& room, const Chat::ChatEntry&) {
      if (room != m_UserRoom) return;
      UpdateBadge();
      // The friend who wrote last goes to the top at once, without a rebuild of the list.
      Object().SetSiblingIndex(0);
    });
    chat->OnChatChange.Add(this, [this](const ChatRoom& room) {
      // When no conversation is chosen the indicator goes off, whatever m_UserRoom holds.
      if (m_SelectedIndicator) m_SelectedIndicator->SetActive(!room.IsNone() && room == m_UserRoom);
    });
  });
}

void FriendItemController::SetFriend(const User& user) {
  m_User = user;
  m_UserRoom = ChatRoom::Private(user.ExtID, user.Name);
  // The name is escaped before it is decorated, so what GetModifiedNickname adds isn't escaped
  // with it.
  m_Title->Show(NicknameManager::GetModifiedNickname(user.ExtID, engine::ui::Escaped(user.Name), &user.Attributes));
  UserLocation place = user.UserLocation.value_or(UserLocation::Offline());
  std::string where = place.IsOffline()
                          ? Translate("chat_user_location_offline")
                          : ChatClient::GetModule<FriendsModule>().GetLocationName(place.LocationId.value_or(""));
  // A named place replaces the text chosen above, even the one for offline: "Arena" with 3 of 8
  // players gives "Arena 3/8".
  if (!place.Name.value_or("").empty())
    where = fmt::format("{} {}/{}", *place.Name, place.PlayersCount, place.MaxPlayers);
  m_Subtitle->ShowPlain(where);
  UpdateBadge();
}

// Counts anew from the whole history of the room instead of keeping a number, so it can be called
// at any time after m_UserRoom is set. Five entries of which three are read show "2"; at zero the
// badge is hidden.
void FriendItemController::UpdateBadge() {
  auto* chat = ChatClient::TryGetModule<ChatModule>();
  if (!chat) return;
  auto unread = std::ranges::count_if(chat->GetHistory(m_UserRoom), [](auto& entry) { return !entry.Content->IsRead; });
  m_BadgeCounter->Show(std::to_string(unread));
  m_Badge->SetActive(unread > 0);
}

void FriendItemController::OpenChat() { ChatClient::GetModule<ChatModule>().SetCurrentChat(m_UserRoom); }

void FriendItemController::ShowMenu() {
  using Drav::UI::PopupController;
  auto& friends = ChatClient::GetModule<FriendsModule>();
  std::vector<PopupController::PopupButton> actions;
  UserLocation place = m_User.UserLocation.value_or(UserLocation::Offline());
  std::string room = place.RoomId.value_or("");
  // Joining is offered only if the friend is in a room and it isn't the player's own.
  if (friends.EnableJoinFriend && !room.empty() && room != ChatClient::GetModule<ChatModule>().LocalRoom().ID) {
    std::string title =
        fmt::format("{} {}/{}", Translate("chat_join_friend_prefix"), place.PlayersCount, place.MaxPlayers);
    // The actions hold a copy of the user, so the popup still acts on the friend it was opened for
    // if this row is given another one meanwhile. A full room, such as 8/8, passes false as the
    // last argument.
    actions.push_back(PopupController::PopupButton::Neutral(
        title, [user = m_User] { ChatClient::GetModule<FriendsModule>().RequestJoinToUser(user); },
        place.PlayersCount < place.MaxPlayers));
  }
  actions.push_back(PopupController::PopupButton::Neutral(
      Translate("chat_delete_friend"), [user = m_User] { RemoveFriendDialogController::Show(user); }));
  PopupController::Open(*this, actions);
}

// ---- Requests ----

void FriendRequestItemController::SetRequest(const FriendRequest& request, bool isMine) {
  m_RequestId = request.ID;
  m_IsMine = isMine;
  m_ButtonAccept->SetActive(!isMine);
  const std::string& name = isMine ? request.ToName : request.FromName;
  m_Title->Show(NicknameManager::GetModifiedNickname(isMine ? request.ToExtId : request.FromExtId,
                                                     engine::ui::Escaped(name),
                                                     isMine ? &request.ToAttributes : &request.FromAttributes));
}
void FriendRequestItemController::Accept() {
  TellFailure(ChatClient::GetModule<FriendsModule>().AcceptFriendRequest(m_RequestId)).Detach();
}
void FriendRequestItemController::Decline() {
  auto& friends = ChatClient::GetModule<FriendsModule>();
  // The same button withdraws the player's own request or turns down somebody else's; these are
  // different calls to the module.
  TellFailure(m_IsMine ? friends.RemoveFriendRequest(m_RequestId) : friends.DeclineFriendRequest(m_RequestId)).Detach();
}

// ---- The list ----

void FriendsController::OnEnable() {
  // The rows need their prototype and parent before any Rebuild. Both kinds of requests share one
  // prototype but have separate parents.
  m_FriendRows.Setup(*m_Friend, *m_Friends);
  m_RequestRows.Setup(*m_Request, *m_Requests);
  m_MyRequestRows.Setup(*m_Request, *m_MyRequests);
  auto* friends = ChatClient::TryGetModule<FriendsModule>();
  // Nothing will report changes without the module, so the empty state is drawn once here.
  if (!friends) return Rebuild();
  m_WhileEnabled += friends->OnFriendsUpdate.Add(this, [this](auto&) { Rebuild(); });
  m_WhileEnabled += friends->OnFriendRequestsUpdate.Add(this, [this](auto&) { Rebuild(); });
  m_WhileEnabled += friends->OnMyFriendRequestsUpdate.Add(this, [this](auto&) { Rebuild(); });
  if (auto* clans = Drav::Clans::ClanManager::Instance())  // names carry their tags
    m_WhileEnabled += clans->OnClansUpdate.Add(this, [this] { Rebuild(); });
}
// Any of the four events redraws all three lists, which also brings new clan tags into every name.
// Without the module the lists are emptied rather than left as they were.
void FriendsController::Rebuild() {
  auto* module = ChatClient::TryGetModule<FriendsModule>();
  static const UserList noFriends;
  static const RequestList noRequests;
  const UserList& friends = module ? module->Friends() : noFriends;
  const RequestList& requests = module ? module->FriendRequests() : noRequests;
  const RequestList& mine = module ? module->MyFriendRequests() : noRequests;
  m_RequestRows.Rebuild(requests, [](auto& row, const FriendRequest& request) { row.SetRequest(request, false); });
  m_FriendRows.Rebuild(friends, [](auto& row, const User& user) { row.SetFriend(user); });
  m_MyRequestRows.Rebuild(mine, [](auto& row, const FriendRequest& request) { row.SetRequest(request, true); });
  // The player's own requests don't count: with only those, this note is shown together with them.
  m_NoItems->SetActive(requests.empty() && friends.empty());
}
void FriendsController::AddFriend() { AddFriendDialogController::Show(); }

}  // namespace Friends::UI

// ---- Whom the player ignores ----

namespace Blacklist::UI {

DESCRIBE(BlacklistItemController) {
  FIELD(m_Title);
  METHOD(Decline);
}
DESCRIBE(BlacklistController) { FIELDS(m_Header, m_Users, m_Item); }

// The ID is kept because names aren't used to identify a player; Decline sends only the ID.
void BlacklistItemController::SetItem(const User& user) {
  m_ExtId = user.ExtID;
  m_Title->ShowPlain(user.Name);
}
void BlacklistItemController::Decline() {
  TellFailure(ChatClient::GetModule<BlacklistModule>().RemoveBlacklist(m_ExtId)).Detach();
}

void BlacklistController::OnEnable() {
  m_Rows.Setup(*m_Item, *m_Users);
  // Hidden before subscribing, so that an update can only come after it. Without the module it
  // stays hidden.
  m_Header->SetActive(false);
  auto* module = ChatClient::TryGetModule<BlacklistModule>();
  if (!module) return;
  m_WhileEnabled += module->OnBlacklistUpdate.Add(this, [this](const std::vector<User>& users) {
    m_Header->SetActive(!users.empty());
    m_Rows.Rebuild(users, [](auto& row, const User& user) { row.SetItem(user); });
  });
}

}  // namespace Blacklist::UI

// ---- The player's own name ----

namespace UserEditor::UI {

DESCRIBE(UserLabelController) {
  FIELDS(m_IdText, m_NameText, m_Edit);
  METHOD(ShowEditDialog);
  METHOD(CopyId);
}

void UserLabelController::OnStart() {
  // The name can be edited only in the garage; the mode is read once, at the start.
  m_Edit->SetInteractable(Drav::DataTransfer::CurrentMode() == Drav::SceneMode::Garage);
  ChatClient::OnInitialized.Add(this, [this] {
    // Drops the subscription of an earlier initialization, or each further one would add another
    // listener to this label.
    m_Listening.Clear();
    m_Listening += ChatClient::UserManager->ListenUpdate(this, [this](const UserModel* user) {
      // An incomplete user leaves the label as it was instead of blanking it.
      if (!user || user->ExtId.empty() || user->UserName.empty()) return;
      m_IdText->ShowPlain(Translate("chat_user_id_prefix") + user->ExtId);
      m_NameText->ShowPlain(user->UserName);
    });
  });
}
void UserLabelController::ShowEditDialog() { EditUserDialog::Show(ChatClient::UserManager->GetUser().UserName); }
void UserLabelController::CopyId() {
  // Copies the bare ID: for 42 the label shows the translated prefix and 42, but the clipboard
  // gets "42".
  engine::input.SetClipboard(ChatClient::UserManager->GetUser().ExtId);
  TesselChat::UI::ShowToast(Translate("chat_id_copied"));
}

}  // namespace UserEditor::UI

}  // namespace TesselChat::Modules
