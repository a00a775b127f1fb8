/*
 * Draws debug panels over the live state of the remote configuration, the portal's player, the
 * pause logic, one web audio source and the JSON packer's log. Values are read from those services
 * while a panel draws, so the windows keep little of their own beyond typed text and a focus
 * toggle. Editing widgets get the current value and their result is written back in the same pass.
 * Buttons call straight into the services, so a press acts on the running game.
 */
#include "platform/debug/platform_debug.h"

#include "engine/platform/application.h"
#include "foundation/json_helper.h"
#include "platform/flag_service.h"
#include "platform/game_control.h"
#include "platform/portal/game_sdk.h"
#include "platform/remote_config.h"
#include "platform/yandex_mute.h"

namespace Drav {

using Vandor::Yandex::RemoteConfiguration::RemoteConfigState;
using Web::Audio::WebAudioController;

DESCRIBE(RemoteConfigDebugWindow) { FIELD(m_LogEnabled); }
DESCRIBE(YandexAuthorizationDebugWindow) {}
DESCRIBE(YandexMuteDebugWindow) {}
DESCRIBE(WebAudioSourceDebug) { FIELD(m_WebAudioSourse).Optional(); }
DESCRIBE(JsonPackerDebugWindow) {}

void RemoteConfigDebugWindow::OnCreate() {
  Object().Persist();
  // This can only switch logging on. With the field off, a flag that other code has set stays as
  // it is.
  if (m_LogEnabled) RemoteConfigState::Logging = true;
}
void RemoteConfigDebugWindow::DrawDebug(engine::DebugGui& gui) {
  if (gui.Button("Fetch")) RemoteConfig::Fetch();
  RemoteConfigState::Logging = gui.Toggle("Log", RemoteConfigState::Logging);
  gui.Label("IsInitialized: {}", RemoteConfig::IsInitialized());
  // The lines below dereference Service and Merged, so this return has to stay ahead of them.
  if (!RemoteConfig::IsInitialized()) return;
  gui.Label("Service: {}", RemoteConfigState::Service->Name());
  gui.BeginScroll(200);
  for (const auto& [name, text] : *RemoteConfigState::Merged) gui.Label("{}: {}", name, text);
  gui.EndScroll();
  gui.TextField("key", key);
  gui.TextField("default", defaultValue);
  // The type of the default picks the overload: c_str() selects the one for text, not those for
  // bool and int. The lookup runs only on a press, so the value shown can be older than the key
  // above it.
  if (gui.Button("Get")) value = RemoteConfig::Get(key, defaultValue.c_str());
  gui.Label("key: {} Value: {}", key, value);
}

void YandexAuthorizationDebugWindow::DrawDebug(engine::DebugGui& gui) {
  gui.Label("IsAuth: {}", GameSDK::IsAuthorized);
  gui.Label("IsGuest: {}", GameSDK::IsGuest);
  // The two flags above are static and show without a user; everything below dereferences one.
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
  // This group is what the game and the engine report. The m_ values further down are what
  // YandexMute remembers, so the panel shows where the two part.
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
  appFocus = gui.Toggle("focus", appFocus);
  // The toggle only edits the window's own flag. This press hands it to OnFocus, so both
  // directions can be tried without the window losing focus.
  if (gui.Button("Change focus")) mute.OnFocus(appFocus);
}

void WebAudioSourceDebug::OnCreate() {
  // A source set in the field wins over the one that Get finds. If neither exists it stays null,
  // which DrawDebug has to handle.
  if (!m_WebAudioSourse) m_WebAudioSourse = Get<Web::Audio::WebAudioSource>();
}
void WebAudioSourceDebug::DrawDebug(engine::DebugGui& gui) {
  auto* source = m_WebAudioSourse.get();
  if (!source) return gui.Label("Source: is null");
  gui.Label("Source: {}", source->Id);
  gui.Label(source->clip() ? source->clip()->ToString() : "");
  gui.Label("IsPlaying: {}", source->isPlaying());
  gui.Label("IsPaused: {}", source->isPaused());
  gui.Label("activeSelf: {}", source->Object().ActiveSelf());
  gui.Label("enabled: {}", source->Enabled());
  // Each property is read by the call without an argument and set by the call with one, at every
  // draw, touched or not.
  source->loop(gui.Toggle("Loop", source->loop()));
  source->mute(gui.Toggle("Mute", source->mute()));
  source->is3d(gui.Toggle("is3d", source->is3d()));
  source->minDistance(gui.Slider("minDistance", source->minDistance(), 0.1f, 100));
  source->maxDistance(gui.Slider("maxDistance", source->maxDistance(), 0.1f, 1000));
  source->coneOuterGain(gui.Slider("coneOuterGain", source->coneOuterGain(), 0, 1));
  // In Web Audio's linear model a rolloff factor counts only from 0 to 1, so the slider ends at 1
  // there and at 10 for the other models.
  bool linear = source->distanceModel() == Web::Audio::DistanceModel::Linear;
  source->rolloffFactor(gui.Slider("rolloffFactor", source->rolloffFactor(), 0, linear ? 1 : 10));
  // The caption is the current model and a press steps to the next one, wrapping round: 0, 1, 0.
  if (gui.Button(engine::EnumText(source->panningModel()).data()))
    source->panningModel(Web::Audio::PanningModel((int(source->panningModel()) + 1) % 2));
  // The same with three models: from 2, (2 + 1) % 3 gives 0. The divisor must follow the enum's
  // size, or a new model can't be reached.
  if (gui.Button(engine::EnumText(source->distanceModel()).data()))
    source->distanceModel(Web::Audio::DistanceModel((int(source->distanceModel()) + 1) % 3));
  // The Master values belong to the controller, not to this source; the log status is kept by the
  // source's Id.
  WebAudioController::MasterMute(gui.Toggle("MasterMute", WebAudioController::MasterMute()));
  WebAudioController::MasterPause(gui.Toggle("MasterPause", WebAudioController::MasterPause()));
  WebAudioController::SetLogStatus(source->Id, gui.Toggle("LogStatus", WebAudioController::GetLogStatus(source->Id)));
  WebAudioController::MasterVolume(gui.Slider("MasterVolume", WebAudioController::MasterVolume(), 0, 1));
  source->volume(gui.Slider("Volume", source->volume(), 0, 1));
  source->pitch(gui.Slider("Pitch", source->pitch(), 0.5f, 4));
  if (gui.Button("Play")) source->Play();
  gui.SameLine();
  if (gui.Button("Stop")) source->Stop();
  gui.SameLine();
  if (gui.Button("PlayOneShot")) source->PlayOneShot(source->clip());
  if (gui.Button("Pause")) source->Pause();
  gui.SameLine();
  if (gui.Button("UnPause")) source->UnPause();
  // Keep this last: source is a plain pointer into the object destroyed here.
  if (gui.Button("Destroy AduioSource")) engine::world.Destroy(&source->Object());
}

void JsonPackerDebugWindow::DrawDebug(engine::DebugGui& gui) {
  if (auto* logger = Kelto::Utils::JsonPackerLogger::Instance.get()) gui.Label(logger->Text());
}

}  // namespace Drav
