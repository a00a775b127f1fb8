/*
 * Lets the player try decals on the car, shape them and pay for them. The panel, the frame around
 * the selected decal and the stage all send their changes to one EditorLiveryPainter, which owns
 * the decals and the selection. Its OnChanged leads back to Refresh, which fills the lists,
 * sliders, picker and button from that state, so the widgets hold no truth of their own. Open must
 * set the painter's target before the first Refresh, which does nothing without one.
 */
#include "garage/tuning/decal_panels.h"

#include <algorithm>

#include "customisation/decal_data_utility.h"
#include "data/player_data.h"
#include "economy/universal_reward.h"
#include "engine/input/input.h"
#include "engine/render/mesh.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "garage/ratate_garage.h"
#include "garage/tuning/tuning_manager.h"
#include "garage/ui_garage_controller.h"
#include "garage/vehicle_selection.h"

namespace Kelto::LiveryCreatorSystem {

using Drav::EntryPoint;
using Drav::Garage::UI::UiGarageController;
using Drav::VehicleManagment::Tuning::TuningManager;
using engine::Translate;
using engine::Vec2;
using engine::Vec3;
using engine::ui::PointerEvent;
using Kind = PointerEvent::Kind;

DESCRIBE(DecalStage) {}
DESCRIBE(DecalManipulatorUI) { FIELDS(m_DragScaleOrRotation); }
DESCRIBE(PainterDecalSlotUI) { FIELDS(m_ImageDecal, m_TextInfo); }
DESCRIBE(EditorLiveryPainterUI) {
  FIELDS(m_Tabs, m_PanelDecalShop, m_PanelDecalLayers, m_ToolsPanel, m_Nothing, m_ManipulatorUI, m_ColorPicker,
         m_ScaleSlider, m_RotateSlider, m_ButtonAction, m_TextDecalsLimit, m_ViewButtons);
  METHOD(InstallOrUnlock);
  METHOD(Duplicate);
  METHOD(Delete);
  METHOD(FlipX);
  METHOD(FlipY);
}

static engine::Ray RayAt(Vec2 screen) {
  engine::Camera* camera = engine::Camera::Main();
  return camera ? camera->ScreenRay(screen) : engine::Ray{};
}
static EditorLiveryPainter& PainterOf(const engine::Component& part) {
  return part.Object().GetInParents<EditorLiveryPainterUI>()->EditorPainter();
}

// What was a line from `before` to `now` (y up) turns and stretches the selected decal with it.
static void Twist(EditorLiveryPainter& painter, Vec2 before, Vec2 now) {
  // A line from (10, 0) to (0, 20) adds 90 degrees and doubles the scale. Callers must pass two
  // lines of some length, since `before` is a divisor.
  painter.ChangeSelectedDecal([=](DecalData& decal) {
    decal.rotation += (std::atan2(now.y, now.x) - std::atan2(before.y, before.x)) * engine::RadToDeg;
    decal.scale *= Length(now) / Length(before);
  });
}

// ---- On the car ----

bool DecalStage::OnPointer(const PointerEvent& event) {
  // A click puts the selected decal under the pointer. Click and Down are claimed here and never
  // reach the camera; other events go to it, and its answer decides whether they are taken.
  if (event.What == Kind::Click) PainterOf(*this).SetSelectedDecalPosition(RayAt(event.Screen));
  auto* camera = engine::world.FindFirst<RatateGarage>();
  return event.What == Kind::Click || event.What == Kind::Down || (camera && camera->OnPointer(event));
}

void DecalManipulatorUI::Paint(engine::ui::Painter& painter, Vec2 size) {
  const engine::Color shade{0.1f, 0.13f, 0.25f, 0.5f};
  float line = 3 * painter.Scale, radius = 18 * painter.Scale;
  engine::ui::Box box{0, 0, size.x, size.y};
  painter.Ring(box.Grown(-line / 3), radius, line * 5 / 3, shade);
  painter.Ring(box.Grown(-line * 2 / 3), radius, line, engine::ui::White);
}

// Moves the frame to where the decal is seen. Hit point and normal are stored relative to the car,
// so both are turned into world space first. Without a decal or a camera the frame is hidden.
void DecalManipulatorUI::Follow() {
  EditorLiveryPainter& painter = PainterOf(*this);
  const DecalData* decal = painter.SelectedDecal();
  engine::Camera* camera = engine::Camera::Main();
  if (!decal || !camera) return Object().SetActive(false);
  const engine::SceneObject& car = painter.Target()->Object();
  Vec3 point = car.ToWorld(DecalDataUtility::GetLocalHitPoint(*decal));
  Vec3 normal = car.Rotation() * DecalDataUtility::GetLocalHitPointNormal(*decal);
  Vec3 seen = camera->WorldToScreen(point);
  Object().SetActive(seen.z > 0 && Dot(normal, point - camera->Object().Position()) < 0);  // not on the far side
  Get<engine::ui::RectTransform>()->SetScreenPosition({seen.x, seen.y});
}

bool DecalManipulatorUI::OnPointer(const PointerEvent& event) {
  auto* rect = Get<engine::ui::RectTransform>();
  // Decided once, when the drag begins, so the drag goes on turning or moving the decal even when
  // the pointer leaves the handle.
  if (event.What == Kind::BeginDrag) m_Turning = event.Hit == m_DragScaleOrRotation.get();
  if (event.What == Kind::Drag && m_Turning) {
    Vec2 middle = rect->ToCanvas() * Vec2{rect->Width() / 2, rect->Height() / 2};
    // Both lines start at the middle of the frame. The canvas counts y downwards and Twist
    // upwards, hence the changed signs. Within 4 units of the middle the angle would jump and the
    // ratio explode, so such steps are dropped.
    Vec2 now = event.Point - middle, before = now - event.Delta;
    if (Length(before) > 4 && Length(now) > 4) Twist(PainterOf(*this), {before.x, -before.y}, {now.x, -now.y});
  } else if (event.What == Kind::Drag) {
    PainterOf(*this).SetSelectedDecalPosition(RayAt(event.Screen));
  }
  return event.What != Kind::Wheel && event.What != Kind::Enter && event.What != Kind::Exit;
}

// ---- The catalogue ----

void PainterDecalSlotUI::Show(int decalId, const std::string& info, bool selected) {
  m_ImageDecal->Show(DecalPicture(decalId));
  m_TextInfo->Object().SetActive(!info.empty());
  m_TextInfo->Show(info);
  Object().GetInChildren<engine::ui::Button>()->SetSelected(selected);
}

// The order of the shop: decals for currency first, with the two currencies mixed evenly, then the
// other kinds one after another. The result points into `configs`, which must outlive it.
std::vector<const LiveryDecalConfig*> EditorLiveryPainterUI::SortDecalConfigs(
    const std::vector<LiveryDecalConfig>& configs, const LiveryPainterManager& manager) {
  using enum DecalPurchaseType;
  auto of = [&](DecalPurchaseType type, auto order) {
    std::vector<const LiveryDecalConfig*> some;
    for (const LiveryDecalConfig& config : configs)
      if (config.PurchaseType == type) some.push_back(&config);
    // Stable, so decals that compare equal keep their order from the configuration.
    std::ranges::stable_sort(some, {}, order);
    return some;
  };
  auto price = [](const LiveryDecalConfig* config) { return config->Price; };
  auto locked = [&](const LiveryDecalConfig* config) {
    // False sorts before true, so available decals lead, and the rest follow by rising clan level.
    return std::pair(!manager.IsDecalAvailable(*config), config->RequireClanLevel);
  };
  auto soft = of(CurrencySoft, price), hard = of(CurrencyHard, price);
  std::vector<const LiveryDecalConfig*> sorted;
  size_t count = soft.size() + hard.size(), fromSoft = 0, fromHard = 0;
  for (size_t i = 1; i <= count; ++i) {
    // Soft is taken while its share so far is below its share of the whole. With 2 soft and 4 hard
    // the order is S H H S H H. When one list runs out the other supplies the rest, so neither
    // index passes its end.
    bool turn = float(fromSoft) / float(i) < float(soft.size()) / float(count);
    bool takeSoft = fromSoft < soft.size() && (turn || fromHard == hard.size());
    sorted.push_back(takeSoft ? soft[fromSoft++] : hard[fromHard++]);
  }
  for (DecalPurchaseType type : {IAP, WheelOfFortune, ClanLevel, Achievement})
    for (const LiveryDecalConfig* config : of(type, locked)) sorted.push_back(config);
  return sorted;
}

// An empty text means the decal is available, and the slot then hides its label.
static std::string InfoOf(const LiveryDecalConfig& config, const LiveryPainterManager& manager) {
  if (manager.IsDecalAvailable(config)) return "";
  if (config.ForCurrency())
    return Drav::Garage::UI::PriceText(config.Price, config.PurchaseType == DecalPurchaseType::CurrencyHard);
  return Translate(config.PurchaseType == DecalPurchaseType::ClanLevel ? "key_receive_in_clan" : "decals_win");
}

static std::string WhereToGet(const LiveryDecalConfig& config) {
  switch (config.PurchaseType) {
    case DecalPurchaseType::ClanLevel:
      return engine::FormatText(Translate("decals_from_gang_{0}"), config.RequireClanLevel);
    case DecalPurchaseType::Achievement: return Translate("decals_from_achievement");
    case DecalPurchaseType::IAP: return Translate("decals_from_shop");
    default: return Translate("decals_from_wheel");
  }
}

// ---- The panel ----

void EditorLiveryPainterUI::OnCreate() {
  Drav::UniversalReward::OnGiveOutReward.Add(this, &EditorLiveryPainterUI::Refresh);  // it may be a decal
  // The editor sits on the same object as the panel. PainterOf finds it by way of the panel among
  // the parents, so the stage and the frame must stay below this object.
  m_EditorPainter = Object().GetOrAdd<EditorLiveryPainter>();
  m_EditorPainter->OnChanged.Add(this, &EditorLiveryPainterUI::Refresh);
  m_Tabs->OnChanged.Add(this, [this](int page) { SetPage(page); });
  m_PanelDecalShop->OnPicked.Add(this, [this](int entry) { Pick(entry); });
  m_PanelDecalLayers->OnPicked.Add(this, [this](int index) { m_EditorPainter->SetSelectedDecalIndex(index); });
  m_ColorPicker->OnColorChanged.Add(this, [this](const engine::Color& color) {
    m_EditorPainter->ChangeSelectedDecal([&](DecalData& decal) { DecalDataUtility::SetColor(decal, color); });
  });
  m_ScaleSlider->OnChanged.Add(this, [this](float value) {
    m_EditorPainter->ChangeSelectedDecal([=](DecalData& decal) { decal.scale = value; });
  });
  m_RotateSlider->OnChanged.Add(this, [this](float value) {
    m_EditorPainter->ChangeSelectedDecal([=](DecalData& decal) { decal.rotation = value; });
  });
  constexpr Vec2 views[] = {{180, 8}, {0, 8}, {90, 5}, {-90, 5}, {-90, 62}};  // yaw and tilt
  // Stops at the shorter of the two lists, so a surplus button simply gets no view. The view is
  // copied into the handler because the array ends with this method.
  for (size_t i = 0; i < m_ViewButtons.size() && i < std::size(views); ++i)
    m_ViewButtons[i]->OnClick.Add(this, [view = views[i]] {
      if (auto* camera = engine::world.FindFirst<RatateGarage>())
        camera->LookFrom(Car()->Object().Rotation(), view.x, view.y);
    });
}

Drav::UI::BasePanel& EditorLiveryPainterUI::Open() {
  // Opening twice, or without a car, changes nothing.
  if (IsOpen() || !Car()) return *this;
  TuningScreen::Open();
  // Sorted only on opening, so a decal obtained meanwhile keeps its place in the list instead of
  // moving under the player's finger.
  m_Shown = SortDecalConfigs(ListLiveryDecalConfigs::All().Decals, *EntryPoint::Get<LiveryPainterManager>());
  m_EditorPainter->SetTarget(Car());
  m_Tabs->Select(0, false);
  SetPage(0);
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->LookFrom(Car()->Object().Rotation(), -62, 9);
  return *this;
}
void EditorLiveryPainterUI::Close() {
  if (!IsOpen()) return;
  // FollowFingers may have taken the pinch for a decal. It is given back here, because the camera
  // outlives this screen.
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->PinchIsTaken = false;
  m_EditorPainter->SetTarget(nullptr);
  TuningScreen::Close();
}

// Only switches the two lists. The tools page shows neither, and its own parts are switched by
// Refresh.
void EditorLiveryPainterUI::SetPage(int page) {
  m_PanelDecalShop->Object().SetActive(Page(page) == Page::Shop);
  m_PanelDecalLayers->Object().SetActive(Page(page) == Page::Layers);
  Refresh();
}

void EditorLiveryPainterUI::Refresh() {
  if (!IsOpen() || !m_EditorPainter->Target()) return;
  const auto& decals = m_EditorPainter->Decals();
  const DecalData* selected = m_EditorPainter->SelectedDecal();
  const auto& manager = *EntryPoint::Get<LiveryPainterManager>();
  // Only a decal that is still being tried is marked in the shop; one already on the car isn't,
  // even when it is selected.
  bool pending = selected && m_EditorPainter->IsPending(m_EditorPainter->SelectedDecalIndex());
  if (m_PanelDecalShop->Object().ActiveSelf())
    m_PanelDecalShop->Fill<PainterDecalSlotUI>(int(m_Shown.size()), [=, this, &manager](auto& slot, int index) {
      const LiveryDecalConfig& config = *m_Shown[size_t(index)];
      slot.Show(config.Id, InfoOf(config, manager), pending && selected->decalID == config.Id);
    });
  if (m_PanelDecalLayers->Object().ActiveSelf())
    m_PanelDecalLayers->Fill<PainterDecalSlotUI>(int(decals.size()), [this](auto& slot, int index) {
      slot.Show(m_EditorPainter->Decals()[size_t(index)].decalID, "", index == m_EditorPainter->SelectedDecalIndex());
    });

  bool tools = Page(m_Tabs->Selected()) == Page::Tools;
  m_ToolsPanel->SetActive(tools && selected);
  // The empty notice serves two pages: tools with nothing selected, and layers with no decals.
  m_Nothing->SetActive((tools && !selected) || (Page(m_Tabs->Selected()) == Page::Layers && decals.empty()));
  if (selected) {
    const LiveryDecalConfig* config = ListLiveryDecalConfigs::All().Find(selected->decalID);
    m_ScaleSlider->Set(selected->scale, false);
    m_RotateSlider->Set(selected->rotation, false);
    engine::Color color = DecalDataUtility::GetColor(*selected);
    // The picker is left alone when it already shows this colour. Black, for instance, has no
    // saturation or hue to read back, so setting it again during a drag along the foot of the
    // square would throw the mark to the left edge.
    if (engine::PackColor(color) != engine::PackColor(m_ColorPicker->CurrentColor())) m_ColorPicker->SetColor(color);
    // A decal without a configuration can be neither recoloured nor made transparent.
    m_ColorPicker->SetControlsActive(config && config->IsRecolorable, config && config->IsAlphaEditable);
  }
  // OnUpdate does this each frame as well; here it makes the frame fit a new selection at once.
  m_ManipulatorUI->Follow();
  m_TextDecalsLimit->Show(
      engine::FormatText(Translate("decals_{0}_of_{1}"), decals.size(), EditorLiveryPainter::MaxDecalsCount));
  m_TextDecalsLimit->SetColor(decals.size() < size_t(EditorLiveryPainter::MaxDecalsCount)
                                  ? engine::ui::Tint()
                                  : engine::ui::Tint(engine::Color{0.85f, 0.23f, 0.17f, 1}));
  ShowAction();
}

// Shows the button only while decals are pending. One locked decal replaces the whole text with
// the place to get it; otherwise the price in each currency that is needed is added, so 500 soft
// and 0 hard gives a single price.
void EditorLiveryPainterUI::ShowAction() {
  DecalInstallation needs = m_EditorPainter->GetInstallation();
  m_ButtonAction->Object().SetActive(needs.Pending > 0);
  m_ButtonAction->SetFace(needs.CanInstall() ? "main" : "danger");
  std::string text = Translate("decals_stick");
  if (needs.Locked) {
    text = WhereToGet(*needs.Locked);
  } else {
    if (needs.CostSoft > 0) text += " " + Drav::Garage::UI::PriceText(needs.CostSoft, false);
    if (needs.CostHard > 0) text += " " + Drav::Garage::UI::PriceText(needs.CostHard, true);
  }
  m_ButtonAction->SetText(text);
}

void EditorLiveryPainterUI::Pick(int entry) {
  // A negative entry becomes a huge number in the cast, so this one test rejects both ends.
  if (size_t(entry) >= m_Shown.size()) return;
  engine::Camera* camera = engine::Camera::Main();
  if (!camera) return;
  // Aims at a point 0.62 above the car's origin as the camera sees it now, so the decal lands on
  // the side the player is looking at.
  Vec3 middle = camera->WorldToScreen(Car()->Object().Position() + Vec3::Up * 0.62f);
  if (!m_EditorPainter->TryDecal(*m_Shown[size_t(entry)], camera->ScreenRay({middle.x, middle.y})))
    Drav::Toast::Show(Translate("decals_no_room"));
}

void EditorLiveryPainterUI::InstallOrUnlock() {
  // Read before the attempt, so that a refusal is explained by the needs that stood when the
  // button was pressed.
  DecalInstallation needs = m_EditorPainter->GetInstallation();
  if (m_EditorPainter->TryInstall()) return;
  // The lock comes before the money: paying wouldn't help while a decal has to be won elsewhere.
  if (needs.Locked) {
    OpenSource(*needs.Locked);
  } else if (needs.Pending > 0) {
    Drav::Toast::Show(Translate("key_insufficient_funds"));
    auto& money = Drav::Data::PlayerData::Money();
    if (TuningManager::ShowNoMoney)
      TuningManager::ShowNoMoney(money.EnoughValue(needs.CostSoft) ? Drav::Data::PlayerData::Crystals() : money);
  }
}

// Opens the panel that hands out this kind of decal; whatever isn't from a clan, an achievement or
// the shop falls to the wheel.
void EditorLiveryPainterUI::OpenSource(const LiveryDecalConfig& config) {
  auto* garage = EntryPoint::Get<UiGarageController>();
  if (!garage) return;
  auto& panel = config.PurchaseType == DecalPurchaseType::ClanLevel     ? garage->ClanPanel
                : config.PurchaseType == DecalPurchaseType::Achievement ? garage->AchievementsPanel
                : config.PurchaseType == DecalPurchaseType::IAP         ? garage->ShopMainPanel
                                                                        : garage->WheelOfFortune;
  if (panel)
    panel->Open([self = engine::Ref<EditorLiveryPainterUI>(this)] {
      if (self) self->Refresh();  // it may be the player's now
    });
}

void EditorLiveryPainterUI::Duplicate() {
  if (!m_EditorPainter->TryDuplicateSelectedDecal()) Drav::Toast::Show(Translate("decals_no_room"));
}
void EditorLiveryPainterUI::Delete() { m_EditorPainter->RemoveDecal(m_EditorPainter->SelectedDecalIndex()); }
void EditorLiveryPainterUI::FlipX() {
  m_EditorPainter->ChangeSelectedDecal([](DecalData& decal) { decal.flipX = !decal.flipX; });
}
void EditorLiveryPainterUI::FlipY() {
  m_EditorPainter->ChangeSelectedDecal([](DecalData& decal) { decal.flipY = !decal.flipY; });
}

// Two fingers turn and stretch the selected decal; without one they bring the camera nearer.
void EditorLiveryPainterUI::FollowFingers() {
  // Set anew each frame, so the camera gets the pinch back as soon as nothing is selected.
  if (auto* camera = engine::world.FindFirst<RatateGarage>()) camera->PinchIsTaken = m_EditorPainter->SelectedDecal();
  const auto& touches = engine::input.Touches();
  if (touches.size() != 2) return;
  // Takes both fingers' last steps back out of the line. With fingers at (0, 0) and (100, 0), the
  // second having moved by (20, 0), `before` is (80, 0) and the decal grows by 1.25 without
  // turning.
  Vec2 now = touches[1].Position - touches[0].Position, before = now - touches[1].Delta + touches[0].Delta;
  if (now != before && Length(before) > 4 && Length(now) > 4) Twist(*m_EditorPainter, before, now);
}

void EditorLiveryPainterUI::OnUpdate() {
  // The camera may move without any change to the decals, so the frame is placed again every
  // frame.
  m_ManipulatorUI->Follow();
  FollowFingers();
  // Gives -1, 0 or 1; both keys together cancel out.
  auto pushed = [](engine::Key less, engine::Key more) {
    return float(engine::input.Held(more)) - float(engine::input.Held(less));
  };
  float turn = pushed(engine::Key::E, engine::Key::Q), grow = pushed(engine::Key::Z, engine::Key::X);
  float seconds = engine::loop.Time.Delta;
  if (turn != 0 || grow != 0)
    m_EditorPainter->ChangeSelectedDecal([&](DecalData& decal) {
      // Scaled by the frame's time, so the speed doesn't hang on the frame rate: Q held for half a
      // second turns by 45 degrees. Size changes by a factor, 1.012 for a frame of 0.01 seconds,
      // so large and small decals grow alike.
      decal.rotation += turn * 90 * seconds;
      decal.scale *= 1 + grow * 1.2f * seconds;
    });
}

}  // namespace Kelto::LiveryCreatorSystem
