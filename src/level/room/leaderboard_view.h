#pragma once
// The rows of a room's leaderboard, as a board in the level or a panel shows them.
#include "engine/ui/graphics.h"

namespace Drav::Multiplayer::Client::Rooms::Leaderboard::UI {

class LeaderboardEntryItem : public engine::Component {
  CLASS(LeaderboardEntryItem, engine::Component)
 public:
  LeaderboardEntryItem& SetTextName(std::string_view name) {
    m_TextName->ShowPlain(name);
    return *this;
  }
  LeaderboardEntryItem& SetTextScore(std::string_view score) {
    m_TextScore->ShowPlain(score);
    return *this;
  }

 private:
  engine::Ref<engine::ui::Text> m_TextName, m_TextScore;
};

class LeaderboardTableViewPanel : public engine::Component {
  CLASS(LeaderboardTableViewPanel, engine::Component)
 public:
  engine::Ref<LeaderboardEntryItem> EntryTemplate;
  engine::Ref<engine::SceneObject> ContainerEntry;
};

}  // namespace Drav::Multiplayer::Client::Rooms::Leaderboard::UI
