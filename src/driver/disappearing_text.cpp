#include "driver/disappearing_text.h"

#include "engine/physics/collider.h"

namespace Kiv {

using namespace engine;
DESCRIBE(DisappearingText) { FIELDS(Text, DisappearTime, Action); }

void DisappearingText::OnStart() {
  const Ref trigger = Get<Collider>();
  auto& event = Action == int(DisappearAction::OnExit) ? trigger->OnTriggerExit : trigger->OnTriggerEnter;
  event.Add(this, [this](Collider&) {
    if (!m_Fade) m_Fade = StartRoutine(Fade());
  });
}

Routine DisappearingText::Fade() {
  for (float timer = DisappearTime; timer > 0;) {
    co_await NextFrame();
    timer -= loop.Time.Delta;
    if (Text) Text->SetColor(WithAlpha(Color{}, Clamp01(timer / DisappearTime)));
  }
  if (Text) world.Destroy(&Text->Object());
}

}  // namespace Kiv
