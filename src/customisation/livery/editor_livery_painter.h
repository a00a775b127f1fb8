#pragma once
// What the player does with the decals of one car. The car shows every change at once. New decals are pending until
// they are paid for; when the car is let go they vanish, and the others stay as he left them.
#include <functional>

#include "customisation/livery/livery_painter_manager.h"
#include "vehicle/vehicle.h"

namespace Kelto::LiveryCreatorSystem {

struct DecalInstallation {  // what it takes to keep the pending decals
  int Pending = 0, CostSoft = 0, CostHard = 0;
  const LiveryDecalConfig* Locked = nullptr;  // one that can't be bought
  bool HasMoney() const;
  bool CanInstall() const { return Pending > 0 && !Locked && HasMoney(); }
};

class EditorLiveryPainter : public engine::Component {
  CLASS(EditorLiveryPainter, engine::Component)
 public:
  static constexpr int MaxDecalsCount = 10;
  static constexpr float DuplicateDistance = 0.1f;  // metres from its original
  engine::Event<> OnChanged;                        // anything that its views show

  void SetTarget(Drav::VehicleManagment::Vehicle* vehicle);  // none: the editor closes
  Drav::VehicleManagment::Vehicle* Target() const { return m_Target.get(); }

  const std::vector<DecalData>& Decals() const { return m_Decals; }
  bool IsPending(int index) const { return index >= FirstPending(); }
  int SelectedDecalIndex() const { return m_Selected; }
  const DecalData* SelectedDecal() const;
  void SetSelectedDecalIndex(int index);  // any other number: none

  // Adds one where the ray meets the paint; it replaces what is still pending.
  bool TryDecal(const LiveryDecalConfig& config, const engine::Ray& ray);
  void SetSelectedDecalPosition(const engine::Ray& ray);  // stays where it is when the ray misses the paint
  void ChangeSelectedDecal(const std::function<void(DecalData&)>& change);  // keeps turn and size within bounds
  bool TryDuplicateSelectedDecal();
  void RemoveDecal(int index);

  DecalInstallation GetInstallation() const;
  bool TryInstall();

 private:
  int FirstPending() const { return int(m_Decals.size()) - m_Pending; }  // they stand behind the others
  void Add(const DecalData& decal);
  void DropPending();
  void Save();  // without pending ones
  void Show();

  engine::Ref<Drav::VehicleManagment::Vehicle> m_Target;
  std::vector<DecalData> m_Decals;
  int m_Pending = 0, m_Selected = -1;
};

}  // namespace Kelto::LiveryCreatorSystem
