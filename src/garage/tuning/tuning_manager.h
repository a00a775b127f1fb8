#pragma once
// The tuning shop: lists the elements for the car on the stand, shows them on the car, and sells and fits them. When
// the player turns to something else, the car shows its fitted elements again.
#include <functional>

#include "app/data_transfer.h"
#include "foundation/audio/audio_wrapper.h"
#include "garage/tuning/tuning_buttons.h"
#include "garage/tuning/tuning_panels.h"
#include "garage/ui_garage_controller.h"
#include "records/vehicle_tuning_data.h"

namespace Drav::Data {
class PlayerCurrency;
class VehicleTuningConfiguration;
}  // namespace Drav::Data

namespace Drav::VehicleManagment::Tuning {

class SmokeEffect;

class TuningManager : public engine::Component, public IInitializableLate, public Garage::UI::IGarageTuning {
  CLASS(TuningManager, engine::Component)
 public:
  static constexpr TuningType TuningTypes[] = {TuningType::Upgrade, TuningType::BodyColor,  TuningType::Liveries,
                                               TuningType::Decals,  TuningType::Tinting,    TuningType::Neon,
                                               TuningType::Spoiler, TuningType::Disks,      TuningType::SmokeColor,
                                               TuningType::Plate,   TuningType::Suspension, TuningType::Beep};
  TuningType SelectedType = TuningType::None;                                     // None while the kinds are listed
  engine::Ref<Data::VehicleTuningConfiguration> TuningDefaultPriceConfiguration;  // shared by all cars
  engine::Event<TuningType> OnBuyAnyTuning;
  engine::Event<TuningType> OnSelectAnyTuning;  // an owned element was fitted, or the screen that gives one was opened

  void InitializeLate() override;
  bool IsInitialized() const override { return true; }

  void StartTuning() override;
  bool IsCarRepairShop() const override { return DataTransfer::IsCarRepairShop(); }
  bool IsCarRepairShopFromMultiplayer() const override {
    return IsCarRepairShop() && DataTransfer::CurrentCarRepairShopData().sceneMode == SceneMode::Multiplayer;
  }
  bool IsTypeSelected() const override { return SelectedType != TuningType::None; }
  void BackButtonActionToMenu() override;  // from the elements to the kinds
  void BackButtonAction() override;        // out of the shop

  Vehicle* CurrentVehicle() const { return m_CurrentVehicle.get(); }
  void SelectedMenuType(TuningType type);
  void SelectType(TuningType type);  // lists its elements
  void SelectTypeButton(UI::TuningTypeButton& button);
  void SelectSetButton(UI::TuningSetButtonBase& button);
  void SelectSuspensionButton(UI::TuningSuspensionButton& button, bool selectSetbutton);
  void SetTintingSliderChanged();
  void TryBuyTuning();

  // Prices come from the element, the shared list of the shop, or its kind of tuning.
  int GetElementPrice(const LockedTuning& element, TuningType type) const;
  TuningUnlockType GetElementUnlockType(const LockedTuning& element, TuningType type) const;
  int GetElementClanLevelRequirement(const LockedTuning& element, TuningType type) const;
  // The fitted element comes first, then gifts and free ones, then those that cost: some for money, one for crystals.
  static std::vector<UI::ButtonData> SortDatas(std::vector<UI::ButtonData> datas, int indexSelected);
  const std::vector<engine::Ref<UI::TuningSetButtonBase>>& SetButtons() const {
    return m_TuningSetButtons;
  }  // as shown
  bool IsSelectedInstalled() const { return m_SelectedSetButton && m_SelectedSetButton->IsInstalled; }
  std::string GetDescButton(const UI::TuningSetButtonBase& button) const;
  engine::Color GetFrameColor(const UI::TuningSetButtonBase& button) const;
  std::string GetUserIndex(const UI::TuningSetButtonBase& button) const;
  std::string GetTextDesc() const;

 private:
  engine::Task<void> LoadTuning(engine::CancelToken token);
  void RebuildMenuTypes();
  void ShowWayOut();
  void RebuildSetButtons();
  UI::TuningSetButtonBase& MakeSetButton(UI::ButtonData data);
  void ClearSetButtons();
  void ShowWon();
  void SetSizeSliderChanged();
  int InstalledIndex(TuningType type) const;
  void ResetTuningToInstalled();
  void WriteSelected(bool preview);
  void ApplyTuning(bool preview);
  void ApplyTuningSuspension(TuningConstants::ESuspensionType mode, bool preview);
  bool Pay(const UI::TuningSetButtonBase& button);
  void ShowColorSmokeEffect(const engine::Color& color);
  void ReleaseColorSmoke();
  void Clear();

  engine::Ref<UI::TuningSetColorButton> ProtoformTuningSetColorButton;
  engine::Ref<UI::TuningSetIconButton> ProtoformTuningSetIconButton;
  engine::Ref<UI::TuningSuspensionButton> ProtoformTuningSuspensionButton;
  engine::Ref<UI::TuningSetNoneButton> ProtoformTuningSetNoneButton;
  int m_PriceNoneButton = 1;
  TuningUnlockType m_UnlockTypeNoneButton = TuningUnlockType::BuyByMoney;
  engine::Ref<AudioSourceWrapper> m_SFXSource;  // plays horns

  engine::Ref<UI::TuningPanel> m_Panel;
  engine::Ref<UI::TuningSetPanel> m_SetPanel;
  engine::CancelSource m_Loading;
  engine::Ref<Vehicle> m_CurrentVehicle;
  std::string m_CurrentVehicleId;
  VehicleTuningData m_TuningData, m_InstalledTuningData;  // what the car shows, and what it keeps
  std::vector<TuningType> m_Types;
  engine::Ref<UI::TuningTypeButton> m_SelectedTypeButton;
  std::vector<engine::Ref<UI::TuningSetButtonBase>> m_TuningSetButtons;
  engine::Ref<UI::TuningSetButtonBase> m_SelectedSetButton, m_InstalledSetButton;
  std::vector<engine::Ref<SmokeEffect>> m_SmokeEffects;
};

}  // namespace Drav::VehicleManagment::Tuning
