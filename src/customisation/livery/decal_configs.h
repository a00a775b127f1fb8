#pragma once
// The catalogue of decals that players can put on their cars.
#include "engine/render/image.h"
#include "engine/scene/content.h"
#include "foundation/list_datacards.h"
#include "quests/achievements/achievements_controller.h"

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

class LiveryDecalConfig : public engine::Asset {
  CLASS(LiveryDecalConfig, engine::Asset)
 public:
  using Achievements = std::vector<engine::Ref<AchievementsSystem::AchievementConfig>>;

  int UniqueID() const { return _uniqueID; }
  float SizeInMeters() const { return std::max(_sizeInMeters, 0.001f); }  // on the car, at a scale of 1
  bool IsRecolorable() const { return _isRecolorable; }
  bool IsAlphaEditable() const { return _isAlphaEditable; }

  DecalPurchaseType PurchaseType() const { return _purchaseType; }
  bool ForCurrency() const {
    return _purchaseType == DecalPurchaseType::CurrencySoft || _purchaseType == DecalPurchaseType::CurrencyHard;
  }
  int Price() const { return ForCurrency() ? _price : -1; }  // of each copy
  bool ForClanLevel() const { return _purchaseType == DecalPurchaseType::ClanLevel; }
  int RequireClanLevel() const { return ForClanLevel() ? _requireClanLevel : -1; }
  bool ForAchievement() const { return _purchaseType == DecalPurchaseType::Achievement; }
  // The player needs any one of these.
  Achievements RequireAchievements() const { return ForAchievement() ? _requireAchievements : Achievements(); }

  engine::Image MakePicture() const;  // a square; what can be recoloured is white. Empty when it names none

 private:
  int _uniqueID = 0;
  std::string _spriteReference, _words;  // a picture of the interface, or something written
  float _sizeInMeters = 1;
  bool _isRecolorable = true, _isAlphaEditable = true;
  DecalPurchaseType _purchaseType = DecalPurchaseType::Free;
  int _price = 100, _requireClanLevel = 0;
  Achievements _requireAchievements;
};

class ListLiveryDecalConfigs : public engine::Asset, public Utils::ListDatacards<LiveryDecalConfig, int32_t> {
  CLASS(ListLiveryDecalConfigs, engine::Asset)
 private:
  bool Compare(const LiveryDecalConfig& config, const int32_t& key) const override { return config.UniqueID() == key; }
  std::string ListName() const override { return Address(); }
};

}  // namespace Kelto::LiveryCreatorSystem
