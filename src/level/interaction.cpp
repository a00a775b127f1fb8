#include "level/interaction.h"

#include "economy/privileges.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/ui/events.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "vehicle/gameplay_events.h"

namespace Kelto::InteractionSystem {

using Drav::EntryPoint;
using Drav::LevelManager;
using Drav::Gameplay::Events::GameplayEvents;

DESCRIBE(InteractionViewDataConfig) { FIELDS(_visualColor, _title, _action, _description); }
DESCRIBE(InteractionView) {
  FIELDS(_canvas, _localizedInteractPC, _textInteractPC, _buttonInteractMobile);
  METHOD(Tap);
}
DESCRIBE(InteractionController) { FIELD(_keyInteract); }
DESCRIBE(InteractionTrigger) {
  FIELD(_viewConfig);
  FIELD(_triggerCollider).Optional();
  FIELD(_scenodeWithIInteraction).Optional();
}
DESCRIBE(InteractionTriggerInfo) {
  FIELD(_trigger).Optional();
  FIELDS(_textTitle, _textDescription);
  METHOD(Refresh);
}
DESCRIBE(GameplayEventsLocal) { FIELD(_onSetNewVehicle); }

static std::string Fill(const UniversalStringFormat& text, const std::vector<std::string>& values) {
  std::vector<engine::FormatValue> arguments(values.begin(), values.end());
  return values.empty() ? text.ToString() : text.FormatWithArgs(arguments);
}

static void Complain(const engine::Component& about, std::string_view what, const std::string& more = {}) {
  engine::Vec3 place = about.Object().Position();
  engine::LogError("{}!!! Name: {}; Position: ({}, {}, {}){}", what, about.Object().Name, place.x, place.y, place.z,
                   more);
}
std::string InteractionViewData::GetTitleText() const {
  return optionalData.overrideTitle.empty() ? Fill(viewConfig->StringTitle(), optionalData.titleArgs)
                                            : optionalData.overrideTitle;
}
std::string InteractionViewData::GetDescriptionText() const {
  return optionalData.overrideDescription.empty() ? Fill(viewConfig->StringDescription(), optionalData.descriptionArgs)
                                                  : optionalData.overrideDescription;
}
std::string InteractionViewData::GetActionText(const std::vector<std::string>& args) const {
  return Fill(viewConfig->StringAction(), args);
}

void InteractionView::Init(bool isMobile, std::string key) {
  _isMobile = isMobile;
  _textKey = std::move(key);
  _buttonInteractMobile->Object().SetActive(isMobile);
  _textInteractPC->Object().Parent()->SetActive(!isMobile);
}

void InteractionView::Show(const std::string& actionText, std::function<void(bool)> callbackInteract) {
  _canvas->SetActive(true);
  _callbackInteract = std::move(callbackInteract);
  SetActionText(actionText);
}
void InteractionView::Hide() {
  _canvas->SetActive(false);
  _callbackInteract = {};
}
void InteractionView::GiveWay(bool gives) { _canvas->SetActive(!gives); }
void InteractionView::Tap() {
  if (auto callback = _callbackInteract) callback(true);
}

// Works like a tap: a second press doesn't count for the next prompt.
void InteractionView::PressByKey(engine::Key key, double since) {
  engine::ui::events.PressByKey(*_buttonInteractMobile, {.Key = key}, since);
}

void InteractionView::SetActionText(const std::string& actionText) {
  if (_isMobile) return _buttonInteractMobile->SetText(engine::Capitalized(actionText));
  _textInteractPC->Show(
      Fill(_localizedInteractPC, {Utils::TextHelper::MarkupColorText(_textKey, "orange"), actionText}));
}

void InteractionController::Initialize() {
  _isMobile = Kiv::GameSettings::IsMobilePlatform();
  _interactionView = Drav::UI::Panels::Get<InteractionView>();
  _interactionView->Open();
  GameplayEvents::OnSetNewVehicle.Add(this, [this](auto&) { EndInteraction(); });
  engine::localization.OnLanguageChanged.Add(this, [this] {
    if (_isInteractionActive) UpdateInteractionView();
  });
  _interactionView->Init(_isMobile, CapOf(Drav::Control::Action));
  _interactionView->Hide();
  _isInitialized = true;
}

void InteractionController::SetActive(bool active) {
  _isInteractionActive = active;
  OnInteractionActive(active);
  OnInteractionActiveEmpty();
}

bool InteractionController::StartInteraction(const InteractionViewDataConfig& viewConfig, bool canInteract,
                                             std::function<void(bool)> callbackInteract, bool givesWay) {
  if (!HasRoom(givesWay) || !canInteract) return false;
  _givesWay = givesWay;
  _currentInteractionViewDataConfig = &viewConfig;
  if (UpdateInteractionView()) _callbackInteract = std::move(callbackInteract);
  return true;
}

bool InteractionController::UpdateInteractionView() {
  if (!_currentInteractionViewDataConfig) {
    engine::LogInfo("Not found Interaction View Data!!!");
    return false;
  }
  SetActive(true);
  _interactionView->Show(InteractionViewData{_currentInteractionViewDataConfig, {}}.GetActionText(),
                         [this](bool success) { Interact(success); });
  return true;
}

void InteractionController::EndInteraction() {
  if (!_isInteractionActive) return;
  SetActive(false);
  _callbackInteract = {};
  _currentInteractionViewDataConfig = nullptr;
  _interactionView->Hide();
}

void InteractionController::Interact(bool success) {
  if (!_isInteractionActive) return;
  if (auto callback = _callbackInteract) callback(success);  // it may end the interaction
}

bool InteractionController::IsKeyTaken() const { return !_isMobile && engine::ui::events.IsMainKey(_keyInteract); }
void InteractionController::OnUpdate() {
  if (IsKeyTaken()) _keyFreeSince = engine::loop.Time.Real;
  if (!_isInteractionActive || _isMobile || !_interactionView->Object().Active()) return;
  _interactionView->GiveWay(IsKeyTaken());
  if (!engine::input.Pressed(_keyInteract)) return;
  engine::input.Take(_keyInteract);  // otherwise the key would also accept the next offer
  _interactionView->PressByKey(_keyInteract, _keyFreeSince);
}

void InteractionTrigger::OnStart() {
  if (!_triggerCollider) _triggerCollider = Get<engine::Collider>();
  if (!_scenodeWithIInteraction) _scenodeWithIInteraction = Object();
  if (!_triggerCollider) return Complain(*this, "Missing Trigger Collider");
  _interaction = _scenodeWithIInteraction->Get<IInteraction>();
  if (!_interaction)
    return Complain(*this, "IInteraction not found on target Scenode", "; Target: " + _scenodeWithIInteraction->Name);
  _triggerCollider->OnTriggerEnter.Add(this, &InteractionTrigger::Enter);
  _triggerCollider->OnTriggerExit.Add(this, &InteractionTrigger::Exit);
}

InteractionViewData InteractionTrigger::GetInteractionViewData() const {
  return {_viewConfig.get(), _interaction->GetOptionalInteractionViewData()};
}

void InteractionTrigger::Enter(engine::Collider& collider) {
  const engine::Ref level = EntryPoint::Get<LevelManager>();
  if (_playerCollider || !level->IsPlayerVehicle(&collider) || HasDelayInteraction()) return;
  _playerCollider = collider;
  Offer();
}

void InteractionTrigger::Offer() {
  engine::Ref<InteractionTrigger> self = this;
  EntryPoint::Get<InteractionController>()->StartInteraction(
      *_viewConfig, _interaction->PrepareInteraction(*_playerCollider), [self](bool success) {
        if (self) self->Confirm(success);
      });
}

void InteractionTrigger::AskAgain() {
  if (_playerCollider && EntryPoint::Get<InteractionController>()->HasRoom()) Offer();
}

void InteractionTrigger::Confirm(bool success) {
  if (!_playerCollider) return;  // his car was exchanged meanwhile
  engine::Ref<engine::Collider> collider = _playerCollider;
  InteractionData result = _interaction->Interact(*collider, success);
  UpdateDelayInteraction();
  if (result.endInteraction && collider) Exit(*collider);
}

void InteractionTrigger::Exit(engine::Collider& collider) {
  if (_playerCollider != &collider) return;
  _playerCollider = nullptr;
  engine::Ref(EntryPoint::Get<InteractionController>())->EndInteraction();
}

void InteractionTriggerInfo::OnStart() {
  if (!_trigger) _trigger = Object().GetInParents<InteractionTrigger>();
  if (!_trigger) return Complain(*this, "Error Init Interaction Trigger Info!!! Trigger is Null");
  RefreshWhenReady().Detach();
}

engine::Task<void> InteractionTriggerInfo::RefreshWhenReady() {
  co_await engine::Until([this] {  // what a station says depends on the car, which comes late in a room
    const engine::Ref level = EntryPoint::Get<LevelManager>();
    return _trigger->Inited() && level->SelectedVehicle;
  });
  Refresh();
}

void InteractionTriggerInfo::OnEnable() {
  _whileEnabled += engine::localization.OnLanguageChanged.Add(this, &InteractionTriggerInfo::Refresh);
  _whileEnabled += Drav::PrivilegeManager::OnPrivilegesChanged.Add(this, &InteractionTriggerInfo::Refresh);
  Refresh();
}

void InteractionTriggerInfo::Refresh() {
  if (!_trigger || !_trigger->Inited() || !Object().Active()) return;  // it is refreshed once all have started
  InteractionViewData data = _trigger->GetInteractionViewData();
  _textTitle->Show(data.GetTitleText());
  _textTitle->SetColor(data.viewConfig->VisualColor());
  _textDescription->Show(data.GetDescriptionText());
}

void GameplayEventsLocal::OnEnable() {
  _listening = GameplayEvents::OnSetNewVehicle.Add(this, [this](auto&) { _onSetNewVehicle(); });
}

}  // namespace Kelto::InteractionSystem
