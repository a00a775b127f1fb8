#pragma once
// Operations on decals that the editor, the painters and the saves share.
#include <optional>
#include <string>
#include <vector>

#include "engine/math/vector.h"
#include "records/decal_data.h"

namespace Kelto::LiveryCreatorSystem {

class DecalDataUtility {
 public:
  static constexpr float SmallestScale = 0.01f, LargestScale = 10;

  static std::string ToJson(const std::vector<DecalData>& decals);  // "" for none
  // An empty list for an empty text; nothing for one that is damaged, which is logged.
  static std::optional<std::vector<DecalData>> FromJson(const std::string& json);

  static void SetColor(DecalData& decal, const engine::Color& color);
  static engine::Color GetColor(const DecalData& decal);
  static void SetLocalHitPoint(DecalData& decal, const engine::Vec3& point);
  static engine::Vec3 GetLocalHitPoint(const DecalData& decal);
  static void SetLocalHitPointNormal(DecalData& decal, const engine::Vec3& normal);
  static engine::Vec3 GetLocalHitPointNormal(const DecalData& decal);
  static void SetPlace(DecalData& decal, engine::Vec2 uvPosition, const engine::Vec3& point,
                       const engine::Vec3& normal);
  static void ClampRotation(DecalData& decal);
  static void ClampScale(DecalData& decal, float minScale = SmallestScale, float maxScale = LargestScale);

  // The hash is of what can be seen; where the surface was picked doesn't count. Never stored.
  static int32_t GetHash(const DecalData& decal);
  static int32_t GetHash(const std::vector<DecalData>& decals);
};

}  // namespace Kelto::LiveryCreatorSystem
