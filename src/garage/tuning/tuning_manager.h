#pragma once
// The tuning shop: lists what the car on the stand can wear, shows it on the car while the player looks, and sells and
// fits it. The car goes back to what is fitted whenever the player turns to something else.
#include <functional>

#include "customisation/vehicle_tuning_data.h"
#include "foundation/audio/audio_wrapper.h"
#include "garage/tuning/tuning_panels.h"
#include "garage/ui_garage_controller.h"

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
  TuningType SelectedType = TuningType::None;   // None while the kinds are listed
  bool IsCarRepairShop = false;                 // the player came from a workshop in the town, and goes back there
  bool IsCarRepairShopFromMultiplayer = false;  // and his room goes on meanwhile
  engine::Ref<Data::VehicleTuningConfiguration> TuningDefaultPriceConfiguration;  // shared by all cars; may be none
  engine::Event<TuningType> OnBuyAnyTuning;
  engine::Event<TuningType> OnSelectAnyTuning;  // an owned element was fitted, or the screen that gives one was opened

  // Of later subsystems.
  static inline std::function<bool(int level)> MyClanHasLevel;
  static inline std::function<void(const Data::PlayerCurrency& missing)> ShowNoMoney;
  static inline std::function<void(TuningUnlockType)> OpenUnlockPanel;  // reward chain, wheel of fortune, gang

  void InitializeLate() override;
  bool IsInitialized() const override { return true; }

  void StartTuning() override;
  bool IsTypeSelected() const override { return SelectedType != TuningType::None; }
  void BackButtonActionToMenu() override;  // from the elements to the kinds
  void BackButtonAction() override;        // out of the shop

  Vehicle* CurrentVehicle() const { return m_CurrentVehicle.get(); }
  void SelectedMenuType(TuningType type);
  void SelectSetButton(int position);  // in the order shown
  void SetTintingSliderChanged();
  void TryBuyTuning();

  // Prices come from the element, the shared list of the shop, or its kind of tuning.
  int GetElementPrice(const LockedTuning& element, TuningType type) const;
  TuningUnlockType GetElementUnlockType(const LockedTuning& element, TuningType type) const;
  int GetElementClanLevelRequirement(const LockedTuning& element, TuningType type) const;
  // What is fitted comes first, then gifts and what is free, then what costs: some for money, one for crystals.
  static std::vector<UI::ButtonData> SortDatas(std::vector<UI::ButtonData> datas, int indexSelected);
  const std::vector<UI::ButtonData>& Shown() const { return m_Datas; }
  bool IsSelected(const UI::ButtonData& data) const { return m_Selected >= 0 && Selected().index == data.index; }
  bool IsInstalled(const UI::ButtonData& data) const;
  bool IsSelectedInstalled() const { return m_Selected >= 0 && m_Selected == m_Installed; }
  std::string GetDescButton(const UI::ButtonData& data) const;
  engine::Color GetFrameColor(const UI::ButtonData& data) const;
  std::string GetUserIndex(const UI::ButtonData& data) const;
  std::string GetTextDesc() const;

 private:
  const UI::ButtonData& Selected() const { return m_Datas[size_t(m_Selected)]; }
  bool IsAllowedType(TuningType type) const;
  engine::Task<void> LoadTuning(engine::CancelToken token);
  void RebuildMenuTypes();
  void SelectType(TuningType type);
  void RebuildSetButtons();
  void ShowSetButtons();
  void ShowWon();
  void SetSizeSliderChanged();
  int InstalledIndex(TuningType type) const;
  void ResetTuningToInstalled();
  void WriteSelected(bool preview);
  void ApplyTuning(bool preview);
  void ApplyTuningSuspension(TuningConstants::ESuspensionType mode, bool preview);
  bool Pay(const UI::ButtonData& data);
  void ShowColorSmokeEffect(const engine::Color& color);
  void ReleaseColorSmoke();
  void Clear();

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
  std::vector<UI::ButtonData> m_Datas;
  int m_Selected = -1, m_Installed = -1;  // positions
  std::vector<engine::Ref<SmokeEffect>> m_SmokeEffects;
};

}  // namespace Drav::VehicleManagment::Tuning
