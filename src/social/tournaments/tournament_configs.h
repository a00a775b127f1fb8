/*
 * Holds the read-only settings of a tournament and the tables of prizes by final position. A
 * TournamentConfig refers to a default rewards config, whose slots each cover a range of
 * positions; the two list assets hold such configs and define the key by which one is matched.
 * Values are private and reached through getters, and those for the row count and the texts adjust
 * or format what is stored.
 */
#pragma once
// The content of tournaments: their types, schedules and prizes.
#include "economy/reward.h"
#include "engine/scene/content.h"
#include "engine/ui/graphics.h"
#include "foundation/list_datacards.h"
#include "foundation/schedules.h"
#include "foundation/text_helper.h"

namespace Kelto::TournamentsSystem {

using RewardSystem::Reward;

// These names are part of leaderboards' names and of quest messages.
enum class TournamentType : int32_t {
  TotalDriftScore,
  MaxDriftScore,
  TotalLowriderScore,
  MaxLowriderScore,
  TotalDistanceDriven,
  MapQuestsCompleted,
  SoftCurrencyEarned,
};
// Repeats the enumerators above, so a new type has to be added in both places.
ENUM(TournamentType, TotalDriftScore, MaxDriftScore, TotalLowriderScore, MaxLowriderScore, TotalDistanceDriven,
     MapQuestsCompleted, SoftCurrencyEarned)

struct TournamentRewardsSlot {
  CLASS(TournamentRewardsSlot, void)
 public:
  // A prize for a single place has both ends equal, such as 1 and 1. If the minimum exceeds the
  // maximum, the slot matches no position.
  int32_t minPosition = 0, maxPosition = 0;  // both included
  const std::vector<Reward>& Rewards() const { return _rewards; }
  bool IsInRange(int position) const { return position >= minPosition && position <= maxPosition; }

 private:
  std::vector<Reward> _rewards;
};

class TournamentRewardsConfig : public engine::Asset {
  CLASS(TournamentRewardsConfig, engine::Asset)
 public:
  const std::string& UniqueID() const { return _uniqueID; }
  const std::vector<TournamentRewardsSlot>& Slots() const { return _slots; }
  const TournamentRewardsSlot* GetSlotForPosition(int position) const;  // none for a place without a prize

 private:
  std::string _uniqueID;  // remote settings name it
  std::vector<TournamentRewardsSlot> _slots;
};

class TournamentConfig : public engine::Asset {
  CLASS(TournamentConfig, engine::Asset)
 public:
  TournamentType Type() const { return _type; }
  // Clamped on reading, whatever the content says: 0 gives 1, and 5000 gives 1000, which is also
  // the most rows that a leaderboard request keeps.
  int MaxPlayers() const { return std::clamp(_maxPlayers, 1, 1000); }    // rows in the panel
  const Utils::AutoTimeInterval& Interval() const { return _interval; }  // a tournament ends at each of its dates
  TournamentRewardsConfig* DefaultRewardsConfig() const { return _defaultRewardsConfig.get(); }
  std::string Name() const { return _name.ToString(); }
  const engine::ui::Picture& Icon() const { return _icon; }
  std::string GetFormattedScore(int64_t score) const;

 private:
  // The braces set it to zero, so a config without a type counts as TotalDriftScore.
  TournamentType _type{};
  int32_t _maxPlayers = 100;
  Utils::AutoTimeInterval _interval;
  engine::Ref<TournamentRewardsConfig> _defaultRewardsConfig;
  // The default text belongs to _formatScore alone; {0} stands for the score, the one argument
  // that GetFormattedScore passes.
  Utils::UniversalString _name, _formatScore{"{0}"};
  engine::ui::Picture _icon;
};

class ListTournamentConfigs : public engine::Asset, public Utils::ListDatacards<TournamentConfig, TournamentType> {
  CLASS(ListTournamentConfigs, engine::Asset)
 protected:
  // The type is the key, so two configs of one type can't be told apart by it.
  bool Compare(const TournamentConfig& config, const TournamentType& type) const override {
    return config.Type() == type;
  }
};
class ListTournamentRewardsConfigs : public engine::Asset,
                                     public Utils::ListDatacards<TournamentRewardsConfig, std::string> {
  CLASS(ListTournamentRewardsConfigs, engine::Asset)
 protected:
  // The ids must be equal to the letter, case included.
  bool Compare(const TournamentRewardsConfig& config, const std::string& id) const override {
    return config.UniqueID() == id;
  }
};

}  // namespace Kelto::TournamentsSystem
