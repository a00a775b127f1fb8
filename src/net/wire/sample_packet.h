#pragma once
// A packet with one of everything that the game sends, for tests and fuzzers.
#include "net/wire/binary_serializer.h"

namespace Drav::Multiplayer::Common {

Nox::Serialization::Bytes SamplePacket();

}  // namespace Drav::Multiplayer::Common
