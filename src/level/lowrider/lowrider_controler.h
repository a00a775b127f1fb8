#pragma once
// The lowrider game: arrows run along a track, and the car hops on its hydraulics when the right key comes in time.
// Good hits in a row raise the multiplier; a miss takes it away. It ends when the player has had enough.

#include "app/entry_point.h"
#include "engine/math/curve.h"
#include "foundation/text_helper.h"
#include "level/lowrider/lowrider_camera_controller.h"
#include "level/lowrider/lowrider_screens.h"
#include "level/ui/ui_manager.h"
#include "vehicle/lowrider_events.h"

namespace Drav::Gameplay::VehicleManagment {

class LevelManager;

}  // namespace Drav::Gameplay::VehicleManagment

namespace Drav::Gameplay::LowriderGame {

class VehicleLowrider;

struct ItemData {  // one arrow on its way
  bool Released = false, Used = false, Failure = false, InsideTarget = false;
  float Progress = 0;  // 0 at the left end, 1 at the right
  TypeItem Type = TypeItem::None;
  engine::Ref<UI::LowriderUIItem> Item;  // none once it was hit
  engine::Vec2 AnchoredPosition;
  float ItemSize = 0;
  bool IsCompleted() const { return Progress >= 1; }
  bool IsPressed(bool left, bool right, bool up, bool down) const;  // throws std::out_of_range for none
};

class LowriderControler : public engine::Component, public IInitializable, public Gameplay::UI::ILowriderGame {
  CLASS(LowriderControler, engine::Component)
 public:
  float CameraMinHorizontAngle = -5, CameraMaxHorizontAngle = 5, CameraMinHeightMultiplier = 0.35f,
        CameraMaxHeightMultiplier = 1.2f, CameraDistanceMultiplier = 1, CameraOffsetY = 0, CameraMinDelayToSwitch = 3,
        CameraMaxDelayToSwitch = 5;
  bool IsPaused = false;

  void Initialize() override;
  bool IsInitialized() const override { return true; }
  bool IsPlaying() const override { return m_IsPlaying; }
  void StartGame() override;
  void EndGame() override;
  void PauseGame(bool hideUI);
  void UnpauseGame(bool ShowUI);

  float Score() const { return m_Score; }
  float Multiplier() const { return m_CurrentMultiplier; }
  ItemData* Pending();                                    // the arrow that the next press is for
  void Press(bool left, bool right, bool up, bool down);  // as the keys do
  float Accuracy(float progress) const;                   // percent
  float BasePoints(float accuracy) const;
  float TargetStart() const { return m_TargetPosition - m_TargetSize; }
  float TargetEnd() const { return m_TargetPosition + m_TargetSize; }

 protected:
  void OnUpdate() override;

 private:
  engine::Task<void> SpawnItems(engine::CancelToken token);
  engine::Task<void> ShowDefaultTargetLater(engine::CancelToken token);
  void CreateScreens();
  void ReadInput();
  void MoveItems(float way);
  void Return(ItemData& item);
  void Hit(ItemData& item);
  void Miss(ItemData& item, bool jump);
  void Jump(TypeItem type);
  void SetMultiplier(float value, bool animate);
  void ShowSeries();
  void ShowTarget(engine::ui::FaceStyle icon);  // for a moment
  void Comment(const std::vector<UniversalString>& texts, int& last, engine::ui::Tint color);
  void KeepBest();
  void FollowPause();
  int SeriesTarget() const;

  float m_MaxSpeedVehicleToPlay = 5;                                              // km/h
  float m_MinSpeedGame = 0.1f, m_MaxSpeedGame = 1, m_SpeedGamePerItem = 0.0001f;  // track lengths a second
  float m_TargetPosition = 0.5f, m_TargetSize = 0.2f;                             // the zone's middle, half its length
  float m_TargetItemSize = 0.53f, m_ItemSize = 0.01f, m_MinDelay = 0.06f, m_MaxDelay = 0.95f;
  engine::Curve m_SeriesTargetCurve;  // hits for the next step, by the multiplier
  float m_MultiplierStep = 0.5f, m_MinMultiplier = 1, m_MaxMultiplier = 5;
  float m_ScoreTier1 = 100, m_ScoreTier2 = 75, m_ScoreTier3 = 50, m_ScoreTier4 = 25;  // by accuracy, the best first
  engine::ui::FaceStyle m_IconTargetDefault, m_IconTargetFail, m_IconTargetWin;
  float m_ShowIconDuring = 0.3f, m_SpeedVehicleSuspension = 0.3f;
  std::vector<UniversalString> m_CommentsWinTexts, m_CommentsFailTexts;
  engine::ui::Tint m_CommentColorWin, m_CommentColorFail;

  bool m_IsPlaying = false, m_IsMobile = false;
  float m_CurrentSpeed = 0, m_Score = 0, m_BestScore = 0, m_SessionBestScore = 0, m_CurrentMultiplier = 0;
  int m_CurrentSeriesCounter = 0;
  int m_LastWinComment = -1, m_LastFailComment = -1;
  std::vector<std::unique_ptr<ItemData>> m_Items;
  engine::CancelSource m_Game, m_PictureCts;
  engine::Connections m_WhilePlaying;
  engine::Ref<UI::LowriderUIItem> m_ItemProtoform;
  engine::Ref<UI::LowriderUiManager> m_Screen;
  engine::Ref<UI::MobileInputPanel> m_Buttons;
  engine::Ref<VehicleLowrider> m_VehicleLowrider;
  engine::Ref<Gameplay::UI::UiManager> m_UiManager;
  engine::Ref<LevelManager> m_LevelManager;
  VehicleManagment::DriverHold m_Hold;
  LowriderCameraController m_Camera;
};

}  // namespace Drav::Gameplay::LowriderGame
