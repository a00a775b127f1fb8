/*
 * Draws debug windows for the remote settings, the signed-in user, the muting of the game and one
 * sound source. They read the live state of the services when they draw, and keep little
 * themselves: the texts of a query, a focus flag and the source under inspection. A toggle or
 * slider returns the value to use, which is written back in the same call, touched or not. Buttons
 * act at once, in the middle of the drawing.
 */
#include "app/debug/platform_debug.h"

#include "app/portal/game_sdk.h"
#include "engine/platform/application.h"
#include "platform/bridge/flag_service.h"
#include "platform/bridge/remote_config.h"
#include "platform/game_control.h"
#include "platform/yandex_mute.h"

namespace Drav {

using Vandor::Yandex::RemoteConfiguration::RemoteConfigState;
using Web::Audio::WebAudioController;

DESCRIBE(RemoteConfigDebugWindow) { FIELD(m_LogEnabled); }
DESCRIBE(YandexAuthorizationDebugWindow) {}
DESCRIBE(YandexMuteDebugWindow) {}
// Optional, because OnCreate looks for a source when the scene names none.
DESCRIBE(WebAudioSourceDebug) { FIELD(m_WebAudioSourse).Optional(); }

void RemoteConfigDebugWindow::OnCreate() {
  Object().Persist();
  // Only switches logging on. With m_LogEnabled off, the switch stays as other code left it.
  if (m_LogEnabled) RemoteConfigState::Logging = true;
}
void RemoteConfigDebugWindow::DrawDebug(engine::DebugGui& gui) {
  if (gui.Button("Fetch")) RemoteConfig::Fetch();
  RemoteConfigState::Logging = gui.Toggle("Log", RemoteConfigState::Logging);
  gui.Label("IsInitialized: {}", RemoteConfig::IsInitialized());
  // Service and Merged are dereferenced below, so nothing after this line may run before the
  // settings are there. Fetch and the log toggle stand above it and work earlier.
  if (!RemoteConfig::IsInitialized()) return;
  gui.Label("Service: {}", RemoteConfigState::Service->Name());
  gui.BeginScroll(200);
  for (const auto& [name, text] : *RemoteConfigState::Merged) gui.Label("{}: {}", name, text);
  gui.EndScroll();
  gui.TextField("key", key);
  gui.TextField("default", defaultValue);
  // The answer stays in a field, because the button reports a press for one drawing only while the
  // label below is drawn each time.
  if (gui.Button("Get")) value = RemoteConfig::Get(key, defaultValue.c_str());
  gui.Label("key: {} Value: {}", key, value);
}

void YandexAuthorizationDebugWindow::DrawDebug(engine::DebugGui& gui) {
  gui.Label("IsAuth: {}", GameSDK::IsAuthorized);
  gui.Label("IsGuest: {}", GameSDK::IsGuest);
  // Without a user there is nothing to dereference, so the window ends here; the two flags above
  // don't need one.
  if (!GameSDK::CurrentUser) return gui.Label("CurrentUser: is null");
  const auto& user = *GameSDK::CurrentUser;
  gui.Label("IsLite: {}", user.IsLite);
  gui.Label("UniqueID: {}...", user.UniqueID.substr(0, 6));  // the whole id is as good as a password
  gui.Label("Name: {}", user.Name);
  gui.Label("PhotoUrl: {}", user.PhotoUrl);
  gui.Label("PlayingStatus: {}", engine::EnumText(user.PlayingStatus));
}

void YandexMuteDebugWindow::DrawDebug(engine::DebugGui& gui) {
  YandexMute& mute = YandexMute::Instance();
  gui.Label("MuteValue: {}", WebAudioController::MasterMute());
  gui.Label("PauseValue: {}", GameControl::IsTimePaused());
  gui.Label("HasFocus Application: {}", engine::application.Focused());
  gui.Space();
  gui.Label("m_CanControll: {}", mute.m_CanControll);
  gui.Label("m_InPause: {}", mute.IsPaused());
  gui.Label("m_PausedIsMe: {}", mute.m_PausedIsMe);
  gui.Space();
  gui.Label("m_PreviousPauseValue: {}", mute.m_PreviousPauseValue);
  if (gui.Button("PauseGame")) mute.PauseGame();
  if (gui.Button("UnpauseGame")) mute.UnpauseGame();
  if (gui.Button("DontControll")) mute.DontControll();
  // The toggle only remembers the wanted focus. YandexMute hears of it when the button below is
  // pressed, so the same focus can be sent twice in a row.
  appFocus = gui.Toggle("focus", appFocus);
  if (gui.Button("Change focus")) mute.OnFocus(appFocus);
}

void WebAudioSourceDebug::OnCreate() {
  // A source set in the scene takes precedence over the one found here. If neither exists,
  // DrawDebug says so and stops.
  if (!m_WebAudioSourse) m_WebAudioSourse = Get<Web::Audio::WebAudioSource>();
}
void WebAudioSourceDebug::DrawDebug(engine::DebugGui& gui) {
  auto* source = m_WebAudioSourse.get();
  if (!source) return gui.Label("Source: is null");
  gui.Label("Source: {}", source->Id);
  gui.Label(source->clip() ? source->clip()->ToString() : "");
  gui.Label("Mute: {}", source->mute());
  gui.Label("Loop: {}", source->loop());
  gui.Label("IsPlaying: {}", source->isPlaying());
  gui.Label("IsPaused: {}", source->isPaused());
  gui.Label("activeSelf: {}", source->Object().ActiveSelf());
  gui.Label("enabled: {}", source->Enabled());
  source->loop(gui.Toggle("Loop:", source->loop()));
  source->mute(gui.Toggle("Mute:", source->mute()));
  source->is3d(gui.Toggle("is3d:", source->is3d()));

  using namespace Web::Audio;
  using Limits = AudioConstants;
  // A slider up to the largest number would have no usable place on it, so its end moves on with the value.
  auto slider = [&gui](const char* label, float value, float min, float max) {
    // A value of 3 gives an end of 10, and a value of 20 gives 40, unless max is lower. The value
    // is clamped first and the callers write the result back, so merely drawing the window pulls a
    // setting into its range.
    return gui.Slider(label, std::clamp(value, min, max), min, std::min(max, std::max(10.f, value * 2)));
  };
  // Picked by the number of the distance model, so the order must follow DistanceModel, and a
  // further model needs an entry here as well as a larger divisor at its button below.
  constexpr float steepest[] = {Limits::MAX_ROLLOFF_FACTOR_WITH_LINEAR, Limits::MAX_ROLLOFF_FACTOR_WITH_INVERSE,
                                Limits::MAX_ROLLOFF_FACTOR_WITH_EXPONENTIAL};
  source->minDistance(
      slider("minDistance:", source->minDistance(), Limits::MIN_MIN_DISTANCE, Limits::MAX_MIN_DISTANCE));
  source->maxDistance(
      slider("maxDistance:", source->maxDistance(), Limits::MIN_MAX_DISTANCE, Limits::MAX_MAX_DISTANCE));
  source->coneOuterGain(
      slider("coneOuterGain:", source->coneOuterGain(), Limits::MIN_CONE_OUTER_GAIN, Limits::MAX_CONE_OUTER_GAIN));
  source->rolloffFactor(slider("rolloffFactor:", source->rolloffFactor(), Limits::MIN_ROLLOFF_FACTOR,
                               steepest[size_t(source->distanceModel())]));
  // Each press moves to the next model and wraps round: 0, 1, then 0 again. The distance model
  // below runs 0, 1, 2, 0 in the same way; its new limit for rolloffFactor applies from the next
  // drawing.
  if (gui.Button(PenningModelExtensions::ToString(source->panningModel())))
    source->panningModel(PanningModel((int(source->panningModel()) + 1) % 2));
  if (gui.Button(DistanceModelExtensions::ToString(source->distanceModel())))
    source->distanceModel(DistanceModel((int(source->distanceModel()) + 1) % 3));
  // The master settings belong to WebAudioController and not to this source, whereas the log
  // status is kept under the source's Id.
  WebAudioController::MasterMute(gui.Toggle("MasterMute:", WebAudioController::MasterMute()));
  WebAudioController::MasterPause(gui.Toggle("MasterPause:", WebAudioController::MasterPause()));
  WebAudioController::SetLogStatus(source->Id, gui.Toggle("LogStatus:", WebAudioController::GetLogStatus(source->Id)));
  WebAudioController::MasterVolume(
      slider("MasterVolume:", WebAudioController::MasterVolume(), Limits::MIN_VOLUME, Limits::MAX_VOLUME));
  source->volume(slider("Volume:", source->volume(), Limits::MIN_VOLUME, Limits::MAX_VOLUME));
  source->pitch(slider("Pitch:", source->pitch(), Limits::MIN_PITCH, Limits::MAX_PITCH));

  if (gui.Button("Play")) source->Play();
  gui.SameLine();
  if (gui.Button("Stop")) source->Stop();
  gui.SameLine();
  if (gui.Button("PlayOneShot")) source->PlayOneShot(source->clip());
  if (gui.Button("Pause")) source->Pause();
  gui.SameLine();
  if (gui.Button("UnPause")) source->UnPause();
  if (gui.Button("enable")) source->SetEnabled(true);
  gui.SameLine();
  if (gui.Button("disable")) source->SetEnabled(false);
  if (gui.Button("GO enable")) source->Object().SetActive(true);
  gui.SameLine();
  if (gui.Button("GO disable")) source->Object().SetActive(false);
  // Hands over the whole object that holds the source, not just the component. It stays the last
  // control, so that nothing in this drawing uses the source afterwards.
  if (gui.Button("Destroy AduioSource")) engine::world.Destroy(&source->Object());
}

}  // namespace Drav
