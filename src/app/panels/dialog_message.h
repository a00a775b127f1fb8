#pragma once
// Asks the player a question:
//
//   bool answered = co_await DialogMessage::ShowAsync(text, {DialogMessage::CreateCancelAction(),
//                                                            DialogMessage::CreateYesAction([] { Leave(); })});
//
// True: one of the offered buttons was pressed, and its action has run. Several dialogs may be open at once. A question
// ends with the scene in which it was asked: no answer runs, and tasks that await it end, too.
#include <map>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::DialogSystem {

enum class Style { Neutral = 0, Positive = 1, Negative = 2 };

struct ButtonAction {
  std::string Text;  // translated
  std::function<void()> Action;
  DialogSystem::Style Style = DialogSystem::Style::Neutral;

  void Invoke() {  // at most once
    if (auto action = std::exchange(Action, nullptr)) action();
  }
  void Release() { Action = nullptr; }
};

namespace UI {
class DialogPanel;
}

class DialogMessage {
 public:
  using Actions = std::vector<ButtonAction>;
  static constexpr const char* DefaultPath = "Canvas - DialogPanel"_inContent;
  static constexpr const char* WithExitPath = "Canvas - DialogPanel_WithExit";

  static engine::Task<bool> ShowAsync(std::string desc, Actions actions = {}) {
    return ShowAsync(DefaultPath, std::move(desc), {}, std::move(actions));
  }
  static engine::Task<bool> ShowAsync(std::string desc, engine::CancelToken token, Actions actions = {}) {
    return ShowAsync(DefaultPath, std::move(desc), std::move(token), std::move(actions));
  }
  static engine::Task<bool> ShowAsync(std::string pathPanel, std::string desc, Actions actions) {
    return ShowAsync(std::move(pathPanel), std::move(desc), {}, std::move(actions));
  }
  static engine::Task<bool> ShowAsync(std::string pathPanel, std::string desc, engine::CancelToken token,
                                      Actions actions);

  static ButtonAction CreateAction(std::function<void()> onConfirm, std::string_view keyLocalzation,
                                   Style style = Style::Neutral);
  static ButtonAction CreateCancelAction(std::function<void()> onCancel = {}, Style style = Style::Neutral) {
    return CreateAction(std::move(onCancel), "key_cancel", style);
  }
  static ButtonAction CreateYesAction(std::function<void()> onConfirm = {}, Style style = Style::Positive) {
    return CreateAction(std::move(onConfirm), "key_yes", style);
  }
  static ButtonAction CreateNoAction(std::function<void()> onConfirm = {}, Style style = Style::Neutral) {
    return CreateAction(std::move(onConfirm), "key_no", style);
  }
  static ButtonAction CreateOkAction(std::function<void()> onConfirm = {}, Style style = Style::Positive) {
    return CreateAction(std::move(onConfirm), "key_ok", style);
  }

 private:
  static UI::DialogPanel* GetPanel(const std::string& path);
  static inline std::map<std::string, engine::Ref<UI::DialogPanel>> m_CachedPanels;
};

}  // namespace Drav::DialogSystem

namespace Drav::DialogSystem::UI {

class DialogButton : public engine::Component {
  CLASS(DialogButton, engine::Component)
 public:
  void Setup(ButtonAction action, const std::string& face, int siblingIndex);
  void Press() { m_Button->Press(); }
  DialogSystem::Style Style() const { return m_Action.Style; }
  void Release() { m_Action.Release(); }

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::Button> m_Button;
  ButtonAction m_Action;
};

class DialogSubPanel : public Drav::UI::BasePanel {
  CLASS(DialogSubPanel, BasePanel)
 public:
  engine::Task<bool> ShowAsync(std::string desc, engine::CancelToken token, std::vector<ButtonAction> actions);
  void Close() override;
  void Decline();  // by key: the only answer that isn't the positive one

 protected:
  void OnDestroy() override { ReleaseButtons(); }

 private:
  void BuildButtons(std::vector<ButtonAction> actions);
  void ReleaseButtons();
  const std::string& FaceOf(Style style) const;

  engine::Ref<engine::ui::Text> m_TextDesc;
  engine::Ref<engine::SceneObject> m_ContentButtons;
  engine::Ref<DialogButton> m_ButtonProtoform;
  std::string m_ButtonNeutralStyle = "other", m_ButtonPositiveStyle = "main", m_ButtonNegativeStyle = "other";  // faces
  std::vector<engine::Ref<DialogButton>> m_Buttons;
  bool m_IsUsedButtonAction = false;
  engine::Completion<bool> m_Answer;  // to this question; the pool may reuse the dialog before the asker goes on
};

class DialogPanel : public engine::Component {  // one for each kind of dialog; it dims what is behind
  CLASS(DialogPanel, engine::Component)
 public:
  engine::Task<bool> ShowAsync(std::string desc, engine::CancelToken token, std::vector<ButtonAction> actions);

 protected:
  void OnCreate() override { m_ImageShadowBackground->SetActive(false); }

 private:
  engine::Ref<engine::SceneObject> m_Container, m_ImageShadowBackground;
  engine::Ref<DialogSubPanel> m_DialogSubPanelProtoform;
  int m_ActiveDialogsCount = 0;
};

}  // namespace Drav::DialogSystem::UI

namespace Drav {
using DialogSystem::DialogMessage;
}
