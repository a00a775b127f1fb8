#pragma once
// Build flags of the client, and the package's settings assets. The program may set the platform before anything
// starts.
#include "engine/scene/content.h"

namespace Kiv {

enum class MeasurementSystem : int32_t { KM = 0, Mile = 1 };
ENUM(MeasurementSystem, KM, Mile)

struct C {  // m/s to what players read
  static constexpr float KPHMult = 3.6f, MPHMult = 2.236936f;
};

class GameSettings : public engine::Asset {
  CLASS(GameSettings, engine::Asset)
 public:
  // Touch controls and layouts, also on a desktop that was started with --touch; else keyboard and mouse.
  static bool IsMobilePlatform() { return s_IsMobilePlatform; }
  static void SetMobilePlatform(bool mobile) { s_IsMobilePlatform = mobile; }
  static MeasurementSystem EnumMeasurementSystem() { return MeasurementSystem::KM; }

  // A draft build keeps its saved values apart: a release that is served from a page address with "draft" in it.
  static void InitFlags(bool force = false);
  static inline std::string PageAddress;  // empty for the native program
  static bool IsDraft() { return InitFlags(), m_IsDraft; }
  static bool HavePassToGame() { return true; }
  static bool CheatEnabled() { return InitFlags(), m_CheatEnabled; }
  static void EnableCheatsForTests() { InitFlags(), m_CheatEnabled = true; }  // until the flags are set anew
  static bool LeaderboardUseMockData() { return InitFlags(), m_LeaderboardUseMockData; }
  static bool MetricsUseMockData() { return InitFlags(), m_StatwellUseMockData; }

 private:
  bool m_ReleaseVersion = false;
  static inline bool s_IsMobilePlatform = true;
  static inline bool m_FlagsInited = false, m_IsDraft = false, m_CheatEnabled = false;
  static inline bool m_LeaderboardUseMockData = false, m_StatwellUseMockData = false;
};

class ResourcesSettings : public engine::Asset {
  CLASS(ResourcesSettings, engine::Asset)
 public:
  engine::Ref<engine::SceneObject> TamixMainCamera;  // the camera that a scene without one gets
};

class LayerSettings : public engine::Asset {
  CLASS(LayerSettings, engine::Asset)
 public:
  int ResetCarTrigger = 0;
  uint32_t RoadMask = 0, VehicleMask = 0;
};

class Settings : public engine::Asset {
  CLASS(Settings, engine::Asset)
 public:
  engine::Ref<Kiv::GameSettings> GameSettings;
  engine::Ref<Kiv::ResourcesSettings> ResourcesSettings;
};

struct B {  // the "Settings" asset and those that it refers to; null when content has none
  static Kiv::Settings* Settings();
  static Kiv::GameSettings* GameSettings() { return Settings() ? Settings()->GameSettings.get() : nullptr; }
  static Kiv::ResourcesSettings* ResourcesSettings() {
    return Settings() ? Settings()->ResourcesSettings.get() : nullptr;
  }

 private:
  static inline engine::Ref<Kiv::Settings> _Settings;
};

}  // namespace Kiv
