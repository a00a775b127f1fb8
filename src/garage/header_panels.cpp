#include "garage/header_panels.h"

#include "data/player_data.h"
#include "engine/platform/application.h"
#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "platform/bridge/remote_config.h"
#include "records/remote_settings.h"
#include "social/clans/clan_manager.h"
#include "social/ui/chat_dialogs.h"

namespace Drav::Garage::UI {

DESCRIBE(CommunityPanel) { FIELDS(m_ButtonTelegram, m_ButtonDiscord); }
DESCRIBE(HeaderPanel) {
  FIELDS(ButtonSettings, Home, m_Player);
  METHOD(Rename);
  FIELDS(ButtonPrize, ButtonTelegram, ButtonPremium, CommunityPanel);
  FIELD(ButtonLeaderboard).Optional();
}
DESCRIBE(TitlePanel) { FIELDS(TitleText); }

void HeaderPanel::OnStart() {
  ShowPlayer();
  PlayerData::OnNickNameChanged.Add(this, [this](const std::string&) { ShowPlayer(); });
  if (auto* clans = Clans::ClanManager::Instance()) clans->OnClansUpdate.Add(this, &HeaderPanel::ShowPlayer);
}

void HeaderPanel::ShowPlayer() {
  auto* clans = Clans::ClanManager::Instance();
  m_Player->Show(PlayerData::GetNickName(), clans && clans->IsInClan() ? clans->MyClan()->Tag : "", true);
}

void HeaderPanel::Rename() {
  using TesselChat::Modules::UserEditor::UI::EditUserDialog;
  if (!TesselChat::Chat::IsConnected()) return Toast::Show(engine::Translate("chat_offline"));
  TesselChat::UI::ChatDialog::New<EditUserDialog>().Show(PlayerData::GetNickName());
}

void CommunityPanel::InitializeLinks() {
  std::vector<std::string> links;
  if (!RemoteConfigExtensions::TryGetMultiValues(GameConstants::RC_NAME_COMMUNITY_CHANNELS_LINK, links,
                                                 GameConstants::RC_DEFAULT_COMMUNITY_CHANNELS_LINK,
                                                 GameConstants::RC_SEPARATOR))
    return;
  int position = 0;
  for (const std::string& link : links) {
    // The link comes from the remote settings, so the game opens it only if it is a web address.
    if (!link.starts_with("https://") && !link.starts_with("http://")) continue;
    std::string platform = Utility::GetPlatformFromUrl(link);
    if (platform != Utility::PLATFORM_NAME_DISCORD && platform != Utility::PLATFORM_NAME_TELEGRAM) continue;
    (platform == Utility::PLATFORM_NAME_DISCORD ? m_LinkDiscord : m_LinkTelegram) = link;
    (platform == Utility::PLATFORM_NAME_DISCORD ? m_ButtonDiscord : m_ButtonTelegram)
        ->Object()
        .SetSiblingIndex(position++);
  }
}
void CommunityPanel::Init() {
  InitializeLinks();
  m_LinkTelegramIsValid = !engine::IsBlank(m_LinkTelegram);
  m_LinkDiscordIsValid = !engine::IsBlank(m_LinkDiscord);
  if (m_LinkTelegramIsValid)
    m_ButtonTelegram->OnClick.Add(this, [this] { engine::application.OpenLink(m_LinkTelegram); });
  if (m_LinkDiscordIsValid) m_ButtonDiscord->OnClick.Add(this, [this] { engine::application.OpenLink(m_LinkDiscord); });
}
void CommunityPanel::SetActiveMainPanel(bool isActive) {
  m_ButtonTelegram->Object().SetActive(isActive && m_LinkTelegramIsValid);
  m_ButtonDiscord->Object().SetActive(isActive && m_LinkDiscordIsValid);
}

BasePanel& TitlePanel::Open(const std::string& title) {
  BasePanel::Open();
  ChangeTitle(title);
  return *this;
}

}  // namespace Drav::Garage::UI
