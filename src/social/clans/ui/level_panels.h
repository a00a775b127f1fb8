#pragma once
// The growth of a clan: the track of its levels with their rewards, and the gifts of money that move it along.
#include "data/player_currency.h"
#include "engine/ui/input_field.h"
#include "records/clan_rules.h"
#include "social/clans/ui/clan_widgets.h"

namespace Drav::Clans::UI {

class ClanLevelRewardItem : public engine::Component {  // a card with the picture in front and the words behind
  CLASS(ClanLevelRewardItem, engine::Component)
 public:
  void Setup(const ClanLevelData& data);
  void ShowDescription(bool shown);

 private:
  engine::Ref<engine::SceneObject> m_ContentMainView, m_ContentDescView;
  engine::Ref<engine::ui::Image> m_ImageIcon;
  engine::Ref<engine::ui::Text> m_TextLevel, m_Summary, m_Desc;
};

class ClanLevelExpItem : public engine::Component {
  CLASS(ClanLevelExpItem, engine::Component)
 public:
  void Setup(std::string exp) { m_TextExp->Show(std::move(exp)); }

 private:
  engine::Ref<engine::ui::Text> m_TextExp;
};

class ClanLevelCell : public engine::Component {
  CLASS(ClanLevelCell, engine::Component)
 public:
  void Setup(int32_t level, const ClanLevelData* data, int32_t exp);

 private:
  engine::Ref<ClanLevelRewardItem> m_RewardItem;
  engine::Ref<ClanLevelExpItem> m_ExpItem;
};

class ClanLevelPanel : public BasePanel {
  CLASS(ClanLevelPanel, BasePanel)
 public:
  void Setup(const ClanInfo& info);
  void SetLvlUpAction(std::function<void()> action) { m_OnClickLvlUp = std::move(action); }
  void LevelUp();
  // The clan's place on the track, in cells from the left end. Each level begins at the middle of its cell.
  static float PlaceOnTrack(const ClanInfo& info);

 private:
  engine::Ref<engine::SceneObject> m_ButtonLvlUp;
  engine::Ref<engine::ui::Text> m_TextCurrentLevel;
  engine::Ref<engine::ui::ScrollView> m_ScrollView;
  engine::Ref<engine::ui::Rows> m_ContentItems;
  engine::Ref<engine::ui::Progress> m_LevelProgressSlider;
  engine::Ref<engine::ui::RectTransform> m_Handle;
  std::function<void()> m_OnClickLvlUp;
};

class DonateExpPanel : public BasePanel {
  CLASS(DonateExpPanel, BasePanel)
 public:
  static constexpr const char *DEFAULT_EXP_AMOUNT_SOFT = "1000", *DEFAULT_EXP_AMOUNT_HARD = "10";
  // Both turn money into experience.
  static int64_t ExpToMoneyConverter(int64_t expAmount) { return expAmount * GameConstants::CLAN_EXP_RATIO_MONEY; }
  static int64_t ExpToCrystalsConverter(int64_t expAmount) { return expAmount * GameConstants::CLAN_EXP_RATIO_CRYSTAL; }

  void Setup(const ClanInfo& info);
  void Resetup(const ClanInfo& info) { m_ProgressView->Setup(info); }
  void TryAddSoftExp();
  void TryAddHardExp();

 private:
  static void TryAddExp(const std::string& textValue, int64_t (*converter)(int64_t), Data::PlayerCurrency& currency);

  engine::Ref<engine::ui::InputField> m_InputFieldSoft, m_InputFieldHard;
  engine::Ref<engine::ui::Text> m_TextSoftAmountPerOneExp, m_TextHardAmountPerOneExp;
  engine::Ref<ClanLevelProgressView> m_ProgressView;
};

}  // namespace Drav::Clans::UI
