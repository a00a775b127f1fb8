#include "level/lowrider/lowrider_controler.h"

#include <algorithm>
#include <stdexcept>

#include "data/player_data.h"
#include "driver/camera_controller.h"
#include "engine/core/random.h"
#include "engine/input/input.h"
#include "engine/scene/content.h"
#include "engine/text/localization.h"
#include "engine/ui/events.h"
#include "foundation/game_settings.h"
#include "foundation/object_pool_system.h"
#include "foundation/ui/toast.h"
#include "foundation/utility.h"
#include "level/level_manager.h"
#include "level/lowrider/vehicle_lowrider.h"
#include "level/ui/gameplay_ui_events.h"
#include "records/content_addresses.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Gameplay::LowriderGame {

using Gameplay::UI::GameplayUiEvents;
using Gameplay::UI::UiManager;
using VehicleManagment::DriverHold;

DESCRIBE(LowriderControler) {
  FIELDS(m_MaxSpeedVehicleToPlay, m_MinSpeedGame, m_MaxSpeedGame, m_SpeedGamePerItem, m_TargetPosition, m_TargetSize);
  FIELDS(m_TargetItemSize, m_ItemSize, m_MinDelay, m_MaxDelay, m_SeriesTargetCurve, m_MultiplierStep, m_MinMultiplier);
  FIELDS(m_MaxMultiplier, m_ShowIconDuring, m_SpeedVehicleSuspension, m_CommentsWinTexts, m_CommentsFailTexts);
  FIELDS(m_ScoreTier1, m_ScoreTier2, m_ScoreTier3, m_ScoreTier4, m_IconTargetDefault, m_IconTargetFail,
         m_IconTargetWin);
  FIELDS(m_CommentColorWin, m_CommentColorFail, CameraMinHorizontAngle, CameraMaxHorizontAngle,
         CameraMinHeightMultiplier);
  FIELDS(CameraMaxHeightMultiplier, CameraDistanceMultiplier, CameraOffsetY, CameraMinDelayToSwitch,
         CameraMaxDelayToSwitch);
}

static TypeItem RandomType() { return TypeItem(engine::random.Range(1, 5)); }  // Up, Down, Left or Right

bool ItemData::IsPressed(bool left, bool right, bool up, bool down) const {
  switch (Type) {
    case TypeItem::Up: return up;
    case TypeItem::Down: return down;
    case TypeItem::Left: return left;
    case TypeItem::Right: return right;
    case TypeItem::UpLeft: return up && left;
    case TypeItem::UpRight: return up && right;
    case TypeItem::DownLeft: return down && left;
    case TypeItem::DownRight: return down && right;
    default: throw std::out_of_range("an arrow without a direction");
  }
}
float LowriderControler::Accuracy(float progress) const {
  return progress < m_TargetPosition ? Utility::Map(progress, TargetStart() - m_ItemSize, m_TargetPosition, 0, 100)
                                     : Utility::Map(progress, m_TargetPosition, TargetEnd() + m_ItemSize, 100, 0);
}

float LowriderControler::BasePoints(float accuracy) const {
  return accuracy < 25 ? m_ScoreTier4 : accuracy < 50 ? m_ScoreTier3 : accuracy < 75 ? m_ScoreTier2 : m_ScoreTier1;
}
int LowriderControler::SeriesTarget() const {
  return std::max(1, int(std::nearbyint(m_SeriesTargetCurve(m_CurrentMultiplier))));
}

void LowriderControler::Initialize() {
  m_IsMobile = Kiv::GameSettings::IsMobilePlatform();
  m_LevelManager = EntryPoint::Get<LevelManager>();
  m_UiManager = EntryPoint::Get<UiManager>();
}

