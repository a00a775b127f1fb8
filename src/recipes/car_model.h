#pragma once
// A car from a recipe, standing in the scene: an object for each panel that can bend or come off, the wheels, mounts
// for plates and spoiler, a simple stand-in for distance and shadow. Cars of one recipe share their meshes until one is
// bent.
#include "engine/render/mesh_renderer.h"
#include "recipes/car.h"

namespace engine {

struct MaterialSlots {  // the slots of one renderer that show a certain material
  MeshRenderer* Renderer;
  std::vector<int> Slots;
};

struct CarMeshes;

class CarModel : public Component {
  CLASS(CarModel, Component)
 public:
  // Does nothing when the car is built already. Content names the recipe instead.
  void Build(const std::string& recipe);
  static Task<void> Prepare(std::string recipe);  // makes the meshes in the background, when a display shows the game
  const recipes::CarShape& Shape() const;

  const std::vector<MeshRenderer*>& Panels() const { return m_Panels; }  // "body" first; not the wheels
  MeshRenderer* Panel(std::string_view name) const;
  // Front right, front left, rear right, rear left: objects to turn and steer; the mesh hangs below each.
  SceneObject* Wheel(int number) const { return m_Wheels[number]; }
  SceneObject* FrontPlate() const { return m_FrontPlate.get(); }  // may be none
  SceneObject* RearPlate() const { return m_RearPlate.get(); }
  SceneObject* Eyes() const { return m_Eyes.get(); }
  SceneObject* Roof() const { return m_Roof.get(); }
  SceneObject& SteeringWheel() const { return m_SteeringWheel->Object(); }  // turns about its own z
  MeshRenderer* FarBody() const { return m_Far[0]; }
  std::vector<Ref<MeshRenderer>> Unbending() const;  // what no crash dents

  // "paint", "glass", "white" (head lamps), "red" (tail and stop lamps), "amber left", "amber right", ...
  std::vector<MaterialSlots> Slots(std::string_view material) const;
  void SetWheelLook(const std::string& rim);  // a name from wheels.json; "": the rims that the model came with
  void SetPaint(const Color& color);          // of all painted panels; replaces their overrides

  // Switches the light that the head lamps throw. The look of the lamps themselves is a property of "white".
  void SetHeadLights(bool on);
  void SetDamaged(bool damaged);  // shows the real panels from further away, since the far model has no dents
  void ShowDriver(bool shown);
  void ShowNeedles(bool shown, float speed = 0, float revs = 0);  // shares of their dials; only seen from the seat
  void SetOnGround(bool onGround) { m_OnGround = onGround; }      // shows the dark spot below the car
  // Keeps that spot on the ground while the body leans. Takes the places where the wheels stand and the ground's
  // normal, in the car's space.
  void LayShade(const Vec3 (&feet)[4], const Vec3& ground);

  static constexpr float NearDistance = 28, DamagedDistance = 75, FarDistance = 500;

 private:
  void OnCreate() override;
  void OnLateUpdate() override;
  MeshRenderer& AddPart(SceneObject& parent, const std::string& name, const Shared<Mesh>& mesh, ShadowMode shadows);

  std::string m_Recipe, m_WheelLook;
  mutable std::shared_ptr<const CarMeshes> m_Meshes;
  std::vector<MeshRenderer*> m_Panels;
  std::vector<MeshRenderer*> m_Far;
  std::vector<Ref<MeshRenderer>> m_WheelMeshes;  // near and far of each wheel
  SceneObject* m_Wheels[4] = {};
  Ref<SceneObject> m_FrontPlate, m_RearPlate, m_Eyes, m_Roof, m_Shade, m_HeadLights;
  Ref<MeshRenderer> m_SteeringWheel, m_Driver;
  struct Needle {
    Ref<SceneObject> Object;
    std::vector<size_t> Dial;  // the corners of its face in the body's mesh
  };
  std::vector<Needle> m_Needles;
  bool m_OnGround = true, m_Damaged = false;
};

}  // namespace engine
