/*
 * Runs two one-time offers, each of which goes from Begin through Reward to Done. The step isn't
 * stored as such: it is worked out from two flags in the reward manager, one for the task done and
 * one for the reward claimed. GoOn is the way forward for both: it sets the flag, forces a save
 * and refreshes what is shown. The channel offer depends on the language and a remote address, the
 * shortcut offer on an answer from the portal that comes later.
 */
#include "garage/offers/offers.h"

#include "app/portal/game_sdk.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "engine/platform/application.h"
#include "engine/scene/debug_window.h"
#include "foundation/text_helper.h"
#include "garage/reward_manager.h"
#include "platform/bridge/device.h"
#include "platform/bridge/remote_config.h"
#include "platform/statwell.h"
#include "records/remote_settings.h"
#include "records/save_keys.h"

namespace Drav::UI {

using Kelto::Statwell::StatwellSender;

DESCRIBE(OneTimeOffer) {
  FIELD(m_Step);
  FIELD(m_Notification).Optional();
  METHOD(AddClicked);
  METHOD(GetReward);
}
DESCRIBE(TelegramPanel) { METHOD(OpenChannel); }
DESCRIBE(LabelPanel) {}

static OfferStep StepOf(bool begun, bool paid) {
  // Paid outweighs begun: (false, false) gives Begin, (true, false) Reward, and a claimed reward
  // Done whatever the other flag says.
  return paid ? OfferStep::Done : begun ? OfferStep::Reward : OfferStep::Begin;
}
void OneTimeOffer::Initialize(Garage::RewardManager& manager) {
  m_RewardManager = manager;
  LoadState();
}
void OneTimeOffer::LoadState() {
  m_Step = Step();
  ShowNotification(Step() != OfferStep::Done);
}
void OneTimeOffer::ShowNotification(bool shown) {
  if (m_Notification) m_Notification->SetActive(shown);
}
void OneTimeOffer::GoOn(OfferStep step) {
  // The flag must be set before LoadState, which reads the step back from it.
  Remember(step);
  GameData::Current().ForceSave();
  LoadState();
}
void OneTimeOffer::GetReward() {
  // Pays only in the Reward step, so a call before the task or a second one after it does nothing.
  if (Step() != OfferStep::Reward) return;
  StatwellSender::SendEvent(RewardEvent());
  PlayerData::Money().Add(MONEY, true);
  PlayerData::Crystals().Add(CRYSTALS, true);
  // Comes after the payment, so the forced save follows both the money and the claimed flag.
  GoOn(OfferStep::Done);
}

std::string TelegramUrl::GetUrl() {
  if (LanguageHelper::ToLanguageCode(XPlatform::GetLanguage()) != "ru") return "";
  std::string url = RemoteConfig::Get(GameConstants::FLAG_TELEGRAM_URL, "");
  // The address comes from the remote settings, so the game opens it only if it is a web page.
  return url.starts_with("https://") || url.starts_with("http://") ? url : "";
}
OfferStep TelegramPanel::Step() const {
  return StepOf(m_RewardManager->IsSubscribedTg, m_RewardManager->IsRewardTgClaimed);
}
void TelegramPanel::Remember(OfferStep step) {
  step == OfferStep::Done ? m_RewardManager->SetRewardTgClaimed() : m_RewardManager->SetSubscribedTg();
}
void TelegramPanel::Initialize(Garage::RewardManager& manager) {
  TelegramLink = TelegramUrl::GetUrl();
  OneTimeOffer::Initialize(manager);
}
BasePanel& TelegramPanel::Open() {
  StatwellSender::SendEvent("tg_sub_popup");
  return BasePanel::Open();
}
void TelegramPanel::AddClicked() {
  // The step moves on with the click itself, before the link opens. After the reward was claimed
  // this changes nothing, since Done outweighs the other flag.
  GoOn(OfferStep::Reward);
  OpenChannel();
}
void TelegramPanel::OpenChannel() {
  if (IsOffered()) engine::application.OpenLink(TelegramLink);
}

OfferStep LabelPanel::Step() const {
  return StepOf(m_RewardManager->IsSubscribedShort, m_RewardManager->IsRewardShortClaimed);
}
void LabelPanel::Remember(OfferStep step) {
  step == OfferStep::Done ? m_RewardManager->SetRewardShortClaimed() : m_RewardManager->SetSubscribedShort();
}
void LabelPanel::Initialize(Garage::RewardManager& manager) {
  // Must come first: it sets the reward manager, without which IsOffered is false.
  OneTimeOffer::Initialize(manager);
  AskPortal().Detach();
}
engine::Task<void> LabelPanel::AskPortal() {
  m_CanShow = co_await GameSDK::CanShowShortcutDialog();
  // LoadState went by the step alone; now that the portal has answered, the mark is shown only if
  // the offer really stands.
  ShowNotification(IsOffered());
  UpdateButtonVisible();
}
// The header's other buttons close the gap by themselves.
void LabelPanel::UpdateButtonVisible() {
  const engine::Ref garage = EntryPoint::Get<Garage::UI::UiGarageController>();
  garage->PanelHeader->ButtonPrize->Object().SetActive(IsOffered() && garage->PanelMain->IsOpen());
}
void LabelPanel::AddClicked() {
  // A second press while the portal is still being asked finds the flag set and is ignored.
  if (!std::exchange(m_IsWaitResponce, true)) AddShortcut().Detach();
}
engine::Task<void> LabelPanel::AddShortcut() {
  // Asks again instead of using m_CanShow, which ResetShortcut sets without the portal. If the
  // answer is no, the dialog isn't opened and the step stays.
  bool can = co_await GameSDK::CanShowShortcutDialog();
  bool added = can && co_await GameSDK::ShowShortcutDialog();
  if (added) GoOn(OfferStep::Reward);
  // Cleared after a refusal too, so the player can try again.
  m_IsWaitResponce = false;
}
void LabelPanel::GetReward() {
  OneTimeOffer::GetReward();
  if (Step() == OfferStep::Done) Close();
  UpdateButtonVisible();
}

void LabelPanel::ResetShortcut() {
  if (!m_RewardManager) return;
  // Both the saved values and the manager's own flags are reset, because Step reads only the
  // manager's.
  GameData::Current().SetBool(GameConstants::SAVE_KEY_SHORTCUT_SUBSCRIBED, false);
  GameData::Current().SetBool(GameConstants::SAVE_KEY_SHORTCUT_REWARD_CLAIMED, false);
  m_RewardManager->IsSubscribedShort = m_RewardManager->IsRewardShortClaimed = false;
  m_CanShow = true;
  LoadState();
  UpdateButtonVisible();
}

// A separate object, because windows for developers exist only for active objects.
class ShortcutOfferWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(ShortcutOfferWindow, engine::Component)
 public:
  std::string DebugTitle() const override { return "Shortcut offer"; }
  void DrawDebug(engine::DebugGui& gui) override {
    auto* offer = engine::world.FindFirst<LabelPanel>();
    if (offer && gui.Button("Offer it anew")) offer->ResetShortcut();
  }
};
DESCRIBE(ShortcutOfferWindow) {}

}  // namespace Drav::UI
