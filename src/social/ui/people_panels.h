#pragma once
// The people beside the conversation: the player's own name, friends with their requests, and whom he ignores.
#include "engine/ui/widgets.h"
#include "foundation/helpers.h"
#include "social/chat/chat_module.h"
#include "social/chat/people_modules.h"

namespace TesselChat::Modules::Friends::UI {

class FriendItemController : public engine::Component {
  CLASS(FriendItemController, engine::Component)
 public:
  void SetFriend(const User& user);
  void OpenChat();  // "click" of the row
  void ShowMenu();

 protected:
  void OnCreate() override;

 private:
  void UpdateBadge();
  engine::Ref<engine::ui::Text> m_Title, m_Subtitle, m_BadgeCounter;
  engine::Ref<engine::SceneObject> m_Badge, m_SelectedIndicator;
  User m_User;
  Chat::ChatRoom m_UserRoom;
};

class FriendRequestItemController : public engine::Component {  // to the player, or his own
  CLASS(FriendRequestItemController, engine::Component)
 public:
  void SetRequest(const FriendRequest& request, bool isMine);
  void Accept();
  void Decline();

 private:
  engine::Ref<engine::ui::Text> m_Title;
  engine::Ref<engine::SceneObject> m_ButtonAccept;
  std::string m_RequestId;
  bool m_IsMine = false;
};

class FriendsController : public engine::Component {
  CLASS(FriendsController, engine::Component)
 public:
  void AddFriend();

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  void Rebuild();
  engine::Ref<FriendItemController> m_Friend;
  engine::Ref<FriendRequestItemController> m_Request;
  engine::Ref<engine::SceneObject> m_Friends, m_Requests, m_MyRequests, m_NoItems;
  Drav::RowList<FriendItemController> m_FriendRows;
  Drav::RowList<FriendRequestItemController> m_RequestRows, m_MyRequestRows;
  engine::Connections m_WhileEnabled;
};

}  // namespace TesselChat::Modules::Friends::UI

namespace TesselChat::Modules::Blacklist::UI {

class BlacklistItemController : public engine::Component {
  CLASS(BlacklistItemController, engine::Component)
 public:
  void SetItem(const User& user);
  void Decline();

 private:
  engine::Ref<engine::ui::Text> m_Title;
  std::string m_ExtId;
};

class BlacklistController : public engine::Component {
  CLASS(BlacklistController, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  engine::Ref<engine::SceneObject> m_Header, m_Users;
  engine::Ref<BlacklistItemController> m_Item;
  Drav::RowList<BlacklistItemController> m_Rows;
  engine::Connections m_WhileEnabled;
};

}  // namespace TesselChat::Modules::Blacklist::UI

namespace TesselChat::Modules::UserEditor::UI {

class UserLabelController : public engine::Component {
  CLASS(UserLabelController, engine::Component)
 public:
  void ShowEditDialog();
  void CopyId();

 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Text> m_IdText, m_NameText;
  engine::Ref<engine::ui::Button> m_Edit;
  engine::Connections m_Listening;
};

}  // namespace TesselChat::Modules::UserEditor::UI
