#include "social/clans/ui/clan_create.h"

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/game_events.h"
#include "foundation/text_helper.h"
#include "foundation/ui/toast.h"
#include "records/clan_rules.h"

namespace Drav::Clans::UI {

DESCRIBE(ClanCreate) {
  FIELDS(m_InputName, m_InputDescription, m_InputTag, m_ImagePreview, m_TextPrice, m_ButtonCreate);
  METHOD(OnNextIconClicked);
  METHOD(OnPreviousIconClicked);
}

std::string ClanCreate::CategoryName() const { return engine::Translate("key_create_gang"); }

void ClanCreate::Initialize(ClanPanel& clanPanel) {
  BaseClanPanel::Initialize(clanPanel);
  m_ButtonCreate->OnClick.Add(this, [this] { CreateClanAsync().Detach(); });
  m_InputName->SetLimit(GameConstants::CLAN_MAX_LENGTH_NAME);
  m_InputDescription->SetLimit(GameConstants::CLAN_MAX_LENGTH_DESCRIPTION);
  m_InputTag->SetLimit(GameConstants::CLAN_MAX_LENGTH_TAG);
  Events::GameEvents::OnCrystalsChanged.Add(this, [this](int) { ShowWhetherPayable(); });
  ShowWhetherPayable();
}

void ClanCreate::OnSelected() {
  BaseClanPanel::OnSelected();
  for (auto& input : {m_InputName, m_InputDescription, m_InputTag}) input->SetValue("");
  m_CurrentIconIndex = ClanIconVariantExtensions::ToIndex(ClanIconVariant::Default);
  SetIconPreview();
}

void ClanCreate::ShowWhetherPayable() {
  const bool isPayable = Data::PlayerData::Crystals().EnoughValue(Price);
  const std::string price = IntExtensions::ToNumberString(Price);
  m_TextPrice->Show(" " + (isPayable ? price : Kelto::Utils::TextHelper::MarkupColorText(price, "dangerLip")));
  m_ButtonCreate->SetFace(isPayable ? "main" : "other");
}

void ClanCreate::StepIcon(int step) {
  const int count = int(ClanIconUtils::AllVariants.size());
  m_CurrentIconIndex = size_t((int(m_CurrentIconIndex) + count + step) % count);
  SetIconPreview();
}
void ClanCreate::SetIconPreview() {
  m_ImagePreview->Show(ClanIconVariantExtensions::GetIconAsync(ClanIconUtils::AllVariants[m_CurrentIconIndex]));
}

// When the clan exists, the server sends a new list, and the window changes its pages by itself.
engine::Task<void> ClanCreate::CreateClanAsync() {
  if (!Data::PlayerData::Crystals().EnoughValue(Price))
    co_return Toast::Show(engine::Translate("key_not_enough_money"));
  m_ButtonCreate->SetInteractable(false);  // a second press would send a second request
  co_await Manager().CreateClanAsync(m_InputName->Value(), m_InputDescription->Value(), m_InputTag->Value(),
                                     ClanIconUtils::AllVariants[m_CurrentIconIndex]);
  m_ButtonCreate->SetInteractable(true);
}

}  // namespace Drav::Clans::UI
