#pragma once
// Things in the world that the player acts on by driving to them: stations, markers, rewards. A trigger notices the car
// and asks its target; the level's one controller shows the prompt and passes the answer on.
#include "app/entry_point.h"
#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "engine/scene/content.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Kelto::InteractionSystem {

using Kelto::Utils::UniversalString;

struct InteractionData {
  bool successInteract = false;  // the action took place
  bool endInteraction = false;   // the prompt is over; else the player may confirm again
};

// What a target adds to the texts of its prompt and label.
struct InteractionOptionalViewData {
  std::vector<std::string> titleArgs, descriptionArgs;
  std::string overrideTitle, overrideDescription;
};

struct IInteraction {
  virtual ~IInteraction() = default;
  virtual InteractionOptionalViewData GetOptionalInteractionViewData() { return {}; }
  virtual bool PrepareInteraction(engine::Collider& playerCollider) = 0;  // may say itself why not
  virtual InteractionData Interact(engine::Collider& playerCollider, bool success) = 0;
};

class InteractionViewDataConfig : public engine::Asset {
  CLASS(InteractionViewDataConfig, engine::Asset)
 public:
  engine::Color VisualColor{1, 1, 1, 1};                     // of the label's title
  std::string StringTitle, StringAction, StringDescription;  // terms, with places for values
};

struct InteractionViewData {
  const InteractionViewDataConfig* viewConfig = nullptr;
  InteractionOptionalViewData optionalData;
  std::string GetTitleText() const;
  std::string GetDescriptionText() const;
  std::string GetActionText() const;
};

class InteractionView : public Drav::UI::BasePanel {
  CLASS(InteractionView, Drav::UI::BasePanel)
 public:
  void Init(bool isMobile, std::string key);
  void Show(const std::string& actionText, std::function<void(bool)> callbackInteract);
  void Hide();
  void SetActionText(const std::string& actionText);
  void Press();  // the touch button

 private:
  engine::Ref<engine::SceneObject> m_Canvas;
  engine::Ref<engine::ui::Text> m_TextInteractPC, m_TextKeyCap;
  engine::Ref<engine::ui::Button> m_ButtonInteractMobile;
  bool m_IsMobile = false;
  std::string m_TextKey;
  std::function<void(bool)> m_CallbackInteract;
};

class InteractionController : public engine::Component, public Drav::IInitializable {
  CLASS(InteractionController, engine::Component)
 public:
  engine::Event<bool> OnInteractionActive;
  engine::Event<> OnInteractionActiveEmpty;

  void Initialize() override;
  bool IsInitialized() const override { return m_IsInitialized; }
  bool IsInteractionActive() const { return m_IsInteractionActive; }
  // Offers a prompt, unless one is offered already.
  bool StartInteraction(const InteractionViewDataConfig& viewConfig, bool canInteract,
                        std::function<void(bool)> callbackInteract);
  void EndInteraction();
  void Interact(bool success);
  bool UpdateInteractionView();
  InteractionView* View() const { return m_InteractionView.get(); }

 protected:
  void OnUpdate() override;

 private:
  void SetActive(bool active);
  engine::Key m_KeyInteract = engine::Key::E;
  engine::Ref<InteractionView> m_InteractionView;
  const InteractionViewDataConfig* m_CurrentConfig = nullptr;
  std::function<void(bool)> m_CallbackInteract;
  bool m_IsMobile = false, m_IsInteractionActive = false, m_IsInitialized = false;
};

class InteractionTrigger : public engine::Component {
  CLASS(InteractionTrigger, engine::Component)
 public:
  static constexpr float DELAY_BETWEEN_INTERACTION = 1;  // seconds after a confirmation
  InteractionViewData GetInteractionViewData() const;
  bool Inited() const { return m_Interaction != nullptr; }
  void Enter(engine::Collider& collider);
  void Exit(engine::Collider& collider);

 protected:
  void OnStart() override;

 private:
  void Confirm(bool success);
  engine::Ref<InteractionViewDataConfig> m_ViewConfig;
  engine::Ref<engine::Collider> m_TriggerCollider;  // left out: the object's own
  engine::Ref<engine::SceneObject> m_Target;        // left out: the object itself
  IInteraction* m_Interaction = nullptr;            // lives with m_Target
  engine::Ref<engine::Collider> m_PlayerCollider;
  double m_TimeCanNextInteraction = 0;
};

// A label over a trigger.
class InteractionTriggerInfo : public engine::Component {
  CLASS(InteractionTriggerInfo, engine::Component)
 public:
  void Refresh();

 protected:
  void OnStart() override;
  void OnEnable() override;

 private:
  engine::Ref<InteractionTrigger> m_Trigger;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDescription;
};

}  // namespace Kelto::InteractionSystem
