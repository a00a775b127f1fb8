/*
 * Lets the player move elements of the interface and keeps their places in the game's saves.
 * UIPositioningDataManager holds the list of places; elements wait until it is initialized, then
 * take their saved place or the designed one. An editor element follows the finger once it is
 * unpinned, and when dropped it is pushed off the blockers, anchored anew, stored in the manager
 * and written out. After a drop or a reset the manager raises an event on which enabled elements
 * can place themselves again.
 */
#include "app/panels/hud_layout.h"

#include <algorithm>

#include "app/settings.h"
#include "data/game_data.h"
#include "engine/types/document.h"
#include "engine/ui/canvas.h"
#include "foundation/game_settings.h"

namespace Kelto::Json {

DESCRIBE(Vector2Wrapper) { FIELD(v); }

Vector2Wrapper::Vector2Wrapper(engine::Vec2 vector, int digits) {
  // With 2 digits 12.3456 becomes 1234.56, then 1235, then 12.35. A negative count is taken as 0
  // and gives whole numbers.
  double scale = std::pow(10.0, std::max(digits, 0));
  auto round = [scale](float value) { return float(std::nearbyint(value * scale) / scale); };
  SetVector2({round(vector.x), round(vector.y)});
}

}  // namespace Kelto::Json

namespace Kelto::UIPositioningSystem {

using Drav::EntryPoint;
using Drav::Data::GameData;
using engine::Rect;
using engine::Vec2;

namespace {

struct UIPositioningDatas {  // the saved document
  CLASS(UIPositioningDatas, void)
  std::vector<UIPositioningData> ds;
};

// The upright rectangle around it, in pixels of the screen, y up.
Rect GetWorldRect(const engine::ui::RectTransform& rect) {
  auto corners = rect.ScreenCorners();
  Vec2 low = corners[0], high = corners[0];
  for (Vec2 corner : corners) {
    low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
    high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
  }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

}  // namespace

DESCRIBE(UIPositioningDatas) { FIELD(ds); }
DESCRIBE(UIPositioningData) {
  // The short names are the keys of the saved document, so after changing one, earlier saves no
  // longer match.
  FIELD(uniqueID).As("id");
  FIELD(anchoredPosition).As("aP");
  FIELD(minAnchors).As("minA");
  FIELD(maxAnchors).As("maxA");
}
DESCRIBE(UIPositioningDataManager) {}
DESCRIBE(UIPositioningElementBase) {
  FIELD(_uniqueID);
  d.Needs<engine::ui::RectTransform>();
}
DESCRIBE(UIPositioningElementApplier) {}
DESCRIBE(UIPositioningElementEditor) { FIELDS(_setSavedPositionAfterEvent, _instantUnpin, _timeUnpin, _scaleUnpin); }
DESCRIBE(UIPositioningElementBlocker) { d.Needs<engine::ui::RectTransform>(); }
DESCRIBE(UIPositioningMobileSettingsPanel) {
  FIELDS(_panel, _buttons, _steeringWheel, _accelerometer);
  METHOD(ResetLayout);
}

void UIPositioningDataManager::Initialize() {
  LoadData();
  _isMobile = Kiv::GameSettings::IsMobilePlatform();
  // Set last: elements that wait for IsInitialized read the list and the platform right after it.
  _isInitialized = true;
}
// Places for phone and computer share one list and are told apart by this prefix. Callers pass the
// bare id; the stored uniqueID carries the prefix.
std::string UIPositioningDataManager::ModifyID(const std::string& id) const {
  return (_isMobile ? PLATFORM_MOBILE_PREFIX : PLATFORM_PC_PREFIX) + id;
}
bool UIPositioningDataManager::TryGetPositioningData(const std::string& id, UIPositioningData& data) const {
  auto found = std::ranges::find(_datas, ModifyID(id), &UIPositioningData::uniqueID);
  data = found == _datas.end() ? UIPositioningData() : *found;
  return !data.IsNull();
}
void UIPositioningDataManager::SetPositioningData(UIPositioningData data) {
  if (data.IsNull()) return;
  data.uniqueID = ModifyID(data.uniqueID);
  auto known = std::ranges::find(_datas, data.uniqueID, &UIPositioningData::uniqueID);
  if (known == _datas.end())
    _datas.push_back(std::move(data));
  else
    *known = std::move(data);
}
void UIPositioningDataManager::RemovePositioningData(const std::string& id) {
  auto known = std::ranges::find(_datas, ModifyID(id), &UIPositioningData::uniqueID);
  if (known != _datas.end()) _datas.erase(known);
}
// Only the list in memory changes here; the caller has to write it out with SaveData. The event
// lets listening elements return to their designed place.
void UIPositioningDataManager::RemoveAllPositioningDatas(bool onlyPlatform) {
  std::erase_if(_datas, [&](const UIPositioningData& data) {
    return !onlyPlatform || data.IsNull() || data.uniqueID.find(ModifyID("")) != std::string::npos;
  });
  InvokeForceUpdatePositioning();
}

void UIPositioningDataManager::LoadData() {
  std::string text = GameData::Current().GetString(SAVE_KEY, "");
  if (text.empty()) return;
  // Read into a local document, so that a text which fails to parse or convert leaves the places
  // already held untouched.
  UIPositioningDatas document;
  engine::Problem problem;
  auto json = engine::ParseJson(text, &problem);
  if (json && json->IsNull()) return;
  if (json && engine::FromJson(document, *json))
    _datas = std::move(document.ds);
  else
    engine::LogError("Error Load Data - UI Positioning!!! Error: {}",
                     json ? "a value is of another kind" : problem.What);
}
void UIPositioningDataManager::SaveData() const {
  // An empty list is written, too: the document says that nothing was moved.
  std::string text = _datas.empty() ? "{\"ds\":[]}" : engine::Save(UIPositioningDatas{_datas});
  GameData::Current().SetString(SAVE_KEY, text);
}

void UIPositioningDataManager::RegisterBlocker(UIPositioningElementBlocker& blocker) {
  // Unregistering first keeps a blocker from standing in the list twice and sweeps out those that
  // are gone.
  UnregisterBlocker(blocker);
  _registeredBlockers.push_back(blocker);
}
void UIPositioningDataManager::UnregisterBlocker(UIPositioningElementBlocker& blocker) {
  std::erase_if(_registeredBlockers, [&](auto& known) { return !known || known == &blocker; });
}

void UIPositioningElementBase::OnStart() { Initialize().Detach(); }
engine::Task<void> UIPositioningElementBase::Initialize() {
  _manager = EntryPoint::Get<UIPositioningDataManager>();
  if (!_manager) co_return;
  co_await engine::Until([this] { return !_manager || _manager->IsInitialized(); });
  if (!_manager) co_return;
  Rect().RebuildNow();
  Rect().SetPivot({0.5f, 0.5f});  // the middle is what follows a finger, and what a wheel turns about
  // Taken after the pivot is set, since an anchored position is relative to the pivot, and before
  // OnEnable, which may already apply a saved place.
  _designed = Rect().Anchors();
  _inited = true;
  // An OnEnable that came before _inited was set did nothing, so it is made up for here if the
  // element is running.
  if (Running()) OnEnable();
  EndInit();
}
void UIPositioningElementBase::OnEnable() {
  if (!_inited) return;
  _whileEnabled.Clear();
  _whileEnabled += _manager->OnForceUpdatePositioning.Add(this, [this] { OnForceUpdatePositioning(); });
  SetSavedPositioning();
}

static void Place(engine::ui::RectTransform& rect, Vec2 position, Vec2 min, Vec2 max) {
  engine::ui::Anchors anchors = rect.Anchors();
  anchors.Min = min;
  anchors.Max = max;
  anchors.Position = position;
  rect.SetAnchors(anchors);
  rect.RebuildNow();  // the callers measure it next
}
void UIPositioningElementBase::SetSavedPositioning() {
  UIPositioningData data;
  if (!_manager || !_manager->TryGetPositioningData(_uniqueID, data)) return SetDefaultPositioning();
  Place(Rect(), data.anchoredPosition.ToVector2(), data.minAnchors.ToVector2(), data.maxAnchors.ToVector2());
}
void UIPositioningElementBase::SetDefaultPositioning() {
  if (_designed) Place(Rect(), _designed->Position, _designed->Min, _designed->Max);
}
bool UIPositioningElementBase::GetSavedPositioningData() const {
  UIPositioningData data;
  return _manager && _manager->TryGetPositioningData(_uniqueID, data);
}

void UIPositioningElementBase::SaveCurrentPositioningData() {
  engine::ui::Anchors anchors = Rect().Anchors();
  if (_manager)
    _manager->SetPositioningData({_uniqueID, Json::Vector2Wrapper(anchors.Position), Json::Vector2Wrapper(anchors.Min),
                                  Json::Vector2Wrapper(anchors.Max)});
}
void UIPositioningElementBase::RemovePositioningData() {
  if (_manager) _manager->RemovePositioningData(_uniqueID);
}

void UIPositioningElementEditor::EndInit() {
  _defaultScale = Rect().Scale();
  SetIsUnpinning(false);
}
void UIPositioningElementEditor::OnDisable() {
  UIPositioningElementBase::OnDisable();
  Pin();
}
void UIPositioningElementEditor::OnForceUpdatePositioning() {
  if (_setSavedPositionAfterEvent) SetSavedPositioning();
}

bool UIPositioningElementEditor::OnPointer(const engine::ui::PointerEvent& event) {
  using Kind = engine::ui::PointerEvent::Kind;
  switch (event.What) {
    case Kind::Down: Unpin(); return true;
    case Kind::Up:  // also sent when a drag begins
      // A tap ends here: it stops the hold and, with no drag position noted, moves nothing.
      if (!_dragging) Pin();
      return true;
    case Kind::BeginDrag: OnBeginDrag(event.Screen); return true;
    case Kind::Drag: ApplyPosition(event.Screen, false, false); return true;
    case Kind::EndDrag: OnEndDrag(event.Screen); return true;
    default: return false;
  }
}

void UIPositioningElementEditor::OnBeginDrag(Vec2 pointer) {
  _dragging = true;
  ApplyPosition(pointer, false, false);
}

void UIPositioningElementEditor::OnEndDrag(Vec2 pointer) {
  _dragging = false;
  _lastDragPosition = pointer;
  Pin();  // drops it, at its own size again
  // Zero stands for no drag. Left in place, the old position would count as dragged at the next
  // long press, and the element would jump there.
  _lastDragPosition = {};
}

void UIPositioningElementEditor::Unpin() {
  if (_instantUnpin)
    SetIsUnpinning(true);
  else
    HoldToUnpin(_ctsUnpin.Restart()).Detach();
}
void UIPositioningElementEditor::Pin() {
  _ctsUnpin.Cancel();
  SetIsUnpinning(false);
}
// With _timeUnpin 1 and frames of 0.25 seconds the progress goes 0.25, 0.5, 0.75, 1, and the
// fourth step unpins. The first step is taken at once, before a frame is awaited. Pin cancels the
// token, so a shorter press ends the loop at its await.
engine::Task<void> UIPositioningElementEditor::HoldToUnpin(engine::CancelToken token) {
  for (float time = 0; !_isUnpinning;) {
    time += engine::loop.Time.Delta;
    SetProgressUnpin(std::min(time / _timeUnpin, 1.f));
    if (_progressUnpin >= 1) co_return SetIsUnpinning(true);
    co_await engine::NextFrame(token);
  }
}

void UIPositioningElementEditor::SetIsUnpinning(bool unpinning) {
  if (!_inited || !Get<engine::ui::RectTransform>()) return;  // none: it is being destroyed
  // The order matters. The element gets its own size back before it is dropped, so that the
  // restrictions measure the real rectangle. The drop comes while _isUnpinning is still true,
  // since ApplyPosition returns early otherwise, and the jump after a long press comes once it has
  // become true.
  Rect().SetScale(unpinning ? _defaultScale * _scaleUnpin : _defaultScale);
  bool dragged = Length(_lastDragPosition) > 1;
  if (_isUnpinning && !unpinning && dragged) ApplyPosition(_lastDragPosition, true, true);  // it is dropped
  _isUnpinning = unpinning;
  // After a long press it jumps to the finger, which may have moved meanwhile.
  if (unpinning && _progressUnpin == 1 && dragged) ApplyPosition(_lastDragPosition, false, false);
  _progressUnpin = 0;
}

void UIPositioningElementEditor::ApplyPosition(Vec2 position, bool considerRestrictions, bool needSave) {
  // Noted even while pinned: a finger that moves during the hold tells the later jump where to go.
  _lastDragPosition = position;
  if (!_manager || !_isUnpinning) return;
  Rect().SetScreenPosition(position);
  if (considerRestrictions) ApplyRestrictions();
  if (!needSave) return;
  RecalculateAnchors();
  SaveCurrentPositioningData();
  _manager->InvokeForceUpdatePositioning();
  _manager->SaveData();
}

engine::Rect UIPositioningElementEditor::CanvasRect() const {
  engine::ui::Canvas* canvas = Rect().Canvas();
  if (!canvas) return {};
  // The canvas counts y downwards and the screen upwards, so the bottom right corner gives the
  // lower y. A canvas that fills a screen of 1920 by 1080 has topLeft (0, 1080) and bottomRight
  // (1920, 0), which gives {0, 0, 1920, 1080}.
  Vec2 topLeft = canvas->ToScreen({}), bottomRight = canvas->ToScreen(canvas->Size());
  return {topLeft.x, bottomRight.y, bottomRight.x - topLeft.x, topLeft.y - bottomRight.y};
}

// Keeps the element on the canvas, clear of a notch and the home bar, and off the blockers, by pushing it away from
// each; every other pass tries the other side. Where nothing helps it goes back.
void UIPositioningElementEditor::ApplyRestrictions() {
  engine::Rect canvas = CanvasRect();
  if (canvas.width <= 0) return;
  // A notch is on the other side once the player turns his phone round.
  const engine::ui::Edges& covered = engine::ui::screenCutouts;
  // The larger cutout is kept clear on both sides: with 90 on the left, 0 on the right and a width
  // of 2000, x runs from 90 to 1910.
  const float side = std::max(covered.Left, covered.Right);
  canvas = {side, covered.Bottom, canvas.width - 2 * side, canvas.height - covered.Top - covered.Bottom};
  auto move = [this](Vec2 way) { Rect().SetScreenPosition(Rect().ScreenPosition() + way); };
  // Clearing one blocker may push the element into another or off the canvas, so the passes repeat
  // until nothing moves. The limit ends a push to and fro where there is no room.
  for (int pass = 0; pass < 20; ++pass) {
    engine::Rect own = GetWorldRect(Rect());
    Vec2 inward;
    if (canvas.x > own.x) inward.x += canvas.x - own.x;
    if (own.Max().x > canvas.Max().x) inward.x -= own.Max().x - canvas.Max().x;
    if (own.y < canvas.y) inward.y += canvas.y - own.y;
    if (own.Max().y > canvas.Max().y) inward.y -= own.Max().y - canvas.Max().y;
    bool moved = inward != Vec2{};
    if (moved) move(inward);

    for (auto& blocker : _manager->GetBlockers()) {
      if (!blocker || !blocker->Object().ActiveSelf() || &blocker->Object() == &Object()) continue;
      engine::Rect other = GetWorldRect(blocker->ThisRectTransform());
      own = GetWorldRect(Rect());
      if (!own.Overlaps(other)) continue;
      // The push goes along the axis with the smaller overlap. An element from x 0 to 100 against
      // a blocker from 80 to 180, overlapping by 50 in y, has overX 20, and its centre 50 is less
      // than 130, so on an even pass it moves by -20 and the two just touch.
      float overX = std::min(own.Max().x, other.Max().x) - std::max(own.x, other.x);
      float overY = std::min(own.Max().y, other.Max().y) - std::max(own.y, other.y);
      bool alongX = overX < overY;
      bool below = alongX ? own.Center().x < other.Center().x : own.Center().y < other.Center().y;
      float way = (below ? -1.f : 1.f) * (pass % 2 ? -1.f : 1.f);
      move(alongX ? Vec2{way * overX, 0} : Vec2{0, way * overY});
      moved = true;
    }
    if (!moved) break;
  }
  if (!IsAllowed(canvas)) SetSavedPositioning();
}
bool UIPositioningElementEditor::IsAllowed(const engine::Rect& canvas) const {
  engine::Rect own = GetWorldRect(Rect());
  constexpr float rounding = 0.01f;  // pixels
  if (own.x < canvas.x - rounding || own.y < canvas.y - rounding || own.Max().x > canvas.Max().x + rounding ||
      own.Max().y > canvas.Max().y + rounding)
    return false;
  // The element is shrunk by the margin, so that one which just touches a blocker after a push
  // does not count as overlapping.
  own = {own.x + rounding, own.y + rounding, own.width - 2 * rounding, own.height - 2 * rounding};
  return std::ranges::none_of(_manager->GetBlockers(), [&](auto& blocker) {
    return blocker && &blocker->Object() != &Object() && own.Overlaps(GetWorldRect(blocker->ThisRectTransform()));
  });
}

// Anchors it to the nearest corner, edge or the middle, so that it stays there on another screen.
void UIPositioningElementEditor::RecalculateAnchors() {
  const engine::Rect canvas = CanvasRect();
  if (canvas.width <= 0) return;
  Vec2 position = Rect().ScreenPosition();
  auto nearest = [](float part) { return part < 0.33f ? 0.f : part < 0.66f ? 0.5f : 1.f; };
  // On a canvas of 1920 by 1080 the position (1800, 100) gives the parts 0.94 and 0.09, so the
  // anchor is (1, 0), the bottom right corner.
  Vec2 anchor{nearest(position.x / canvas.width), nearest(position.y / canvas.height)};
  engine::ui::Anchors anchors = Rect().Anchors();
  anchors.Min = anchors.Max = anchor;
  Rect().SetAnchors(anchors);
  Rect().RebuildNow();
  Rect().SetScreenPosition(position);
}

void UIPositioningElementBlocker::OnStart() { Initialize().Detach(); }
engine::Task<void> UIPositioningElementBlocker::Initialize() {
  engine::Ref<UIPositioningDataManager> manager = EntryPoint::Get<UIPositioningDataManager>();
  if (!manager) co_return;
  // Waits on its own copy of the Ref. The member is set only when the manager is ready, and until
  // then RegisterBlocker does nothing.
  co_await engine::Until([manager] { return !manager || manager->IsInitialized(); });
  _manager = manager;
  if (Running()) RegisterBlocker();
}
void UIPositioningElementBlocker::RegisterBlocker() {
  if (_manager) _manager->RegisterBlocker(*this);
}
void UIPositioningElementBlocker::UnregisterBlocker() {
  if (_manager) _manager->UnregisterBlocker(*this);
}

Drav::UI::BasePanel& UIPositioningMobileSettingsPanel::Open() {
  // At most one group of controls shows; for a value other than 0, 1 or 2 all three are hidden.
  int steering = Drav::GameSettings::Settings::MobileInputInUse();
  _buttons->SetActive(steering == 0);
  _steeringWheel->SetActive(steering == 1);
  _accelerometer->SetActive(steering == 2);
  _panel->SetActive(true);
  return *this;
}
void UIPositioningMobileSettingsPanel::Close() { _panel->SetActive(false); }
void UIPositioningMobileSettingsPanel::ResetLayout() {
  auto* manager = EntryPoint::Get<UIPositioningDataManager>();
  if (!manager) return;
  // Passing false clears the places of both platforms, not just of the one in use.
  manager->RemoveAllPositioningDatas(false);
  manager->SaveData();
}

}  // namespace Kelto::UIPositioningSystem
