#pragma once
// Stickers that players place on the paint of their cars: the catalogue, the picture that lies over a car's paint, and
// the way from a point on the body to a place in that picture and back.
#include <optional>

#include "customisation/decal_data.h"
#include "engine/render/camera.h"
#include "engine/render/image.h"
#include "engine/scene/content.h"

namespace Drav::VehicleManagment {
class Vehicle;
}

namespace Kelto::LiveryCreatorSystem {

enum class DecalPurchaseType : int32_t {
  Free,
  CurrencySoft,
  CurrencyHard,
  Achievement,
  WheelOfFortune,
  IAP,
  ClanLevel
};
ENUM(DecalPurchaseType, Free, CurrencySoft, CurrencyHard, Achievement, WheelOfFortune, IAP, ClanLevel)

struct LiveryDecalConfig {
  CLASS(LiveryDecalConfig, void)
  int Id = 0;
  std::string Picture, Words;  // an SVG of content/pictures/decals, or something written
  float Size = 0.5f;           // metres on the car, at a scale of 1
  bool IsRecolorable = true, IsAlphaEditable = true;
  DecalPurchaseType PurchaseType = DecalPurchaseType::CurrencySoft;
  int Price = 100;  // of each copy
  int RequireClanLevel = 0;
  std::vector<std::string> RequireAchievements;  // one of them

  bool ForCurrency() const {
    return PurchaseType == DecalPurchaseType::CurrencySoft || PurchaseType == DecalPurchaseType::CurrencyHard;
  }
};

class ListLiveryDecalConfigs : public engine::Asset {
  CLASS(ListLiveryDecalConfigs, engine::Asset)
 public:
  std::vector<LiveryDecalConfig> Decals;
  const LiveryDecalConfig* Find(int id) const;
  static const ListLiveryDecalConfigs& All();  // empty where content has none
};

std::string DecalPicture(int id);  // its name for the interface

// ---- On cars ----

struct PaintPoint {
  engine::Vec2 Uv;             // of the picture, v up, as decals keep it
  engine::Vec3 Point, Normal;  // in the car's space
};
std::optional<PaintPoint> PickPaint(Drav::VehicleManagment::Vehicle& vehicle, const engine::Ray& ray);

// What is transparent shows the paint. Later decals cover earlier ones; each stays on the side of the car where its
// middle lies.
engine::Image PaintDecals(const std::vector<DecalData>& decals, const engine::Vec3& carSize);
engine::Shared<engine::Texture> FindDecals(const std::vector<DecalData>& decals, const engine::Vec3& carSize);
engine::Vec3 PaintedSize(Drav::VehicleManagment::Vehicle& vehicle);

}  // namespace Kelto::LiveryCreatorSystem
