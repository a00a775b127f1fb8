#pragma once
// The keys of a level's interface, and when the mouse pointer is seen: whenever something can be clicked, else on
// request.
#include <functional>

#include "engine/input/input.h"
#include "engine/scene/scene.h"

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
  engine::Key m_MapKey = engine::Key::M, m_PhoneKey = engine::Key::J, m_LeaderbordKey = engine::Key::Tab,
              m_SettingKey = engine::Key::Escape, m_ShowCursorKey = engine::Key::C;
  bool m_HoldKeyToShowCursor = false;
  bool m_IsCursorShownByKey = false, m_IsMobile = false;
  engine::Ref<UiManager> m_UiManager;
};

}  // namespace Drav::Gameplay::UI
