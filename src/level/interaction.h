#pragma once
// Things in the world that the player acts on by driving to them: stations, markers, rewards. A trigger notices the car
// and asks its target; the level's one controller shows the prompt and passes the answer on.
#include "app/entry_point.h"
#include "engine/physics/collider.h"
#include "engine/scene/content.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "foundation/controls/controls.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Kelto::InteractionSystem {

using Kelto::Utils::UniversalStringFormat;

struct InteractionData {
  bool successInteract = false;  // the action took place
  bool endInteraction = false;   // the prompt is over; else the player may confirm again
};

// Values that a target puts into the texts of its prompt and label, or its own texts instead of them.
struct InteractionOptionalViewData {
  std::vector<std::string> titleArgs, descriptionArgs;
  std::string overrideTitle, overrideDescription;
};

struct IInteraction {
  virtual ~IInteraction() = default;
  virtual InteractionOptionalViewData GetOptionalInteractionViewData() { return {}; }
  virtual bool PrepareInteraction(engine::Collider& playerCollider) = 0;  // false: no prompt; it may explain why
  virtual InteractionData Interact(engine::Collider& playerCollider, bool success) = 0;
};

class InteractionViewDataConfig : public engine::Asset {
  CLASS(InteractionViewDataConfig, engine::Asset)
 public:
  const engine::Color& VisualColor() const { return _visualColor; }  // of the label's title
  const UniversalStringFormat& StringTitle() const { return _title; }
  const UniversalStringFormat& StringAction() const { return _action; }
  const UniversalStringFormat& StringDescription() const { return _description; }

 private:
  engine::Color _visualColor{1, 1, 1, 1};
  UniversalStringFormat _title, _action, _description;
};

struct InteractionViewData {
  const InteractionViewDataConfig* viewConfig = nullptr;
  InteractionOptionalViewData optionalData;
  std::string GetTitleText() const;
  std::string GetDescriptionText() const;
  std::string GetActionText(const std::vector<std::string>& args = {}) const;
};

class InteractionView : public Drav::UI::BasePanel {
  CLASS(InteractionView, Drav::UI::BasePanel)
 public:
  void Init(bool isMobile, std::string key);
  void Show(const std::string& actionText, std::function<void(bool)> callbackInteract);
  void Hide();
  void GiveWay(bool gives);  // hides the prompt while a card uses the same key
  void SetActionText(const std::string& actionText);
  void Tap();                                      // the touch button
  void PressByKey(engine::Key key, double since);  // `since`: when the key became free for prompts

 private:
  engine::Ref<engine::SceneObject> _canvas;
  UniversalStringFormat _localizedInteractPC{Utils::UniversalString::Term("key_interact_format")};  // key, action
  engine::Ref<engine::ui::Text> _textInteractPC;
  engine::Ref<engine::ui::Button> _buttonInteractMobile;
  bool _isMobile = false;
  std::string _textKey;
  std::function<void(bool)> _callbackInteract;
};

class InteractionController : public engine::Component, public Drav::IInitializable {
  CLASS(InteractionController, engine::Component)
 public:
  engine::Event<bool> OnInteractionActive;
  engine::Event<> OnInteractionActiveEmpty;

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  bool IsInteractionActive() const { return _isInteractionActive; }
  // Offers a prompt, unless one is offered already that doesn't give way to it.
  bool StartInteraction(const InteractionViewDataConfig& viewConfig, bool canInteract,
                        std::function<void(bool)> callbackInteract, bool givesWay = false);
  bool HasRoom(bool givesWay = false) const { return !_isInteractionActive || (_givesWay && !givesWay); }
  bool Offers(const InteractionViewDataConfig& viewConfig) const {
    return _currentInteractionViewDataConfig == &viewConfig;
  }
  void EndInteraction();
  void Interact(bool success);
  bool UpdateInteractionView();
  // Whether the key may offer help for the car. Cards, such as the pay for a job, and prompts come first.
  bool IsKeyFree() const { return !_isInteractionActive && !IsKeyTaken(); }

 protected:
  void OnUpdate() override;

 private:
  void SetActive(bool active);
  bool IsKeyTaken() const;
  engine::Key _keyInteract = KeyOf(Drav::Control::Action);
  double _keyFreeSince = -1;  // when the last card with the same key went away
  engine::Ref<InteractionView> _interactionView;
  const InteractionViewDataConfig* _currentInteractionViewDataConfig = nullptr;
  std::function<void(bool)> _callbackInteract;
  bool _isMobile = false, _isInteractionActive = false, _isInitialized = false;
  bool _givesWay = false;
};

class InteractionTrigger : public engine::Component {
  CLASS(InteractionTrigger, engine::Component)
 public:
  static constexpr float DELAY_BETWEEN_INTERACTION = 1;  // seconds after a confirmation
  InteractionViewData GetInteractionViewData() const;
  bool Inited() const { return bool(_interaction); }
  const InteractionViewDataConfig* ViewConfig() const { return _viewConfig.get(); }
  bool HasDelayInteraction() const { return engine::loop.Time.Game < _timeCanNextInteraction; }
  void UpdateDelayInteraction() { _timeCanNextInteraction = engine::loop.Time.Game + DELAY_BETWEEN_INTERACTION; }
  void Enter(engine::Collider& collider);
  void Exit(engine::Collider& collider);
  void AskAgain();  // offers the prompt to a car that was refused and is still here

 protected:
  void OnStart() override;

 private:
  void Offer();
  void Confirm(bool success);
  engine::Ref<InteractionViewDataConfig> _viewConfig;
  engine::Ref<engine::Collider> _triggerCollider;             // by default the object's own
  engine::Ref<engine::SceneObject> _scenodeWithIInteraction;  // by default the object itself
  engine::Ref<IInteraction> _interaction;                     // of that object
  engine::Ref<engine::Collider> _playerCollider;
  double _timeCanNextInteraction = 0;
};

// A label over a trigger.
class InteractionTriggerInfo : public engine::Component {
  CLASS(InteractionTriggerInfo, engine::Component)
 public:
  void Refresh();

 protected:
  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  engine::Task<void> RefreshWhenReady();

  engine::Ref<InteractionTrigger> _trigger;  // by default the nearest one above
  engine::Ref<engine::ui::Text> _textTitle, _textDescription;
  engine::Connections _whileEnabled;
};

// Lets content react when the player takes another car.
class GameplayEventsLocal : public engine::Component {
  CLASS(GameplayEventsLocal, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override { _listening.Disconnect(); }

 private:
  engine::Wiring _onSetNewVehicle;
  engine::Connection _listening;
};

}  // namespace Kelto::InteractionSystem
