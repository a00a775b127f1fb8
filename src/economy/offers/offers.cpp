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

DESCRIBE(OneTimeOffer) {
  FIELDS(m_Step);
  METHOD(BeginStep);
  METHOD(GetReward);
}
DESCRIBE(TelegramPanel) { METHOD(OpenChannel); }
DESCRIBE(LabelPanel) {}

// ---- Once for everybody ----

static OfferStep StepOf(bool begun, bool paid) {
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
  if (Step() != OfferStep::Reward) return;
  StatwellSender::SendEvent(RewardEvent());
  Remember(OfferStep::Done);
  PlayerData::Money().Add(MONEY, true);
  PlayerData::Crystals().Add(CRYSTALS, true);
  GameData::Current().ForceSave();
  m_Step = Step();
}

std::string TelegramUrl::GetUrl() {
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
  if (!std::exchange(m_IsWaitResponce, true)) AddShortcut().Detach();
}
engine::Task<void> LabelPanel::AddShortcut() {
  bool can = co_await GameSDK::CanShowShortcutDialog();
  bool added = can && co_await GameSDK::ShowShortcutDialog();
  if (added) MarkBegun();
  m_IsWaitResponce = false;
}

}  // namespace Drav::UI
