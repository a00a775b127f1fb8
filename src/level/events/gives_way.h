#pragma once
// A phone has no room for everything at once: there, a part of the HUD with this is unseen while another one is up.
#include "engine/scene/scene.h"

namespace Drav::Gameplay::UI {

class GivesWay : public engine::Component {
  CLASS(GivesWay, engine::Component)
 public:
  enum class Rival { Event, Prompt };

 private:
  void OnLateUpdate() override;
  bool IsRivalUp() const;
  Rival m_Rival = Rival::Event;
};
ENUM(GivesWay::Rival, Event, Prompt)

}  // namespace Drav::Gameplay::UI
