#pragma once
// The editor's two lists: the catalogue, and the decals on the car. One is open at a time, and the decals that are
// placed through it stay pending until they are installed or it closes.
#include "customisation/livery/editor_livery_painter.h"
#include "garage/livery/decal_installation.h"
#include "garage/livery/decal_slots.h"

namespace Kelto::LiveryCreatorSystem {

class EditorLiveryPainterUI;

class PainterSlotsPanelBase : public engine::Component {
  CLASS(PainterSlotsPanelBase, engine::Component)
 public:
  struct DecalCandidate {
    int globalIndex;  // among all decals of the editor
    DecalData decal;
  };

  void Init(EditorLiveryPainterUI& painterUI);
  bool IsOpen() const { return Object().ActiveSelf(); }
  void Open();
  virtual void Close();
  virtual void DisplayDecals() = 0;

  void DuplicateSelectedDecal();
  InstallationData GetInstallationData() const;
  bool HasInstallationCandidates() const { return !_installationCandidates.empty(); }
  bool IsUnpaidOnePlaced() const;  // true if the player has worked on an unpaid decal
  bool TryInstallCandidates();
  bool IsInstallationCandidate(int globalIndex) const;

 protected:
  virtual void OnClickSlot(PainterSlotUIBase& slot) = 0;
  virtual bool IsSlotSelected(const PainterSlotUIBase& slot) const = 0;
  virtual void OnNeedUpdateDisplayedDecals() {}
  virtual void OnPreDuplicate() {}
  virtual void OnEmptyInstallationCandidates() = 0;

  template <class Slot, class F> void FillSlots(int count, F display);
  void UpdateSelectedSlot() { _slotsParent->Refresh(); }
  void AddInstallationCandidate(const DecalData& decal);  // adds the decal that the painter has just placed
  void ClearInstallationCandidates();
  void TellNoRoom() const;

  engine::Ref<EditorLiveryPainterUI> _view;
  engine::Ref<LiveryPainterManager> _manager;
  engine::Ref<EditorLiveryPainter> _editorPainter;
  std::vector<DecalCandidate> _installationCandidates;

 private:
  void OnRemoveDecal(int index);
  bool TryRemoveInstallationCandidate(int globalIndex);
  void OnClickButtonAction();
  void UpdateButtonAction() { _buttonAction->UpdateButtonAction(GetInstallationData()); }

  engine::Ref<engine::ui::List> _slotsParent;
  engine::Ref<PainerSlotsPanelButtonAction> _buttonAction;
  InstallationBlockerPanelOpener _blockerPanelOpener;
  engine::Connections _whileOpen;
};

// The catalogue. When the player picks a decal, it appears on the car in the middle of the screen, and replaces the one
// that he tried before.
class PainterDecalShopPanel : public PainterSlotsPanelBase {
  CLASS(PainterDecalShopPanel, PainterSlotsPanelBase)
 public:
  void Close() override;
  void DisplayDecals() override;
  // Sorts the catalogue: first decals for money and for crystals, mixed in proportion to their numbers; then those that
  // are bought, won, from gangs, and for achievements.
  std::vector<const LiveryDecalConfig*> SortDecalConfigs(const ListLiveryDecalConfigs& configs) const;

 private:
  void OnClickSlot(PainterSlotUIBase& slot) override;
  bool IsSlotSelected(const PainterSlotUIBase& slot) const override;
  void OnNeedUpdateDisplayedDecals() override { DisplayDecals(); }
  void OnEmptyInstallationCandidates() override;
  void TryOn(const LiveryDecalConfig* config);
  HitUV FindPaintInTheMiddle() const;

  const LiveryDecalConfig* _selectedDecalConfig = nullptr;
};

// The list of the decals on the car. Changing them is free, and is saved as soon as the player turns to something else
// or may leave the garage.
class PainterDecalLayersPanel : public PainterSlotsPanelBase {
  CLASS(PainterDecalLayersPanel, PainterSlotsPanelBase)
 public:
  void Close() override;
  void DisplayDecals() override;
  void KeepFreeChanges();

 private:
  void OnClickSlot(PainterSlotUIBase& slot) override;
  bool IsSlotSelected(const PainterSlotUIBase& slot) const override;
  void OnPreDuplicate() override { KeepFreeChanges(); }
  void OnEmptyInstallationCandidates() override;
};

}  // namespace Kelto::LiveryCreatorSystem
