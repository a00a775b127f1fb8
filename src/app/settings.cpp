#include "app/settings.h"

#include <algorithm>
#include <stdexcept>

#include "app/services.h"
#include "data/game_data.h"
#include "engine/input/display.h"
#include "engine/platform/preferences.h"
#include "engine/render/camera.h"
#include "engine/text/localization.h"
#include "foundation/game_events.h"
#include "foundation/game_settings.h"
#include "foundation/text_helper.h"

namespace Drav::GameSettings {

using Data::GameData;
using engine::preferences;
using Events::GameEvents;

DESCRIBE(AudioVolumeHandler::AudioConfig) { FIELDS(Channel, audioSource); }
DESCRIBE(AudioVolumeHandler) { FIELDS(HadlerVolume, AudioSources); }
DESCRIBE(AudioLatePlayable) { FIELDS(m_AudioSources, m_PlayOnLateInitialize); }
DESCRIBE(CameraDrawDistanceController) {
  FIELD(_camera).Optional();
  FIELD(_distancesByQuality);
}
DESCRIBE(SettingsRestorer) {}

// ---- Volumes ----

std::string Settings::GetAudioSaveKey(SettingAudioType type) {
  std::string_view name = engine::EnumText(type);
  if (name.empty()) throw std::out_of_range("type");
  return AUDIO_SAVE_KEY + std::string(name);
}
float Settings::GetAudioVolume(SettingAudioType type) { return preferences.GetFloat(GetAudioSaveKey(type), 0.5f); }
void Settings::SetAudioVolume(SettingAudioType type, float volume) {
  preferences.SetFloat(GetAudioSaveKey(type), engine::Clamp01(volume));
  UpdateAudioVolume();
}

static std::string ChannelSaveKey(AudioChannel channel) {
  if (channel > AudioChannel::Channel_1) throw std::out_of_range("channel");
  return fmt::format("settings_audio_volume{}", int(channel));
}
float Settings::GetAudioVolume(AudioChannel channel) { return preferences.GetFloat(ChannelSaveKey(channel), 0.5f); }
void Settings::SetAudioVolume(float volume, AudioChannel channel) {
  volume = engine::Clamp01(volume);
  preferences.SetFloat(ChannelSaveKey(channel), volume);
  GameEvents::InvokeAudioVolumeChanged(volume, channel);
}
void Settings::UpdateAudioVolume() {
  float master = GetAudioVolume(SettingAudioType::Master);
  SetAudioVolume(master * GetAudioVolume(SettingAudioType::Music), AudioChannel::Channel_1);
  SetAudioVolume(master * GetAudioVolume(SettingAudioType::Sound), AudioChannel::Default);
}

// ---- Language ----

std::string Settings::GetLanguage() { return engine::localization.Current().Name; }
void Settings::SetLanguage(const std::string& languageCode) {
  engine::localization.SetLanguage(languageCode);
  preferences.SetString(LANGUAGE_SAVE_KEY, languageCode);
}
void Settings::UpdateLanguage() {
  std::string platformName = services.PlatformLanguage();
  std::string platform = platformName.empty() ? DEFAULT_LANGUAGE_CODE : LanguageHelper::ToLanguageCode(platformName);
  std::string chosen = preferences.GetString(LANGUAGE_SAVE_KEY);
  if (preferences.GetString(LANGUAGE_SDK_SAVE_KEY) == platform && !chosen.empty()) {
    SetLanguage(chosen);
    return;
  }
  preferences.SetString(LANGUAGE_SDK_SAVE_KEY, platform);
  SetLanguage(platform);
}

// ---- Quality ----

static bool IsPhone() { return Kiv::GameSettings::IsMobilePlatform(); }
std::string Settings::GetQualitySaveKey() {
  return IsPhone() ? SAVE_KEY_SETTINGS_QUALITY_LEVEL_MOBILE : SAVE_KEY_SETTINGS_QUALITY_LEVEL;
}
int Settings::GetDefaultQualityLevel() { return IsPhone() ? DEFAULT_QUALITY_LEVEL_MOBILE : DEFAULT_QUALITY_LEVEL; }
int Settings::MaxQualityLevel() { return engine::Display::QualityLevels - 1; }
int Settings::GetQualityLevel() {
  return std::clamp(preferences.GetInt(GetQualitySaveKey(), GetDefaultQualityLevel()), 0, MaxQualityLevel());
}
void Settings::SetQualityLevel(int qualityLevel) {
  preferences.SetInt(GetQualitySaveKey(), std::clamp(qualityLevel, 0, MaxQualityLevel()));
  UpdateQualityLevel();
}
void Settings::UpdateQualityLevel() {
  engine::display.QualityLevel = GetQualityLevel();
  GameEvents::InvokeChangeQualityLevel(engine::display.QualityLevel);
}

// ---- What goes with the player's save ----

int Settings::GetMobileInputType() {
  constexpr int count = 3;
  int type = GameData::Current().GetInt(SAVE_KEY_MOBILE_INPUT_TYPE, -1);
  return type >= 0 && type < count ? type : DEFAULT_MOBILE_INPUT_TYPE;
}
void Settings::SetMobileInputType(int type) {
  GameData::Current().SetInt(SAVE_KEY_MOBILE_INPUT_TYPE, type);
  GameEvents::InvokeChangeMobileInput(MobileInputType(type));
}
bool Settings::GetDisplayPlayerNames() { return GameData::Current().GetBool("settings_display_player_names", true); }
void Settings::SetDisplayPlayerNames(bool display) {
  GameData::Current().SetBool("settings_display_player_names", display);
  GameEvents::InvokeDisplayPlayerNamesChanged(display);
}

void Settings::RestoreSettingsFromSave() {
  UpdateAudioVolume();
  UpdateLanguage();
  UpdateQualityLevel();
  engine::LogInfo("Settings has been Restored From Save");
}

// ---- Components ----

void AudioVolumeHandler::OnCreate() {
  GameEvents::OnAudioVolumeChanged.Add(this, &AudioVolumeHandler::Apply);
  for (AudioChannel channel : {AudioChannel::Default, AudioChannel::Channel_1})
    Apply(Settings::GetAudioVolume(channel), channel);
}
void AudioVolumeHandler::Apply(float volume, AudioChannel channel) {
  for (AudioConfig& config : AudioSources)
    if (config.Channel == channel && config.audioSource) config.audioSource->volume(HadlerVolume * volume);
}
void AudioVolumeHandler::AddSource(AudioSourceWrapper& source, AudioChannel channel) {
  source.volume(HadlerVolume * Settings::GetAudioVolume(channel));
  AudioSources.push_back({channel, source});
}

void AudioLatePlayable::InitializeLate() {
  if (!m_PlayOnLateInitialize) return;
  for (auto& source : m_AudioSources)
    if (source) source->Play();
}

void CameraDrawDistanceController::OnEnable() {
  if (!_camera) _camera = Get<engine::Camera>();
  UpdateDrawDistance();
  m_WhileEnabled += GameEvents::OnChangeQualityLevel.Add(this, [this](int level) { UpdateDrawDistance(level); });
}
void CameraDrawDistanceController::UpdateDrawDistance(int qualityLevel) {
  if (!_camera)
    engine::LogError("Error Update Draw Distance!!! Camera is Null!!!");
  else if (qualityLevel < 0 || size_t(qualityLevel) >= _distancesByQuality.size())
    engine::LogError("Error Update Draw Distance!!! Distances By Quality is Null or Out Of Bounds!!!");
  else
    _camera->Far = float(_distancesByQuality[size_t(qualityLevel)]);
}

}  // namespace Drav::GameSettings
