#pragma once
// A reward for each day on which the player comes. The rewards have a fixed order and start again after the last one. A
// missed day costs nothing. The day changes at a fixed hour of Moscow time.
#include "app/entry_point.h"
#include "engine/scene/content.h"
#include "garage/daily_reward_panel.h"
#include "vehicle/vehicle_configuration.h"

namespace Drav::Garage::DailyRewards {

namespace Data {

enum class RewardType : int32_t { Money, Crystal };
ENUM(RewardType, Money, Crystal)

struct Reward {
  CLASS(Reward, void)
  RewardType Type{};
  engine::ui::Picture Sprite;
  int32_t Value = 0;
  engine::Ref<Drav::VehicleManagment::VehicleCofiguraton> Vehicle;  // given instead if the player doesn't own it yet

  int GetFinalValue() const;  // more with premium
  bool GivesVehicle() const { return Vehicle && !Vehicle->IsPurchased(); }
};

class DailyRewardData : public engine::Asset {
  CLASS(DailyRewardData, engine::Asset)
 public:
  int UpdateHourByMSK = 4;
  std::vector<Reward> Rewards;
};

}  // namespace Data

class DailyRewardManager : public engine::Component, public IInitializable {
  CLASS(DailyRewardManager, engine::Component)
 public:
  bool CanClaim = false;
  void Initialize() override;
  bool IsInitialized() const override { return true; }
  bool CanOpenPanel() const;  // whether the panel may open by itself
  void ItemClick(DailyItemButton& item);
  static bool CanClaimReward(int64_t currentTimestamp, int64_t lastClaimTimestamp, int updateHour);

 private:
  void HasAvailableReward();
  void OnOpenPanel();
  void OnClosePanel();
  void RebuildPanel();
  engine::Task<void> ProcessUpdateOnPanel(engine::CancelToken token);
  void UpdateTextTimer();
  void Save();

  engine::Ref<Data::DailyRewardData> m_Data;
  engine::Ref<DailyRewardPanel> m_Panel;
  engine::Ref<engine::SceneObject> m_Notification;
  engine::Ref<DailyItemButton> m_NextReward;  // shows the time until it can be claimed
  int64_t m_LastClaimedTimestamp = 0;         // server time; 0: never
  int m_CurrentRewardIndex = 0, m_LastClaimedIndex = -1;
  bool m_IsRewardPending = false, m_OpenAndSkipPanel = false;
  engine::CancelSource m_ProcessUpdateOnPanelCts;
};

}  // namespace Drav::Garage::DailyRewards
