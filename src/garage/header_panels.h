#pragma once
// The panels along the top of the garage: the player, his settings, links to the community, a title.
#include <string>

#include "engine/ui/compound_widgets.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Garage::UI {

using Drav::UI::BasePanel;

// Links that the remote settings name, to places where players meet.
class CommunityPanel : public BasePanel {
  CLASS(CommunityPanel, BasePanel)
 public:
  void Init();
  void InitializeLinks();
  void SetActiveMainPanel(bool isActive);

 private:
  engine::Ref<engine::ui::Button> m_ButtonTelegram, m_ButtonDiscord;
  std::string m_LinkTelegram, m_LinkDiscord;
  bool m_LinkTelegramIsValid = false, m_LinkDiscordIsValid = false;
};

class HeaderPanel : public BasePanel {
  CLASS(HeaderPanel, BasePanel)
 public:
  engine::Ref<engine::ui::Button> ButtonSettings, ButtonPrize, ButtonTelegram, ButtonLeaderboard;
  engine::Ref<engine::SceneObject> ButtonPremium, Home;  // Home: what is only seen on the main panel
  engine::Ref<UI::CommunityPanel> CommunityPanel;
  void Rename();  // the player

 protected:
  void OnStart() override;

 private:
  void ShowPlayer();
  engine::Ref<engine::ui::NamePlate> m_Player;
};

class TitlePanel : public BasePanel {
  CLASS(TitlePanel, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open(const std::string& title);
  void ChangeTitle(const std::string& text) { TitleText->Show(text); }

 private:
  engine::Ref<engine::ui::Text> TitleText;
};

}  // namespace Drav::Garage::UI
