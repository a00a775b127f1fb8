#pragma once
// Windows for developers: what becomes of the driver's input, and one sound driven by hand.
#include "engine/debug/debug_window.h"
#include "foundation/audio/audio_wrapper.h"

namespace Kiv {

class CarController;
class CarControllerInput;

class CarControllerDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(CarControllerDebugWindow, engine::Component)
 public:
  std::string DebugTitle() const override { return "CarControllerDebugWindow"; }
  void DrawDebug(engine::DebugGui& gui) override;

 private:
  bool isCanControl = true, enableHandbrake = false, Handbrake = false;
};

class TesselAudioSourceDebug : public engine::Component, public engine::IDebugWindow {
  CLASS(TesselAudioSourceDebug, engine::Component)
 public:
  engine::Ref<Drav::AudioSourceWrapper> AudioSource;
  std::string DebugTitle() const override { return "TesselAudioSource"; }
  void DrawDebug(engine::DebugGui& gui) override;
};

}  // namespace Kiv
