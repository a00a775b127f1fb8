#pragma once
// For a button that comes to do something else while it stands there: it sells another car, or its row shows another
// room. A press on it, or on anything inside, counts only if the player could see that before he began it.
#include "engine/loop/task.h"
#include "engine/scene/scene.h"

namespace engine::ui {

constexpr double SecondsToSee = 0.5;  // what has come up or changed

class Meaning : public Component {
  CLASS(Meaning, Component)
 public:
  void Change() { m_Since = loop.Time.Real; }
  void StandFor(const std::string& id) {  // in a row, which may show another entry later
    if (!m_Id.empty() && m_Id != id) Change();
    m_Id = id;
  }
  bool WasSeen(double when) const { return when - m_Since >= SecondsToSee; }

 private:
  double m_Since = -SecondsToSee;
  std::string m_Id;
};

}  // namespace engine::ui
