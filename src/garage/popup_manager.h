#pragma once
// The panels that open by themselves when the player comes to the garage, one after another, the important ones first.
#include <string>
#include <vector>

#include "app/entry_point.h"
#include "foundation/singletons.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Garage::Popups {

class PopupConfig {
  CLASS(PopupConfig, void)
 public:
  engine::Ref<Drav::UI::BasePopupPanel> panel;
  int IndexPriority = 0;  // higher ones open earlier
  bool needDelays = false;
  bool canShowIfOvercameMaxDelay = false;  // the last delay then holds for all further times
  std::vector<float> delaysByView;         // seconds before the next time, by how often it was shown in this run
  std::string id() const { return panel ? panel->Id : ""; }
};

class PopupManager : public SingletoneNulleble<PopupManager>, public IInitializableLate, public Drav::UI::IPopupViews {
  CLASS(PopupManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY_FIRST_SESSION = "POPUP_FIRST_SESSION";
  bool GetIsViewedPopup(const std::string& id) const;
  void SetViewedPopup(const std::string& id);
  void ResetViewedPopup(const std::string& id);
  bool IsPopupViewed(const std::string& id) const override { return GetIsViewedPopup(id); }
  void SetPopupViewed(const std::string& id, bool viewed) override {
    if (viewed)
      SetViewedPopup(id);
    else
      ResetViewedPopup(id);
  }
  void InitializeLate() override {}
  bool IsInitialized() const override { return true; }

  static void ForgetSession();  // as when the program starts

 protected:
  void OnStart() override;

 private:
  struct PopupData {
    std::string id;
    int countViews = 0;
    double nextTimeShow = 0;  // real seconds since the start; 0: not set
  };
  struct SessionData {  // lasts from the first arrival until the program ends
    std::vector<PopupData> datas;
  };
  engine::Task<void> Arrive();
  engine::Task<void> ShowQueue();
  void CloseAll(const std::vector<PopupConfig>& popups);
  static PopupData& FindOrCreateData(const PopupConfig& config);
  static void ForceUpdateNextTimeShow(PopupData& data, const PopupConfig& config);
  static bool CanShow(const PopupConfig& config);

  std::vector<PopupConfig> Popups, FirstSessionPopups;  // FirstSessionPopups: while the game runs for the first time
  std::vector<const PopupConfig*> panelsForShowing;
  static inline SessionData _sessionData;
  static inline bool _isFirstSession = false;
};

}  // namespace Drav::Garage::Popups
