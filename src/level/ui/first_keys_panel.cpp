/*
 * Each frame this decides whether the card of keys is in sight, counts its time down only while it
 * is, and pales the row of a key once that key has been used.
 */
#include "level/ui/first_keys_panel.h"

#include <algorithm>

#include "app/panels/keyboard_hints.h"
#include "engine/ui/events.h"
#include "level/level_manager.h"

namespace Drav::Gameplay::UI {

DESCRIBE_AS(FirstKeysPanel::Lesson, "FirstKeysLesson") { FIELDS(Control, Row); }
DESCRIBE(FirstKeysPanel) { FIELDS(m_Card, m_Lessons); }

void FirstKeysPanel::OnUpdate() {
  constexpr float pale = 0.4f, lingers = 3;
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  const engine::Ref hints = EntryPoint::Get<Kelto::KeyboardHintsSystem::KeyboardHintsController>();
  if (!level->SelectedVehicle) return;  // it is still being made
  m_Card->SetActive(level->IsFirstLaunch && m_SecondsLeft > 0 && hints->CanShowKeyboardHints() &&
                    !engine::ui::events.Owner());
  if (!m_Card->ActiveSelf()) return;
  m_SecondsLeft -= engine::loop.Time.Delta;
  for (Lesson& lesson : m_Lessons) {
    const bool isSteering = lesson.Control == Control::Drive && engine::input.AxisRaw("Horizontal") != 0;
    if (lesson.IsTried || (!isSteering && !engine::input.Held(KeyOf(lesson.Control)))) continue;
    lesson.IsTried = true;
    lesson.Row->SetAlpha(pale);
  }
  // Once the last key is tried, at most three seconds remain: 40 left becomes 3, while 2 left
  // stays 2. Taking the minimum also keeps later frames from starting the three seconds again.
  if (std::ranges::all_of(m_Lessons, &Lesson::IsTried)) m_SecondsLeft = std::min(m_SecondsLeft, lingers);
}

}  // namespace Drav::Gameplay::UI
