#pragma once
// The menu of actions beside what was pressed. It goes away with a choice, or a tap anywhere else.
//
//   using Button = PopupController::PopupButton;
//   PopupController::Open(friendRow, {Button::Neutral(Translate("key_invite"), invite),
//                                     Button::Negative(Translate("key_remove"), remove)});
#include <functional>
#include <string>
#include <vector>

#include "engine/ui/widgets.h"

namespace Drav::UI {

class PopupController : public engine::Component, public engine::ui::IPointerTarget {
  CLASS(PopupController, engine::Component)
 public:
  struct PopupButton {
    enum class Kind { None, Neutral, Negative };  // None is never shown
    std::string Title;
    std::function<void()> OnClick;
    bool IsActive = true;
    Kind What = Kind::None;
    static PopupButton Neutral(std::string title, std::function<void()> onClick, bool isActive = true) {
      return {std::move(title), std::move(onClick), isActive, Kind::Neutral};
    }
    static PopupButton Negative(std::string title, std::function<void()> onClick, bool isActive = true) {
      return {std::move(title), std::move(onClick), isActive, Kind::Negative};
    }
  };

  // Makes a menu under the nearest canvas above the target.
  static PopupController* Open(const engine::Component& target, const std::vector<PopupButton>& actions);

  engine::Event<> OnClose;
  void SetActions(const std::vector<PopupButton>& actions);  // throws for an action that is no known kind
  void Show(const engine::SceneObject& target);
  void FixY();  // keeps the list below the top of its parent
  void Close();
  bool OnPointer(const engine::ui::PointerEvent& event) override;

 private:
  engine::Ref<engine::SceneObject> actionsContainer, chevron, neutralButtonProtoform, negativeButtonProtoform;
};

}  // namespace Drav::UI
