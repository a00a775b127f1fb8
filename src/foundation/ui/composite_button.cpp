/*
 * Keeps a group of linked buttons in step with this one. Clicks travel inwards: a linked button's
 * OnClick reaches HandleLinkedClick, which fires this button's own OnClick if it is interactable.
 * The on/off state travels outwards: UpdateState pushes it onto the links, limited by the state
 * each had when it was linked. The list and the map of original states must change together.
 */
#include "foundation/ui/composite_button.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/text/format.h"

namespace Drav::UI {

using engine::ui::Button;

DESCRIBE(CompositeButton) { FIELDS(m_LinkedButtons); }

void CompositeButton::OnCreate() {
  // The configured list is emptied first, because AddLinkedButton refuses a button that is already
  // in it. Adding each again drops nulls and duplicates and records the original states.
  auto configured = std::exchange(m_LinkedButtons, {});
  for (auto& button : configured) AddLinkedButton(button.get());
}
void CompositeButton::Follow(Button& button) { button.OnClick.Add(this, &CompositeButton::HandleLinkedClick); }
void CompositeButton::OnEnable() {
  Button::OnEnable();
  // The Has check keeps one subscription per button, since AddLinkedButton may already have
  // followed it.
  for (auto& button : m_LinkedButtons)
    if (button && button != this && !button->OnClick.Has(this, &CompositeButton::HandleLinkedClick)) Follow(*button);
  UpdateState();
}
void CompositeButton::OnDisable() {
  Button::OnDisable();
  for (auto& button : m_LinkedButtons)
    if (button) button->OnClick.Remove(this, &CompositeButton::HandleLinkedClick);
}
void CompositeButton::HandleLinkedClick() {
  if (IsInteractable()) OnClick();
}
void CompositeButton::SetInteractable(bool interactable) {
  if (interactable == Interactable()) return;
  Button::SetInteractable(interactable);
  UpdateState();
}
void CompositeButton::UpdateState() {
  // Switching a linked composite runs its own UpdateState, which may lead back here through a
  // longer ring of links. The flag ends that recursion.
  if (std::exchange(m_IsUpdatingState, true)) return;
  for (auto& button : m_LinkedButtons) {
    if (!button) continue;
    auto known = m_OriginalButtonStates.find(button.get());
    // A button that was off when it was linked stays off: with this one on and a recorded false,
    // true && false gives false.
    button->SetInteractable(Interactable() && (known == m_OriginalButtonStates.end() || known->second));
  }
  m_IsUpdatingState = false;
}
void CompositeButton::AddLinkedButton(Button* button) {
  if (!button || button == this || std::ranges::find(m_LinkedButtons, button) != m_LinkedButtons.end()) return;
  if (auto* composite = dynamic_cast<CompositeButton*>(button);
      composite && std::ranges::find(composite->m_LinkedButtons, this) != composite->m_LinkedButtons.end())
    return engine::LogWarning("Cannot add CompositeButton as a linked button: cyclic reference detected");
  // Recorded before the state is changed below, since RemoveLinkedButton restores this value.
  m_OriginalButtonStates[button] = button->Interactable();
  m_LinkedButtons.emplace_back(button);
  if (!Running()) return;
  Follow(*button);
  button->SetInteractable(Interactable() && m_OriginalButtonStates[button]);
}
bool CompositeButton::RemoveLinkedButton(Button* button) {
  auto known = std::ranges::find(m_LinkedButtons, button);
  if (!button || known == m_LinkedButtons.end()) return false;
  m_LinkedButtons.erase(known);
  button->OnClick.Remove(this, &CompositeButton::HandleLinkedClick);
  button->SetInteractable(m_OriginalButtonStates[button]);
  m_OriginalButtonStates.erase(button);
  return true;
}
void CompositeButton::ClearLinkedButtons() {
  // Walks a copy, because RemoveLinkedButton erases from the member list.
  for (auto& button : std::vector(m_LinkedButtons))
    if (button) RemoveLinkedButton(button.get());
  m_LinkedButtons.clear();
  m_OriginalButtonStates.clear();
}

}  // namespace Drav::UI
