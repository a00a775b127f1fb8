#pragma once
// Short questions of the chat. Each dialog exists only from the question to the answer:
//
//   ChatDialog::New<AddFriendDialogController>().Show();
#include "engine/scene/content.h"
#include "engine/ui/canvas.h"
#include "engine/ui/input_field.h"
#include "social/ui/chat_view.h"

namespace TesselChat::UI {

class ChatDialog : public engine::Component, public engine::ui::IPointerTarget {
  CLASS(ChatDialog, engine::Component)
 public:
  template <class T> static T& New() {  // on a canvas of its own, which also covers the chat's button
    engine::SceneObject* canvas = engine::content.New("chat/dialogs"_inContent);
    T* dialog = engine::content.New<T>(canvas);
    if (!dialog) throw std::runtime_error("there is no template of " + T::StaticType().Name);
    dialog->m_Canvas = canvas;
    return *dialog;
  }
  virtual void OnConfirm() = 0;
  virtual void Close() { engine::world.Destroy(m_Canvas ? m_Canvas.get() : &Object()); }
  // A click beside the dialog closes it, unless the player has changed the text.
  bool OnPointer(const engine::ui::PointerEvent& event) override;

 protected:
  void OnCreate() override;
  void Ask(std::string_view text = {});  // puts this text into the field, and begins typing
  std::string Answer() const;            // trimmed
  // Closes the dialog when the request ends, in whatever way. If it succeeded, the player reads `done`.
  void CloseAfter(engine::Task<void> request, std::string done) {
    Finish(std::move(request), std::move(done)).Detach();
  }

  engine::Ref<engine::ui::Text> title;
  engine::Ref<engine::ui::InputField> input;
  engine::Ref<engine::ui::Button> confirm, cancel;

 private:
  engine::Task<void> Finish(engine::Task<void> request, std::string done);
  engine::Ref<engine::SceneObject> m_Canvas;
  std::string m_Offered;  // what the field began with
};

}  // namespace TesselChat::UI

namespace TesselChat::Modules::Chat::UI {

class ReportDialogController : public TesselChat::UI::ChatDialog {
  CLASS(ReportDialogController, ChatDialog)
 public:
  void Show(const ChatEntry& chatMessage);
  void Show(std::string toExtID, std::string messageID, std::string messageTo, const std::string& name);
  void OnConfirm() override;

 private:
  std::string _toExtID, _messageID, _messageTo;
};

}  // namespace TesselChat::Modules::Chat::UI

namespace TesselChat::Modules::Friends::UI {

class AddFriendDialogController : public TesselChat::UI::ChatDialog {
  CLASS(AddFriendDialogController, ChatDialog)
 public:
  void Show() { Ask(); }
  void OnConfirm() override;
};

struct RemoveFriendDialogController {  // asks with the game's own dialog
  static void Show(const User& user);
};

}  // namespace TesselChat::Modules::Friends::UI

namespace TesselChat::Modules::Blacklist::UI {

class AddBlacklistDialogController : public TesselChat::UI::ChatDialog {
  CLASS(AddBlacklistDialogController, ChatDialog)
 public:
  void Show(const User& user);
  void OnConfirm() override;

 private:
  std::string m_ExtId, m_Name;
};

}  // namespace TesselChat::Modules::Blacklist::UI

namespace TesselChat::Modules::UserEditor::UI {

class EditUserDialog : public TesselChat::UI::ChatDialog {
  CLASS(EditUserDialog, ChatDialog)
 public:
  void Show(const std::string& username);
  void ValidateUsername(const std::string& text);
  void OnConfirm() override;

 private:
  static engine::Task<void> Rename(engine::Ref<EditUserDialog> dialog, std::string name);  // goes on without it
  engine::Ref<engine::ui::Text> errorMessage;
};

}  // namespace TesselChat::Modules::UserEditor::UI
