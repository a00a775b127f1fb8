#pragma once
// The widgets that platform services show or need on the screen.
#include "engine/ui/widgets.h"
#include "platform/statwell.h"

namespace Drav {

// Keeps the foot of the screen clear while a banner covers it.
// Ready, but no scene has it yet.
class BannerCanvasOffset : public engine::Component {
  CLASS(BannerCanvasOffset, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnBannerExpanded(int sizePx);
  void OnBannerCollapsed();
  engine::Connections m_WhileEnabled;
};

// Reports an event when the button beside it is pressed.
// Ready, but no scene has it yet.
class ButtonStatwellSender : public engine::Component {
  CLASS(ButtonStatwellSender, engine::Component)
 protected:
  void OnCreate() override;

 private:
  void Send() const;
  EventSendLimit _sendLimit = EventSendLimit::None;
  std::string _eventName;
  std::vector<Kelto::Statwell::StatwellParameter> _parameters;
};

// The advert of builds without an advertising service: a countdown, then a button. Rewards need the whole countdown.
class DevelopmentAdPanel : public engine::Component {
  CLASS(DevelopmentAdPanel, engine::Component)
 public:
  static void Install();  // from now on development adverts are seen
  void Close();

 private:
  engine::Task<void> Count(float seconds);
  void Begin(bool rewarded, float seconds, std::function<void(bool earned)> end);

  engine::Ref<engine::ui::Text> m_Title, m_Seconds;
  engine::Ref<engine::ui::Progress> m_Bar;
  engine::Ref<engine::ui::Button> m_Close;
  std::function<void(bool)> m_End;
  bool m_Earned = false;
};

}  // namespace Drav