void LowriderControler::CreateScreens() {
  const engine::Ref arrow = engine::content.FindTemplate(GameConstants::RESOURCE_NAME_LOWRIDER_GAME_ITEM);
  m_ItemProtoform = arrow->Get<UI::LowriderUIItem>();
  m_Screen = engine::content.New<UI::LowriderUiManager>(GameConstants::RESOURCE_NAME_LOWRIDER_GAME_CANVAS, &Object());
  m_Buttons = m_Screen->Object().GetInChildren<UI::MobileInputPanel>();
  if (!m_Buttons && m_IsMobile)
    m_Buttons = engine::content.New<UI::MobileInputPanel>(
        GameConstants::RESOURCE_NAME_LOWRIDER_GAME_CANVAS_MOBILE_INPUT, &Object());
  UI::ViewportPanel& view = *m_Screen->ViewportPanel;
  view.ClearComment();
  view.SetScore("0");
  view.AddListenerButtonExit([this] { EndGame(); });
  view.OnOpenTutorial.Add(this, [this] { FollowPause(); });
  view.OnCloseTutorial.Add(this, [this] { FollowPause(); });
}

void LowriderControler::StartGame() {
  if (m_IsPlaying || !m_LevelManager->SelectedVehicle) return;
  Vehicle& vehicle = *m_LevelManager->SelectedVehicle;
  if (vehicle.CarController->SpeedInHour() >= m_MaxSpeedVehicleToPlay)
    return Toast::Show(engine::FormatText(engine::Translate("key_speed_limit_warning_{0}"), m_MaxSpeedVehicleToPlay));
  CreateScreens();
  m_IsPlaying = true;
  IsPaused = false;
  m_Score = 0;
  m_BestScore = PlayerData::GetLowriderBestScore();
  m_CurrentMultiplier = 0;
  m_CurrentSeriesCounter = 0;
  m_CurrentSpeed = m_MinSpeedGame;

  m_Hold =
      m_LevelManager->Take(DriverHold::Driving | DriverHold::Handbrake | DriverHold::Shortcuts | DriverHold::Camera);
  m_UiManager->CloseInputUi();
  m_UiManager->CLoseMainPanel();
  m_VehicleLowrider = vehicle.Object().Add<VehicleLowrider>();
  m_VehicleLowrider->Initialize(vehicle);

  engine::CancelToken token = m_Game.Restart(LifeToken());
  m_Camera.Initialize(vehicle, *m_LevelManager, *this, token, [this] { return IsPaused; });
  SetMultiplier(m_MinMultiplier, false);
  ShowSeries();
  SpawnItems(token).Detach();
  m_WhilePlaying += GameplayUiEvents::OnPauseEvent.Add(this, &LowriderControler::FollowPause);
  m_WhilePlaying += GameplayUiEvents::OnUnpauseEvent.Add(this, &LowriderControler::FollowPause);
  LowriderEvents::InvokeStartGame();
  m_Screen->ViewportPanel->TargetImage->SetFace(m_IconTargetDefault);
}

void LowriderControler::EndGame() {
  if (!m_IsPlaying) return;
  m_Camera.Dispose();
  m_Hold = {};
  m_Game.Cancel();
  m_WhilePlaying.Clear();
  engine::world.Destroy(m_VehicleLowrider.get());
  m_Items.clear();
  if (m_Buttons) engine::world.Destroy(&m_Buttons->Object());
  engine::world.Destroy(&m_Screen->Object());
  KeepBest();
  m_IsPlaying = false;
  m_UiManager->OpenInputUi();
  m_UiManager->OpenMainPanel();
  LowriderEvents::InvokeCompleteGame();
}

void LowriderControler::FollowPause() {
  if (!m_Screen) return;  // its tutorial closes with it
  IsPaused = m_Screen->ViewportPanel->IsOpenedTutorial() || GameplayUiEvents::IsPaused;
}
void LowriderControler::PauseGame(bool hideUI) {
  if (std::exchange(IsPaused, true) || !hideUI) return;
  if (m_Screen) m_Screen->Close();
  if (m_Buttons) m_Buttons->Close();
}
void LowriderControler::UnpauseGame(bool ShowUI) {
  if (!std::exchange(IsPaused, false) || !ShowUI) return;
  if (m_Screen) m_Screen->Open();
  if (m_Buttons) m_Buttons->Open();
  m_UiManager->CloseInputUi();
}

