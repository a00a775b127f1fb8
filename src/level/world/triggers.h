#pragma once
// Volumes that react to the player's car: the derby arena, the end of the world, and marked places to drive into.
#include "level/interaction.h"
#include "level/world/area_effects.h"
#include "level/world/environment.h"

namespace Drav::Gameplay::Environment {

class DerbyArenaTrigger : public engine::Component {
  CLASS(DerbyArenaTrigger, engine::Component)
 public:
  engine::Ref<engine::Collider> Trigger;
  bool InDerby(const engine::SceneObject* transform) const;  // within the box around the arena

 protected:
  void OnStart() override;
};

// Brings the player back to the start, behind a short fade, and tells him why.
class OutOfWorldBoundsTrigger : public engine::Component {
  CLASS(OutOfWorldBoundsTrigger, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Routine BringBack();
  void Splash(Drav::VehicleManagment::Vehicle& vehicle);

  engine::Ref<engine::ui::CanvasGroup> m_Curtain;
  UniversalString m_Notice;
  engine::Ref<engine::SceneObject> m_Splash;  // none on dry land
};

namespace Triggers {

// Remembers the object that drove in, one at a time.
class BaseComponentTriggerCore : public engine::Component {
 protected:
  void OnStart() override;
  virtual void TriggerEnter(engine::Collider& other) = 0;
  virtual void TriggerExit(engine::Collider& other) = 0;
  void Tell(const char* what, const std::string& who = {}) const;
};

template <class T> class BaseComponentTrigger : public BaseComponentTriggerCore {
 protected:
  void TriggerEnter(engine::Collider& other) override {
    if (!Running() || m_CurrentCollider || !IsTarget(other)) return;
    SetTarget(other.Object().template GetInParents<T>());
    SetTargetCollider(other);
    Tell(" OnTriggerEnter ", other.Object().Name);
  }
  void TriggerExit(engine::Collider& other) override {
    if (m_CurrentCollider != &other) return;
    RemoveTarget();
    Tell(" OnTriggerExit ", other.Object().Name);
  }
  virtual void SetTarget(T* target) {
    m_Current = target;
    Tell(" SetTarget ", target ? target->Object().Name : "");
  }
  virtual void SetTargetCollider(engine::Collider& other) {
    m_CurrentCollider = other;
    Tell(" SetTargetCollider ", other.Object().Name);
  }
  virtual void RemoveTarget() {
    m_Current = nullptr;
    m_CurrentCollider = nullptr;
    Tell(" RemoveTarget");
  }
  virtual bool IsTarget(const engine::Collider& other) const = 0;
  virtual std::string GetTextWorldTitle() const = 0;

  engine::Ref<T> m_Current;
  engine::Ref<engine::Collider> m_CurrentCollider;
};

template <class T> class BaseMarkerTrigger : public BaseComponentTrigger<T> {
 public:
  void SetColorAreaEffect(const engine::Color& color) {
    m_Color = color;
    if (m_AreaEffect) m_AreaEffect->SetColor(color);
  }

 protected:
  void OnStart() override {
    BaseComponentTriggerCore::OnStart();
    SetColorAreaEffect(m_Color);
    if (m_TextWorldTitle) m_TextWorldTitle->ShowPlain(this->GetTextWorldTitle());
  }

  engine::Color m_Color{1, 1, 1, 1};
  engine::Ref<AreaEffect> m_AreaEffect;
  engine::Ref<engine::ui::Text> m_TextWorldTitle;
  engine::Ref<engine::Collider> m_Collider;
};

namespace Trigger {

// Takes the player from the level into the tuning shop.
class GarageMarkerTrigger : public BaseMarkerTrigger<Drav::VehicleManagment::Vehicle>,
                            public Kelto::InteractionSystem::IInteraction {
  CLASS(GarageMarkerTrigger, engine::Component)
 public:
  bool PrepareInteraction(engine::Collider& playerCollider) override { return IsTarget(playerCollider); }
  Kelto::InteractionSystem::InteractionData Interact(engine::Collider& playerCollider, bool success) override;

 protected:
  bool IsTarget(const engine::Collider& other) const override;
  std::string GetTextWorldTitle() const override;
};

}  // namespace Trigger

}  // namespace Triggers

}  // namespace Drav::Gameplay::Environment
