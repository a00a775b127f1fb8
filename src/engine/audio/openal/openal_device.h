#pragma once
// The ways out of the mixer: the sound card, or a buffer that tests and recordings read.
#include "engine/audio/sound_card.h"

namespace engine {

// Mixes only when it is asked to, so that what scenes sound like can be measured.
class LoopbackAudio : public AudioDevice {
 public:
  virtual std::vector<float> Render(int frames) = 0;  // stereo, interleaved, 48 kHz
};
std::unique_ptr<LoopbackAudio> OpenLoopbackAudio();

}  // namespace engine
