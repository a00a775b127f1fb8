#pragma once
// The page on which a player without a clan founds one.
#include "engine/ui/input_field.h"
#include "records/prices.h"
#include "social/clans/ui/clan_panel.h"

namespace Drav::Clans::UI {

class ClanCreate : public BaseClanPanel {
  CLASS(ClanCreate, BaseClanPanel)
 public:
  static constexpr int Price = GameConstants::CLAN_PRICE_CREATE_IN_CRYSTALS;

  ClanPanelCategory Category() const override { return ClanPanelCategory::CreateClan; }
  std::string CategoryName() const override;
  void Initialize(ClanPanel& clanPanel) override;
  void OnNextIconClicked() { StepIcon(1); }
  void OnPreviousIconClicked() { StepIcon(-1); }
  engine::Task<void> CreateClanAsync();

 protected:
  bool CanBeVisible() const override { return !Manager().IsInClan(); }
  void OnSelected() override;

 private:
  void StepIcon(int step);
  void SetIconPreview();
  void ShowWhetherPayable();

  engine::Ref<engine::ui::InputField> m_InputName, m_InputDescription, m_InputTag;
  engine::Ref<engine::ui::Image> m_ImagePreview;
  engine::Ref<engine::ui::Text> m_TextPrice;
  engine::Ref<engine::ui::Button> m_ButtonCreate;
  size_t m_CurrentIconIndex = 0;
};

}  // namespace Drav::Clans::UI
