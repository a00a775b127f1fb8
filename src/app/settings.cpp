#include "app/settings.h"

#include <algorithm>
#include <stdexcept>

#include "app/audio_volume.h"
#include "app/services.h"
#include "data/game_data.h"
#include "engine/input/display.h"
#include "engine/input/input.h"
#include "engine/platform/options.h"
#include "engine/platform/preferences.h"
#include "engine/text/localization.h"
#include "foundation/game_events.h"
#include "foundation/game_settings.h"
#include "foundation/text_helper.h"
#include "records/save_keys.h"

namespace Drav::GameSettings {

using Data::GameData;
using engine::preferences;
using Events::GameEvents;
static constexpr float DEFAULT_VALUE_VOLUME_MASTER = 0.5f;
static constexpr float DEFAULT_VALUE_VOLUME_SOUND = 0.5f;
static constexpr float DEFAULT_VALUE_VOLUME_MUSIC = 0.5f;
static constexpr bool DEFAULT_DISPLAY_PLAYER_NAMES = true;

DESCRIBE(SettingsRestorer) {}

std::string Settings::GetAudioSaveKey(SettingAudioType type) {
  std::string_view name = engine::EnumText(type);
  if (name.empty()) throw std::out_of_range("type");
  return AUDIO_SAVE_KEY + std::string(name);
}
static float DefaultVolume(SettingAudioType type) {
  if (type == SettingAudioType::Master) return DEFAULT_VALUE_VOLUME_MASTER;
  return type == SettingAudioType::Music ? DEFAULT_VALUE_VOLUME_MUSIC : DEFAULT_VALUE_VOLUME_SOUND;
}
float Settings::GetAudioVolume(SettingAudioType type) {
  return preferences.GetFloat(GetAudioSaveKey(type), DefaultVolume(type));
}
void Settings::SetAudioVolume(SettingAudioType type, float volume) {
  preferences.SetFloat(GetAudioSaveKey(type), engine::Clamp01(volume));
  UpdateAudioVolume();
}

static std::string ChannelSaveKey(AudioChannel channel) {
  if (channel > AudioChannel::Channel_1) throw std::out_of_range("channel");
  return GameConstants::SAVE_KEY_SETTINGS_AUDIO_VOLUME + std::to_string(int(channel));
}
float Settings::GetAudioVolume(AudioChannel channel) {
  return preferences.GetFloat(ChannelSaveKey(channel), DEFAULT_VALUE_VOLUME_SOUND);
}
void Settings::SetAudioVolume(float volume, AudioChannel channel) {
  volume = engine::Clamp01(volume);
  preferences.SetFloat(ChannelSaveKey(channel), volume);
  // The one place where the settings reach what is heard.
  engine::audio.ChannelVolume[int(MixerChannel(channel))] = volume;
  if (channel == AudioChannel::Default) engine::audio.ChannelVolume[int(engine::AudioChannel::Interface)] = volume;
  GameEvents::InvokeAudioVolumeChanged(volume, channel);
}
void Settings::UpdateAudioVolume() {
  float master = GetAudioVolume(SettingAudioType::Master);
  SetAudioVolume(master * GetAudioVolume(SettingAudioType::Music), AudioChannel::Channel_1);
  SetAudioVolume(master * GetAudioVolume(SettingAudioType::Sound), AudioChannel::Default);
}

std::string Settings::GetLanguage() { return engine::localization.Current().Name; }
static std::string PlatformLanguage() {
  std::string name = services.PlatformLanguage();
  return name.empty() ? Settings::DEFAULT_LANGUAGE_CODE : LanguageHelper::ToLanguageCode(name);
}
void Settings::SetLanguage(const std::string& languageCode) {
  engine::options.Set("language", "");  // the player's choice ends the option --language
  engine::localization.SetLanguage(languageCode);
  preferences.SetString(LANGUAGE_SAVE_KEY, languageCode);
  preferences.SetString(LANGUAGE_SDK_SAVE_KEY, PlatformLanguage());
}
void Settings::UpdateLanguage() {
  const std::string& asked = engine::options.Text("language");
  if (!asked.empty() && engine::localization.SetLanguage(asked)) return;
  std::string platform = PlatformLanguage(), chosen = preferences.GetString(LANGUAGE_SAVE_KEY);
  bool holds = preferences.GetString(LANGUAGE_SDK_SAVE_KEY) == platform && !chosen.empty();
  SetLanguage(holds ? chosen : platform);
}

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

int Settings::GetMobileInputType() {
  constexpr int count = 3;
  int type = GameData::Current().GetInt(SAVE_KEY_MOBILE_INPUT_TYPE, -1);
  return type >= 0 && type < count ? type : DEFAULT_MOBILE_INPUT_TYPE;
}
int Settings::MobileInputInUse() {
  constexpr int buttons = 0, tilt = 2;
  const int type = GetMobileInputType();
  return type == tilt && engine::input.TiltMissing ? buttons : type;
}
void Settings::SetMobileInputType(int type) {
  engine::input.TiltMissing = false;  // a player who chooses tilt again is asked again whether he allows it
  GameData::Current().SetInt(SAVE_KEY_MOBILE_INPUT_TYPE, type);
  GameEvents::InvokeChangeMobileInput(MobileInputType(type));
}
bool Settings::GetDisplayPlayerNames() {
  return GameData::Current().GetBool(GameConstants::SAVE_KEY_SETTINGS_DISPLAY_PLAYER_NAMES,
                                     DEFAULT_DISPLAY_PLAYER_NAMES);
}
void Settings::SetDisplayPlayerNames(bool display) {
  GameData::Current().SetBool(GameConstants::SAVE_KEY_SETTINGS_DISPLAY_PLAYER_NAMES, display);
  GameEvents::InvokeDisplayPlayerNamesChanged(display);
}

void Settings::RestoreSettingsFromSave() {
  UpdateAudioVolume();
  UpdateLanguage();
  UpdateQualityLevel();
  engine::LogInfo("Settings has been Restored From Save");
}

}  // namespace Drav::GameSettings
