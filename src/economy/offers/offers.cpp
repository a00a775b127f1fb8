/*
 * Runs the garage's offers: a ladder of prizes for adverts, a gift that returns after a wait, and
 * two offers that pay once. The ladder keeps one index and one reset time in its save; slots,
 * timer and the garage button are all drawn from these. The gift derives its state from the
 * timestamp of the last claim. OneTimeOffer holds the common course of begin, reward and done,
 * while TelegramPanel and LabelPanel supply the flags behind it through Step and Remember.
 * BeginStep has to reach MarkBegun before GetReward pays anything.
 */
#include "economy/offers/offers.h"

#include "data/player_data.h"
#include "engine/platform/application.h"
#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "garage/reward_manager.h"
#include "platform/ads_manager.h"
#include "platform/bridge/device.h"
#include "platform/portal/game_sdk.h"
#include "platform/remote_config.h"
#include "platform/statwell.h"

namespace Drav::UI {

using Kelto::Statwell::StatwellSender;

DESCRIBE(PrizeSlot) { FIELDS(_rewardUI, _buttonClaim, m_TextNumber, _lastSlotActiveObject, _view); }
DESCRIBE(PrizeSaves) {
  // The record is stored under these short keys; a changed key would no longer match progress that
  // is already saved.
  FIELD(nextResetTime).As("nRT");
  FIELD(currentIndexSlot).As("cIS");
}
DESCRIBE(PrizePanel) { FIELDS(_canvas, _rewards, _slotsParent, _textTimer, _resetInterval); }
DESCRIBE(ButtonRewardPrize) { FIELDS(_notification, _textTimer); }
DESCRIBE(GiftPanel) {
  FIELDS(m_Id, m_RewardValue, m_CooldownInSceconds, m_BadgePaths, m_Button, m_TextTimer, m_TextReward,
         m_ContentCanClaim, m_ContentClaimed);
}
DESCRIBE(OneTimeOffer) {
  FIELDS(m_Step);
  METHOD(BeginStep);
  METHOD(GetReward);
}
DESCRIBE(TelegramPanel) { METHOD(OpenChannel); }
DESCRIBE(LabelPanel) {}

// ---- Ladder ----

void PrizeSlot::Initialize(PrizePanel& controller, const Reward& reward, int index, bool isLastSlot) {
  _controller = &controller;
  _index = index;
  _buttonClaim->OnClick.Add(this, [this] {
    // Slots are claimed strictly in order, so a press counts only on the slot at the current
    // index.
    if (_controller && _controller->CurrentIndexSlot() == _index) return _controller->StartClaimCurrentReward();
    engine::LogError("Error Start Claim Current Reward!!! Slot Index is not match Current Index!!!");
  });
  m_TextNumber->Show(std::to_string(index + 1));
  _lastSlotActiveObject->SetActive(isLastSlot);
  _rewardUI->Display(reward);
}

void PrizePanel::OnCreate() {
  // The rows must exist before the save is loaded and UpdateSlots gives each its state.
  _slotsParent->Fill<PrizeSlot>(int(_rewards.size()), [this](PrizeSlot& slot, int i) {
    slot.Initialize(*this, _rewards[size_t(i)], i, i + 1 == int(_rewards.size()));
  });
  m_Saved.Load(m_Data);
  UpdateSlots();
  Close();
}
BasePanel& PrizePanel::Open() {
  // A reset has already redrawn slots and timer, so they are refreshed here only when none was
  // due.
  if (!TryReset()) {
    UpdateSlots();
    UpdateTimer();
  }
  _canvas->SetActive(true);
  if (auto* area = _canvas->Get<engine::ui::RectTransform>()) area->FadeIn();
  return *this;
}
void PrizePanel::OnUpdate() {
  if (!m_Second.Tick(engine::loop.Time.Delta)) return;
  TryReset();
  UpdateTimer();
  OnTickTimer();
}
bool PrizePanel::TryReset() {
  int64_t now = ServerClock::Timestamp();
  if (now < m_Data.nextResetTime) return false;
  // The next point is counted from now, not from the old reset time, so several missed intervals
  // still make one reset. The ladder starts again at its first slot.
  m_Data = {_resetInterval.GetTimeNextPoint(now), 0};
  m_Saved.Save(m_Data);
  UpdateSlots();
  UpdateTimer();
  return true;
}
int64_t PrizePanel::GetRemainedTimeToReset() const {
  return std::max<int64_t>(0, m_Data.nextResetTime - ServerClock::Timestamp());
}
void PrizePanel::UpdateSlots() {
  int i = 0;
  for (auto& row : _slotsParent->All()) {
    int index = i++, current = m_Data.currentIndexSlot;
    // With the index at 2, slots 0 and 1 are claimed, 2 is available and the rest wait. Once the
    // index equals the number of slots, all are claimed.
    row->Get<PrizeSlot>()->UpdateState(index == current  ? PrizeSlotState::Available
                                       : index < current ? PrizeSlotState::Claimed
                                                         : PrizeSlotState::Unavailable);
  }
}
void PrizePanel::UpdateTimer() {
  _textTimer->ShowTerm("prizes_again", TimeFormatter::FormatTime(GetRemainedTimeToReset()));
}

void PrizePanel::StartClaimCurrentReward() {
  auto* ads = AdsManager::Instance();
  if (!HasAvailableRewards() || m_Data.currentIndexSlot < 0 || !ads) return;
  // The panel may be destroyed while the advert runs; the callback then finds an empty reference
  // and gives nothing.
  ads->Rewarded.Show("reward_ad_prize", {}, {}, [self = engine::Ref<PrizePanel>(this)] {
    if (self) self->GiveCurrentReward();
  });
}
void PrizePanel::GiveCurrentReward() {
  // Checked again, since the ladder can change during the advert. The index is also read only now:
  // after a reset in the meantime the player gets the first prize.
  if (!HasAvailableRewards()) return;
  // The old index picks the prize while the saved one moves on: at 2 the third prize is given, the
  // event reports slot 3, and 3 is saved.
  int index = m_Data.currentIndexSlot++;
  StatwellSender::SendEventParams("rewards_prize", {{"Rewards Prize Slot:", std::to_string(index + 1)}});
  UniversalReward::ShowReward(_rewards[size_t(index)]);
  m_Saved.Save(m_Data);
  UpdateSlots();
}

void ButtonRewardPrize::OnStart() {
  _controller = engine::world.FindFirst<PrizePanel>();
  if (_controller) _controller->OnTickTimer.Add(this, &ButtonRewardPrize::Show);
  Show();
}
void ButtonRewardPrize::Show() {
  bool waits = _controller && _controller->HasAvailableRewards();
  _notification->SetActive(waits);
  // The countdown appears only when nothing is left to claim. A scene without the ladder shows the
  // plain title.
  if (!waits && _controller)
    _textTimer->Show(TimeFormatter::FormatTime(_controller->GetRemainedTimeToReset()));
  else
    _textTimer->ShowTerm("garage_prizes");
}

// ---- A gift that comes back ----

void GiftPanel::OnEnable() {
  BasePanel::OnEnable();
  if (!m_PreviousNeedClaim) m_Button->OnClick.Add(this, &GiftPanel::Claim);
  Check();
}
void GiftPanel::OnUpdate() {
  // Only the wait needs polling: a gift that is ready stays so until Claim, which calls Check
  // itself.
  if (m_Second.Tick(engine::loop.Time.UnscaledDelta) && !CanClaim()) Check();
}
void GiftPanel::AddBadge(engine::SceneObject* badge) {
  if (!badge) return;
  m_BadgePaths.emplace_back(badge);
  badge->SetActive(CanClaim());
}
void GiftPanel::Claim() {
  if (!CanClaim()) return;
  GameData::Current().SetLong(SaveKey(), ServerClock::Timestamp());
  GameData::Current().ForceSave();
  Check();
  UniversalReward::ShowAddMoney(m_RewardValue);
}
int64_t GiftPanel::SecondsLeft() const {
  int64_t now = ServerClock::Timestamp();
  // With a cooldown of 60 and a claim at 1000, 15 seconds are left at 1045. The default for a
  // missing claim gives exactly 0. Past the end of the wait the result is negative.
  return GameData::Current().GetLong(SaveKey(), now - m_CooldownInSceconds) + m_CooldownInSceconds - now;
}
void GiftPanel::Check() {
  m_RemainingTime = SecondsLeft();
  for (auto& badge : m_BadgePaths)
    if (badge) badge->SetActive(CanClaim());
  m_ContentCanClaim->SetActive(CanClaim());
  m_ContentClaimed->SetActive(!CanClaim());
  m_Button->SetInteractable(CanClaim());
  m_TextReward->Show(engine::ui::Amount(m_RewardValue));
  if (!CanClaim()) m_TextTimer->Show(TimeFormatter::FormatTime(m_RemainingTime));
  if (m_PreviousNeedClaim == CanClaim()) return;
  // Stored before the event, so a listener that causes another Check does not set off the same
  // event again.
  m_PreviousNeedClaim = CanClaim();
  OnChangeState(CanClaim());
}

// ---- Once for everybody ----

static OfferStep StepOf(bool begun, bool paid) {
  // Paid outranks begun: an offer marked as paid is done even if its begun flag is not set.
  return paid ? OfferStep::Done : begun ? OfferStep::Reward : OfferStep::Begin;
}
void OneTimeOffer::Initialize(Garage::RewardManager& manager) { m_RewardManager = manager; }
BasePanel& OneTimeOffer::Open() {
  BasePanel::Open();
  m_Step = Step();
  return *this;
}
void OneTimeOffer::MarkBegun() {
  Remember(OfferStep::Reward);
  GameData::Current().ForceSave();
  m_Step = Step();
}
void OneTimeOffer::GetReward() {
  // The step is read from the saved flags, not from m_Step, so a repeated call after the payment
  // ends here.
  if (Step() != OfferStep::Reward) return;
  StatwellSender::SendEvent(RewardEvent());
  Remember(OfferStep::Done);
  PlayerData::Money().Add(MONEY, true);
  PlayerData::Crystals().Add(CRYSTALS, true);
  // One save after all three changes, so that the flag and both sums are written together.
  GameData::Current().ForceSave();
  m_Step = Step();
}

std::string TelegramUrl::GetUrl() {
  // An empty address means that there is no channel to open, which is the case for every language
  // but Russian.
  if (LanguageHelper::ToLanguageCode(XPlatform::GetLanguage()) != "ru") return "";
  std::string url = RemoteConfig::Get("telegram_url", "");
  // The address comes from outside: nothing but a web page is ever opened.
  return url.starts_with("https://") || url.starts_with("http://") ? url : "";
}
OfferStep TelegramPanel::Step() const {
  return StepOf(m_RewardManager->IsSubscribedTg, m_RewardManager->IsRewardTgClaimed);
}
void TelegramPanel::Remember(OfferStep step) {
  step == OfferStep::Done ? m_RewardManager->SetRewardTgClaimed() : m_RewardManager->SetSubscribedTg();
}
BasePanel& TelegramPanel::Open() {
  StatwellSender::SendEvent("tg_sub_popup");
  return OneTimeOffer::Open();
}
void TelegramPanel::BeginStep() {
  // The step is saved before the link takes the player out of the game, so the reward waits for
  // him on his return.
  MarkBegun();
  OpenChannel();
}
void TelegramPanel::OpenChannel() {
  if (std::string url = TelegramUrl::GetUrl(); !url.empty()) engine::application.OpenLink(url);
}

OfferStep LabelPanel::Step() const {
  return StepOf(m_RewardManager->IsSubscribedShort, m_RewardManager->IsRewardShortClaimed);
}
void LabelPanel::Remember(OfferStep step) {
  step == OfferStep::Done ? m_RewardManager->SetRewardShortClaimed() : m_RewardManager->SetSubscribedShort();
}
void LabelPanel::OnCreate() { AskPortal().Detach(); }
engine::Task<void> LabelPanel::AskPortal() { m_CanShow = co_await GameSDK::CanShowShortcutDialog(); }
void LabelPanel::BeginStep() {
  // The flag stays set while the portal's dialog is pending, and further presses are ignored until
  // AddShortcut clears it.
  if (!std::exchange(m_IsWaitResponce, true)) AddShortcut().Detach();
}
engine::Task<void> LabelPanel::AddShortcut() {
  // The portal is asked afresh at the press; m_CanShow holds only the answer from the panel's
  // creation. If it refuses, or the player declines, the offer stays at its first step and can be
  // tried again.
  bool can = co_await GameSDK::CanShowShortcutDialog();
  bool added = can && co_await GameSDK::ShowShortcutDialog();
  if (added) MarkBegun();
  m_IsWaitResponce = false;
}

}  // namespace Drav::UI
