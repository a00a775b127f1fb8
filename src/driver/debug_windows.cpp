#include "driver/debug_windows.h"

#include "driver/car_controller_input.h"
#include "driver/level_of_driver.h"
#include "driver/player_controller.h"
#include "engine/input/display.h"
#include "engine/input/input.h"
#include "engine/ui/events.h"

namespace Kiv {

using namespace engine;

DESCRIBE(CarControllerDebugWindow) {}
DESCRIBE(TesselAudioSourceDebug) { FIELD(AudioSource).Optional(); }

static void ShowControl(DebugGui& gui, const ICarControl& control, const CarControllerInput* keys = nullptr) {
  gui.Label("Acceleration: {}", control.Acceleration());
  gui.Label("Horizontal: {}", control.Horizontal());
  if (keys) gui.Label("TargetHorizontal: {}", keys->TargetHorizontal);
  gui.Label("BrakeReverse: {}", control.BrakeReverse());
  gui.Label("HandBrake: {}", control.HandBrake());
  gui.Label("Pitch: {}", control.Pitch());
  gui.Label("Boost: {}", control.Boost());
}

void CarControllerDebugWindow::DrawDebug(DebugGui& gui) {
  auto* level = world.FindFirst<ILevelOfPlayer>();
  PlayerController* player = PlayerController::Instance();
  CarController* car = level ? level->GetSelectedCar() : player ? player->Car.get() : nullptr;
  CarControllerInput* keys = player ? player->Input.get() : nullptr;
  if (!car || !keys) return gui.Label("-------Null-------");

  enableHandbrake = gui.Toggle("enableHandbrake", enableHandbrake);
  isCanControl = gui.Toggle("CanControl", isCanControl);
  if (gui.Button("SetVehicleCanControl") && level) level->SetVehicleCanControl(isCanControl, enableHandbrake);
  if (gui.Button("ResetInput")) keys->ResetInput();
  Handbrake = gui.Toggle("HandBrake", Handbrake);
  if (gui.Button("SetHandBrake")) keys->SetHandBrake(Handbrake);

  gui.Label("-------Input-------");
  gui.Label("Harizontal: {}", input.Axis("Horizontal"));
  gui.Label("Vertical: {}", input.Axis("Vertical"));
  gui.Label("Harizontal Raw: {}", input.AxisRaw("Horizontal"));
  gui.Label("Vertical Raw: {}", input.AxisRaw("Vertical"));
  if (gui.Button("ResetInputAxes")) input.ResetAxes();

  gui.Label("-------CarControllerInput-------");
  gui.Label("CanReciveKeyInput: {}", keys->CanReciveKeyInput);
  ShowControl(gui, *keys, keys);

  gui.Label("-------CarController-------");
  gui.Label("BlockControl: {}", car->BlockControl);
  gui.Label("CurrentAcceleration: {}", car->CurrentAcceleration);
  gui.Label("CurrentBrake: {}", car->CurrentBrake);
  gui.Label("-------CarController.CarControl-------");
  if (car->CarControl) ShowControl(gui, *car->CarControl);

  gui.Label("-------EventSystem-------");
  gui.Label("isFocused: {}", display.Focused);
  SceneObject* selected = ui::events.Selected();
  gui.Label("currentSelectedScenode: {}", selected ? selected->Name : "");
  gui.Label("currentCurrentInputModule: null");
  if (gui.Button("SetSelectedScenode(null)")) ui::events.Select(nullptr);
}

void TesselAudioSourceDebug::DrawDebug(DebugGui& gui) {
  if (!AudioSource) return gui.Label("AudioSource: null");
  engine::AudioSource& source = *AudioSource;
  gui.Label("Mute: {}", source.Mute);
  gui.Label("Loop: {}", source.Loop);
  gui.Label("IsPlaying: {}", source.IsPlaying());
  source.Loop = gui.Toggle("Loop:", source.Loop);
  source.Mute = gui.Toggle("Mute:", source.Mute);
  source.Volume = gui.Slider("Volume:", source.Volume, 0, 1);
  source.Pitch = gui.Slider("Pitch:", source.Pitch, 0.5f, 4);

  if (gui.Button("Play")) source.Play();
  gui.SameLine();
  if (gui.Button("Stop")) source.Stop();
  if (gui.Button("Pause")) source.SetPaused(true);
  gui.SameLine();
  if (gui.Button("UnPause")) source.SetPaused(false);
  if (gui.Button("PlayOneShot")) source.PlayOneShot(source.Clip.get());

  if (gui.Button("enable")) source.SetEnabled(true);
  gui.SameLine();
  if (gui.Button("disable")) source.SetEnabled(false);
  gui.Label("enabled: {}", source.Enabled());
  if (gui.Button("GO enable")) source.Object().SetActive(true);
  gui.SameLine();
  if (gui.Button("GO disable")) source.Object().SetActive(false);
  gui.Label("activeSelf: {}", source.Object().ActiveSelf());
}

}  // namespace Kiv
