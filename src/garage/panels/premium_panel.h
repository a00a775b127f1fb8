#pragma once
// Premium in the garage: what it gives, how long it lasts, and the colour of the player's name.
#include "economy/privileges.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Kelto::PrivilegeSystem {

class PrivilegePremiumColorOptionUI : public engine::Component {
  CLASS(PrivilegePremiumColorOptionUI, engine::Component)
 public:
  void Display(int indexColor, const engine::Color& color, std::function<void(int)> callback);  // -1: no colour
  int IndexColor() const { return _indexColor; }
  bool IsSelected() const { return !_button->Interactable(); }
  void SetSelected(bool selected);

 private:
  engine::Ref<engine::ui::Button> _button;
  engine::Ref<engine::ui::Plate> _imageColorPreview;
  engine::ui::Tint _defaultColorPreview = engine::ui::White;
  engine::Ref<engine::SceneObject> _defaultColorObject, _chosen;
  std::function<void(int)> _callback;
  int _indexColor = -1;
};

class PrivilegePremiumBenefitUI : public engine::Component {
  CLASS(PrivilegePremiumBenefitUI, engine::Component)
 public:
  void Display(const std::string& description) { _text->Show(description); }

 private:
  engine::Ref<engine::ui::Text> _text;
};
class PrivilegePremiumBenefitsUI : public engine::Component {
  CLASS(PrivilegePremiumBenefitsUI, engine::Component)
 public:
  struct Benefit {
    CLASS(Benefit, void)
   public:
    Utils::UniversalStringFormat benefitString;
  };
  void DisplayBenefints();

 private:
  std::vector<Benefit> _benefits;
  engine::Ref<engine::ui::Rows> _parentBenefitUI;
};

// Shown to a player without premium who wants a colour. It closes as soon as he has premium.
class PrivilegePremiumLockedPopupUI : public engine::Component {
  CLASS(PrivilegePremiumLockedPopupUI, engine::Component)
 public:
  void Show();
  void Hide() { _popup->SetActive(false); }
  bool IsOpen() const { return _popup->ActiveSelf(); }

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::SceneObject> _popup;
  engine::Ref<engine::ui::Text> _text;
  Utils::UniversalStringFormat _textString;
};

class PrivilegePremiumControllerUI : public Drav::UI::BasePanel {
  CLASS(PrivilegePremiumControllerUI, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void Close() override;
  void OnColorOptionSelected(int index);
  void SetSelectedIndexColor(int index);
  void UpdateSelectedIndexColor();  // to what is saved, or to the first colour
  bool HasChanges() const;          // without premium always, so that the button can say what is missing
  bool CanSave(bool ifFalseShowPopup);
  void TrySave();

 private:
  void CreateColorOptions();
  void ShowSelection();
  engine::Ref<engine::ui::Text> _textNickname;
  bool _needDefaultColorOption = true, _autoSaveAfterClose = false;
  engine::Ref<engine::ui::Rows> _parentColorOptions;
  engine::Ref<engine::ui::Button> _buttonSave;
  engine::Ref<PrivilegePremiumBenefitsUI> _benefitsUI;
  engine::Ref<PrivilegePremiumLockedPopupUI> _lockedPopupUI;
  int _selectedIndexColor = -1;
};

// Shows some objects while the player has a privilege, others while he hasn't, and the time that is left.
class PrivilegeReactorUI : public engine::Component {
  CLASS(PrivilegeReactorUI, engine::Component)
 public:
  void UpdateObjects();
  void UpdateTimer();

 protected:
  void OnEnable() override;
  void OnDisable() override { _whileEnabled.Clear(); }

 private:
  PrivilegeType _type = PrivilegeType::Premium;
  std::vector<engine::Ref<engine::SceneObject>> _objectsIfGranted, _objectsIfNotGranted;
  engine::Ref<engine::SceneObject> _timer;
  Utils::UniversalString _stringTimer{"{0}"};
  engine::Ref<engine::ui::Text> _textTimer;
  engine::Ref<PrivilegeManager> _manager;
  engine::Connections _whileEnabled;
};

class PrivilegePremiumOpenButtonUI : public PrivilegeReactorUI {
  CLASS(PrivilegePremiumOpenButtonUI, PrivilegeReactorUI)
 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Button> _buttonOpen;
};

}  // namespace Kelto::PrivilegeSystem