engine::Task<void> LowriderControler::SpawnItems(engine::CancelToken token) {
  while (!token.Cancelled()) {
    ItemData* item = nullptr;
    for (auto& known : m_Items)
      if (known->Released) item = known.get();
    if (!item) item = m_Items.emplace_back(std::make_unique<ItemData>()).get();
    *item = {};
    item->Type = RandomType();
    item->Item = ObjectPoolSystem::Instantiate(*m_ItemProtoform, m_Screen->ViewportPanel->Content.get());
    item->Item->SetType(item->Type);
    item->Item->SetAnchoredPosition({});  // without a place, it would fill the track
    item->Item->SetSize({});              // until MoveItems shows it

    float gap = m_MaxDelay - (m_MaxDelay - m_MinDelay) * m_CurrentSpeed / m_MaxSpeedGame;
    float change = engine::random.Value();
    gap = std::clamp(gap + (engine::random.Value() * m_MaxDelay > 0.5f ? change : -change), m_MinDelay, m_MaxDelay);
    co_await engine::Until([item, gap] { return item->Progress >= gap || item->Used || item->Released; }, token);
  }
}
void LowriderControler::Return(ItemData& item) {
  ObjectPoolSystem::Disable(item.Item.get());
  item = {};
  item.Released = true;
}

void LowriderControler::OnUpdate() {
  if (!m_IsPlaying) return;
  const engine::ui::KeyArea* owner = engine::ui::events.Owner();
  const bool rests = IsPaused || (owner && !owner->Shared);         // he writes, or answers something
  MoveItems(rests ? 0 : m_CurrentSpeed * engine::loop.Time.Delta);  // also places the arrows during a pause
  if (!rests) ReadInput();
}
void LowriderControler::MoveItems(float way) {
  UI::ViewportPanel& view = *m_Screen->ViewportPanel;
  float width = view.Viewport->Width(), height = view.Viewport->Height(), size = height * m_TargetItemSize;
  view.Target->SetAnchors({{0, 0}, {0, 0}, {0, 0}, {width * TargetStart(), 0}, {2 * width * m_TargetSize, height}});
  for (auto& item : m_Items) {
    if (item->Released) continue;
    if (item->IsCompleted()) {
      Return(*item);
      continue;
    }
    item->Progress += way;
    if (item->Used) continue;
    item->AnchoredPosition = {engine::Clamp01(item->Progress) * width, (height - size) / 2};
    item->ItemSize = size;
    item->Item->SetAnchoredPosition(item->AnchoredPosition);
    item->Item->SetSize({size, size});
    item->InsideTarget = TargetStart() < item->Progress + m_ItemSize && item->Progress - m_ItemSize < TargetEnd();
    if (!item->Failure && item->Progress - m_ItemSize > TargetEnd()) Miss(*item, false);
  }
}

void LowriderControler::ReadInput() {
  auto pressed = [&](engine::Key letter, engine::Key arrow, auto button) {
    bool finger = m_Buttons && ((*m_Buttons).*button)->IsPressedThisFrame;
    return finger || (!m_IsMobile && (engine::input.Pressed(letter) || engine::input.Pressed(arrow)));
  };
  using Panel = UI::MobileInputPanel;
  bool left = pressed(engine::Key::A, engine::Key::Left, &Panel::ButtonLeft);
  bool right = pressed(engine::Key::D, engine::Key::Right, &Panel::ButtonRight);
  bool up = pressed(engine::Key::W, engine::Key::Up, &Panel::ButtonUp);
  bool down = pressed(engine::Key::S, engine::Key::Down, &Panel::ButtonDown);
  if (left || right || up || down) Press(left, right, up, down);
}
ItemData* LowriderControler::Pending() {
  ItemData* pending = nullptr;
  for (auto& item : m_Items)
    if (!item->Used && !item->Failure && !item->Released && (!pending || item->Progress > pending->Progress))
      pending = item.get();
  return pending;
}
void LowriderControler::Press(bool left, bool right, bool up, bool down) {
  ItemData* item = Pending();
  if (!item) {
    SetMultiplier(m_MinMultiplier, true);
    Jump(RandomType());
  } else if (item->InsideTarget && item->IsPressed(left, right, up, down)) {
    Hit(*item);
  } else {
    Miss(*item, true);
    ShowTarget(m_IconTargetFail);
  }
}

