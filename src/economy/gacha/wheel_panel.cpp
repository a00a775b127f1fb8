/*
 * Shows the wheel and runs a spin from click to prize. Display copies the controller's prepared
 * pool and lays out sectors, lines and buttons. The three spin buttons take a spin or crystals and
 * end in Spin, which queues the prize before it turns the wheel to that sector. EndSpin then shows
 * the reward window or, without one, hands the prize over at once. CanSpin decides from the copied
 * pool and _prizeIsWon whether a spin may begin. A separate button opens the panel and lights an
 * alert while free or advert spins remain.
 */
#include "economy/gacha/wheel_panel.h"

#include <cmath>

#include "data/player_data.h"
#include "economy/shop/no_money_panel.h"
#include "engine/ui/theme.h"
#include "foundation/collections.h"
#include "platform/ads_manager.h"

namespace Kelto::GachaSystem {

using Drav::PlayerData;
using Drav::UniversalReward;
using engine::ui::RectTransform;
using RewardSystem::RewardUIHelper;
using RewardSystem::RewardVisualContext;
using Utils::CollectionHelper;

DESCRIBE(WheelFace) { FIELDS(m_Basic, m_Premium); }
DESCRIBE(WheelOfFortuneSlotUI) {
  FIELDS(_iconReward, _iconRewardWithoutDesc, _textNameReward, _textDescriptionReward, _premiumObjectIfNumericReward);
}
DESCRIBE(WheelOfFortuneRewardUI) {
  FIELDS(_rewardUI, _activateObjects, _deactivateObjects, _buttonReceive, _autoHideAfterReceive);
}
DESCRIBE(WheelOfFortuneButtonSpinUI) { FIELDS(_buttonSpin, _stringTextSpin); }
DESCRIBE(WheelOfFortuneControllerUI) {
  FIELDS(_spinDuration, _spinCurve, _visualSpinCount, _wheelRect, _wheelPointer, _autoRadius, _wheelRadius,
         _rotateToCenter, _slotOffset, _lineLength, _face, _slotsParent, _buttonFreeSpin, _buttonAdSpin,
         _buttonHardSpin, _scenodeTimerFreeSpin, _textTimerFreeSpin, _stringTimerFreeSpin, _scenodesBasic,
         _scenodesPremium);
  FIELD(_linesParent).Optional();
  FIELD(_rewardUI).Optional();
  METHOD(Leave);
}
DESCRIBE(WheelOfFortuneButtonOpenUI) { FIELDS(_button, _alert); }

static WheelOfFortuneController* FindWheel() {
  auto* manager = Drav::EntryPoint::Get<GachaManager>();
  return manager ? manager->WheelOfFortune() : nullptr;
}

void WheelFace::Show(std::vector<GachaRarity> sectors, bool isPremium) {
  m_Sectors = std::move(sectors);
  m_IsPremium = isPremium;
  Repaint();
}
void WheelFace::Paint(engine::ui::Painter& painter, engine::Vec2 size) {
  static constexpr const char* colors[] = {"common", "uncommon", "rare", "epic", "legendary"};
  auto& theme = engine::ui::theme;
  engine::Vec2 center = size / 2;
  float radius = std::min(size.x, size.y) / 2, count = float(m_Sectors.size());
  painter.Disc(center, radius, theme.Color("sheet"));
  for (size_t i = 0; i < m_Sectors.size(); ++i) {
    // Parts of a full turn, moved back by half a sector so that sector 0 is centred at the top.
    // With 8 sectors it runs from -1/16 to 1/16.
    float from = (float(i) - 0.5f) / count, to = (float(i) + 0.5f) / count;
    painter.Sector(center, 0, radius * 0.975f, from, to, theme.Color(colors[std::clamp(int(m_Sectors[i]), 0, 4)]));
    // Painted over the rarity colour but a little smaller, which leaves the outer edge in that
    // colour.
    painter.Sector(center, 0, radius * 0.92f, from, to, (m_IsPremium ? m_Premium : m_Basic)[i % 2]);
  }
}

void WheelOfFortuneSlotUI::Display(const RewardsPack& rewards, int rewardIndex, bool isPremium) {
  if (rewards.Rewards().empty())
    return engine::LogError("WheelOfFortuneSlotUI Display Error!!! RewardsPack is Null or hasnt Rewards!!!");
  _rewardIndex = rewardIndex;
  // Only the first reward of the pack gets a name and icon in the sector; a win still queues the
  // whole pack.
  const RewardSystem::Reward& reward = rewards.Rewards()[0];
  auto context = isPremium ? RewardVisualContext::WheelOfFortunePremium : RewardVisualContext::WheelOfFortuneBasic;
  std::string description = reward.GetTextDescription(context);
  RewardUIHelper::UpdateText(_textNameReward.get(), reward.GetTextName(context), reward.GetColorName(context), true);
  RewardUIHelper::UpdateText(_textDescriptionReward.get(), description, reward.GetColorDescription(context), true);
  CollectionHelper::SetActive(_premiumObjectIfNumericReward, isPremium && reward.CanMultiplyNumericValue());
  _iconReward->Object().SetActive(!description.empty());
  _iconRewardWithoutDesc->Object().SetActive(description.empty());
  RewardUIHelper::UpdateIcon(reward, context, *(description.empty() ? _iconRewardWithoutDesc : _iconReward));
}

void WheelOfFortuneRewardUI::Init(WheelOfFortuneController& controller) {
  _controller = &controller;
  // Adds a click handler, so Init must run once; TryInit sees to that.
  _buttonReceive->OnClick.Add(this, &WheelOfFortuneRewardUI::Receive);
}
void WheelOfFortuneRewardUI::Show(const PreparedGachaPool& pool, bool isPremium) {
  SetShowed(true);
  _rewardIsReceived = false;
  const RewardsPack* prize = pool.FinalRewards();
  if (!prize || prize->Rewards().empty()) return;
  _rewardUI->Display(
      prize->Rewards()[0], isPremium ? WheelOfFortuneController::PREMIUM_MULTIPLIER : 1,
      isPremium ? RewardVisualContext::WheelOfFortuneRewardPremium : RewardVisualContext::WheelOfFortuneRewardBasic);
}
void WheelOfFortuneRewardUI::SetShowed(bool showed) {
  _isShowed = showed;
  CollectionHelper::SetActive(_activateObjects, showed);
  CollectionHelper::SetActive(_deactivateObjects, !showed);
}
void WheelOfFortuneRewardUI::Receive() {
  _controller->GiveOutRewardsFromQueue();
  if (_autoHideAfterReceive) Hide();
  // Set last, so that while the prize is being passed on the panel still counts it as waiting.
  _rewardIsReceived = true;
}

void WheelOfFortuneButtonSpinUI::UpdateUI(const engine::FormatValue& argument) {
  _buttonSpin->SetText(_stringTextSpin.FormatWithArgs({&argument, 1}));
}

void WheelOfFortuneControllerUI::TryInit() {
  if (_controller || !(_controller = FindWheel())) return;
  _buttonFreeSpin->ButtonSpin().OnClick.Add(this, &WheelOfFortuneControllerUI::SpinFree);
  _buttonAdSpin->ButtonSpin().OnClick.Add(this, &WheelOfFortuneControllerUI::SpinForAdvert);
  _buttonHardSpin->ButtonSpin().OnClick.Add(this, &WheelOfFortuneControllerUI::SpinForCrystals);
  if (_rewardUI) _rewardUI->Init(*_controller);
}
void WheelOfFortuneControllerUI::OnEnable() {
  BasePanel::OnEnable();
  _whileEnabled += UniversalReward::OnGiveOutReward.Add(this, [this] {
    // Another reward may change the pool. The sectors must not change while the wheel turns or its prize is shown.
    if (IsSpinning() || (_rewardUI && _rewardUI->IsShowed() && !_rewardUI->RewardIsReceived())) return;
    // Forced, because what was just given may have used up a slot or changed which pack it pays.
    Display(true);
    if (_rewardUI) _rewardUI->Hide();
  });
}
void WheelOfFortuneControllerUI::OnDisable() {
  _whileEnabled.Clear();
  BasePanel::OnDisable();
}
Drav::UI::BasePanel& WheelOfFortuneControllerUI::Open() {
  if (IsOpen()) return *this;
  TryInit();
  if (_rewardUI) _rewardUI->Hide();
  BasePanel::Open();
  Display(false);
  return *this;
}
void WheelOfFortuneControllerUI::Close() {
  // Stopping the turn skips EndSpin, but the prize is already in the saved queue and can be handed
  // over later. The cancel ends a display that still waits for the controller.
  _turn.Stop();
  _ctsDisplay.Cancel();
  BasePanel::Close();
}
void WheelOfFortuneControllerUI::Leave() {
  if (IsSpinning()) return;
  if (_rewardUI && _rewardUI->IsShowed() && !_rewardUI->RewardIsReceived()) _controller->GiveOutRewardsFromQueue();
  Close();
}

void WheelOfFortuneControllerUI::Display(bool forceUpdatePreparedPool) {
  // Restart cancels the older token, so a display that is still waiting does not draw over this
  // one.
  DisplayAsync(forceUpdatePreparedPool, _ctsDisplay.Restart()).Detach();
}
engine::Task<void> WheelOfFortuneControllerUI::DisplayAsync(bool force, engine::CancelToken token) {
  _preparedGachaPool.reset();
  DisplaySlots();
  if (!_controller || !_controller->Inited()) {
    UpdateButtons();
    co_await engine::Until([this] { return _controller && _controller->Inited(); }, token);
  }
  // A spin is premium when no free one is left. A change of kind makes the controller draw a new
  // pool even without force.
  _isPremiumSpin = !_controller->HasFreeSpin();
  CollectionHelper::SetActive(_scenodesBasic, !_isPremiumSpin);
  CollectionHelper::SetActive(_scenodesPremium, _isPremiumSpin);
  UpdateTimer();
  const PreparedGachaPool* pool = _controller->GetPreparedGachaPool(_isPremiumSpin, force);
  if (!pool) co_return engine::LogError("Display Error!!! PreparedGachaPool is Null or hasnt Slots!!!");
  // A copy, because the controller drops its pool as soon as the prize is queued, while the wheel
  // and the reward window still need it.
  _preparedGachaPool = *pool;
  _prizeIsWon = false;
  DisplaySlots();
  UpdateButtons();
}
void WheelOfFortuneControllerUI::DisplaySlots() {
  int count = _preparedGachaPool ? int(_preparedGachaPool->Slots().size()) : 0;
  _wheelRect->RebuildNow();
  float radius = _autoRadius ? _wheelRect->Width() / 2 : _wheelRadius;
  // Sectors count clockwise from the top.
  auto place = [count](RectTransform& rect, float sector, float distance, bool turned) {
    // Sine for x and cosine for y put sector 0 at the top: with 8 sectors, sector 2 has the angle
    // pi / 2 and lands on the right. With no slots this is not called, so count is not 0 here.
    float angle = 2 * engine::Pi * sector / float(count);
    rect.SetAnchoredPosition(engine::Vec2{std::sin(angle), std::cos(angle)} * distance);
    rect.SetTurn(turned ? -360 * sector / float(count) : 0);
  };
  std::vector<GachaRarity> rarities;
  _slotsParent->Fill<WheelOfFortuneSlotUI>(count, [&](WheelOfFortuneSlotUI& view, int i) {
    const PreparedGachaSlot& slot = _preparedGachaPool->Slots()[size_t(i)];
    place(*view.Get<RectTransform>(), float(i), radius * _slotOffset, _rotateToCenter);
    view.Display(slot.TotalRewards(), i, _isPremiumSpin);
    rarities.push_back(slot.Rarity());
  });
  _face->Show(std::move(rarities), _isPremiumSpin);
  if (!_linesParent) return;
  _linesParent->Fill<RectTransform>(count, [&](RectTransform& line, int i) {
    line.RebuildNow();
    line.SetSizeDelta({line.Width(), radius * _lineLength});
    place(line, float(i) + 0.5f, radius * _lineLength / 2, true);
  });
}

void WheelOfFortuneControllerUI::UpdateButtons() {
  bool inited = _controller && _controller->Inited(), free = inited && _controller->HasFreeSpin();
  _buttonFreeSpin->Object().SetActive(free);
  // The paid buttons stay hidden while a free spin is left. The crystal button does not look at
  // the balance; SpinForCrystals opens the no-money panel if it falls short.
  _buttonAdSpin->Object().SetActive(inited && !free && _controller->HasAdSpin());
  _buttonHardSpin->Object().SetActive(inited && !free);
  if (!inited) return;
  _buttonFreeSpin->UpdateUI(_controller->GetRemainedFreeSpins());
  _buttonAdSpin->UpdateUI(_controller->GetRemainedAdSpins());
  _buttonHardSpin->UpdateUI(Utils::TextLocalizePresets::GetCurrencyValueText(_controller->CostSpin(), "Hard", true));
}
void WheelOfFortuneControllerUI::UpdateTimer() {
  int64_t seconds = _isPremiumSpin ? _controller->GetRemainingTimeForFreeSpinReset() : 0;
  _scenodeTimerFreeSpin->SetActive(seconds > 0);
  engine::FormatValue time = Utils::TimeFormatter::FormatTime(seconds);
  _textTimerFreeSpin->Show(_stringTimerFreeSpin.FormatWithArgs({&time, 1}));
}
void WheelOfFortuneControllerUI::OnUpdate() {
  if (!_isPremiumSpin || !_controller || !_second.Tick(engine::loop.Time.UnscaledDelta)) return;
  UpdateTimer();
  // CanSpin is false from the start of a spin until the next Display, so a returning free spin
  // does not replace the sectors under a turning wheel or a shown prize.
  if (CanSpin() && _controller->HasFreeSpin()) Display(false);  // a free spin comes first
}

float WheelOfFortuneControllerUI::AngleOf(int index, int count, float pointerAngle, int fullTurns) {
  // Index 3 of 8 with the pointer at 90 degrees gives 135 - 90 = 45. An angle of 0 or less gains
  // whole turns until it is above 0, so the result is above fullTurns * 360.
  float angle = 360.f / float(count) * float(index) - pointerAngle;
  while (angle <= 0) angle += 360;
  return angle + 360 * float(fullTurns);
}
float WheelOfFortuneControllerUI::PointerAngle() const {
  engine::Vec2 way = _wheelPointer->ScreenPosition() - _wheelRect->ScreenPosition();
  // With x before y, atan2 measures clockwise from the top like the sectors: a pointer on the
  // right gives 90, one on the left -90, which becomes 270.
  float angle = std::atan2(way.x, way.y) * 180 / engine::Pi;
  return angle < 0 ? angle + 360 : angle;
}

// The player may only spin, and pay, if there is a prize to win.
bool WheelOfFortuneControllerUI::CanSpin() const {
  return _controller && _preparedGachaPool && _preparedGachaPool->IsValid() && !_prizeIsWon;
}
void WheelOfFortuneControllerUI::SpinFree() {
  if (!CanSpin() || !_controller->HasFreeSpin()) return;
  _controller->SpendFreeSpin();
  Spin();
}
void WheelOfFortuneControllerUI::SpinForAdvert() {
  const engine::Ref ads = Drav::AdsManager::Instance();
  if (!CanSpin() || !_controller->HasAdSpin()) return;
  ads->Rewarded.Show("wheel_of_fortune", {}, {}, [self = engine::Ref<WheelOfFortuneControllerUI>(this)] {
    // Checked again, since the panel may be gone or its state changed during the advert. The spin
    // is spent here and not at the click.
    if (!self || !self->CanSpin()) return;
    self->_controller->SpendAdSpin();
    self->_isPremiumSpin = true;  // also if a free spin has come back during the advert
    self->Spin();
  });
}
void WheelOfFortuneControllerUI::SpinForCrystals() {
  if (!CanSpin()) return;
  if (PlayerData::Crystals().TrySpend(_controller->CostSpin()))
    Spin();
  else
    ShopSystem::NoMoneyPanel::Display(PlayerData::Crystals());
}

void WheelOfFortuneControllerUI::Spin() {
  if (!CanSpin()) return engine::LogError("SpinAsync Error!!! PreparedGachaPool is Null or hasnt Slots!!!");
  _prizeIsWon = true;
  // Queued and saved before the wheel moves, so closing the game during the turn does not lose the
  // prize.
  _controller->AddToQueueRewards(*_preparedGachaPool->FinalRewards(), _isPremiumSpin);
  // Drops the whole turns of earlier spins. A wheel that stopped at 9135 starts from 135, and the
  // next target is again counted from 0.
  float from = std::fmod(_wheelRect->Turn(), 360.f);
  float to = AngleOf(_preparedGachaPool->FinalRewardsIndex(), int(_preparedGachaPool->Slots().size()), PointerAngle(),
                     _visualSpinCount);
  _turn = engine::Tween(this);
  // The shape of the motion lies in _spinCurve; it has to reach 1 at the end, or the wheel stops
  // beside the prize.
  _turn
      .Then(_spinDuration, engine::Ease::Linear,
            [this, from, to](float part) { _wheelRect->SetTurn(from + (to - from) * _spinCurve(part)); })
      .Call([this] { EndSpin(); })
      .Play();
}
void WheelOfFortuneControllerUI::EndSpin() {
  _turn.Stop();
  // With a reward window the prize stays queued until Receive or Leave; without one it is given
  // now and a new pool is drawn.
  if (_rewardUI) return _rewardUI->Show(*_preparedGachaPool, _isPremiumSpin);
  _controller->GiveOutRewardsFromQueue();
  Display(true);
}

void WheelOfFortuneButtonOpenUI::OnStart() {
  if (engine::Ref<WheelOfFortuneControllerUI> panel = engine::world.FindFirst<WheelOfFortuneControllerUI>()) {
    _button->OnClick.Add(panel.get(), [panel] { panel->Open(); });
    panel->OnClose.Add(this,
                       &WheelOfFortuneButtonOpenUI::UpdateAlert);  // no event tells of the day's last advert spin
  }
  if ((_controller = FindWheel())) {
    _controller->OnInited.Add(this, &WheelOfFortuneButtonOpenUI::UpdateAlert);
    _controller->OnChangeSpins.Add(this, &WheelOfFortuneButtonOpenUI::UpdateAlert);
  }
  // The wheel may have started before this button, and OnInited would then not come again.
  UpdateAlert();
}
void WheelOfFortuneButtonOpenUI::UpdateAlert() {
  // Asking for the spins can refill them and so raise OnChangeSpins, which calls this again; by
  // then the reset time has moved on, so it ends there.
  _alert->SetActive(_controller && _controller->Inited() && (_controller->HasFreeSpin() || _controller->HasAdSpin()));
}

}  // namespace Kelto::GachaSystem
