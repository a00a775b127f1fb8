#include "customisation/livery/editor_livery_painter.h"

#include "records/decal_data_utility.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;

DESCRIBE(EditorLiveryPainter) { FIELD(_ghostColliders); }

void EditorLiveryPainter::SetTarget(LiveryTarget* target) {
  if (target == _target.get()) return;
  if (_target) _target->RestoreDecals();
  _target = target;
  if (target) {
    _renderTexture = {};  // the previous car may still show it
    EnableRender(target->PaintedSize());
    SetDecals(target->GetDecals());
    target->SetTexture(_renderTexture->Texture());
    _ghostColliders->CreateGhost(target);
  } else {
    DisableRender();
    Clear();
    _ghostColliders->DeleteGhost();
  }
  OnSetTarget(target);
}

void EditorLiveryPainter::RestoreDecalsOnTarget() {
  if (!_target) return;
  SetDecals(_target->GetDecals());
  OnRestoreDecalsOnTarget();
}
void EditorLiveryPainter::SaveDecalsOnTarget() {
  if (!_target) return;
  _target->SaveDecals(GetDecalDatas());
  OnSaveDecalsOnTarget();
}
void EditorLiveryPainter::SetAndSaveDecalsOnTarget() {
  if (!_target) return;
  _target->SetDecals(GetDecalDatas(), true);
  OnSaveDecalsOnTarget();
}

void EditorLiveryPainter::SetSelectedDecalIndex(int index) {
  if (index == _selectedDecalIndex) return;
  _selectedDecalIndex = IsInList(index) ? index : -1;
  OnSelectDecal(_selectedDecalIndex);
}

void EditorLiveryPainter::ClampSelectedDecalIndex() {
  if (_decalInstances.empty())
    _selectedDecalIndex = -1;
  else
    SetSelectedDecalIndex(std::min(_selectedDecalIndex, int(_decalInstances.size()) - 1));
}

std::optional<DecalData> EditorLiveryPainter::TryGetSelectedDecal() const {
  if (!IsSelectedDecalValid()) return {};
  return _decalInstances[size_t(_selectedDecalIndex)]->decalData;
}

template <class F> void EditorLiveryPainter::ApplySelectedDecalChanges(F change) {
  if (!IsSelectedDecalValid()) return;
  auto instance = _decalInstances[size_t(_selectedDecalIndex)];
  change(instance->decalData);
  DecalDataUtility::ClampRotation(instance->decalData);
  DecalDataUtility::ClampScale(instance->decalData);
  ApplyDecal(instance);
  if (_target) _target->SetTexture(_renderTexture->Texture());
  OnSelectedDecalChanged(instance->decalData);
}

void EditorLiveryPainter::SetSelectedDecalPosition(Vec2 uvPosition, const Vec3& hitLocalPoint,
                                                   const Vec3& hitLocalNormal) {
  ApplySelectedDecalChanges(
      [&](DecalData& decal) { DecalDataUtility::SetPlace(decal, uvPosition, hitLocalPoint, hitLocalNormal); });
}
void EditorLiveryPainter::SetSelectedDecalPositionAtScreenPosition(Vec2 screenPosition) {
  if (!IsSelectedDecalValid()) return;
  if (HitUV hit = Ghost().HitUVPosition(screenPosition))
    SetSelectedDecalPosition(hit.UvPosition, hit.HitLocalPoint, hit.HitLocalNormal);
}
void EditorLiveryPainter::SetSelectedDecalRotation(float rotation) {
  ApplySelectedDecalChanges([=](DecalData& decal) { decal.rotation = rotation; });
}
void EditorLiveryPainter::ModifySelectedDecalRotation(float deltaRotation) {
  ApplySelectedDecalChanges([=](DecalData& decal) { decal.rotation += deltaRotation; });
}
void EditorLiveryPainter::SetSelectedDecalScale(float scale) {
  ApplySelectedDecalChanges([=](DecalData& decal) { decal.scale = scale; });
}
void EditorLiveryPainter::ModifySelectedDecalScale(float deltaScale) {
  ApplySelectedDecalChanges([=](DecalData& decal) { decal.scale += deltaScale; });
}
void EditorLiveryPainter::SetSelectedDecalFlipX(bool flipX) {
  ApplySelectedDecalChanges([=](DecalData& decal) { decal.flipX = flipX; });
}
void EditorLiveryPainter::SetSelectedDecalFlipY(bool flipY) {
  ApplySelectedDecalChanges([=](DecalData& decal) { decal.flipY = flipY; });
}
void EditorLiveryPainter::SetSelectedDecalColor(const Color& color) {
  ApplySelectedDecalChanges([&](DecalData& decal) { DecalDataUtility::SetColor(decal, color); });
}
void EditorLiveryPainter::SetSelectedDecalID(int decalID) {
  ApplySelectedDecalChanges([=](DecalData& decal) { decal.decalID = decalID; });
}

void EditorLiveryPainter::AddNewDecal(const LiveryDecalConfig& config, Vec2 uvPosition, const Vec3& hitLocalPoint,
                                      const Vec3& hitLocalPointNormal, bool selectNewDecal) {
  if (!HasDecalLimitCapacity()) return;
  AddDecal(config, uvPosition, hitLocalPoint, hitLocalPointNormal);
  if (selectNewDecal) {
    SetSelectedDecalIndex(-1);  // an old index may equal the new one, and then OnSelectDecal wouldn't fire
    SetSelectedDecalIndex(GetDecalsCount() - 1);
  }
  ClampSelectedDecalIndex();
  OnAddDecal();
}

std::optional<DecalData> EditorLiveryPainter::TryDuplicateSelectedDecal(bool selectNewDecal) {
  return TryDuplicateDecal(_selectedDecalIndex, selectNewDecal);
}

// Puts the copy beside the original. It tries several directions, close to the line along the body, until it finds
// paint.
std::optional<DecalData> EditorLiveryPainter::TryDuplicateDecal(int index, bool selectNewDecal) {
  constexpr float beside = 0.1f;  // metres
  if (!IsInList(index) || !HasDecalLimitCapacity()) return {};
  DecalData copy = _decalInstances[size_t(index)]->decalData;
  Vec3 point = _target->LocalToWorldPoint(DecalDataUtility::GetLocalHitPoint(copy));
  Vec3 normal = _target->LocalToWorldDirection(DecalDataUtility::GetLocalHitPointNormal(copy));
  Vec3 along = Normalized(Cross(normal, Vec3::Up));
  if (along == Vec3{}) along = Normalized(Cross(normal, Vec3::Forward));
  Vec3 across = Normalized(Cross(normal, along));
  for (int degrees = -20; degrees <= 20; degrees += 5) {
    float turn = float(degrees) * DegToRad;
    Vec3 from = point + normal + (along * std::cos(turn) + across * std::sin(turn)) * beside;
    HitUV hit = Ghost().HitUVPosition(Ray{from, Normalized(-normal)});
    if (!hit) continue;
    DecalDataUtility::SetPlace(copy, hit.UvPosition, hit.HitLocalPoint, hit.HitLocalNormal);
    AddDecal(copy);
    if (selectNewDecal) SetSelectedDecalIndex(GetDecalsCount() - 1);
    ClampSelectedDecalIndex();
    OnAddDecal();
    return copy;
  }
  return {};
}

void EditorLiveryPainter::RemoveDecal(int index) {
  if (!IsInList(index)) return;
  LiveryPainter::RemoveDecal(size_t(index));
  ClampSelectedDecalIndex();
  OnRemoveDecal();
  OnRemoveDecalWithIndex(index);
}

}  // namespace Kelto::LiveryCreatorSystem
