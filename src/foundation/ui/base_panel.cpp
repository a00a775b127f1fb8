/*
 * Opens and closes panels by switching their scene objects on and off, and keeps the shared canvas
 * they lie on. The switch itself runs OnEnable or OnDisable, so those events come before OnOpen
 * and OnClose. Both hooks also work out anew whether the scene below is covered. Popups add a
 * record of what was viewed, which they look up in the world at each call.
 */
#include "foundation/ui/base_panel.h"

#include "engine/ui/graphics.h"
#include "engine/ui/interface.h"
#include "foundation/ui/toast.h"

namespace Drav::UI {

DESCRIBE(BasePanel) {
  FIELDS(m_BlockingToast, OnOpen, OnClose, OnEnablePanel, OnDisablePanel);
  METHOD(Close);
  d.Callable("Open", &BasePanel::OpenPanel);
}
DESCRIBE(BasePopupPanel) { FIELDS(Id); }

BasePanel& BasePanel::Open() {
  if (IsOpen()) return *this;
  Object().SetActive(true);
  // An opening that was ended by switching the object off, without Close, may have left its
  // callback here.
  m_OnClose = nullptr;
  m_CloseCts = engine::CancelSource(LifeToken());
  if (auto* area = Get<engine::ui::RectTransform>(); area && Object().Active()) area->FadeIn();
  OnOpen();
  return *this;
}
BasePanel& BasePanel::Open(std::function<void()> onClose) {
  if (IsOpen()) return *this;
  Open();
  // Stored after Open, which clears it. If the panel was open already, the new callback is
  // dropped.
  m_OnClose = std::move(onClose);
  return *this;
}
void BasePanel::Close() {
  if (!IsOpen()) return;
  if (auto* area = Get<engine::ui::RectTransform>(); area && Object().Active())
    if (auto* canvas = area->Canvas()) canvas->FadeAway(*area);
  engine::Ref<BasePanel> self = this;  // listeners may destroy it
  Object().SetActive(false);
  if (self) OnClose();
  if (!self) return;
  if (auto onClose = std::exchange(m_OnClose, nullptr)) onClose();
  // Work bound to this opening is cancelled last, after the listeners and the callback have run.
  if (self) m_CloseCts.Cancel();
}

void BasePanel::OnEnable() {
  Panels::HideWhatIsCovered();
  OnEnablePanel();
  if (m_BlockingToast) Vandor::Utility::Toast::RegisterBlockingPanel(this);
}
void BasePanel::OnDisable() {
  Panels::HideWhatIsCovered();
  OnDisablePanel();
  if (m_BlockingToast) Vandor::Utility::Toast::UnregisterBlockingPanel(this);
}

void BasePopupPanel::ResetViewedPopup() {
  if (auto* views = engine::world.FindFirst<IPopupViews>()) views->SetPopupViewed(Id, false);
}
void BasePopupPanel::SetViewedPopup() {
  if (auto* views = engine::world.FindFirst<IPopupViews>()) views->SetPopupViewed(Id, true);
}
// With nothing in the world that keeps the views, the popup may be shown.
bool BasePopupPanel::CanShowPopup() const {
  auto* views = engine::world.FindFirst<IPopupViews>();
  return !views || !views->IsPopupViewed(Id);
}

static engine::Ref<engine::ui::Canvas> s_PanelCanvas;

engine::ui::Canvas& Panels::Canvas() {
  if (!s_PanelCanvas) {
    s_PanelCanvas = &engine::world.Create("panels").Add<engine::ui::Canvas>();
    s_PanelCanvas->SetLayer(engine::ui::Layer::Panels);
  }
  return *s_PanelCanvas;
}
// Looks at all panels afresh instead of counting them up and down, so closing one of two that
// cover the scene leaves it hidden. Without a canvas nothing is covered, and none is made for the
// question.
void Panels::HideWhatIsCovered() {
  bool covered = false;
  for (auto* panel = s_PanelCanvas ? s_PanelCanvas->Object().FirstChild() : nullptr; panel;
       panel = panel->NextSibling()) {
    auto* plate = panel->Get<engine::ui::Plate>();
    covered |= panel->ActiveSelf() && panel->Get<BasePanel>() && plate && plate->Hit({});
  }
  engine::ui::hiddenBelow = covered ? engine::ui::Layer::Panels : engine::ui::Layer::Scene;
}
engine::SceneObject& Panels::Cradle() {
  engine::SceneObject& canvas = Canvas().Object();
  if (engine::SceneObject* known = canvas.FindChild("cradle")) return *known;
  engine::SceneObject& cradle = engine::world.Create("cradle", &canvas);
  cradle.SetActive(false);
  return cradle;
}
void Panels::Admit(engine::Component& panel) {
  // Switched off while still in the cradle; otherwise the move to the live canvas would enable the
  // panel before it is opened.
  panel.Object().SetActive(false);
  panel.Object().SetParent(&Canvas().Object());
}
void Panels::BringToFront(BasePanel& panel) {
  auto* parent = panel.Object().Parent();
  if (parent) panel.Object().SetSiblingIndex(parent->ChildCount() - 1);
}

}  // namespace Drav::UI
