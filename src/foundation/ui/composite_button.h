#pragma once
// Several buttons that act as one.
#include <map>
#include <vector>

#include "engine/ui/widgets.h"

namespace Drav::UI {

// Several buttons that act as one: a press on any of them is a press on this, and they are switched off together.
class CompositeButton : public engine::ui::Button {
  CLASS(CompositeButton, engine::ui::Button)
 public:
  const std::vector<engine::Ref<engine::ui::Button>>& LinkedButtons() const { return m_LinkedButtons; }
  void SetInteractable(bool interactable) override;
  void AddLinkedButton(engine::ui::Button* button);
  bool RemoveLinkedButton(engine::ui::Button* button);
  void ClearLinkedButtons();

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { ClearLinkedButtons(); }

 private:
  void UpdateState();
  void HandleLinkedClick();
  void Follow(engine::ui::Button& button);
  std::vector<engine::Ref<engine::ui::Button>> m_LinkedButtons;
  std::map<engine::ui::Button*, bool> m_OriginalButtonStates;  // what each was set to when it was linked
  bool m_IsUpdatingState = false;
};

}  // namespace Drav::UI
