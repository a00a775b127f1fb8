/*
 * Names the version as the one described field of MainConfig.
 */
#include "net/rooms/client/main_config.h"

namespace Drav::Multiplayer::Client::Configs {

DESCRIBE(MainConfig) { FIELDS(m_AppVersion); }

}  // namespace Drav::Multiplayer::Client::Configs
