#pragma once
// Small parts of the clans' window: a clan's level and title, its buttons, and the rows of players who ask to join.
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/extensions.h"
#include "foundation/ui/base_panel.h"
#include "social/clans/clan_manager.h"

namespace Drav::Clans::UI {

using Drav::UI::BasePanel;

inline ClanManager& Manager() { return *ClanManager::Instance(); }  // exists while the window shows a page

class ClanLevelProgressView : public engine::Component {
  CLASS(ClanLevelProgressView, engine::Component)
 public:
  void Setup(const ClanInfo& clan);
  static float Fraction(const ClanInfo& clan);  // of the way from its level to the next

 private:
  engine::Ref<engine::ui::Text> m_TextLevel, m_TextExp;
  engine::Ref<engine::ui::Progress> m_Slider;
  engine::Ref<engine::ui::Image> m_ImageProgress;
};

class TitlePanel : public BasePanel {
  CLASS(TitlePanel, BasePanel)
 public:
  void Setup(const ClanInfo& clan);

 private:
  engine::Ref<engine::ui::Text> m_TextName;
  engine::Ref<engine::ui::Image> m_ImageIcon;
  engine::Ref<ClanLevelProgressView> m_ProgressView;
};

// Keeps the last pressed button down until the panel that it opened is closed.
class ButtonsOutlineManager : public engine::Component {
  CLASS(ButtonsOutlineManager, engine::Component)
 public:
  void OnButtonClicked(int index);
  void ClearCurrentOutline();

 protected:
  void OnCreate() override;

 private:
  std::vector<engine::Ref<engine::ui::Button>> buttons;
  int _currentIndex = -1;
};

// ---- Actions ----

enum class ActionType : uint8_t { Requests, Level, Progress, Trophies, Leave, Join, CancelJoinRequest };
ENUM(ActionType, Requests, Level, Progress, Trophies, Leave, Join, CancelJoinRequest)

struct ActionTypeExtensions {
  static bool CanVisible(ActionType button, const ClanInfo& info);
  static bool HasNotification(ActionType button);
  static std::vector<engine::FormatValue> GetStringArguments(ActionType button);  // for its caption
};

class ActionButton {
  CLASS(ActionButton, void)
 public:
  void Setup(const ClanInfo& info) const;

  engine::Ref<engine::ui::Button> m_Button;
  ActionType m_ActionType = ActionType::Requests;
  engine::Ref<engine::SceneObject> m_BadgeObject;
  UniversalString m_StringText;  // none: the button's own text stays
};

class ActionsPanel : public BasePanel {
  CLASS(ActionsPanel, BasePanel)
 public:
  void Setup(const ClanInfo& info, std::function<void(ActionType)> onClick);
  void Release() { m_Clicks.Clear(); }
  void Close() override;

 private:
  std::vector<ActionButton> m_Actions;
  engine::Connections m_Clicks;
};

// ---- Requests to join ----

class JoinRequestListItem : public engine::Component {
  CLASS(JoinRequestListItem, engine::Component)
 public:
  JoinRequest Request;
  void Initialize(const JoinRequest& request);
  void SetInteractivity(bool value);
  void Answer(bool accept);

 private:
  engine::Ref<engine::ui::Text> m_TextName;
  engine::Ref<engine::ui::Button> m_ButtonAccept, m_ButtonDecline;
};

class RequestPanel : public BasePanel {
  CLASS(RequestPanel, BasePanel)
 public:
  void Setup();
  void Rebuild();
  void Release() { m_Listening.Clear(); }
  void Close() override;

 private:
  engine::Ref<engine::ui::ScrollView> m_ScrollRectJoinRequests;
  engine::Ref<engine::ui::Rows> m_Requests;
  engine::Connections m_Listening;
};

}  // namespace Drav::Clans::UI
