#pragma once
// Premium in the garage: what it gives, how long it lasts, and the colour of the player's name.
#include "economy/privileges.h"
#include "engine/scene/states.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Kelto::PrivilegeSystem {

class PrivilegePremiumColorOptionUI : public engine::Component {
  CLASS(PrivilegePremiumColorOptionUI, engine::Component)
 public:
  void Display(int indexColor, const engine::Color& color, std::function<void(int)> callback);
  void SetSelected(bool selected);
  int IndexColor() const { return _indexColor; }

 private:
  engine::Ref<engine::ui::Button> _button;
  engine::Ref<engine::ui::Plate> _imageColorPreview;
  engine::Ref<engine::SceneObject> m_Chosen;
  std::function<void(int)> _callback;
  int _indexColor = -1;
};

class PrivilegePremiumControllerUI : public Drav::UI::BasePanel {
  CLASS(PrivilegePremiumControllerUI, BasePanel)
 public:
  using BasePanel::Open;
  BasePanel& Open() override;
  void OnColorOptionSelected(int index);
  bool HasChanges() const;
  void TrySave();  // without premium it leads to where that is sold
  void GoToShop();

 private:
  void Refresh();
  engine::Ref<engine::ui::Text> _textNickname;
  engine::Ref<engine::ui::Rows> _parentColorOptions;
  engine::Ref<engine::ui::Button> _buttonSave;
  int _selectedIndexColor = -1;
};

// Shows one thing while the player holds a privilege and another while he doesn't, with the time that is left.
class PrivilegeReactorUI : public engine::Component {
  CLASS(PrivilegeReactorUI, engine::Component)
 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  void UpdateObjects();
  void UpdateTimer();
  PrivilegeType _type = PrivilegeType::Premium;
  engine::Ref<engine::SceneObject> _objectIfGranted, _objectIfNotGranted;
  engine::Ref<engine::ui::Text> _textTimer;
  engine::Connections m_WhileEnabled;
};

class PrivilegePremiumOpenButtonUI : public engine::Component {
  CLASS(PrivilegePremiumOpenButtonUI, engine::Component)
 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Button> _buttonOpen;
};

}  // namespace Kelto::PrivilegeSystem
