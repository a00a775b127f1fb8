#pragma once
// An example for everybody who adds a component: a shop sign that lights up a while after it appears. It has fields
// that content fills, an event, a task and a routine. docs/component.md walks through it.
#include "engine/scene/scene.h"
#include "engine/scene/wiring.h"

namespace example {

enum class SignMode { Steady, Blinking };
ENUM(SignMode, Steady, Blinking)

class ShopSign : public engine::Component {
  CLASS(ShopSign, engine::Component)
 public:
  engine::Event<int> OnVisited;            // how many came so far
  void Visit() { OnVisited(++m_Visits); }  // content may call it
  bool Open() const { return m_Open; }

 private:
  void OnEnable() override;
  engine::Task<void> OpenLater();
  engine::Routine Blink();

  float m_Delay = 1, m_Period = 0.5f;
  SignMode m_Mode = SignMode::Steady;
  engine::Ref<engine::SceneObject> m_Lamp;  // the part called "lamp"
  engine::Wiring m_OnOpen;                  // calls that content binds
  bool m_Open = false;
  int m_Visits = 0;
};

}  // namespace example
