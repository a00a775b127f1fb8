#pragma once
// Windows for developers: what becomes of the driver's input, and one sound driven by hand.
#include "engine/audio/audio.h"
#include "engine/scene/debug_window.h"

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
  engine::Ref<engine::AudioSource> AudioSource;
  std::string DebugTitle() const override { return "TesselAudioSource"; }
  void DrawDebug(engine::DebugGui& gui) override;
};

}  // namespace Kiv
