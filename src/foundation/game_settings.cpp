#include "foundation/game_settings.h"

namespace Kiv {

DESCRIBE(GameSettings) { FIELD(m_ReleaseVersion); }
DESCRIBE(ResourcesSettings) { FIELD(TamixMainCamera).Optional(); }
DESCRIBE(LayerSettings) { FIELDS(ResetCarTrigger, RoadMask, VehicleMask); }
DESCRIBE_AS(Settings, "PackageSettings") {
  FIELD(GameSettings).Optional();
  FIELD(ResourcesSettings).Optional();
}

void GameSettings::InitFlags(bool force) {
  if (m_FlagsInited && !force) return;
  GameSettings* asset = engine::content.Has("GameSettings"_inContent)
                            ? engine::content.Find<GameSettings>("GameSettings"_inContent)
                            : nullptr;
  m_IsDraft = asset && asset->m_ReleaseVersion && PageAddress.find("draft") != std::string::npos;
  m_CheatEnabled = m_LeaderboardUseMockData = m_StatwellUseMockData = false;
#ifdef KERBSIDE_CHEATS
  m_CheatEnabled = true;
#endif
  m_FlagsInited = true;
}

Settings* B::Settings() {
  if (!_Settings && engine::content.Has("Settings"_inContent))
    _Settings = engine::content.Find<Kiv::Settings>("Settings"_inContent);
  return _Settings.get();
}

}  // namespace Kiv
