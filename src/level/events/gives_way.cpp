#include "level/events/gives_way.h"

#include "level/events/event_panels.h"
#include "level/interaction.h"

namespace Drav::Gameplay::UI {

DESCRIBE(GivesWay) {
  FIELD(m_Rival);
  d.Needs<engine::ui::CanvasGroup>();
}

bool GivesWay::IsRivalUp() const {
  using namespace Drav::Multiplayer::Client::GameEvents;
  if (m_Rival == Rival::Event) return engine::world.FindFirst<GameEventsGameplayPanel>(false);
  if (m_Rival == Rival::Results) return engine::world.FindFirst<GameEventsEndedInfoPanel>(false);
  return engine::Ref(EntryPoint::Get<Kelto::InteractionSystem::InteractionController>())->IsInteractionActive();
}

void GivesWay::OnLateUpdate() {
  bool seen = !engine::content.Phone || !IsRivalUp();
  auto* group = Get<engine::ui::CanvasGroup>();
  group->SetAlpha(seen ? 1 : 0);
  group->SetBlocksRaycasts(seen);
}

}  // namespace Drav::Gameplay::UI
