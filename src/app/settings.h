#pragma once
// The player's settings. What concerns the device stays on it, in the preferences; the touch controls and the names
// over cars go with the player's save. GameEvents tells of changes.
#include <string>

#include "engine/scene/scene.h"

namespace Drav {

enum class AudioChannel : uint8_t { Default = 0, Channel_1 = 1 };  // effects; music and radio
ENUM(AudioChannel, Default, Channel_1)

}  // namespace Drav

namespace Drav::GameSettings {

enum class SettingAudioType : int32_t { Master = 0, Sound = 1, Music = 2 };  // the three sliders
ENUM(SettingAudioType, Master, Sound, Music)

class SettingPanel;

class Settings {
 public:
  static constexpr const char* AUDIO_SAVE_KEY = "AUDIO_VOLUME_";
  static constexpr const char* LANGUAGE_SAVE_KEY = "LANGUAGE_SAVE_KEY";
  static constexpr const char* LANGUAGE_SDK_SAVE_KEY = "LANGUAGE_SDK_SAVE_KEY";
  static constexpr const char* DEFAULT_LANGUAGE_CODE = "en";
  static constexpr const char* SAVE_KEY_SETTINGS_QUALITY_LEVEL = "QUALITY_LEVEL";
  static constexpr const char* SAVE_KEY_SETTINGS_QUALITY_LEVEL_MOBILE = "QUALITY_LEVEL_MOBILE";
  static constexpr int DEFAULT_QUALITY_LEVEL = 2, DEFAULT_QUALITY_LEVEL_MOBILE = 1;
  static constexpr const char* SAVE_KEY_MOBILE_INPUT_TYPE = "MOBILE_INPUT_TYPE";
  static constexpr int DEFAULT_MOBILE_INPUT_TYPE = 0;

  // The first two are for a slider, from 0 to 1. The next two are for the volume that results for a channel.
  static float GetAudioVolume(SettingAudioType type);
  static void SetAudioVolume(SettingAudioType type, float volume);
  static float GetAudioVolume(AudioChannel channel);
  static void SetAudioVolume(float volume, AudioChannel channel);
  static void UpdateAudioVolume();
  static std::string GetAudioSaveKey(SettingAudioType type);

  static std::string GetLanguage();
  static void SetLanguage(const std::string& languageCode);
  static void UpdateLanguage();  // the player's choice, until the platform's own language changes

  static std::string GetQualitySaveKey();
  static int GetDefaultQualityLevel();
  static int MaxQualityLevel();
  static int GetQualityLevel();
  static void SetQualityLevel(int qualityLevel);
  static void UpdateQualityLevel();

  static int GetMobileInputType();
  static int MobileInputInUse();  // buttons if he chose tilt but the device doesn't report it
  static void SetMobileInputType(int type);
  static bool GetDisplayPlayerNames();
  static void SetDisplayPlayerNames(bool display);

  static void RestoreSettingsFromSave();

  // The scene's one settings panel, made when it is first needed. OpenPanelAsync is for the garage.
  static SettingPanel& GetPanelAsync();
  static void OpenPanelAsync();
};

class SettingsRestorer : public engine::Component {
  CLASS(SettingsRestorer, engine::Component)
 protected:
  void OnStart() override { Settings::RestoreSettingsFromSave(); }
};

}  // namespace Drav::GameSettings
