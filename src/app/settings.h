#pragma once
// The player's settings. What concerns the device stays on it, in the preferences; the touch controls and the names
// over cars go with the player's save. GameEvents tells of changes.
#include <string>

#include "app/entry_point.h"
#include "foundation/audio/audio_wrapper.h"

namespace engine {
class Camera;
}

namespace Drav {

enum class AudioChannel : uint8_t { Default = 0, Channel_1 = 1 };  // effects; music and radio
ENUM(AudioChannel, Default, Channel_1)

}  // namespace Drav

namespace Drav::GameSettings {

enum class SettingAudioType : int32_t { Master = 0, Sound = 1, Music = 2 };  // the three sliders
ENUM(SettingAudioType, Master, Sound, Music)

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

  // A slider, 0 to 1; and what comes out of it for a channel.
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
  static void SetMobileInputType(int type);
  static bool GetDisplayPlayerNames();
  static void SetDisplayPlayerNames(bool display);

  static void RestoreSettingsFromSave();
};

// Keeps the volume of a scene's sound sources in step with the settings.
class AudioVolumeHandler : public engine::Component {
  CLASS(AudioVolumeHandler, engine::Component)
 public:
  struct AudioConfig {
    CLASS(AudioConfig, void)
    AudioChannel Channel = AudioChannel::Default;
    engine::Ref<AudioSourceWrapper> audioSource;
  };
  float HadlerVolume = 1;
  void AddSource(AudioSourceWrapper& source, AudioChannel channel);

 protected:
  void OnCreate() override;

 private:
  void Apply(float volume, AudioChannel channel);
  std::vector<AudioConfig> AudioSources;
};

// Starts sounds when all managers of the scene are ready.
class AudioLatePlayable : public engine::Component, public IInitializableLate {
  CLASS(AudioLatePlayable, engine::Component)
 public:
  void InitializeLate() override;
  bool IsInitialized() const override { return true; }

 private:
  std::vector<engine::Ref<AudioSourceWrapper>> m_AudioSources;
  bool m_PlayOnLateInitialize = true;
};

// How far a camera sees at each quality level.
class CameraDrawDistanceController : public engine::Component {
  CLASS(CameraDrawDistanceController, engine::Component)
 public:
  void UpdateDrawDistance() { UpdateDrawDistance(Settings::GetQualityLevel()); }
  void UpdateDrawDistance(int qualityLevel);

 protected:
  void OnEnable() override;
  void OnDisable() override { m_WhileEnabled.Clear(); }

 private:
  engine::Ref<engine::Camera> _camera;
  std::vector<int> _distancesByQuality;
  engine::Connections m_WhileEnabled;
};

class SettingsRestorer : public engine::Component {
  CLASS(SettingsRestorer, engine::Component)
 protected:
  void OnStart() override { Settings::RestoreSettingsFromSave(); }
};

}  // namespace Drav::GameSettings
