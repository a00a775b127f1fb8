/*
 * Fills and orders the rows of friends and of requests, and hands presses on them to the chat
 * modules. Module events drive it: FriendsController refills its lists, while a friend's row
 * listens on its own for its badge, place and selection. A friend's row is found again by ExtID
 * and kept across refills, whereas request rows are filled by position and may come to show
 * another request. Code that shifts rows also calls Change on the Meaning of what has shifted.
 * While FriendsController isn't running, it only notes that a refill is due, and catches up when
 * enabled.
 */
#include "social/ui/friends_panels.h"

#include <algorithm>

#include "engine/text/localization.h"
#include "engine/ui/meaning.h"
#include "social/clans/clan_manager.h"
#include "social/ui/chat_dialogs.h"

namespace TesselChat::UI {

// Fill tests whether there is a header, but uses the container untested, so a scene must supply
// the container.
DESCRIBE(PeopleList) {
  FIELD(header).Optional();
  FIELD(container);
}

// All() may hold empty references and inactive rows, so its size can exceed the number of rows
// shown.
size_t CountShown(const engine::ui::Rows& rows) {
  return size_t(std::ranges::count_if(rows.All(), [](auto& row) { return row && row->ActiveSelf(); }));
}
// Compares only the counts. If one request replaces another the count stays equal and nothing is
// marked here; SetRequest gives the new ID to the row's Meaning instead.
void GuardMoved(const engine::ui::Rows& rows, size_t before, engine::SceneObject& list) {
  const size_t count = CountShown(rows);
  if (count == before) return;
  // Relies on the shown rows being the first in All(). Going from 2 rows to 4 marks rows 2 and 3;
  // going from 4 to 2 skips this loop, and only what lies below is marked.
  for (size_t i = before; i < count; ++i) rows.All()[i]->GetOrAdd<engine::ui::Meaning>().Change();
  for (auto* below = list.NextSibling(); below; below = below->NextSibling())
    for (auto* row : below->GetAllInChildren<engine::ui::Meaning>()) row->Change();
}

}  // namespace TesselChat::UI

