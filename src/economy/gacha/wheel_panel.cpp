#include "economy/gacha/wheel_panel.h"

#include <cmath>

#include "data/player_data.h"
#include "economy/shop/shop_window.h"
#include "engine/text/localization.h"
#include "engine/ui/theme.h"
#include "garage/ui_garage_controller.h"
#include "platform/ads_manager.h"

namespace Kelto::GachaSystem {

using Drav::PlayerData;
using Drav::UniversalReward;
using RewardSystem::Reward;

DESCRIBE(WheelFace) {}
DESCRIBE(WheelOfFortuneSlotUI) { FIELDS(_rewardUI); }
DESCRIBE(WheelOfFortuneControllerUI) {
  FIELDS(_spinDuration, _slotOffset, _visualSpinCount, _slotProtoform, _wheelRect, m_Face, _slotsParent, m_Premium,
         _buttonFreeSpin, _buttonAdSpin, _buttonHardSpin, _textTimerFreeSpin);
  METHOD(SpinFree);
  METHOD(SpinForAdvert);
  METHOD(SpinForCrystals);
}
DESCRIBE(WheelOfFortuneButtonOpenUI) { FIELDS(_button, _alert); }

// ---- The wheel ----

void WheelFace::Show(std::vector<GachaRarity> sectors) {
  m_Sectors = std::move(sectors);
  Repaint();
}
void WheelFace::Paint(engine::ui::Painter& painter, engine::Vec2 size) {
  static constexpr const char* colors[] = {"common", "uncommon", "rare", "epic", "legendary"};
  auto& theme = engine::ui::theme;
  engine::Vec2 center = size / 2;
  float radius = std::min(size.x, size.y) / 2, count = float(m_Sectors.size());
  painter.Disc(center, radius, theme.Color("ink"));
  for (size_t i = 0; i < m_Sectors.size(); ++i) {
    float from = (float(i) - 0.5f) / count, to = (float(i) + 0.5f) / count;
    engine::ui::Tint rarity = theme.Color(colors[std::clamp(int(m_Sectors[i]), 0, 4)]);
    painter.Sector(center, 0, radius * 0.97f, from, to, rarity);
    painter.Sector(center, 0, radius * 0.9f, from, to, theme.Color(i % 2 ? "sheet" : "board"));
  }
  painter.Disc(center, radius * 0.2f, theme.Color("ink"));
  painter.Disc(center, radius * 0.16f, theme.Color("main"));
}

void WheelOfFortuneSlotUI::Display(const RewardsPack& rewards, bool isPremium) {
  if (rewards.Rewards().empty()) {
    engine::LogError("WheelOfFortuneSlotUI Display Error!!! RewardsPack is Null or hasnt Rewards!!!");
    return;
  }
  _rewardUI->Display(rewards.Rewards()[0], isPremium ? WheelOfFortuneController::PREMIUM_MULTIPLIER : 1);
}

// ---- The panel ----

WheelOfFortuneController* WheelOfFortuneControllerUI::Wheel() const {
  auto* manager = Drav::EntryPoint::Get<GachaManager>();
  WheelOfFortuneController* wheel = manager ? manager->WheelOfFortune() : nullptr;
  return wheel && wheel->Inited() ? wheel : nullptr;
}
void WheelOfFortuneControllerUI::OnCreate() {
  _buttonHardSpin->OnRefused.Add(this, [] { ShopSystem::NoMoneyPanel::Display(PlayerData::Crystals()); });
}
void WheelOfFortuneControllerUI::OnEnable() {
  BasePanel::OnEnable();
  m_WhileEnabled += UniversalReward::OnGiveOutReward.Add(this, [this] {
    if (!IsSpinning()) Display(true);
  });
}
void WheelOfFortuneControllerUI::OnDisable() {
  m_WhileEnabled.Clear();
  BasePanel::OnDisable();
}
Drav::UI::BasePanel& WheelOfFortuneControllerUI::Open() {
  if (IsOpen()) return *this;
  BasePanel::Open();
  Display(false);
  return *this;
}
void WheelOfFortuneControllerUI::Close() {
  if (IsOpen() && IsSpinning()) return;  // the prize is on its way
  BasePanel::Close();
}

void WheelOfFortuneControllerUI::Display(bool forceUpdatePreparedPool) {
  for (auto& slot : std::exchange(_activeSlots, {}))
    if (slot) engine::world.Destroy(slot.get());
  UpdateButtons();
  WheelOfFortuneController* wheel = Wheel();
  if (!wheel) return;
  _isPremiumSpin = !wheel->FreeSpins.HasSpin();
  m_Premium->SetActive(_isPremiumSpin);
  UpdateTimer();
  const PreparedGachaPool* pool = wheel->GetPreparedGachaPool(_isPremiumSpin, forceUpdatePreparedPool);
  if (!pool || pool->Slots.empty()) {
    engine::LogError("Display Error!!! PreparedGachaPool is Null or hasnt Slots!!!");
    _preparedGachaPool.reset();
    return;
  }
  _preparedGachaPool = *pool;
  std::vector<GachaRarity> sectors;
  _wheelRect->RebuildNow();
  float radius = _wheelRect->Width() / 2 * _slotOffset, count = float(pool->Slots.size());
  for (size_t i = 0; i < pool->Slots.size(); ++i) {
    sectors.push_back(pool->Slots[i].Rarity);
    auto* view = engine::content.New<WheelOfFortuneSlotUI>(_slotProtoform, _slotsParent.get());
    if (!view) return;
    _activeSlots.emplace_back(view->Object());
    float angle = 2 * engine::Pi * float(i) / count;
    auto* rect = view->Get<engine::ui::RectTransform>();
    rect->SetAnchors({{0.5f, 0.5f},
                      {0.5f, 0.5f},
                      {0.5f, 0.5f},
                      {radius * std::sin(angle), radius * std::cos(angle)},
                      {0.62f * radius, 0.62f * radius}});
    rect->SetTurn(-360 * float(i) / count);
    view->Display(pool->Slots[i].TotalRewards, _isPremiumSpin);
  }
  m_Face->Show(std::move(sectors));
}

void WheelOfFortuneControllerUI::UpdateButtons() {
  WheelOfFortuneController* wheel = Wheel();
  bool free = wheel && wheel->FreeSpins.HasSpin(), advert = wheel && !free && wheel->AdSpins.HasSpin();
  _buttonFreeSpin->Object().SetActive(free);
  _buttonAdSpin->Object().SetActive(advert);
  _buttonHardSpin->Object().SetActive(wheel && !free);
  if (!wheel) return;
  _buttonFreeSpin->SetTerm("wheel_spin_free");
  _buttonAdSpin->SetText("<icon=watch>  " +
                         engine::FormatText(engine::Translate("wheel_spin_advert"), wheel->AdSpins.GetRemainedSpins()));
  _buttonHardSpin->SetTerm("wheel_spin_for",
                           Utils::TextLocalizePresets::GetCurrencyValueText(wheel->CostSpin(), "Hard"));
  for (auto& button : {_buttonFreeSpin, _buttonAdSpin}) button->SetInteractable(!IsSpinning());
  _buttonHardSpin->SetInteractable(!IsSpinning() && PlayerData::Crystals().EnoughValue(wheel->CostSpin()));
}
void WheelOfFortuneControllerUI::UpdateTimer() {
  WheelOfFortuneController* wheel = Wheel();
  int64_t seconds = wheel ? wheel->FreeSpins.GetRemainingTimeForReset() : 0;
  _textTimerFreeSpin->Object().SetActive(seconds > 0);
  if (seconds > 0) _textTimerFreeSpin->ShowTerm("wheel_next_free", Utils::TimeFormatter::FormatTime(seconds));
}
void WheelOfFortuneControllerUI::OnUpdate() {
  if (!m_Second.Tick(engine::loop.Time.UnscaledDelta) || IsSpinning()) return;
  UpdateTimer();
  WheelOfFortuneController* wheel = Wheel();
  if (wheel && _isPremiumSpin && wheel->FreeSpins.HasSpin() && !UniversalReward::IsActive()) Display(false);
}

// ---- Spinning ----

float WheelOfFortuneControllerUI::AngleOf(int index, int count, float pointerAngle, int fullTurns) {
  float angle = 360.f / float(count) * float(index) - pointerAngle;
  while (angle <= 0) angle += 360;
  return angle + 360 * float(fullTurns);
}

// Nothing is paid unless there is a prize to be won.
void WheelOfFortuneControllerUI::SpinFree() {
  WheelOfFortuneController* wheel = Wheel();
  if (IsSpinning() || !wheel || !wheel->FreeSpins.HasSpin() || !_preparedGachaPool || !_preparedGachaPool->IsValid())
    return;
  wheel->FreeSpins.SpendSpin();
  Spin();
}
void WheelOfFortuneControllerUI::SpinForAdvert() {
  auto* ads = Drav::AdsManager::Instance();
  if (IsSpinning() || !Wheel() || !Wheel()->AdSpins.HasSpin() || !ads) return;
  if (!_preparedGachaPool || !_preparedGachaPool->IsValid()) return;
  ads->Rewarded.Show("wheel_of_fortune", {}, {}, [self = engine::Ref<WheelOfFortuneControllerUI>(this)] {
    if (!self || self->IsSpinning() || !self->Wheel()) return;
    self->Wheel()->AdSpins.SpendSpin();
    self->Spin();
  });
}
void WheelOfFortuneControllerUI::SpinForCrystals() {
  WheelOfFortuneController* wheel = Wheel();
  if (IsSpinning() || !wheel || !_preparedGachaPool || !_preparedGachaPool->IsValid()) return;
  if (PlayerData::Crystals().TrySpend(wheel->CostSpin()))
    Spin();
  else
    ShopSystem::NoMoneyPanel::Display(PlayerData::Crystals());
}

void WheelOfFortuneControllerUI::Spin() {
  WheelOfFortuneController* wheel = Wheel();
  if (!wheel->WinPreparedPrize(_isPremiumSpin)) return;
  float target =
      AngleOf(_preparedGachaPool->FinalRewardsIndex, int(_preparedGachaPool->Slots.size()), 0, _visualSpinCount);
  m_Turn = engine::Tween(this);
  m_Turn
      .Then(_spinDuration, engine::Ease::EaseOutQuart, 0.f, target, [this](float angle) { _wheelRect->SetTurn(angle); })
      .Wait(0.5f)
      .Call([this] {
        m_Turn.Stop();
        if (Wheel()) Wheel()->GiveOutRewardsFromQueue();
      })
      .Play();
  UpdateButtons();
}

// ---- In the garage ----

engine::Task<void> WheelOfFortuneButtonOpenUI::Begin() {
  _alert->SetActive(false);
  engine::CancelToken token = LifeToken();
  _button->OnClick.Add(this, [] {
    auto* garage = Drav::EntryPoint::Get<Drav::Garage::UI::UiGarageController>();
    if (garage && garage->WheelOfFortune) garage->WheelOfFortune->Open();
  });
  auto wheel = [] { return engine::world.FindFirst<WheelOfFortuneController>(); };
  co_await engine::Until([wheel] { return wheel() && wheel()->Inited(); }, token);
  wheel()->OnChangeSpins.Add(this, &WheelOfFortuneButtonOpenUI::UpdateAlert);
  UpdateAlert();
}
void WheelOfFortuneButtonOpenUI::UpdateAlert() {
  auto* wheel = engine::world.FindFirst<WheelOfFortuneController>();
  _alert->SetActive(wheel && (wheel->FreeSpins.HasSpin() || wheel->AdSpins.HasSpin()));
}

}  // namespace Kelto::GachaSystem
