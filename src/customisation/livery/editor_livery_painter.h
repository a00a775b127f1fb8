#pragma once
// Edits the decals of one car. The car shows every change at once, but only saved changes last: when the editor lets
// the car go, it wears its saved decals again.
#include "customisation/livery/ghost_colliders.h"
#include "customisation/livery/livery_painter.h"

namespace Kelto::LiveryCreatorSystem {

class EditorLiveryPainter : public LiveryPainter {
  CLASS(EditorLiveryPainter, LiveryPainter)
 public:
  engine::Event<LiveryTarget*> OnSetTarget;
  engine::Event<int> OnSelectDecal;  // -1: none
  engine::Event<const DecalData&> OnSelectedDecalChanged;
  engine::Event<> OnAddDecal, OnRemoveDecal;
  engine::Event<int> OnRemoveDecalWithIndex;
  engine::Event<> OnRestoreDecalsOnTarget, OnSaveDecalsOnTarget;

  void SetTarget(LiveryTarget* target);  // none: the editor closes
  LiveryTarget* Target() const { return _target.get(); }
  bool IsEditMode() const { return bool(_target); }
  const GhostColliders& Ghost() const { return *_ghostColliders; }

  void RestoreDecalsOnTarget();  // throws away what wasn't saved
  void SaveDecalsOnTarget();
  void SetAndSaveDecalsOnTarget();  // the car also gets a picture of its own, in place of the live one

  std::vector<DecalData> GetDecals() const { return GetDecalDatas(); }
  int GetDecalsCount() const { return _target ? int(_decalInstances.size()) : 0; }
  int GetDecalLimitCapacity() const { return _target ? _target->MaxDecalsCount() : 0; }
  bool HasDecalLimitCapacity() const { return GetDecalsCount() < GetDecalLimitCapacity(); }

  // After a new target or a restore the index may lie beyond the end, until a view sets it.
  int SelectedDecalIndex() const { return _selectedDecalIndex; }
  void SetSelectedDecalIndex(int index);  // any other number: none
  bool IsSelectedDecalValid() const { return IsInList(_selectedDecalIndex); }
  std::optional<DecalData> TryGetSelectedDecal() const;

  // These do nothing without a selected decal.
  void SetSelectedDecalPosition(engine::Vec2 uvPosition, const engine::Vec3& hitLocalPoint,
                                const engine::Vec3& hitLocalNormal);
  void SetSelectedDecalPositionAtScreenPosition(engine::Vec2 screenPosition);  // stays put where there is no paint
  void SetSelectedDecalRotation(float rotation);
  void ModifySelectedDecalRotation(float deltaRotation);
  void SetSelectedDecalScale(float scale);
  void ModifySelectedDecalScale(float deltaScale);
  void SetSelectedDecalFlipX(bool flipX);
  void SetSelectedDecalFlipY(bool flipY);
  void SetSelectedDecalColor(const engine::Color& color);
  void SetSelectedDecalID(int decalID);

  // These add nothing to a car that is full.
  void AddNewDecal(const LiveryDecalConfig& config, engine::Vec2 uvPosition, const engine::Vec3& hitLocalPoint,
                   const engine::Vec3& hitLocalPointNormal, bool selectNewDecal);
  std::optional<DecalData> TryDuplicateSelectedDecal(bool selectNewDecal);
  std::optional<DecalData> TryDuplicateDecal(int index, bool selectNewDecal);
  void RemoveDecal(int index);

 private:
  bool IsInList(int index) const { return index >= 0 && size_t(index) < _decalInstances.size(); }
  template <class F> void ApplySelectedDecalChanges(F change);
  void ClampSelectedDecalIndex();

  engine::Ref<GhostColliders> _ghostColliders;
  engine::Ref<LiveryTarget> _target;
  int _selectedDecalIndex = -1;
};

}  // namespace Kelto::LiveryCreatorSystem
