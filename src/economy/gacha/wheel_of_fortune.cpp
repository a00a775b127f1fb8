/*
 * Counts free and advert spins, draws the next prize, and keeps won prizes in a queue until they
 * are handed over. GachaManager first loads the remote pools and generators and then starts the
 * wheel, which restores its save, passes on queued prizes and picks its generator.
 * GetPreparedGachaPool caches one draw; AddToQueueRewards stores the prize and clears that draw.
 * The two spin containers refill themselves when asked, and a refill saves the whole state through
 * OnNeedSave.
 */
#include "economy/gacha/wheel_of_fortune.h"

#include <algorithm>

#include "economy/universal_reward.h"
#include "foundation/clock.h"
#include "platform/bridge/remote_config.h"

namespace Kelto::GachaSystem {

DESCRIBE_AS(SpinContainer::Data, "SpinContainer.Data") {
  FIELD(remainedSpins).As("rS");
  FIELD(nextTimeReset).As("nTR");
}
DESCRIBE(SpinContainer) { FIELDS(_spinCount, _resetMode, _cooldown, _intervalReset); }
DESCRIBE(QueueRewardsData) {
  FIELD(rewardsPack).As("rP");
  FIELD(isPremium).As("iP");
}
DESCRIBE(WheelOfFortuneSaves) {
  FIELD(queueRewardsForGiveOut).As("qRFGO");
  FIELD(freeSpins).As("fS");
  FIELD(adSpins).As("aS");
}
DESCRIBE(GachaControllerBase) {}
DESCRIBE(WheelOfFortuneController) {
  FIELDS(_generatorConfig, _shuffleSlots, _freeSpins, _adSpins, _costSpin, _localizationKeyRewards);
}
DESCRIBE(GachaManager) { FIELDS(_wheelOfFortune); }

static int64_t Now() { return Drav::ServerClock::Timestamp(); }

void SpinContainer::Init() {
  _inited = true;
  ResetSpins();
}
int SpinContainer::GetRemainedSpins() {
  if (!_inited) return 0;
  TryUpdateSpins();
  return _remainedSpins;
}
bool SpinContainer::TryUpdateSpins() {
  if (!_inited) return false;
  const int64_t latest =
      _resetMode == SpinResetMode::AtDate ? _intervalReset.GetTimeNextPoint(Now()) : Now() + _cooldown.TotalSeconds();
  if (!Drav::ServerClock::HasCome(_nextTimeReset, latest)) return false;
  if (_resetMode == SpinResetMode::AtDate) {
    _nextTimeReset = _intervalReset.GetTimeNextPoint(Now());
  } else {
    // A time of 0 means that no cooldown runs. Both branches change _nextTimeReset before
    // OnNeedSave is called, because its listeners ask for the spins and so come back into this
    // method.
    if (_nextTimeReset < 1 || _remainedSpins > 0) return false;
    _nextTimeReset = 0;
  }
  ResetSpins();
  if (OnNeedSave) OnNeedSave();
  return true;
}
void SpinContainer::SpendSpin() {
  if (!_inited) return;
  // The caller must have checked HasSpin, since the count is lowered without a test.
  --_remainedSpins;
  bool begins = _resetMode == SpinResetMode::AfterSpend && _remainedSpins < 1;
  if (begins) _nextTimeReset = Now() + _cooldown.TotalSeconds();
  // A refill has already saved, so the start of a cooldown is saved here only without one. Other
  // spends reach the save when the panel queues the prize right after.
  if (!TryUpdateSpins() && begins && OnNeedSave) OnNeedSave();
}
int64_t SpinContainer::GetRemainingTimeForReset() {
  return !_inited || GetRemainedSpins() > 0 ? 0 : std::max<int64_t>(0, _nextTimeReset - Now());
}
void SpinContainer::LoadFromData(const Data& data) {
  _remainedSpins = data.remainedSpins;
  _nextTimeReset = data.nextTimeReset;
}

void WheelOfFortuneController::Init(GachaManager& manager) {
  GachaControllerBase::Init(manager);
  for (SpinContainer* spins : {&_freeSpins, &_adSpins}) {
    spins->OnNeedSave = [this] {
      SaveData();
      OnChangeSpins();
    };
    // Init must come before LoadData: it fills the spins for a player without a save, and
    // TryUpdateSpins refuses to work until it has run.
    spins->Init();
  }
  LoadData();
  if (!_queueRewardsForGiveOut.empty()) GiveOutRewardsFromQueue();  // won in an earlier run
  _poolGenerator = manager.TryFindExternalGachaPoolGenerator(_generatorConfig->Generator.UniqueID());
  // The pointer leads into the manager's list of remote generators or into the config asset, so
  // neither may change while the wheel uses it.
  if (!_poolGenerator) _poolGenerator = &_generatorConfig->Generator;
  MarkAsInited();
}

const PreparedGachaPool* WheelOfFortuneController::GetPreparedGachaPool(bool isPremiumPool, bool force) {
  if (!_preparedPool || force || isPremiumPool != _prevPreparedPoolIsPremium) {
    _prevPreparedPoolIsPremium = isPremiumPool;
    _preparedPool.reset();
    auto pool = _poolGenerator ? _poolGenerator->GeneratePool() : std::nullopt;
    if (!pool) engine::LogError("PrepareGachaPool Error!!! GachaPool is Null!!!");
    if (pool && _manager) _preparedPool = _manager->PrepareGachaPool(*pool, _shuffleSlots);
  }
  // A caller that needs the pool after its prize is queued has to copy it, since the pointer leads
  // into _preparedPool.
  return _preparedPool ? &*_preparedPool : nullptr;
}
void WheelOfFortuneController::AddToQueueRewards(const RewardsPack& rewardsPack, bool isPremium) {
  // Copied before the reset below, because the pack may belong to the pool that is dropped there.
  _queueRewardsForGiveOut.push_back({rewardsPack, isPremium});
  _preparedPool.reset();  // the next spin has a prize of its own
  SaveData();
}
void WheelOfFortuneController::GiveOutRewardsFromQueue() {
  // The queue is emptied first, so a call that comes back here while a pack is shown finds nothing
  // to give twice.
  for (QueueRewardsData& won : std::exchange(_queueRewardsForGiveOut, {}))
    Drav::UniversalReward::ShowRewardsPack(won.rewardsPack, won.isPremium ? PREMIUM_MULTIPLIER : 1, {},
                                           _localizationKeyRewards);
  SaveData();
}

void WheelOfFortuneController::SaveData() const {
  _saved.Save({_queueRewardsForGiveOut, _freeSpins.GetSaveData(), _adSpins.GetSaveData()});
}
void WheelOfFortuneController::LoadData() {
  WheelOfFortuneSaves saves;
  if (!_saved.Load(saves)) return;
  _queueRewardsForGiveOut = std::move(saves.queueRewardsForGiveOut);
  // Reads both kinds of spins before either is filled up, because filling up saves both.
  if (saves.freeSpins) _freeSpins.LoadFromData(*saves.freeSpins);
  if (saves.adSpins) _adSpins.LoadFromData(*saves.adSpins);
  _freeSpins.TryUpdateSpins();
  _adSpins.TryUpdateSpins();
}

template <class T> static void LoadExternal(const char* key, const char* name, std::vector<T>& to) {
  std::string text = Drav::RemoteConfig::Get(key, "");
  if (text.find_first_not_of(" \t\r\n") == text.npos) return;
  engine::Problem problem;
  engine::FieldReader reader(key);
  // Read into a list of its own, so that a failed read leaves the target as it was.
  std::vector<T> read;
  auto json = engine::ParseJson(text, &problem);
  if (json && reader.Read(read, *json))
    to = std::move(read);
  else
    engine::LogError("Error Loading {}!!! Error: {}", name, json ? reader.Problems.front().What : problem.What);
}
void GachaManager::Initialize() {
  LoadExternal(EXTERNAL_POOLS_KEY, "External Gacha Pools", _externalGachaPools);
  LoadExternal(EXTERNAL_POOL_GENERATORS_KEY, "External Gacha Pool Generators", _externalGachaPoolGenerators);
  if (auto* wheel = WheelOfFortune()) wheel->Init(*this);
}
template <class T> static const T* FindPoolByID(const std::vector<T>& all, const std::string& id) {
  auto found = std::ranges::find(all, id, &T::UniqueID);
  return found == all.end() ? nullptr : &*found;
}
const GachaPool* GachaManager::TryFindExternalGachaPool(const std::string& uniqueID) const {
  return FindPoolByID(_externalGachaPools, uniqueID);
}
const GachaPoolGenerator* GachaManager::TryFindExternalGachaPoolGenerator(const std::string& uniqueID) const {
  return FindPoolByID(_externalGachaPoolGenerators, uniqueID);
}
std::optional<PreparedGachaPool> GachaManager::PrepareGachaPool(const GachaPool& gachaPool, bool shuffle) const {
  // The search goes by the id of the pool just generated, so a remote pool also wins over a remote
  // generator with that id. Its weights are used as they stand, without NormalizeChances.
  const GachaPool* external = TryFindExternalGachaPool(gachaPool.UniqueID());
  const GachaPool& pool = external ? *external : gachaPool;
  if (!pool.Slots().empty()) return PreparedGachaPool(pool, shuffle);
  engine::LogError("PrepareGachaPool Error!!! GachaPool is hasnt Slots!!!");
  return {};
}

}  // namespace Kelto::GachaSystem
