#pragma once
// The one dialog for messages with buttons, from anywhere:
//
//   InformationHandler::ShowInformation(Translate("key_no_network"), {{Translate("key_retry"), [] { Connect(); }}});
#include <functional>
#include <string>
#include <vector>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::GameConstants {

inline constexpr engine::Color INFORMATION_PANEL_COLOR_BUTTON_BACKGROUND{0.094f, 0.53f, 1, 1};
inline constexpr engine::Color INFORMATION_PANEL_COLOR_BUTTON_TEXT{1, 1, 1, 1};

}  // namespace Drav::GameConstants

namespace Multiplayer::Common {

class InformationPanelButton : public engine::Component {
  CLASS(InformationPanelButton, engine::Component)
 public:
  void Press() { m_Button->Press(); }
  void InitWith(const std::string& text, std::function<void()> onClick, engine::ui::Tint textColor,
                engine::ui::Tint colorBackground, engine::ui::FaceStyle background);

 protected:
  void OnStart() override;
  void OnDisable() override { m_OnClick = nullptr; }

 private:
  engine::Ref<engine::ui::Text> m_Text;
  engine::Ref<engine::ui::Button> m_Button;
  std::function<void()> m_OnClick;
  engine::ui::FaceStyle m_DefaultBackground;
  bool m_KnowsDefault = false;
};

class InformationPanel : public Drav::UI::BasePanel {
  CLASS(InformationPanel, BasePanel)
 public:
  struct Button {
    std::string Text;
    std::function<void()> Action;     // runs after the dialog has closed, so it may open it again
    engine::ui::Tint TextColor = {};  // none: that of the button's face
    engine::ui::Tint BackgroundColor = {};
    std::string Background = {};  // a face of the theme; "" is the template's
  };
  void OpenWith(const std::string& textDescription, const std::string& textTitle, const std::vector<Button>& buttons);
  void Close() override;
  void Back();  // presses the button if there is only one

 private:
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextDescription;
  engine::Ref<engine::SceneObject> m_ContentButtons, m_ProtoformButton;
  std::vector<engine::Ref<InformationPanelButton>> m_ButtonInstances;
};

}  // namespace Multiplayer::Common

namespace Drav::UI {

class InformationHandler {
 public:
  using Button = ::Multiplayer::Common::InformationPanel::Button;
  // Dropped while the dialog shows another message.
  static void ShowInformation(const std::string& textDescription, const std::vector<Button>& buttons);
  static engine::Task<void> ShowInformation(std::string textDescription, float delay, engine::CancelToken token,
                                            std::vector<Button> buttons);
  static void Dispose();
  static bool IsShown();

 private:
  static inline engine::Ref<::Multiplayer::Common::InformationPanel> m_InformationPanel;
};

}  // namespace Drav::UI