void LowriderControler::Hit(ItemData& item) {
  item.Used = true;
  float points = m_CurrentMultiplier * BasePoints(Accuracy(item.Progress));
  m_Score += points;
  KeepBest();
  LowriderEvents::InvokeAddScore(points);
  LowriderEvents::InvokeChangeScore(m_Score);
  m_CurrentSpeed = std::clamp(m_CurrentSpeed + m_SpeedGamePerItem, m_MinSpeedGame, m_MaxSpeedGame);
  if (m_CurrentMultiplier < m_MaxMultiplier && points >= m_ScoreTier3 && ++m_CurrentSeriesCounter >= SeriesTarget()) {
    m_CurrentSeriesCounter = 0;
    SetMultiplier(m_CurrentMultiplier + m_MultiplierStep, true);
  }
  ShowSeries();

  UI::ViewportPanel& view = *m_Screen->ViewportPanel;
  Comment(m_CommentsWinTexts, m_LastWinComment, m_CommentColorWin);
  view.ShowAddedScore(int(points), true);
  view.SetScore(engine::ui::Amount(int64_t(m_Score)));
  // From now on the arrow belongs to its animation: its record may be in use again before that ends.
  auto arrow = std::exchange(item.Item, nullptr);
  arrow->PlayWinAnimation([arrow] { ObjectPoolSystem::Disable(arrow.get()); });
  ShowTarget(m_IconTargetWin);
  Jump(item.Type);
}
void LowriderControler::Miss(ItemData& item, bool jump) {
  item.Failure = true;
  SetMultiplier(m_MinMultiplier, true);
  m_CurrentSeriesCounter = 0;
  ShowSeries();
  Comment(m_CommentsFailTexts, m_LastFailComment, m_CommentColorFail);
  m_Screen->ViewportPanel->ShowAddedScore(0, true);
  item.Item->PlayFailAnimation();
  if (jump) Jump(RandomType());
}
void LowriderControler::Jump(TypeItem type) {
  if (!m_VehicleLowrider) return;  // the car went with its room
  m_VehicleLowrider->Jump(type, m_SpeedVehicleSuspension);
  LowriderEvents::InvokeVehicleJump(type, m_SpeedVehicleSuspension);
}

void LowriderControler::SetMultiplier(float value, bool animate) {
  if (value == m_CurrentMultiplier) return;
  m_CurrentMultiplier = value;
  m_Screen->ViewportPanel->SetMultuplier(engine::FormatText("x{0}", value));
  if (animate) m_Screen->ViewportPanel->PlayAnimation();
}
void LowriderControler::ShowSeries() {
  m_Screen->ViewportPanel->SetProgressBar(float(m_CurrentSeriesCounter) / float(SeriesTarget()));
}
void LowriderControler::Comment(const std::vector<UniversalString>& texts, int& last, engine::ui::Tint color) {
  int count = int(texts.size());
  if (count == 0) return;
  last = last < 0 || count == 1 ? engine::random.Range(0, count) : (last + engine::random.Range(1, count)) % count;
  m_Screen->ViewportPanel->ShowRandomComment(texts[size_t(last)].ToString(), color);
}

void LowriderControler::ShowTarget(engine::ui::FaceStyle icon) {
  m_Screen->ViewportPanel->TargetImage->SetFace(icon);
  ShowDefaultTargetLater(m_PictureCts.Restart(LifeToken())).Detach();
}

engine::Task<void> LowriderControler::ShowDefaultTargetLater(engine::CancelToken token) {
  co_await engine::Delay(m_ShowIconDuring, engine::Clock::Game, token);
  if (m_Screen) m_Screen->ViewportPanel->TargetImage->SetFace(m_IconTargetDefault);
}
void LowriderControler::KeepBest() {
  if (m_Score > m_BestScore) PlayerData::SetLowriderBestScore(m_BestScore = m_Score);
  if (m_Score <= m_SessionBestScore) return;
  m_SessionBestScore = m_Score;
  LowriderEvents::InvokeWriteLeaderboardScore(int(m_SessionBestScore));
}

}  // namespace Drav::Gameplay::LowriderGame
