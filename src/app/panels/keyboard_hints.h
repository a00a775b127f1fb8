#pragma once
// Shows the key of a control beside it, on machines that have keys, for players who want that.
#include "app/entry_point.h"
#include "engine/ui/graphics.h"
#include "foundation/text_helper.h"

namespace Kelto::KeyboardHintsSystem {

class KeyboardHintsController : public engine::Component, public Drav::IInitializable {
  CLASS(KeyboardHintsController, engine::Component)
 public:
  static constexpr const char* SAVE_SHOW_KEYBOARD_HINTS = "SHOW_KEYBOARD_HINTS";
  static constexpr bool DEFAULT_SHOW_KEYBOARD_HINTS = true;

  engine::Event<bool> OnShowKeyboardHintsChanged;  // whether they may be seen now
  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  bool GetSavedShowKeyboardHints() const;
  bool GetShowKeyboardHints() const { return _showKeyboardHints; }  // the player's choice
  bool CanShowKeyboardHints() const;
  void SetShowKeyboardHints(bool show);

 private:
  bool _showKeyboardHints = true, _isInitialized = false;
};

class KeyboardHintUI : public engine::Component {
  CLASS(KeyboardHintUI, engine::Component)
 public:
  void ShowHint(bool show);

 protected:
  void OnStart() override;
  void OnEnable() override { AutoShowHint(); }
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  void AutoShowHint();
  engine::Ref<engine::SceneObject> _scenodeHint;
  engine::Ref<engine::ui::Text> _textHint;
  Drav::UniversalStringFormat _stringHint{Drav::UniversalString("[{0}]")};
  engine::Ref<KeyboardHintsController> _controller;
  engine::Connections _whileEnabled;
};

}  // namespace Kelto::KeyboardHintsSystem
