#pragma once
// The lamps of a car: groups that light, fade and blink together, and the glow that hangs on them.
#include <functional>
#include <memory>
#include <optional>

#include "engine/render/effects.h"
#include "engine/render/mesh_renderer.h"
#include "foundation/math_e.h"
#include "vehicle_sim/damageable_object.h"

namespace engine {
class CarModel;
}

namespace Drav::VehicleManagment {

// Materials of one renderer, by their slots.
struct MaterialData {
  CLASS(MaterialData, void)
 public:
  engine::Ref<engine::MeshRenderer> MeshRenderer;
  std::vector<int> MaterialsIndexes;
};

namespace Light {

class VehicleLights;

struct LightObjectData {  // one lamp
  CLASS(LightObjectData, void)
 public:
  engine::Ref<engine::Component> LightRenderer;         // what the glow hangs on
  engine::Ref<Kiv::DamageableObject> DamageableObject;  // broken lamps don't glow
  bool UseLensFlare = false, UseParticle = false, UseParticleTurn = false, UseParticleStop = false;
  std::string Flare;     // texture
  std::string Particle;  // address of a particle template
  engine::Vec3 OffsetPosition, Rotation;
  engine::Color Color;
  float Brightness = 1, FadeSpeed = 20;
  bool External = true;  // a flare's brightness depends on the angle from which it is seen
};

struct ILightObject {  // lamps of other parts that follow a group
  virtual ~ILightObject() = default;
  virtual void On(bool force) = 0;
  virtual void Off(bool force) = 0;
};

// Fades the light of lamp materials in and out.
class SimpleLightHandler {
 public:
  SimpleLightHandler(VehicleLights& host, std::vector<MaterialData> materials)
      : m_Host(host), m_DataMaterials(std::move(materials)) {}
  ~SimpleLightHandler() { m_Fade.Stop(); }
  bool IsOn = false;
  void Switch(bool on, bool force);  // forced: at once, and also when it already is so
  void SetValue(float value);        // 0 to 1

 private:
  engine::Routine Fade(bool on);
  VehicleLights& m_Host;
  std::vector<MaterialData> m_DataMaterials;
  engine::RoutineHandle m_Fade;
};

// Pooled copies of a glow template that hang on lamps while they are lit. A lamp that breaks loses its glow until it is
// repaired.
class LampGlow {
 public:
  ~LampGlow() { Off(); }
  bool IsOn() const { return !m_Instances.empty(); }
  void On(const std::vector<LightObjectData>& lamps,
          const std::function<std::string(const LightObjectData&)>& addressOf);
  void Off();

 private:
  struct Instance {
    engine::Ref<engine::SceneObject> Copy, FormerParent;
    engine::Connections DamageListeners;
  };
  std::vector<std::unique_ptr<Instance>> m_Instances;
};

// A lens flare whose brightness follows the distance and angle of the camera.
class VehicleLensFlare : public engine::Component {
  CLASS(VehicleLensFlare, engine::Component)
 public:
  void SetData(const LightObjectData& lamp);
  void Death();
  void Restore();
  float Brightness() const { return m_FinalFlareBrightness; }
  static float BrightnessAt(float distance, float angle, float brightness);

 protected:
  void OnUpdate() override;
  void OnDisable() override { Restore(); }

 private:
  engine::Ref<engine::SpriteRenderer> m_LensFlare;
  bool m_External = true, m_IsDeath = false;
  float m_Brightness = 1.5f, m_FinalFlareBrightness = 0, m_RefreshTimer = 0;
  int m_UpdateRate = 30;  // a second
  engine::Color m_Color;
};

class VehicleLightObject {  // a group
  CLASS(VehicleLightObject, void)
 public:
  VehicleLightObject() = default;
  VehicleLightObject(const VehicleLightObject& other) { CopySettings(other); }
  VehicleLightObject& operator=(const VehicleLightObject& other) { return CopySettings(other), *this; }
  virtual ~VehicleLightObject() = default;

  bool IsActive = false;  // a blinking group: for as long as it blinks
  bool Repeating = false;
  float Delay = 0;               // seconds before a blinking group lights first
  float RepeatingDelay = 0.35f;  // of each lit and each dark phase
  std::vector<LightObjectData> LightObjects;
  std::vector<VehicleManagment::MaterialData> MaterialData;
  std::string LampMaterial;                  // takes the slots of the car's model that show this material
  std::optional<LightObjectData> EveryLamp;  // hangs such a lamp on each place where the car shows that material
  engine::Event<> OnLightOn, OnLightOff;

  void Initialize(VehicleLights& vehicleLights, std::function<void(bool)> onSwitch = {});
  void On(bool force);
  void Off(bool force);
  void RegAddiLightObject(ILightObject* lightObject);  // switched to the group's state at once
  void UnregAddiLightObject(ILightObject* lightObject, bool setOff);
  virtual void Dispose();

 private:
  void CopySettings(const VehicleLightObject& other);
  void FindLamps(engine::CarModel& model);
  void Show(bool lit, bool force);
  engine::Routine Blink(bool force);

  VehicleLights* m_VehicleLights = nullptr;
  std::unique_ptr<SimpleLightHandler> m_HandlerLight;
  LampGlow m_Glow, m_Flares;
  engine::RoutineHandle m_ReapeatingSteprun;
  std::function<void(bool)> m_OnSwitch;
  std::vector<ILightObject*> m_AdditionalLightObjects;
};

}  // namespace Light
}  // namespace Drav::VehicleManagment
