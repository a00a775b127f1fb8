#pragma once
// The device that plays the sound: OpenAL natively (openal/), the browser's audio in a page.
#include "engine/audio/audio.h"

namespace engine {

std::unique_ptr<AudioDevice> OpenSoundCard();  // says in the log when there is none; nullptr: there never will be

}  // namespace engine
