#include "garage/livery/decal_panels.h"

#include <algorithm>

#include "data/player_data.h"
#include "engine/input/display.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"
#include "garage/livery/editor_livery_painter_ui.h"

namespace Kelto::LiveryCreatorSystem {

using Drav::Data::PlayerData;

DESCRIBE(PainterSlotsPanelBase) { FIELDS(_slotsParent, _buttonAction); }
DESCRIBE(PainterDecalShopPanel) {}
DESCRIBE(PainterDecalLayersPanel) {}

void PainterSlotsPanelBase::Init(EditorLiveryPainterUI& painterUI) {
  _view = painterUI;
  _manager = painterUI.Manager();
  _editorPainter = painterUI.EditorPainter();
  _blockerPanelOpener.Init(painterUI);
  _blockerPanelOpener.OnNeedUpdateDisplayedDecals.Add(this, [this] {
    if (!IsOpen()) return;
    OnNeedUpdateDisplayedDecals();
    UpdateButtonAction();
  });
  _buttonAction->Init([this] { OnClickButtonAction(); });
  Object().SetActive(false);
}

void PainterSlotsPanelBase::Open() {
  if (IsOpen()) return;
  Object().SetActive(true);
  _whileOpen += _editorPainter->OnRemoveDecalWithIndex.Add(this, &PainterSlotsPanelBase::OnRemoveDecal);
  for (auto* currency : {&PlayerData::Money(), &PlayerData::Crystals()})  // the player may get the missing money
    _whileOpen += currency->OnAdd.Add(this, [this](int) { UpdateButtonAction(); });
  UpdateButtonAction();
  DisplayDecals();
}

void PainterSlotsPanelBase::Close() {
  Object().SetActive(false);
  _whileOpen.Clear();
  ClearInstallationCandidates();
}

template <class Slot, class F> void PainterSlotsPanelBase::FillSlots(int count, F display) {
  _slotsParent->Fill<Slot>(count, [this, display](Slot& slot, int index) {
    if (slot.OnClick.Empty()) slot.OnClick.Add(this, &PainterSlotsPanelBase::OnClickSlot);
    display(slot, index);
    slot.IsSelected(IsSlotSelected(slot));
  });
}

void PainterSlotsPanelBase::TellNoRoom() const {
  Drav::Toast::Show(engine::Translate(_editorPainter->HasDecalLimitCapacity() ? "decals_no_paint" : "decals_no_room"));
}

void PainterSlotsPanelBase::AddInstallationCandidate(const DecalData& decal) {
  _installationCandidates.push_back({_editorPainter->GetDecalsCount() - 1, decal});
  UpdateButtonAction();
}

bool PainterSlotsPanelBase::IsInstallationCandidate(int globalIndex) const {
  return std::ranges::count(_installationCandidates, globalIndex, &DecalCandidate::globalIndex) > 0;
}

bool PainterSlotsPanelBase::IsUnpaidOnePlaced() const {
  std::vector<DecalData> decals = _editorPainter->GetDecals();
  return std::ranges::any_of(_installationCandidates, [&](const DecalCandidate& candidate) {
    return size_t(candidate.globalIndex) < decals.size() && decals[size_t(candidate.globalIndex)] != candidate.decal;
  });
}

bool PainterSlotsPanelBase::TryRemoveInstallationCandidate(int globalIndex) {
  if (!std::erase_if(_installationCandidates, [=](auto& candidate) { return candidate.globalIndex == globalIndex; }))
    return false;
  UpdateButtonAction();
  return true;
}

void PainterSlotsPanelBase::OnRemoveDecal(int index) {
  const bool wasPending = TryRemoveInstallationCandidate(index);
  for (DecalCandidate& candidate : _installationCandidates)
    if (candidate.globalIndex > index) --candidate.globalIndex;
  if (wasPending && _installationCandidates.empty()) OnEmptyInstallationCandidates();
}

void PainterSlotsPanelBase::ClearInstallationCandidates() {
  if (_installationCandidates.empty()) return;
  _installationCandidates.clear();
  UpdateButtonAction();
  OnEmptyInstallationCandidates();
}

void PainterSlotsPanelBase::DuplicateSelectedDecal() {
  OnPreDuplicate();
  if (auto copy = _editorPainter->TryDuplicateSelectedDecal(true))
    AddInstallationCandidate(*copy);
  else
    TellNoRoom();
}

InstallationData PainterSlotsPanelBase::GetInstallationData() const {
  std::vector<int> decalIDs;
  for (const DecalCandidate& candidate : _installationCandidates) decalIDs.push_back(candidate.decal.decalID);
  return InstallationData::Of(decalIDs, *_manager);
}

bool PainterSlotsPanelBase::TryInstallCandidates() {
  const InstallationData data = GetInstallationData();
  if (!data.CanInstall()) return false;
  if (data.costSoft > 0) PlayerData::Money().TrySpend(data.costSoft);
  if (data.costHard > 0) PlayerData::Crystals().TrySpend(data.costHard);
  _editorPainter->SaveDecalsOnTarget();
  _editorPainter->SetSelectedDecalIndex(-1);
  ClearInstallationCandidates();
  return true;
}

void PainterSlotsPanelBase::OnClickButtonAction() {
  if (!TryInstallCandidates()) _blockerPanelOpener.TryOpenPanel(GetInstallationData().blocker);
}

std::vector<const LiveryDecalConfig*> PainterDecalShopPanel::SortDecalConfigs(
    const ListLiveryDecalConfigs& configs) const {
  using enum DecalPurchaseType;
  auto of = [&](DecalPurchaseType type, auto order) {
    std::vector<const LiveryDecalConfig*> some;
    for (auto& config : configs.Objects())
      if (config->PurchaseType() == type) some.push_back(config.get());
    std::ranges::stable_sort(some, {}, order);
    return some;
  };
  auto locked = [&](const LiveryDecalConfig* config) {
    return std::pair(!_manager->AvailableChecker().IsDecalAvailable(config), config->RequireClanLevel());
  };
  auto soft = of(CurrencySoft, &LiveryDecalConfig::Price), hard = of(CurrencyHard, &LiveryDecalConfig::Price);
  std::vector<const LiveryDecalConfig*> sorted;
  size_t count = soft.size() + hard.size(), fromSoft = 0, fromHard = 0;
  for (size_t i = 1; i <= count; ++i) {
    bool turn = float(fromSoft) / float(i) < float(soft.size()) / float(count);
    bool takeSoft = fromSoft < soft.size() && (turn || fromHard == hard.size());
    sorted.push_back(takeSoft ? soft[fromSoft++] : hard[fromHard++]);
  }
  for (DecalPurchaseType type : {IAP, WheelOfFortune, ClanLevel, Achievement})
    for (const LiveryDecalConfig* config : of(type, locked)) sorted.push_back(config);
  return sorted;
}

void PainterDecalShopPanel::DisplayDecals() {
  auto configs = SortDecalConfigs(_manager->DecalConfigs());
  FillSlots<PainterDecalShopSlotUI>(int(configs.size()), [configs](PainterDecalShopSlotUI& slot, int index) {
    slot.Display(index, *configs[size_t(index)]);
  });
}

bool PainterDecalShopPanel::IsSlotSelected(const PainterSlotUIBase& slot) const {
  return _selectedDecalConfig && slot.DecalID() == _selectedDecalConfig->UniqueID();
}

// Finds paint near the middle of the screen, because the player can't aim there: the middle may be a window, a grille
// or an open cabin.
HitUV PainterDecalShopPanel::FindPaintInTheMiddle() const {
  constexpr int tries = 200;
  constexpr float goldenAngle = 2.39996f;  // a spiral that leaves no gaps
  const engine::Vec2 screen{float(engine::display.Width), float(engine::display.Height)};
  HitUV found = _editorPainter->Ghost().HitUVPosition(screen / 2);
  if (found || found.Status == HitUVStatus::NoTarget || !engine::Camera::Main()) return found;
  const engine::Vec3 sight =
      _editorPainter->Target()->WorldToLocalDirection(engine::Camera::Main()->Object().Forward());
  for (int i = 1; i <= tries; ++i) {
    float away = screen.y / 2 * std::sqrt(float(i) / tries), angle = goldenAngle * float(i);
    HitUV hit =
        _editorPainter->Ghost().HitUVPosition(screen / 2 + engine::Vec2{std::sin(angle), std::cos(angle)} * away);
    if (hit && Dot(hit.HitLocalNormal, sight) < -0.5f) return hit;
    if (!found) found = hit;  // a surface at a slant is only used if there is nothing better
  }
  return found;
}

void PainterDecalShopPanel::OnClickSlot(PainterSlotUIBase& slot) {
  const LiveryDecalConfig* config = static_cast<PainterDecalShopSlotUI&>(slot).CurrentConfig();
  _view->AskIfPlaced("decals_replace", [this, config] { TryOn(config); });
}

void PainterDecalShopPanel::TryOn(const LiveryDecalConfig* config) {
  ClearInstallationCandidates();
  _selectedDecalConfig = config;
  UpdateSelectedSlot();
  const HitUV hit = FindPaintInTheMiddle();
  if (!hit || !_editorPainter->HasDecalLimitCapacity()) return TellNoRoom();
  _editorPainter->AddNewDecal(*config, hit.UvPosition, hit.HitLocalPoint, hit.HitLocalNormal, true);
  AddInstallationCandidate(*_editorPainter->TryGetSelectedDecal());
}

void PainterDecalShopPanel::OnEmptyInstallationCandidates() {
  _selectedDecalConfig = nullptr;
  _editorPainter->RestoreDecalsOnTarget();
  _editorPainter->SetSelectedDecalIndex(-1);
  UpdateSelectedSlot();
}

void PainterDecalShopPanel::Close() {
  _selectedDecalConfig = nullptr;
  PainterSlotsPanelBase::Close();
}

void PainterDecalLayersPanel::DisplayDecals() {
  std::vector<DecalData> decals = _editorPainter->GetDecals();
  FillSlots<PainterDecalLayerSlotUI>(int(decals.size()), [decals](PainterDecalLayerSlotUI& slot, int index) {
    slot.Display(index, decals[size_t(index)]);
  });
}

bool PainterDecalLayersPanel::IsSlotSelected(const PainterSlotUIBase& slot) const {
  return slot.Index() == _editorPainter->SelectedDecalIndex();
}

void PainterDecalLayersPanel::KeepFreeChanges() {
  if (IsOpen() && _installationCandidates.empty()) _editorPainter->SaveDecalsOnTarget();
}

void PainterDecalLayersPanel::OnClickSlot(PainterSlotUIBase& slot) {
  const int index = slot.Index();
  auto select = [this, index] {
    KeepFreeChanges();
    if (!IsInstallationCandidate(index)) ClearInstallationCandidates();
    _editorPainter->SetSelectedDecalIndex(index);
    UpdateSelectedSlot();
  };
  if (IsInstallationCandidate(index))
    select();
  else
    _view->AskIfPlaced("decals_leave", select);
}

void PainterDecalLayersPanel::OnEmptyInstallationCandidates() {
  _editorPainter->RestoreDecalsOnTarget();
  DisplayDecals();
}

void PainterDecalLayersPanel::Close() {
  if (!IsOpen()) return;
  KeepFreeChanges();
  _editorPainter->SetSelectedDecalIndex(-1);
  PainterSlotsPanelBase::Close();
}

}  // namespace Kelto::LiveryCreatorSystem
