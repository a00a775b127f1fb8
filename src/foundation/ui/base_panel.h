#pragma once
// Every screen, dialog, popup, tab page and overlay is a panel. docs/panel.md shows how to add one.
//
//   Panels::Open<SettingsPanel>();                      // made at its first use, on top of the others
//   panel.Open([] { ... });                             // called once, when it closes
//   co_await Delay(1, Clock::Game, panel.closeCancellationToken());   // ends with this opening
#include <functional>
#include <string>

#include "engine/ui/canvas.h"
#include "foundation/ui/bound_event.h"

namespace Drav::UI {

class BasePanel : public engine::Component {
  CLASS(BasePanel, engine::Component)
 public:
  BoundEvent<> OnOpen, OnClose;                // by Open and Close
  BoundEvent<> OnEnablePanel, OnDisablePanel;  // whatever switched the object

  virtual bool IsOpen() const { return Object().ActiveSelf(); }
  // Opening an open panel, and closing a closed one, changes nothing.
  virtual BasePanel& Open();
  BasePanel& Open(std::function<void()> onClose);
  virtual void Close();
  void OpenPanel() { Open(); }  // the same for calls from content

  engine::CancelToken closeCancellationToken() {
    return m_CloseCts.Active() ? m_CloseCts.Token() : engine::CancelToken();
  }
  bool BlockingToast() const { return m_BlockingToast; }
  void SetBlockingToast(bool blocking) { m_BlockingToast = blocking; }

 protected:
  // Overrides begin with a call of these.
  void OnEnable() override;
  void OnDisable() override;

 private:
  bool m_BlockingToast = false;
  std::function<void()> m_OnClose;
  engine::CancelSource m_CloseCts;
};

// The garage's scheduler remembers here which start-up popups the player has seen.
class IPopupViews {
 public:
  virtual ~IPopupViews() = default;
  virtual bool IsPopupViewed(const std::string& id) const = 0;
  virtual void SetPopupViewed(const std::string& id, bool viewed) = 0;
};

class BasePopupPanel : public BasePanel {
  CLASS(BasePopupPanel, BasePanel)
 public:
  std::string Id;
  virtual bool IsOpenImmediately() const { return true; }
  virtual bool ItMayOpenInNotMainPanel() const { return false; }
  virtual void OpenAsPopup() = 0;
  virtual void ResetViewedPopup();
  virtual void SetViewedPopup();
  virtual bool CanShowPopup() const;
};

// The panels of a scene. Each class has one, made from the template whose root carries it.
class Panels {
 public:
  template <class T> static T& Get() {
    T* known = engine::world.FindFirst<T>();
    return known ? *known : New<T>();
  }
  template <class T> static T& Open() {
    T& panel = Get<T>();
    BringToFront(panel);
    panel.Open();
    return panel;
  }
  template <class T> static void Close() {
    if (T* panel = engine::world.FindFirst<T>()) panel->Close();
  }
  // A copy of its own, for what may be on the screen several times.
  template <class T> static T& New() {
    engine::SceneObject& cradle = Cradle();
    T* panel = engine::content.New<T>(&cradle);  // content_check names a missing template
    if (!panel) panel = &engine::world.Create(T::StaticType().Name, &cradle).template Add<T>();
    Admit(*panel);
    return *panel;
  }

  static engine::ui::Canvas& Canvas();  // of the scene; made when there is none
  static void BringToFront(BasePanel& panel);
  static void HideWhatIsCovered();  // while one that fills the screen is open, nothing of the scene's own shows through

 private:
  static engine::SceneObject& Cradle();  // switched off: no hook of a new panel runs before it opens
  static void Admit(engine::Component& panel);
};

}  // namespace Drav::UI
