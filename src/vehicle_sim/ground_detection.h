#pragma once
// Finds the kind of ground under a wheel: its grip, and the dust, smoke and sound that it makes.
#include <unordered_map>

#include "vehicle_sim/package_helpers.h"

namespace engine {
class ParticleSystem;
}

namespace Kiv {

enum class GroundType : int32_t { Default = 0, Asphalt = 1, Ground = 2, Sand = 3, Gravel = 4, Dirt = 5, Desert = 6 };
ENUM(GroundType, Default, Asphalt, Ground, Sand, Gravel, Dirt, Desert)

struct GroundConfig {
  CLASS(GroundConfig, void)
 public:
  std::string Caption;
  Kiv::GroundType GroundType = GroundType::Default;
  engine::Ref<engine::ParticleSystem> IdleParticles, SlipParticles;
  bool TemperatureDependent = false, SpeedDependent = false;
  float WheelStiffness = 0;
};

// Tells what ground an object is. It stands on the object or on one of its parents; other objects are of the default
// kind.
class IGroundEntity : public engine::Component {
  CLASS(IGroundEntity, engine::Component)
 public:
  virtual const GroundConfig* GetGroundConfig(const engine::Vec3& position) = 0;
};

class GroundDetection : public Singleton<GroundDetection> {
  CLASS(GroundDetection, engine::Component)
 public:
  GroundType DefaultGroundType = GroundType::Asphalt;
  std::vector<GroundConfig> Configs;

  // None without a GroundDetection in the scene, and when the default kind has no config.
  static const GroundConfig* GetDefaultGroundConfig() { return Instance() ? Instance()->DefaultGroundConfig : nullptr; }
  static const GroundConfig* GetGroundConfig(GroundType type);
  static IGroundEntity* GetGroundEntity(engine::SceneObject& go);

 protected:
  void AwakeSingleton() override;

 private:
  std::unordered_map<int, const GroundConfig*> ConfigsDict;
  std::unordered_map<engine::Ref<engine::SceneObject>, engine::Ref<IGroundEntity>> GroundsDictionary;
  const GroundConfig* DefaultGroundConfig = nullptr;
};

// Ready, but no scene has it yet.
class ObjectGroundEntity : public IGroundEntity {
  CLASS(ObjectGroundEntity, IGroundEntity)
 public:
  Kiv::GroundType GroundType = GroundType::Default;
  const GroundConfig* GetGroundConfig(const engine::Vec3&) override {
    return GroundDetection::GetGroundConfig(GroundType);
  }
};

struct TerrainGroundConfig {
  CLASS(TerrainGroundConfig, void)
 public:
  std::string Caption;
  uint8_t TextureIndex = 0;
  Kiv::GroundType GroundType = GroundType::Default;
};

// Ground that is painted with several textures: the strongest one at a place decides.
// Ready, but no scene has it yet.
class TerrainGroundEntity : public IGroundEntity {
  CLASS(TerrainGroundEntity, IGroundEntity)
 public:
  GroundType DefaultType = GroundType::Default;
  std::vector<TerrainGroundConfig> GroundConfigs;

  // `weights` has one number for each texture of each cell. The cells follow each other along z first, then along x.
  void CacheDominantTextures(int width, int height, int layers, const std::vector<float>& weights,
                             const engine::Vec2& size);
  const GroundConfig* GetGroundConfig(const engine::Vec3& position) override;

 protected:
  void OnCreate() override;

 private:
  std::vector<uint8_t> DominateTextures;
  int m_Width = 0, m_Height = 0;
  float StepX = 1, StepZ = 1;
  std::unordered_map<int, GroundType> GroundConfigsDictionary;
};

// Stands beside a Town, and knows its streets, grass, gravel and water.
class TownGroundEntity : public IGroundEntity {
  CLASS(TownGroundEntity, IGroundEntity)
 public:
  const GroundConfig* GetGroundConfig(const engine::Vec3& position) override;
};

}  // namespace Kiv
