/*
 * Provides a base panel that holds the logic for opening, pausing and closing, and two panels on
 * top of it that add their own texts and button. Whoever opens a prompt hands over the collider it
 * belongs to and has to name the same one to release it. Release only drops what the prompt would
 * act on and leaves the panel as it is, while the ReleaseFrom methods also close it.
 */
#pragma once
// Prompts that a place in the world shows while the player's car stands in it: a marker with one action, and a pump
// with the tank's level. They wait while the game is paused.
#include <functional>
#include <string>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"

namespace engine {
class Collider;
}
namespace Drav::VehicleManagment::Fuel {
class AbstractFuel;
}

namespace Drav::Gameplay::UI {

using Drav::UI::BasePanel;

class MiniPrompt : public BasePanel {  // what both have in common
  CLASS(MiniPrompt, BasePanel)
 public:
  // Virtual because ReleaseFrom calls it, and a marker first has to stop its opening animation.
  virtual void CloseWithAnimation();
  void Close() override;

 protected:
  void OnStart() override;
  void OnUpdate() override;
  void OpenFor(engine::Collider& place, std::function<void()> action);
  void ReleaseFrom(const engine::Collider& place);  // ignored unless this place opened the prompt
  void Act();
  // An override can let go of more than the action, but has to call this one as well.
  virtual void Forget() { m_Action = nullptr; }

 private:
  engine::ui::CanvasGroup& Group() const { return *Get<engine::ui::CanvasGroup>(); }
  engine::Ref<Drav::UI::UiAnimator> m_AnimatorClose;
  engine::Ref<engine::SceneObject> m_TooltipPC;
  // Compared by address in ReleaseFrom. Close leaves it set, so a prompt that comes back after a
  // pause still belongs to its place.
  engine::Ref<engine::Collider> m_Place;
  std::function<void()> m_Action;
  // The first is set by a pause that found the prompt open; the second holds while the closing
  // animation runs and keeps it from being started twice.
  bool m_IsMiniPanelOpenPause = false, m_IsClosing = false;
};

namespace Markers {
class MiniMarkerPanel : public MiniPrompt {
  CLASS(MiniMarkerPanel, MiniPrompt)
 public:
  void OpenWith(engine::Collider& colliderMarker, const std::string& title, const std::string& description,
                const std::string& buttonText, std::function<void()> onClick);
  void Release() { Forget(); }
  void ReleaseFromMarker(const engine::Collider& colliderMarker) { ReleaseFrom(colliderMarker); }
  void CloseWithAnimation() override;

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDescription;
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<Drav::UI::UiAnimator> m_AnimatorOpen;  // plays by itself
};

class MarkerPanel : public BasePanel {
  CLASS(MarkerPanel, BasePanel)
 public:
  engine::Ref<MiniMarkerPanel> PanelMini;
  // Doesn't call BasePanel::Close, so only the inner prompt closes.
  void Close() override { PanelMini->Close(); }
};
}  // namespace Markers

namespace FuelStations {
class MiniFuelRefillPanel : public MiniPrompt {
  CLASS(MiniFuelRefillPanel, MiniPrompt)
 public:
  using AbstractFuel = Drav::VehicleManagment::Fuel::AbstractFuel;
  // Null after Forget and while the station is shown as unsupported.
  engine::Ref<AbstractFuel> Fuel;
  void OpenWith(AbstractFuel& fuel, engine::Collider& colliderStation, const std::string& title, engine::ui::Tint color,
                bool isEnoughMoney, std::function<void()> refillCallback);
  void OpenAsUnsupported(const std::string& title, engine::Collider& colliderStation);
  void UpdateProgressBar(float value);
  void Release() { Forget(); }
  void ReleaseFromStation(const engine::Collider& colliderStation) { ReleaseFrom(colliderStation); }

 protected:
  void OnCreate() override;
  void Forget() override;

 private:
  engine::Ref<engine::SceneObject> m_SupportedPanel, m_UnsupportedPanel;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDescription;
  engine::Ref<engine::ui::Progress> m_ProgressBar;
  engine::Ref<engine::ui::Button> m_ButtonRefill;
  // Only the button's fill tells whether the money is enough; OpenWith leaves the button's action
  // in place either way.
  engine::ui::Tint m_ColorButtonRefillEnoughMoney = engine::ui::White,
                   m_ColorButtonRefillNotEnoughMoney = engine::Color{0.5f, 0.5f, 0.5f, 1};
  engine::Connection m_FuelChanged;
};

class FuelStationPanel : public BasePanel {
  CLASS(FuelStationPanel, BasePanel)
 public:
  engine::Ref<MiniFuelRefillPanel> MiniRefillPanel;
  void Close() override { MiniRefillPanel->Close(); }
};
}  // namespace FuelStations

}  // namespace Drav::Gameplay::UI
