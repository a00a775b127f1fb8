/*
 * Small interface components that each do one job on their own object, sharing nothing but the
 * FormatOne helper, which puts a single value into a text pattern. Most act when their object is
 * created, started or enabled, while the sprite scaler at the end works only when its methods are
 * called. Where a component waits across frames or listens to an event, its references are tested
 * again before use.
 */
#include "foundation/ui/small_components.h"

#include "engine/platform/application.h"
#include "engine/text/localization.h"
#include "foundation/game_settings.h"
#include "foundation/ui/device_helpers.h"

namespace Kelto::Utils {

DESCRIBE(ButtonUserID) { FIELDS(_textUserID, _formatUserID); }
DESCRIBE(ImageSpriteAnimator) { FIELDS(_image, _sprites, _delayBetweenChange); }
DESCRIBE(LayoutGroupAutoUpdater) { FIELDS(_layoutGroup); }
DESCRIBE(PlatformRectAdjuster::RectData) {
  FIELDS(anchoredPosition, sizeDelta, anchorMin, anchorMax, pivot, rotation, scale);
}
DESCRIBE(PlatformRectAdjuster) { FIELDS(_rectTransform, _rectDataPC, _rectDataMobile); }
DESCRIBE(GameVersionAutoText) { FIELDS(_text, _versionText); }
DESCRIBE(SpriteAutoResizer) {
  FIELD(_targetSize);
  d.Needs<engine::SpriteRenderer>();
}

static std::string FormatOne(const UniversalString& text, const std::string& value) {
  const engine::FormatValue values[] = {value};
  return text.FormatWithArgs(values);
}

void ButtonUserID::OnEnable() { UpdateTextUserID(); }
void ButtonUserID::OnStart() {
  _inited = true;
  if (auto* button = Get<engine::ui::Button>()) button->OnClick.Add(this, &ButtonUserID::CopyUserID);
  PublicUserId::OnKnown.Add(this, [this](const std::string& id) {
    _userID = id;
    UpdateTextUserID();
  });
  // Shows the pattern even while no id is known, with _userID still empty; the handler above fills
  // it in when one arrives. Calls made before _inited is set show nothing.
  UpdateTextUserID();
}
void ButtonUserID::UpdateTextUserID() {
  if (_inited && _textUserID) _textUserID->Show(FormatOne(_formatUserID, _userID));
}
void ButtonUserID::CopyUserID() { ClipboardCopy::CopyToBuffer(_userID); }

void ImageSpriteAnimator::StartAnimation() {
  engine::CancelToken token = _cts.Restart();
  // An empty list must not reach Animate, which indexes _sprites and takes a remainder by its
  // size.
  if (_image && !_sprites.empty()) Animate(token).Detach();
}
engine::Task<void> ImageSpriteAnimator::Animate(engine::CancelToken token) {
  while (_image) {
    _image->Show(_sprites[_currentIndexSprite]);
    co_await engine::Delay(_delayBetweenChange, engine::Clock::Game, token);
    co_await engine::NextFrame(token);
    // Wraps round: with 3 sprites, index 2 is followed by (2 + 1) % 3 = 0. The index moves only
    // after both waits, so a run stopped while waiting resumes with the same picture.
    _currentIndexSprite = (_currentIndexSprite + 1) % _sprites.size();
  }
}

void LayoutGroupAutoUpdater::OnEnable() {
  m_WhileEnabled += engine::localization.OnLanguageChanged.Add([this] { UpdateLayoutGroup().Detach(); });
  UpdateLayoutGroup().Detach();
}
// Rebuilds two frames later, which gives other handlers of the same language change time to put in
// their texts. The rectangle may go in the meantime, hence the second test.
engine::Task<void> LayoutGroupAutoUpdater::UpdateLayoutGroup() {
  if (!_layoutGroup) co_return;
  co_await engine::Frames(2);
  if (_layoutGroup) _layoutGroup->RebuildNow();
}

void PlatformRectAdjuster::OnCreate() {
  (Kiv::GameSettings::IsMobilePlatform() ? _rectDataMobile : _rectDataPC).Apply(_rectTransform.get());
}
void PlatformRectAdjuster::RectData::Apply(engine::ui::RectTransform* rect) const {
  if (!rect) {
    engine::LogError("RectTransform is Null!!! Cant Apply RectData!!!");
    return;
  }
  rect->SetAnchors({anchorMin, anchorMax, pivot, anchoredPosition, sizeDelta});
  rect->SetTurn(rotation);
  rect->SetScale({scale.x, scale.y});
}
void PlatformRectAdjuster::RectData::Record(const engine::ui::RectTransform* rect) {
  if (!rect) {
    engine::LogError("RectTransform is Null!!! Cant Record RectData!!!");
    return;
  }
  engine::ui::Anchors anchors = rect->Anchors();
  anchoredPosition = anchors.Position;
  sizeDelta = anchors.Size;
  anchorMin = anchors.Min;
  anchorMax = anchors.Max;
  pivot = anchors.Pivot;
  rotation = engine::Repeat(rect->Turn(), 360);
  // Only x and y are read from the rectangle, so z is filled with 1; Apply ignores it.
  scale = {rect->Scale().x, rect->Scale().y, 1};
}

void GameVersionAutoText::OnEnable() {
  if (_text) _text->Show(FormatOne(_versionText, engine::application.Version()));
}

void SpriteAutoResizer::SetSprite(const std::string& texture) {
  if (auto* sprite = Get<engine::SpriteRenderer>()) sprite->Texture = texture;
  AutoResize();
}
void SpriteAutoResizer::AutoResize() {
  auto* sprite = Get<engine::SpriteRenderer>();
  // A size of zero can't be divided by, so the scale then stays as it was.
  if (!sprite || sprite->Size.x <= 0 || sprite->Size.y <= 0) return;
  float z = Object().LocalScale().z;
  // Each axis is scaled by itself, so proportions aren't kept: a 4 by 2 sprite with a 1 by 1
  // target gets 0.25 and 0.5.
  Object().SetLocalScale({_targetSize.x / sprite->Size.x, _targetSize.y / sprite->Size.y, z});
}

}  // namespace Kelto::Utils
