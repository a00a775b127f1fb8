#pragma once
// The keys of a level's interface, and when the mouse pointer is seen: whenever something can be clicked, else on
// request.
#include <functional>

#include "engine/scene/scene.h"
#include "foundation/controls/controls.h"

namespace Drav::Gameplay::UI {

class UiManager;

class UiControllerInput : public engine::Component {
  CLASS(UiControllerInput, engine::Component)
 public:
  bool CanReciveKeyInput = true;
  bool m_IsCursorForcedVisible = false;  // a panel needs the pointer

  void Initialize();
  bool IsAnyPanelOpen() const;
  void ToggleMap();
  void OpenPhone();
  void OpenLiderbord();
  void OpenSetting();
  void UpdateForcedCursor(bool anyPanelIsOpen) { m_IsCursorForcedVisible = anyPanelIsOpen; }

  // Whether the pointer is needed by something that doesn't own the keys, such as the invitation to an event.
  static inline std::vector<std::function<bool()>> OtherPanels;

 protected:
  void OnUpdate() override;
  void OnDisable() override;

 private:
  void ReadShortcuts();
  void ReadCursorKey(bool needed);
  void ApplyCursor();
  static bool ChatIsOpen();  // keys are letters then
  engine::Key m_MapKey = KeyOf(Control::Map), m_PhoneKey = KeyOf(Control::Phone),
              m_LeaderbordKey = KeyOf(Control::Players), m_SettingKey = KeyOf(Control::Pause),
              m_ShowCursorKey = KeyOf(Control::Pointer);
  bool m_HoldKeyToShowCursor = false;
  bool m_IsCursorShownByKey = false, m_IsMobile = false;
  engine::Ref<UiManager> m_UiManager;
};

}  // namespace Drav::Gameplay::UI
