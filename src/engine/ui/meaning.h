#pragma once
// For a button that comes to do something else while it stands there: it sells another car, or its row shows another
// room. A press counts only if the player could see that before he began it.
#include "engine/loop/task.h"
#include "engine/scene/scene.h"

namespace engine::ui {

constexpr double SecondsToSee = 0.5;  // what has come up or changed

class Meaning : public Component {
  CLASS(Meaning, Component)
 public:
  void Change() { m_Since = loop.Time.Real; }
  void BeginPress() { m_PressedAt = loop.Time.Real; }
  bool IsMeant() const { return m_PressedAt - m_Since >= SecondsToSee; }  // the press that began last

 private:
  double m_Since = -SecondsToSee, m_PressedAt = 0;
};

}  // namespace engine::ui
