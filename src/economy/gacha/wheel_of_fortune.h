#pragma once
// The wheel of fortune without its panel: the spins that are left, the time until there are more, the next prize, and
// prizes that the player has won but not got yet. A prize is decided and saved before the wheel turns.
#include "app/entry_point.h"
#include "data/saved_document.h"
#include "economy/gacha/gacha_pool.h"
#include "engine/text/localization.h"
#include "foundation/schedules.h"
#include "foundation/time_formatter.h"

namespace Kelto::GachaSystem {

class GachaManager;

enum class SpinResetMode : int32_t {
  AfterSpend,  // all come back some time after the last one was spent
  AtDate,      // at the points of a schedule, whatever was left
};
ENUM(SpinResetMode, AfterSpend, AtDate)

class SpinContainer {
  CLASS(SpinContainer, void)
 public:
  struct Data {
    CLASS(Data, void)
   public:
    int32_t remainedSpins = 0;
    int64_t nextTimeReset = 0;
  };
  std::function<void()> OnNeedSave;

  void Init();
  bool HasSpin() { return GetRemainedSpins() > 0; }
  int GetRemainedSpins();
  void SpendSpin();
  void ResetSpins() { _remainedSpins = _spinCount; }
  bool TryUpdateSpins();  // returns true if they were filled up
  int64_t GetRemainingTimeForReset();
  Data GetSaveData() const { return {_remainedSpins, _nextTimeReset}; }
  void LoadFromData(const Data& data);

 private:
  int32_t _spinCount = 1;
  SpinResetMode _resetMode = SpinResetMode::AfterSpend;
  Utils::DurationPreset _cooldown;
  Utils::AutoTimeInterval _intervalReset;
  bool _inited = false;
  int32_t _remainedSpins = 0;
  int64_t _nextTimeReset = 0;
};

struct QueueRewardsData {
  CLASS(QueueRewardsData, void)
 public:
  RewardsPack rewardsPack;
  bool isPremium = false;
};
struct WheelOfFortuneSaves {
  CLASS(WheelOfFortuneSaves, void)
 public:
  std::vector<QueueRewardsData> queueRewardsForGiveOut;
  std::optional<SpinContainer::Data> freeSpins, adSpins;
};

class GachaControllerBase : public engine::Component {
  CLASS(GachaControllerBase, engine::Component)
 public:
  engine::Event<> OnInited;
  bool Inited() const { return _inited; }
  virtual void Init(GachaManager& manager) { _manager = &manager; }

 protected:
  void MarkAsInited() {
    _inited = true;
    OnInited();
  }
  engine::Ref<GachaManager> _manager;

 private:
  bool _inited = false;
};

class WheelOfFortuneController : public GachaControllerBase {
  CLASS(WheelOfFortuneController, GachaControllerBase)
 public:
  static constexpr const char* SAVE_KEY = "WHEEL_OF_FORTUNE";
  static constexpr float PREMIUM_MULTIPLIER = 2;
  engine::Event<> OnChangeSpins;

  void Init(GachaManager& manager) override;
  bool HasFreeSpin() { return _freeSpins.HasSpin(); }
  bool HasAdSpin() { return _adSpins.HasSpin(); }
  int GetRemainedFreeSpins() { return _freeSpins.GetRemainedSpins(); }
  int GetRemainedAdSpins() { return _adSpins.GetRemainedSpins(); }
  void SpendFreeSpin() { _freeSpins.SpendSpin(); }
  void SpendAdSpin() { _adSpins.SpendSpin(); }
  int64_t GetRemainingTimeForFreeSpinReset() { return _freeSpins.GetRemainingTimeForReset(); }
  int64_t GetRemainingTimeForAdSpinReset() { return _adSpins.GetRemainingTimeForReset(); }
  int CostSpin() const { return _costSpin; }
  // The pool of the next spin. It stays the same until its prize is won or the kind of spin changes. None if the wheel
  // has nothing to show.
  const PreparedGachaPool* GetPreparedGachaPool(bool isPremiumPool, bool force = false);
  void AddToQueueRewards(const RewardsPack& rewardsPack, bool isPremium);  // the next spin draws a new prize
  void GiveOutRewardsFromQueue();
  void SaveData() const;

 private:
  void LoadData();
  engine::Ref<GachaPoolGeneratorConfig> _generatorConfig;
  const GachaPoolGenerator* _poolGenerator = nullptr;
  SpinContainer _freeSpins, _adSpins;
  bool _shuffleSlots = false;
  int32_t _costSpin = 50;
  engine::Term _localizationKeyRewards;
  std::optional<PreparedGachaPool> _preparedPool;
  bool _prevPreparedPoolIsPremium = false;
  std::vector<QueueRewardsData> _queueRewardsForGiveOut;
  Drav::Data::SavedDocument<WheelOfFortuneSaves> _saved{SAVE_KEY, "Wheel Of Fortune Saves"};
};

// Starts the wheel. Remote settings can replace its pools.
class GachaManager : public engine::Component, public Drav::IInitializable {
  CLASS(GachaManager, engine::Component)
 public:
  static constexpr const char *EXTERNAL_POOLS_KEY = "gacha_pools",
                              *EXTERNAL_POOL_GENERATORS_KEY = "gacha_pool_generators";
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  WheelOfFortuneController* WheelOfFortune() const { return _wheelOfFortune.get(); }
  const GachaPool* TryFindExternalGachaPool(const std::string& uniqueID) const;
  const GachaPoolGenerator* TryFindExternalGachaPoolGenerator(const std::string& uniqueID) const;
  std::optional<PreparedGachaPool> PrepareGachaPool(const GachaPool& gachaPool, bool shuffle) const;

 private:
  engine::Ref<WheelOfFortuneController> _wheelOfFortune;
  std::vector<GachaPool> _externalGachaPools;
  std::vector<GachaPoolGenerator> _externalGachaPoolGenerators;
};

}  // namespace Kelto::GachaSystem
