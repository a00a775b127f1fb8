#pragma once
// Passive cars collide only with the world, and may be drawn see-through. So players who watch an advert or play a
// small game in the middle of the road block nobody. No car becomes solid inside another one: if its driver doesn't
// leave the other car, he is set down beside it.
#include "vehicle/dither.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Drav::VehicleManagment::PassiveMode {

class VehicleTransparentEffect : public Nox::Effects::Dither::Dither {
  CLASS(VehicleTransparentEffect, Nox::Effects::Dither::Dither)
 public:
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  void Init(VehicleManagment::Vehicle& vehicle);
  engine::Task<void> Dithering(bool force) override;  // once the car has its final parts
  void Undithering() override;

 private:
  void ResetEffect();  // tuning replaced parts
  engine::CancelSource m_WaitForParts;
  engine::Connections m_TuningListener;
};

class VehiclePassiveMode : public engine::Component {
  CLASS(VehiclePassiveMode, engine::Component)
 public:
  engine::Ref<VehicleManagment::Vehicle> Vehicle;
  bool IsPassive = false;
  engine::Event<bool> OnPassiveMode;

  void Init(VehicleManagment::Vehicle& vehicle);
  void ReInitialize(VehicleManagment::Vehicle& vehicle);
  void On(bool transparency, bool force);
  void Off();
  void Off(float durationInSeconds);  // later, once no car stands inside it; On and Off replace this

 protected:
  void OnDestroy() override;

 private:
  engine::Task<void> OffWithDelay(float seconds, engine::CancelToken token);
  void SetLayers(int layer);
  bool Touches(uint32_t layers, const engine::Vec3& moved) const;
  bool IsInsideAnother() const;
  void StandBeside();
  engine::Ref<VehicleTransparentEffect> m_Effect;
  int m_DefaultLayer = 0;
  engine::CancelSource m_OffWithDelayCts;
};

}  // namespace Drav::VehicleManagment::PassiveMode
