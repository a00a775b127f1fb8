#pragma once
// The list of the players whom the player ignores.
#include "social/ui/friends_panels.h"

namespace TesselChat::Modules::Blacklist::UI {

class BlacklistItemController : public engine::Component {
  CLASS(BlacklistItemController, engine::Component)
 public:
  void SetItem(const User& user);
  void OnDecline();

 private:
  engine::Ref<engine::ui::Text> title;
  std::string m_ExtId;
};

class BlacklistController : public TesselChat::UI::PeopleList {
  CLASS(BlacklistController, PeopleList)
 public:
  void SetupBlacklist(const std::vector<User>& users) { Fill(users, &BlacklistItemController::SetItem); }

 protected:
  void OnChatInitialized() override;
};

}  // namespace TesselChat::Modules::Blacklist::UI
