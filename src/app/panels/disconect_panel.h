#pragma once
// Tells the player that the connection was lost. Where its button only tries again, there is a second one to go back.
// The first cause is what the player sees: messages that come while it is open are dropped.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "net/wire/command_message.h"

namespace Drav::UI {

class DisconectButton : public engine::Component {
  CLASS(DisconectButton, engine::Component)
 public:
  void Init(const std::string& text, std::function<void()> onClick);

 protected:
  void OnStart() override;
  void OnDisable() override { m_OnClick = nullptr; }  // the pool may hand it to another message

 private:
  engine::Ref<engine::ui::Button> m_Button;
  std::function<void()> m_OnClick;
};

class DisconectPanel : public BasePanel {
  CLASS(DisconectPanel, BasePanel)
 public:
  static inline engine::Event<DisconectPanel&> OnPanelCreated;  // with each message
  void OpenWithAsync(const std::string& textDescription, const std::string& textButton, std::function<void()> action,
                     std::function<void()> back = {});
  void Back();
  void Close() override;

 private:
  engine::Ref<engine::ui::Text> m_TextDescription;
  engine::Ref<engine::SceneObject> m_ContentButtons;
  engine::Ref<DisconectButton> m_ButtonInstance;
  engine::Ref<engine::SceneObject> m_ButtonBack;
  std::function<void()> m_Back;
};

class DisconectingHandler {
 public:
  static std::string Reason(Multiplayer::DisconnectCause cause);  // in the player's language
  static void ShowPanel(const std::string& textDescription, const std::string& textButton, std::function<void()> action,
                        std::function<void()> back = {});
  static void Dispose();

 private:
  static inline engine::Ref<DisconectPanel> m_DisconectPanel;
};

}  // namespace Drav::UI
