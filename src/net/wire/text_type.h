#pragma once
// The notifications that a server can show to players. Each client has them in its own language.
#include "engine/types/type.h"

namespace Drav::Multiplayer::Common::TextProvide {

enum class TextType : uint8_t { None, GameEventStarted, GameEventFinished, TemplateYouReward, NotEnoughPlayers };
ENUM(TextType, None, GameEventStarted, GameEventFinished, TemplateYouReward, NotEnoughPlayers)

}  // namespace Drav::Multiplayer::Common::TextProvide

namespace Drav::Multiplayer {
using Common::TextProvide::TextType;
}
