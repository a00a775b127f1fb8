#include "level/quests/inter_quest_panel.h"

#include "engine/ui/events.h"
#include "foundation/controls/controls.h"
#include "platform/ads_manager.h"

namespace Kelto::QuestSystem {

using Drav::Gameplay::VehicleManagment::DriverHold;

DESCRIBE(InterQuestPanel) { FIELDS(m_ButtonGet, m_TextReward, m_TextName, m_Currency, WindowRoot); }

void InterQuestPanel::OnCreate() {
  m_LevelManager = Drav::EntryPoint::Get<Drav::LevelManager>();
  WindowRoot->Get<engine::ui::KeyArea>()->MainKeys = {KeyOf(Drav::Control::Action)};
  m_ButtonGet->OnClick.Add(this, &InterQuestPanel::OnClaimRewardButtonPressed);
}

void InterQuestPanel::Open(QuestInstance& questInstance) {
  const engine::Ref config = questInstance.Config();
  m_TextReward->Show(std::to_string(config->ValueReward()));
  m_TextName->Show(config->Name());
  m_Currency->Show(engine::EnumText(config->RewardType()));
  WindowRoot->SetActive(true);
  engine::ui::events.OnSound("interface/reward"_inContent);
  m_Hold = m_LevelManager->Take(DriverHold::Looking);
}

void InterQuestPanel::Close() {
  WindowRoot->SetActive(false);
  m_Hold = {};
}

void InterQuestPanel::OnClaimRewardButtonPressed() {
  auto close = [panel = engine::Ref<InterQuestPanel>(this)] {
    if (panel) panel->Close();
  };
  engine::Ref(Drav::AdsManager::Instance())->Interstitial.Show("map_quest_panel", close, close);
}

}  // namespace Kelto::QuestSystem
