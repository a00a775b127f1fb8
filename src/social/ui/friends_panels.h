#pragma once
// The player's friends, and their requests in both directions.
#include "engine/ui/scroll.h"
#include "social/ui/chat_view.h"

namespace TesselChat::Modules::Friends::UI {

class FriendItemController : public TesselChat::UI::ChatView {
  CLASS(FriendItemController, ChatView)
 public:
  void SetFriend(const User& user);
  void ShowName();
  const std::string& ExtId() const { return m_User.ExtID; }
  void UpdateBadge();
  void OpenChat();
  void ShowMenu();
  void JoinToUser();
  void DeleteFriend();

 protected:
  void OnChatInitialized() override;

 private:
  void UpdateSelection();

  engine::Ref<engine::ui::Text> title, subtitle, badgeCounter;
  engine::Ref<engine::SceneObject> menu, badge, onlineIndicator, selectedIndicator;
  User m_User;
  ChatRoom UserRoom;
};

class FriendRequestItemController : public engine::Component {  // somebody asks the player
  CLASS(FriendRequestItemController, engine::Component)
 public:
  void SetRequest(const FriendRequest& request);
  void OnAccept();
  void OnDecline();

 private:
  engine::Ref<engine::ui::Text> title;
  std::string m_RequestId;
};

class MyFriendRequestItemController : public engine::Component {  // the player has asked somebody
  CLASS(MyFriendRequestItemController, engine::Component)
 public:
  void SetRequest(const FriendRequest& request);
  void OnDecline();

 private:
  engine::Ref<engine::ui::Text> title;
  std::string m_RequestId;
};

class FriendsController : public TesselChat::UI::ChatView {  // players who ask for friendship come first
  CLASS(FriendsController, ChatView)
 public:
  void AddFriend();

 protected:
  void OnChatInitialized() override;
  void OnEnable() override {
    if (IsFriendsUpdated) SetupList();
  }

 private:
  void SetupList();
  void ShowRequests();

  bool IsFriendsUpdated = true;  // true: the list must be filled again when it is shown
  engine::Ref<engine::ui::Rows> m_Requests;
  engine::Ref<FriendItemController> m_Friend;
  engine::Ref<engine::SceneObject> container, noItems;
};

}  // namespace TesselChat::Modules::Friends::UI

namespace TesselChat::UI {

size_t CountShown(const engine::ui::Rows& rows);
// Call it when a list on the screen, which showed `before` rows, has been filled again. Players who come or go move all
// that stands below them, and a press right after that was meant for what stood there before.
void GuardMoved(const engine::ui::Rows& rows, size_t before, engine::SceneObject& list);

class PeopleList : public ChatView {  // its header is hidden while the list is empty
  CLASS(PeopleList, ChatView)
 protected:
  template <class Row, class Item> void Fill(const std::vector<Item>& items, void (Row::*show)(const Item&)) {
    const size_t before = CountShown(*container);
    if (header) header->SetActive(!items.empty());
    container->Fill<Row>(int(items.size()), [&](Row& row, int index) { (row.*show)(items[size_t(index)]); });
    if (Running()) GuardMoved(*container, before, Object());
  }

 private:
  engine::Ref<engine::SceneObject> header;
  engine::Ref<engine::ui::Rows> container;
};

}  // namespace TesselChat::UI

namespace TesselChat::Modules::Friends::UI {

class FriendsRequestsController : public TesselChat::UI::PeopleList {
  CLASS(FriendsRequestsController, PeopleList)
 public:
  void SetupFriendRequests(const RequestList& list) { Fill(list, &FriendRequestItemController::SetRequest); }

 protected:
  void OnChatInitialized() override;
};

class MyFriendsRequestsController : public TesselChat::UI::PeopleList {
  CLASS(MyFriendsRequestsController, PeopleList)
 public:
  void SetupFriendRequests(const RequestList& list) { Fill(list, &MyFriendRequestItemController::SetRequest); }

 protected:
  void OnChatInitialized() override;
};

}  // namespace TesselChat::Modules::Friends::UI
