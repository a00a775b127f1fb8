#pragma once
// A new decal is pending at first: it is drawn, but neither paid for nor saved. This file has the price and the
// conditions for keeping such decals, the button that shows them, and the way to the screen where the player gets what
// is missing.
#include "customisation/livery/livery_painter_manager.h"
#include "engine/ui/widgets.h"
#include "foundation/text_helper.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Garage::UI {
class UiGarageController;
}

namespace Kelto::LiveryCreatorSystem {

enum class InstallationBlocker : int32_t {  // several may be set
  None = 0,
  NothingToInstall = 1,
  NotEnoughSoftCurrency = 2,
  NotEnoughHardCurrency = 4,
  LockedByAchievement = 8,
  LockedByIAP = 16,
  LockedByWheelOfFortune = 32,
  NoClan = 64,
  InsufficientClanLevel = 128,
};

struct InstallationData {
  InstallationBlocker blocker = InstallationBlocker::None;
  int costSoft = 0, costHard = 0;

  // Each copy of a decal for money costs its price, unless the player has won that decal.
  static InstallationData Of(const std::vector<int>& decalIDs, const LiveryPainterManager& manager);
  bool CanInstall() const { return blocker == InstallationBlocker::None; }
  bool HasCost() const { return costSoft > 0 || costHard > 0; }
  bool Has(InstallationBlocker one) const { return int(blocker) & int(one); }
};

struct ButtonDisplayData {
  std::string text;
  engine::ui::Tint color;
};

class PainerSlotsPanelButtonAction : public engine::Component {  // on a button
  CLASS(PainerSlotsPanelButtonAction, engine::Component)
 public:
  void Init(std::function<void()> callback);
  void UpdateButtonAction(const InstallationData& data);
  static bool ShouldHideButton(const InstallationData& data);
  ButtonDisplayData GetButtonDisplayData(const InstallationData& data) const;
  void ApplyButtonDisplay(const ButtonDisplayData& displayData);
  static std::string BuildCostText(const InstallationData& data);
  engine::ui::Tint GetCostColor(const InstallationData& data) const;

 private:
  engine::Ref<engine::ui::Text> _textAction;
  std::vector<engine::Ref<engine::ui::Graphic>> _graphicsAction;  // take the colour of the text
  Drav::UniversalString _textInstall, _textLockedByAchievement, _textLockedByIAP, _textLockedByWheelOfFortune,
      _textNoClan, _textInsufficientClanLevel;
  engine::ui::Tint _colorCanInstall = engine::ui::White, _colorCantInstall = engine::Color{1, 0, 0},
                   _colorBuyForSoft = engine::Color{0, 1, 0}, _colorBuyForHard = engine::Color{1, 0.92f, 0.016f},
                   _colorBuyForCurrency = _colorBuyForHard;
};

class InstallationBlockerPanelOpener {
 public:
  engine::Event<> OnNeedUpdateDisplayedDecals;  // one of those screens has closed, and the editor is visible again

  void Init(Drav::UI::BasePanel& view);
  void TryOpenPanel(InstallationBlocker blocker) const;  // several blockers have no common screen

 private:
  engine::Ref<Drav::Garage::UI::UiGarageController> _garage;
  engine::Connections _closings;
};

}  // namespace Kelto::LiveryCreatorSystem
