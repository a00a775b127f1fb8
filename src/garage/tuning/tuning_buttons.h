#pragma once
// The buttons of the tuning shop. They hold what they show; TuningManager says what an element costs and who owns it.
#include <functional>

#include "engine/ui/widgets.h"
#include "records/tuning_constants.h"
#include "records/tuning_types.h"

namespace Drav::VehicleManagment::Tuning {
class TuningManager;
}

namespace Drav::VehicleManagment::Tuning::UI {

struct ButtonData {  // one element
  int index = -1;    // in the car's list; -1: to have none
  bool IsPurchased = false;
  std::string IconPath;  // a picture; colours have none
  int Price = 0, ClanLevelRequirement = 0;
  TuningUnlockType UnlockType{};
  Tuning::TuningType TuningType{};  // None for index -1, and for the ways to set the suspension
  bool ShowUserIndex = false;       // a number beside the picture
  bool UseMaskImage = false;        // dims the picture
  int SiblingIndex = 0;
};

class TuningMenuButton : public engine::Component {  // a kind of tuning
  CLASS(TuningMenuButton, engine::Component)
 public:
  Tuning::TuningType Type{};
  void Initialize(Tuning::TuningType type);

 private:
  engine::Ref<engine::ui::Text> m_Icon, m_TextDesc;
};

class TuningTypeButton : public engine::Component {  // the same as a tab, for a shop that has room for a row of them
  CLASS(TuningTypeButton, engine::Component)
 public:
  Tuning::TuningType Type{};
  bool IsSelected = false;

  void Init(TuningManager& manager, Tuning::TuningType type);
  void Select() { Show(true); }
  void Deselect() { Show(false); }
  void Click();

 private:
  void Show(bool selected);
  engine::Ref<TuningManager> m_Manager;
  engine::Ref<engine::ui::Text> m_Text;
  engine::ui::Tint m_BackgroundColorEnabled, m_BackgroundColorDisabled, m_TextColorEnabled, m_TextColorDisabled;
};

// An element. It comes from a pool: Init leaves nothing of the one that it showed before.
class TuningSetButtonBase : public engine::Component {
  CLASS(TuningSetButtonBase, engine::Component)
 public:
  bool IsSelected = false, IsInstalled = false;

  void Init(TuningManager& manager, const ButtonData& data);
  void Click();
  void Select() { ShowSelected(true); }
  void Deselect() { ShowSelected(false); }
  void Install() { ShowInstalled(true); }
  void Remove() { ShowInstalled(false); }
  void MarkAsPurchased();
  void SetSiblingIndex(int index) { Object().SetSiblingIndex(index); }
  void AddCallback(std::function<void(TuningSetButtonBase&)> callback);  // hears every click, until the next Init

  int Index() const { return m_Data.index; }
  int Price() const { return m_Data.Price; }
  int ClanLevelRequirement() const { return m_Data.ClanLevelRequirement; }
  TuningUnlockType UnlockType() const { return m_Data.UnlockType; }
  Tuning::TuningType Type() const { return m_Data.TuningType; }
  bool IsPurchased() const;  // of a gang's elements: while the gang has the level

 protected:
  virtual void Choose(TuningManager& manager);
  engine::Ref<engine::ui::Plate> m_Background;

 private:
  void ShowSelected(bool selected);
  void ShowInstalled(bool installed);
  void ShowFrame();
  void Refresh();

  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::SceneObject> m_InstalledPanel, m_MaskImage;
  engine::Ref<engine::ui::Text> m_CostText, m_UserIndexText;
  engine::Ref<TuningManager> m_Manager;
  ButtonData m_Data;
  engine::Connections m_Clicks;
};

class TuningSetColorButton : public TuningSetButtonBase {
  CLASS(TuningSetColorButton, TuningSetButtonBase)
 public:
  void Init(TuningManager& manager, const ButtonData& data, const engine::Color& color);
};

class TuningSetIconButton : public TuningSetButtonBase {
  CLASS(TuningSetIconButton, TuningSetButtonBase)
 public:
  void Init(TuningManager& manager, const ButtonData& data);

 private:
  engine::Ref<engine::ui::Image> m_Icon;  // hidden when there is no such picture
};

class TuningSetNoneButton : public TuningSetIconButton {  // to have no element of the kind
  CLASS(TuningSetNoneButton, TuningSetIconButton)
 public:
  void Init(TuningManager& manager, const ButtonData& data);

 private:
  engine::ui::Tint m_NoneBackgroundColor;
};

class TuningSuspensionButton : public TuningSetIconButton {  // which wheels the sliders set
  CLASS(TuningSuspensionButton, TuningSetIconButton)
 public:
  TuningConstants::ESuspensionType Type{};
  void Init(TuningManager& manager, const ButtonData& data, TuningConstants::ESuspensionType type,
            const std::string& text);

 private:
  void Choose(TuningManager& manager) override;
  engine::Ref<engine::ui::Text> m_DescText;
};

}  // namespace Drav::VehicleManagment::Tuning::UI
