#include "level/interaction.h"

#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "foundation/game_settings.h"
#include "level/level_manager.h"
#include "vehicle/gameplay_events.h"

namespace Kelto::InteractionSystem {

using Drav::EntryPoint;
using Drav::LevelManager;
using Drav::Gameplay::Events::GameplayEvents;

DESCRIBE(InteractionViewDataConfig) { FIELDS(VisualColor, StringTitle, StringAction, StringDescription); }
DESCRIBE(InteractionView) {
  FIELDS(m_Canvas, m_TextInteractPC, m_TextKeyCap, m_ButtonInteractMobile);
  METHOD(Press);
}
DESCRIBE(InteractionController) { FIELD(m_KeyInteract); }
DESCRIBE(InteractionTrigger) {
  FIELD(m_ViewConfig);
  FIELD(m_TriggerCollider).Optional();
  FIELD(m_Target).Optional();
}
DESCRIBE(InteractionTriggerInfo) {
  FIELD(m_Trigger).Optional();
  FIELDS(m_TextTitle, m_TextDescription);
}

static std::string Fill(const std::string& term, const std::vector<std::string>& values) {
  std::vector<engine::FormatValue> arguments(values.begin(), values.end());
  return engine::FormatValues(engine::Translate(term), arguments);
}
std::string InteractionViewData::GetTitleText() const {
  return optionalData.overrideTitle.empty() ? Fill(viewConfig->StringTitle, optionalData.titleArgs)
                                            : optionalData.overrideTitle;
}
std::string InteractionViewData::GetDescriptionText() const {
  return optionalData.overrideDescription.empty() ? Fill(viewConfig->StringDescription, optionalData.descriptionArgs)
                                                  : optionalData.overrideDescription;
}
std::string InteractionViewData::GetActionText() const { return engine::Translate(viewConfig->StringAction); }

// ---- The prompt ----

void InteractionView::Init(bool isMobile, std::string key) {
  m_IsMobile = isMobile;
  m_TextKey = std::move(key);
  m_ButtonInteractMobile->Object().SetActive(isMobile);
  m_TextInteractPC->Object().Parent()->SetActive(!isMobile);
  m_TextKeyCap->Show(m_TextKey);
}

void InteractionView::Show(const std::string& actionText, std::function<void(bool)> callbackInteract) {
  m_Canvas->SetActive(true);
  m_CallbackInteract = std::move(callbackInteract);
  SetActionText(actionText);
}
void InteractionView::Hide() {
  m_Canvas->SetActive(false);
  m_CallbackInteract = {};
}
void InteractionView::Press() {
  if (auto callback = m_CallbackInteract) callback(true);
}

void InteractionView::SetActionText(const std::string& actionText) {
  std::string action = engine::Capitalized(actionText);
  m_IsMobile ? m_ButtonInteractMobile->SetText(action) : m_TextInteractPC->Show(action);
}

// ---- The controller ----

void InteractionController::Initialize() {
  m_IsMobile = Kiv::GameSettings::IsMobilePlatform();
  m_InteractionView = Drav::UI::Panels::Get<InteractionView>();
  m_InteractionView->Open();
  GameplayEvents::OnSetNewVehicle.Add(this, [this](auto&) { EndInteraction(); });
  engine::localization.OnLanguageChanged.Add(this, [this] {
    if (m_IsInteractionActive) UpdateInteractionView();
  });
  m_InteractionView->Init(m_IsMobile, std::string(engine::EnumText(m_KeyInteract)));
  m_InteractionView->Hide();
  m_IsInitialized = true;
}

void InteractionController::SetActive(bool active) {
  m_IsInteractionActive = active;
  OnInteractionActive(active);
  OnInteractionActiveEmpty();
}

bool InteractionController::StartInteraction(const InteractionViewDataConfig& viewConfig, bool canInteract,
                                             std::function<void(bool)> callbackInteract) {
  if (m_IsInteractionActive || !canInteract) return false;
  m_CurrentConfig = &viewConfig;
  if (UpdateInteractionView()) m_CallbackInteract = std::move(callbackInteract);
  return true;
}

bool InteractionController::UpdateInteractionView() {
  if (!m_CurrentConfig) {
    engine::LogInfo("Not found Interaction View Data!!!");
    return false;
  }
  SetActive(true);
  m_InteractionView->Show(InteractionViewData{m_CurrentConfig, {}}.GetActionText(),
                          [this](bool success) { Interact(success); });
  return true;
}

void InteractionController::EndInteraction() {
  if (!m_IsInteractionActive) return;
  SetActive(false);
  m_CallbackInteract = {};
  m_CurrentConfig = nullptr;
  m_InteractionView->Hide();
}

void InteractionController::Interact(bool success) {
  if (!m_IsInteractionActive) return;
  if (auto callback = m_CallbackInteract) callback(success);  // it may end the interaction
}

void InteractionController::OnUpdate() {
  if (!m_IsInteractionActive || m_IsMobile || !m_InteractionView || !m_InteractionView->Object().Active()) return;
  if (engine::input.Pressed(m_KeyInteract)) Interact(true);
}

// ---- Triggers ----

void InteractionTrigger::OnStart() {
  auto complain = [this](const char* what) {
    engine::Vec3 place = Object().Position();
    engine::LogError("{}!!! Name: {}; Position: ({}, {}, {})", what, Object().Name, place.x, place.y, place.z);
  };
  if (!m_TriggerCollider) m_TriggerCollider = Get<engine::Collider>();
  if (!m_Target) m_Target = Object();
  if (!m_ViewConfig) return complain("Missing View Config");
  if (!m_TriggerCollider) return complain("Missing Trigger Collider");
  IInteraction* interaction = m_Target->Get<IInteraction>();
  if (!interaction) return complain("IInteraction not found on target Scenode");
  m_Interaction = interaction;
  m_TriggerCollider->OnTriggerEnter.Add(this, &InteractionTrigger::Enter);
  m_TriggerCollider->OnTriggerExit.Add(this, &InteractionTrigger::Exit);
}

InteractionViewData InteractionTrigger::GetInteractionViewData() const {
  return {m_ViewConfig.get(),
          m_Target && m_Interaction ? m_Interaction->GetOptionalInteractionViewData() : InteractionOptionalViewData{}};
}

void InteractionTrigger::Enter(engine::Collider& collider) {
  auto* level = EntryPoint::Get<LevelManager>();
  auto* controller = EntryPoint::Get<InteractionController>();
  if (!m_Interaction || !m_Target || m_PlayerCollider || !controller || !level || !level->IsPlayerVehicle(&collider))
    return;
  if (engine::loop.Time.Game < m_TimeCanNextInteraction) return;
  m_PlayerCollider = collider;
  engine::Ref<InteractionTrigger> self = this;
  controller->StartInteraction(*m_ViewConfig, m_Interaction->PrepareInteraction(collider), [self](bool success) {
    if (self) self->Confirm(success);
  });
}

void InteractionTrigger::Confirm(bool success) {
  if (!m_PlayerCollider || !m_Target) return;
  engine::Ref<engine::Collider> collider = m_PlayerCollider;
  InteractionData result = m_Interaction->Interact(*collider, success);
  m_TimeCanNextInteraction = engine::loop.Time.Game + DELAY_BETWEEN_INTERACTION;
  if (result.endInteraction && collider) Exit(*collider);
}

void InteractionTrigger::Exit(engine::Collider& collider) {
  if (m_PlayerCollider != &collider) return;
  m_PlayerCollider = nullptr;
  if (auto* controller = EntryPoint::Get<InteractionController>()) controller->EndInteraction();
}

void InteractionTriggerInfo::OnStart() {
  if (!m_Trigger) m_Trigger = Object().GetInParents<InteractionTrigger>();
  if (!m_Trigger) engine::LogError("Error Init Interaction Trigger Info!!! Trigger is Null!!! Name: {}", Object().Name);
  engine::localization.OnLanguageChanged.Add(this, &InteractionTriggerInfo::Refresh);
  GameplayEvents::OnSetNewVehicle.Add(this, [this](auto&) { Refresh(); });  // not every station suits every car
  Refresh();
}
void InteractionTriggerInfo::OnEnable() { Refresh(); }

void InteractionTriggerInfo::Refresh() {
  if (!m_Trigger || !m_Trigger->Inited() || !Object().Active()) return;
  InteractionViewData data = m_Trigger->GetInteractionViewData();
  m_TextTitle->Show(Utils::TextHelper::MarkupColorText(data.GetTitleText(), data.viewConfig->VisualColor));
  m_TextDescription->Show(data.GetDescriptionText());
}

}  // namespace Kelto::InteractionSystem
