/*
 * Fills the cards of the level track and turns typed amounts of money or crystals into gifts for
 * the clan. ClanLevelPanel makes one cell per level, then puts the slider, the handle and the
 * scroll position at the same point, which PlaceOnTrack works out. DonateExpPanel sends both of
 * its buttons through TryAddExp, which checks the amount before the manager gets it. Its Setup
 * resets the typed amounts, while Resetup refreshes the progress alone.
 */
#include "social/clans/ui/level_panels.h"

#include <algorithm>
#include <charconv>

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/ui/toast.h"

namespace Drav::Clans::UI {

DESCRIBE(ClanLevelRewardItem) {
  FIELDS(m_ContentMainView, m_ContentDescView, m_ImageIcon, m_TextLevel, m_Summary, m_Desc);
  METHOD(ShowDescription);
}
DESCRIBE(ClanLevelExpItem) { FIELD(m_TextExp); }
DESCRIBE(ClanLevelCell) { FIELDS(m_RewardItem, m_ExpItem); }
DESCRIBE(ClanLevelPanel) {
  FIELDS(m_ButtonLvlUp, m_TextCurrentLevel, m_ScrollView, m_ContentItems, m_LevelProgressSlider, m_Handle);
  METHOD(LevelUp);
}
DESCRIBE(DonateExpPanel) {
  FIELDS(m_InputFieldSoft, m_InputFieldHard, m_TextSoftAmountPerOneExp, m_TextHardAmountPerOneExp, m_ProgressView);
  METHOD(TryAddSoftExp);
  METHOD(TryAddHardExp);
}

// ---- The track ----

void ClanLevelRewardItem::Setup(const ClanLevelData& data) {
  m_ImageIcon->Show(data.GetIconAsync());
  m_ImageIcon->SetColor(data.IconColor());
  m_TextLevel->Show(fmt::format("{} {}", engine::Translate("key_level"), data.TargetLevel()));
  m_Summary->Show(data.Description());
  m_Desc->Show(data.Description());
  ShowDescription(false);
}
void ClanLevelRewardItem::ShowDescription(bool shown) {
  m_ContentMainView->SetActive(!shown);
  m_ContentDescView->SetActive(shown);
}

// A level without data keeps its cell but hides the reward card. The first level shows no
// experience, as there is nothing to gain before it.
void ClanLevelCell::Setup(int32_t level, const ClanLevelData* data, int32_t exp) {
  m_RewardItem->Object().SetActive(data);
  if (data) m_RewardItem->Setup(*data);
  m_ExpItem->Setup(level > 1 ? IntExtensions::ToNumberString(exp) : "");
}

// On level 3 with half of the experience gathered this gives 3 - 0.5 + 0.5 = 3, the border between
// the third and fourth cells. Surplus experience is capped at one whole cell, and the last level
// stays in the middle of its own.
float ClanLevelPanel::PlaceOnTrack(const ClanInfo& info) {
  float way = info.CurrentLevel < info.MaxLevel ? ClanLevelProgressView::Fraction(info) : 0;
  return float(info.CurrentLevel) - 0.5f + std::min(way, 1.f);
}

void ClanLevelPanel::Setup(const ClanInfo& info) {
  m_TextCurrentLevel->Show(std::to_string(info.CurrentLevel));
  m_ButtonLvlUp->SetActive(info.IsMember);
  m_ContentItems->Fill<ClanLevelCell>(info.MaxLevel, [](ClanLevelCell& cell, int index) {
    cell.Setup(index + 1, Manager().ClanLevelManager().GetDataByLevel(index + 1),
               ClanInfo::CalculateTargetExpForNextLevel(index));
  });
  auto* track = m_LevelProgressSlider->Get<engine::ui::RectTransform>();
  // The cells were filled just now, so the layout is brought up to date before its width is read.
  track->RebuildNow();
  // With 10 levels, a place of 3 and a track 2000 wide, part is 0.3 and x is 600. A handle 40 wide
  // then starts at 580, and a window 800 wide scrolls to 200, which centres the place.
  const float part = PlaceOnTrack(info) / float(info.MaxLevel), x = part * track->Width();
  m_LevelProgressSlider->Set(part);
  m_Handle->SetOffset({x - m_Handle->Width() / 2, 0});
  m_ScrollView->ScrollTo({x - m_ScrollView->WindowSize().x / 2, 0});
}

void ClanLevelPanel::LevelUp() {
  // The copy keeps the function alive while it runs, even if it sets another action on this panel.
  if (auto action = m_OnClickLvlUp) action();
}

// ---- Gifts ----

void DonateExpPanel::Setup(const ClanInfo& info) {
  m_InputFieldSoft->SetValue(DEFAULT_EXP_AMOUNT_SOFT);
  m_InputFieldHard->SetValue(DEFAULT_EXP_AMOUNT_HARD);
  m_TextSoftAmountPerOneExp->Show(IntExtensions::ToNumberString(ExpToMoneyConverter(1)));
  m_TextHardAmountPerOneExp->Show(IntExtensions::ToNumberString(ExpToCrystalsConverter(1)));
  Resetup(info);
}

void DonateExpPanel::TryAddSoftExp() {
  TryAddExp(m_InputFieldSoft->Value(), ExpToMoneyConverter, Data::PlayerData::Money());
}
void DonateExpPanel::TryAddHardExp() {
  TryAddExp(m_InputFieldHard->Value(), ExpToCrystalsConverter, Data::PlayerData::Crystals());
}

void DonateExpPanel::TryAddExp(const std::string& textValue, int64_t (*converter)(int64_t),
                               Data::PlayerCurrency& currency) {
  int price = 0;
  // Text that doesn't begin with a number, or a number too large for an int, leaves price at 0,
  // and the next line drops it silently.
  std::from_chars(textValue.data(), textValue.data() + textValue.size(), price);
  if (price < 1) return;
  if (!currency.EnoughValue(price)) return Toast::Show(engine::Translate("key_not_enough_money"));
  // The converter works in 64 bits, so the result can be checked before it is cut down to 32.
  if (converter(price) > INT32_MAX) return Toast::Show(engine::Translate("key_error_occurred_try_again"));
  Manager().Give(int32_t(converter(price)), price, &currency == &Data::PlayerData::Crystals());
}

}  // namespace Drav::Clans::UI
