#pragma once
// In a phone's browser, the page lays a text field of its own over that of the game. On every other build this is
// quiet, and the game's own fields do the work.
#include <functional>
#include <string>

#include "engine/render/image.h"
#include "engine/scene/content.h"
#include "engine/ui/input_field.h"

namespace WebGLStyledInput {

enum class InputType : int32_t { Text = 0, Password = 1, Email = 2, Number = 3, Tel = 4, Url = 5 };
ENUM(InputType, Text, Password, Email, Number, Tel, Url)
enum class IMEAction : int32_t { Default = 0, Done = 1, Go = 2, Next = 3, Search = 4, Send = 5 };
ENUM(IMEAction, Default, Done, Go, Next, Search, Send)

class WebGLInputStyle : public engine::Asset {  // CSS of the parts of the page's field
  CLASS(WebGLInputStyle, engine::Asset)
 public:
  std::string overlayStyle, containerStyle, inputStyle, submitStyle, closeStyle;
};

struct InputOverlay {  // what the page is told when a field is selected
  int inputId = 1;
  InputType type = InputType::Text;
  IMEAction imeAction = IMEAction::Default;
  std::string placeholder, text;
  int maxLength = 0;
  bool isMultiline = false;
  const WebGLInputStyle* styles = nullptr;
  engine::Image submitSprite, closeSprite;
};

// The page's side. The web build connects it; without a page nothing happens.
class IInputPage {
 public:
  virtual ~IInputPage() = default;
  virtual void CreateInput(const InputOverlay& overlay) = 0;
  virtual void HideInput(int inputId) = 0;
  virtual void SetValue(int inputId, const std::string& value) = 0;
  virtual std::string GetValue(int inputId) = 0;
};

class WebGLInputHelper {
 public:
  static inline IInputPage* Page = nullptr;
  static void UsePage(
      IInputPage* page);  // serves all fields, also those without this component in content; nullptr: none
  static inline engine::Event<int, const std::string&> OnInputChanged, OnSubmit;
  static inline engine::Event<int> OnInputBlur, OnInputFocus;

  // Called by the page.
  static void OnMobileInputChange(int inputId, const std::string& value) { OnInputChanged(inputId, value); }
  static void OnMobileInputFocus(int inputId) { OnInputFocus(inputId); }
  static void OnMobileInputBlur(int inputId) { OnInputBlur(inputId); }
  static void OnMobileInputAction(int inputId, const std::string& value) { OnSubmit(inputId, value); }

  static void CreateInput(const InputOverlay& overlay) {
    if (Page) Page->CreateInput(overlay);
  }
  static void HideInput(int inputId) {
    if (Page) Page->HideInput(inputId);
  }
  static void SetValue(int inputId, const std::string& value) {
    if (Page) Page->SetValue(inputId, value);
  }
  static std::string GetValue(int inputId) { return Page ? Page->GetValue(inputId) : ""; }
  static engine::Image SpriteToTexture(engine::ui::Picture sprite);  // its pixels
};

class WebGLStyledInput : public engine::Component, public engine::ui::ISelectable {
  CLASS(WebGLStyledInput, engine::Component)
 public:
  static bool IsMobileWebGL() { return WebGLInputHelper::Page != nullptr; }
  void OnSelect(bool byKeys) override;
  void OnDeselect() override;

 protected:
  void OnCreate() override;

 private:
  void HandleWebInputChange(int id, const std::string& value);
  void HandleWebInputSubmit(int id, const std::string& value);
  void HandleWebInputBlur(int id);
  engine::Ref<WebGLInputStyle> styles;
  engine::ui::Picture submitIcon, closeIcon;
  InputType type = InputType::Text;
  IMEAction imeAction = IMEAction::Default;
  engine::Ref<engine::ui::InputField> _inputField;
  int _inputId = 0;
  engine::Connections _handlers;
};

}  // namespace WebGLStyledInput

namespace Drav::UI {

// Gives the field of its object the page's text entry where there is one.
class WebGlInputWrapper : public engine::Component {
  CLASS(WebGlInputWrapper, engine::Component)
 protected:
  void OnCreate() override;
};

}  // namespace Drav::UI