namespace TesselChat::Modules::Friends::UI {

using namespace TesselChat::UI;

DESCRIBE(FriendItemController) {
  FIELDS(title, subtitle, menu, badge, badgeCounter, onlineIndicator);
  FIELD(selectedIndicator).Optional();
  METHOD(OpenChat);
  METHOD(ShowMenu);
}
DESCRIBE(FriendRequestItemController) {
  FIELD(title);
  METHOD(OnAccept);
  METHOD(OnDecline);
}
DESCRIBE(MyFriendRequestItemController) {
  FIELD(title);
  METHOD(OnDecline);
}
DESCRIBE(FriendsController) {
  FIELDS(m_Requests, m_Friend, container, noItems);
  METHOD(AddFriend);
}
DESCRIBE(FriendsRequestsController) {}
DESCRIBE(MyFriendsRequestsController) {}

static FriendsModule& Friendships() { return ChatClient::GetModule<FriendsModule>(); }

// Moves a friend's row. A press right after that was meant for the friend who stood there before.
static void MoveTo(int place, engine::SceneObject& friendRow) {
  // A row that goes from place 4 to 0 pushes the old 0 to 3 down by one, so places 0 to 4 are
  // marked and the rest keep their meaning. A row already in place marks nothing.
  const auto [first, last] = std::minmax({friendRow.SiblingIndex(), place});
  if (first == last) return;
  friendRow.SetSiblingIndex(place);
  int index = 0;
  for (auto* row = friendRow.Parent()->FirstChild(); row && index <= last; row = row->NextSibling())
    if (index++ >= first) row->GetOrAdd<engine::ui::Meaning>().Change();
}

void FriendItemController::OnChatInitialized() {
  auto& chat = ChatClient::GetModule<ChatModule>();
  m_Listening += chat.OnRoomUpdate.Add(this, [this](const ChatRoom& room) {
    if (room == UserRoom) UpdateBadge();
  });
  m_Listening += chat.OnMessage.Add(this, [this](const ChatRoom& room, const Chat::ChatEntry&) {
    if (room == UserRoom) MoveTo(0, Object());
  });
  // No test for the room here: a change concerns the row that loses the selection as well as the
  // one that gains it.
  m_Listening += chat.OnChatChange.Add(this, [this](const ChatRoom&) { UpdateSelection(); });
}

void FriendItemController::SetFriend(const User& user) {
  Object().GetOrAdd<engine::ui::Meaning>().StandFor(user.ExtID);
  m_User = user;
  // Must be set before UpdateBadge and UpdateSelection below, because both look up this room.
  UserRoom = ChatRoom::Private(user.ExtID, user.Name);
  ShowName();
  UserLocation place = user.UserLocation.value_or(UserLocation::Offline());
  // A named place wins over the other two cases: "Arena" with 3 of 8 players reads "Arena 3/8".
  // Without a name, the location's own name is shown unless the friend is offline.
  if (!place.Name.value_or("").empty())
    subtitle->ShowPlain(fmt::format("{} {}/{}", *place.Name, place.PlayersCount, place.MaxPlayers));
  else if (place.IsOffline())
    subtitle->ShowTerm("chat_user_location_offline");
  else
    subtitle->ShowPlain(Friendships().GetLocationName(place.LocationId.value_or("")));
  onlineIndicator->SetActive(user.Online);
  UpdateBadge();
  UpdateSelection();
}

// Kept apart from SetFriend so that a change of clan tags can redraw the title alone.
void FriendItemController::ShowName() { title->Show(DecoratedName(m_User.ExtID, m_User.Name, m_User.Attributes)); }
void FriendItemController::UpdateBadge() {
  int unread = ChatClient::GetModule<ChatModule>().CountUnread(UserRoom);
  badgeCounter->Show(std::to_string(unread));
  badge->SetActive(unread > 0);
}
void FriendItemController::UpdateSelection() {
  if (selectedIndicator) selectedIndicator->SetActive(ChatClient::GetModule<ChatModule>().CurrentChat() == UserRoom);
}

void FriendItemController::OpenChat() { ChatClient::GetModule<ChatModule>().SetCurrentChat(UserRoom); }
void FriendItemController::JoinToUser() { Friendships().RequestJoinToUser(m_User); }
void FriendItemController::DeleteFriend() { RemoveFriendDialogController::Show(m_User); }

void FriendItemController::ShowMenu() {
  PlayerMenu actions(*this);
  UserLocation place = m_User.UserLocation.value_or(UserLocation::Offline());
  std::string room = place.RoomId.value_or("");
  // Joining is offered only for a friend in a room other than the player's own. The last argument
  // is false for a full room, such as 8/8. The numbers are those at opening, but the action reads
  // m_User when it is pressed.
  if (Friendships().EnableJoinFriend && !room.empty() && room != ChatClient::GetModule<ChatModule>().LocalRoom().ID)
    actions.AddText(
        fmt::format("{} {}/{}", engine::Translate("chat_join_friend_prefix"), place.PlayersCount, place.MaxPlayers),
        [this] { JoinToUser(); }, place.PlayersCount < place.MaxPlayers);
  actions.Add("chat_delete_friend", [this] { DeleteFriend(); });
  actions.Show(*menu);
}

void FriendRequestItemController::SetRequest(const FriendRequest& request) {
  Object().GetOrAdd<engine::ui::Meaning>().StandFor(request.ID);
  m_RequestId = request.ID;
  title->Show(DecoratedName(request.FromExtId, request.FromName, request.FromAttributes));
}
void FriendRequestItemController::OnAccept() { TellFailure(Friendships().AcceptFriendRequest(m_RequestId)).Detach(); }
void FriendRequestItemController::OnDecline() { Friendships().DeclineFriendRequest(m_RequestId).Detach(); }

void MyFriendRequestItemController::SetRequest(const FriendRequest& request) {
  Object().GetOrAdd<engine::ui::Meaning>().StandFor(request.ID);
  m_RequestId = request.ID;
  title->Show(DecoratedName(request.ToExtId, request.ToName, request.ToAttributes));
}
void MyFriendRequestItemController::OnDecline() { Friendships().RemoveFriendRequest(m_RequestId).Detach(); }

void FriendsRequestsController::OnChatInitialized() {
  if (auto* friends = NeedModule<FriendsModule>())
    m_Listening += friends->OnFriendRequestsUpdate.Add(this, &FriendsRequestsController::SetupFriendRequests);
}
void MyFriendsRequestsController::OnChatInitialized() {
  if (auto* friends = NeedModule<FriendsModule>())
    m_Listening += friends->OnMyFriendRequestsUpdate.Add(this, &MyFriendsRequestsController::SetupFriendRequests);
}

void FriendsController::OnChatInitialized() {
  m_Listening += Friendships().OnFriendsUpdate.Add(this, [this](auto&) { SetupList(); });
  m_Listening += Friendships().OnFriendRequestsUpdate.Add(this, [this](auto&) {
    // Has to be counted before SetupList, which fills these same rows again.
    const size_t before = CountShown(*m_Requests);
    SetupList();
    if (Running()) GuardMoved(*m_Requests, before, m_Requests->Object());
  });
  if (auto* clans = Drav::Clans::ClanManager::Instance())  // names carry their tags
    m_Listening += clans->OnClansUpdate.Add(this, [this] {
      // New tags change names but not who is listed, so no row is moved or created for a friend
      // here.
      ShowRequests();
      for (auto* row : container->GetAllInChildren<FriendItemController>()) row->ShowName();
    });
}

void FriendsController::SetupList() {
  auto* module = ChatClient::TryGetModule<FriendsModule>();
  // Stays true when the refill can't be done now; OnEnable reads it and calls SetupList again.
  IsFriendsUpdated = !module || !Running();
  if (IsFriendsUpdated) return;
  ShowRequests();

  // Each friend keeps his row: its menu may be open while the list changes.
  std::map<std::string, FriendItemController*> rows;
  for (auto* row : container->GetAllInChildren<FriendItemController>()) rows[row->ExtId()] = row;
  // Rows that find their friend are taken out of the map. With rows A, B, C and friends C, A: C
  // moves from 2 to 0, A is then already at 1, and B remains in the map.
  for (int place = 0; const User& user : module->Friends()) {
    auto known = rows.extract(user.ExtID);
    FriendItemController& row = known ? *known.mapped() : engine::world.Instantiate(*m_Friend, container.get());
    MoveTo(place++, row.Object());
    row.SetFriend(user);
  }
  // What is left belongs to nobody in the list any more.
  for (auto& [extId, row] : rows) engine::world.Destroy(&row->Object());
  // Requests count too, so a player without friends doesn't see this note while somebody is asking
  // him.
  noItems->SetActive(module->FriendRequests().empty() && module->Friends().empty());
}
void FriendsController::ShowRequests() {
  const RequestList& requests = Friendships().FriendRequests();
  m_Requests->Fill<FriendRequestItemController>(int(requests.size()),
                                                [&](auto& row, int index) { row.SetRequest(requests[size_t(index)]); });
  m_Requests->Object().SetActive(!requests.empty());
}

void FriendsController::AddFriend() { ChatDialog::New<AddFriendDialogController>().Show(); }

}  // namespace TesselChat::Modules::Friends::UI
