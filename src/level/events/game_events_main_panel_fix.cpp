#include "level/events/game_events_main_panel_fix.h"

#include "foundation/game_settings.h"
#include "net/rooms/client/client_events.h"

namespace Drav::Multiplayer::Client::GameEvents {

DESCRIBE(GameEventsMainPanelFix::UiElement) {
  FIELD(RectTransform).Optional();
  FIELDS(DefaultData, TargetData);
}
DESCRIBE(GameEventsMainPanelFix) { FIELDS(m_PCDataElements, m_MobileDataElements); }

void GameEventsMainPanelFix::UiElement::Apply() const {
  if (RectTransform) TargetData.Apply(RectTransform.get());
}
void GameEventsMainPanelFix::UiElement::Restore() const {
  if (RectTransform) DefaultData.Apply(RectTransform.get());
}

void GameEventsMainPanelFix::OnCreate() {
  ClientGameEvents::OnUIEventStarted.Add(this, &GameEventsMainPanelFix::OnEvetnStarted);
  ClientGameEvents::OnUIEventEnded.Add(this, &GameEventsMainPanelFix::OnEvetnEnded);
}

const std::vector<GameEventsMainPanelFix::UiElement>& GameEventsMainPanelFix::CurrentDataElements() const {
  return Kiv::GameSettings::IsMobilePlatform() ? m_MobileDataElements : m_PCDataElements;
}
void GameEventsMainPanelFix::OnEvetnStarted() {
  for (const UiElement& element : CurrentDataElements()) element.Apply();
}
void GameEventsMainPanelFix::OnEvetnEnded() {
  for (const UiElement& element : CurrentDataElements()) element.Restore();
}

}  // namespace Drav::Multiplayer::Client::GameEvents
