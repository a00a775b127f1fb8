/*
 * Repeats on the copies of a car what its driver switches on his own machine. On the driver's
 * side, listeners on the car or on game events either write his properties or call the others. On
 * a copy, lights and passive mode are read back from those properties, both when the copy gets a
 * car and when the room reports a change by its owner. Listeners added in InitOnce stay through a
 * change of car, while InitAsPlayer and InitAsClone adapt the component to the current one.
 */
#include "vehicle/net/switch_sync.h"

#include "vehicle/lowrider_events.h"
#include "vehicle/net/gameplay_events.h"
#include "vehicle/vehicle_lights.h"
#include "vehicle_sim/car_controller.h"

namespace Multiplayer::Gameplay {

using Drav::Gameplay::LowriderGame::IVehicleLowrider;
using Drav::Gameplay::LowriderGame::LowriderEvents;
using Drav::Gameplay::LowriderGame::TypeItem;

DESCRIBE(MultiplayerVehicleLightSync) {}
DESCRIBE(MultiplayerVehicleHornSync) {}
DESCRIBE(MultiplayerVehicleLowriderSync) {}
DESCRIBE(MultiplayerVehiclePassiveMode) {}

// These names have to match the strings given to CallOthers below letter for letter,
// RPCConpletedGame included.
static const Drav::Multiplayer::Client::NetworkRPC s_SwitchCalls[] = {
    {"PlayBeepRPC", &MultiplayerVehicleHornSync::PlayBeepRPC},
    {"RPCVehicleJump", &MultiplayerVehicleLowriderSync::RPCVehicleJump},
    {"RPCStartGame", &MultiplayerVehicleLowriderSync::RPCStartGame},
    {"RPCConpletedGame", &MultiplayerVehicleLowriderSync::RPCConpletedGame}};

void MultiplayerVehicleLightSync::InitOnce() {
  // The event tells of players in the whole room, so the owner is compared first. The driver
  // himself is skipped, because his flags are the source of these properties.
  Net().ClientRoomEvents.OnRoomPlayerPropertiesChanged.Add(this, [this](PlayerClientView& player) {
    if (!IsMine && Vehicle && player.UserId == OwnerId()) UpdateWithProperties();
  });
}

void MultiplayerVehicleLightSync::InitAsPlayer() {
  // A new car starts with all flags down, and this is sent at once, so that the copies don't keep
  // the lights of the car before.
  IsHeadLightOn = IsLeftLightOn = IsRightLightOn = IsWarnLightOn = IsPoliceFlashLightLightOn = false;
  SetProperties();
  const engine::Ref lights = Vehicle->Lights;
  auto follow = [this](engine::Event<bool>& event, bool& flag) {
    // The exchange stores the new state and yields the old one, so an event that repeats a state
    // asks for no sending. The |= keeps a change noted earlier in the frame. The captured
    // reference is bound to a member, so it stays valid after follow has returned.
    m_CarListeners += event.Add(this, [this, &flag](bool on) { m_HasChanged |= std::exchange(flag, on) != on; });
  };
  follow(lights->OnHeadLight, IsHeadLightOn);
  follow(lights->OnLeftLight, IsLeftLightOn);  // a blinking one tells each phase
  follow(lights->OnRightLight, IsRightLightOn);
  follow(lights->OnWarnLight, IsWarnLightOn);
  follow(lights->OnPoliceFlashingLights, IsPoliceFlashLightLightOn);
}

// The warning lights change three flags at once. The server disconnects a player who sends his properties too often.
void MultiplayerVehicleLightSync::OnUpdate() {
  if (std::exchange(m_HasChanged, false)) SetProperties();
}

void MultiplayerVehicleLightSync::SetProperties() {  // in one change, since each one sends all properties
  OwnerProperties().SetProperties(
      {{std::string(Keys::TRANSFER_DATA_VEHICLE_LIGHT_HEAD), IsHeadLightOn},
       {std::string(Keys::TRANSFER_DATA_VEHICLE_LIGHT_LEFT), IsLeftLightOn},
       {std::string(Keys::TRANSFER_DATA_VEHICLE_LIGHT_RIGHT), IsRightLightOn},
       {std::string(Keys::TRANSFER_DATA_VEHICLE_LIGHT_WARN), IsWarnLightOn},
       {std::string(Keys::TRANSFER_DATA_VEHICLE_LIGHT_POLICE_FLASH), IsPoliceFlashLightLightOn}});
}

void MultiplayerVehicleLightSync::UpdateWithProperties() {
  const PropertyContainer& properties = OwnerProperties();
  IsHeadLightOn = properties.GetPropertyOr<bool>(Keys::TRANSFER_DATA_VEHICLE_LIGHT_HEAD);
  IsLeftLightOn = properties.GetPropertyOr<bool>(Keys::TRANSFER_DATA_VEHICLE_LIGHT_LEFT);
  IsRightLightOn = properties.GetPropertyOr<bool>(Keys::TRANSFER_DATA_VEHICLE_LIGHT_RIGHT);
  IsWarnLightOn = properties.GetPropertyOr<bool>(Keys::TRANSFER_DATA_VEHICLE_LIGHT_WARN);
  IsPoliceFlashLightLightOn = properties.GetPropertyOr<bool>(Keys::TRANSFER_DATA_VEHICLE_LIGHT_POLICE_FLASH);
  const engine::Ref lights = Vehicle->Lights;
  lights->HeadLightObject.Switch(IsHeadLightOn, false);
  // While the warning lights are on, the flags of the turn signals aren't looked at. Otherwise the
  // order matters: with warn off, left on and right off, everything goes dark first and LeftOn
  // then lights its side again. Called the other way round, WarnOff would undo it.
  if (IsWarnLightOn) {
    lights->WarnOn(false);
  } else {
    lights->WarnOff(false);  // and both turn signals with it
    if (IsLeftLightOn) lights->LeftOn(false);
    if (IsRightLightOn) lights->RightOn(false);
  }
  if (IsPoliceFlashLightLightOn)
    lights->PoliceFlashingLightsOn();
  else
    lights->PoliceFlashingLightsOff();
}

void MultiplayerVehicleHornSync::InitAsPlayer() {
  // The bool of the event isn't passed on. The others learn just that the horn sounded, and
  // PlayBeepRPC takes the clip from their copy of the car.
  m_CarListeners += Vehicle->CarController->OnPlayBeep.Add(this, [this](bool) { CallOthers("PlayBeepRPC"); });
}

void MultiplayerVehicleHornSync::InitAsClone() {
  RemoveHorn();  // of the car before
  engine::SceneObject& horn = engine::world.Create("HornAudioSource");
  horn.SetParent(&Vehicle->Object(), false);
  auto& source = horn.Add<Drav::TesselAudioSource>();
  source.is3d(true);
  source.minDistance(10);
  source.maxDistance(100);
  m_WebAudioSource = &source;
}

void MultiplayerVehicleHornSync::PlayBeepRPC() {
  Drav::AudioClipPointer clip = Vehicle ? Vehicle->GetClipBeep() : nullptr;
  // A call can come while the copy has no car, no usable clip or no source; that beep is dropped,
  // not played later. The clip is asked for at each beep, so another horn is heard from the next
  // one on.
  if (!clip || !clip->IsValid() || !m_WebAudioSource) return;
  m_WebAudioSource->clip(clip);
  m_WebAudioSource->Play();
}

void MultiplayerVehicleHornSync::RemoveHorn() {
  // Destroys the whole scene object made in InitAsClone, not just the source on it.
  if (m_WebAudioSource) engine::world.Destroy(&m_WebAudioSource->Object());
}

void MultiplayerVehicleLowriderSync::InitOnce() {
  // The lowrider events are static and belong to no particular car. If copies listened too, each
  // of them would send the local driver's jumps once more.
  if (!IsMine) return;
  LowriderEvents::OnVehicleJump.Add(
      this, [this](TypeItem type, float duration) { CallOthers("RPCVehicleJump", {type, duration}); });
  LowriderEvents::OnStartGame.Add(this, [this] { CallOthers("RPCStartGame"); });
  LowriderEvents::OnCompleteGame.Add(this, [this] { CallOthers("RPCConpletedGame"); });
}

void MultiplayerVehicleLowriderSync::RPCStartGame() {
  // A second start while a lowrider exists is ignored, so a copy doesn't get two of them.
  if (IsMine || m_CloneLowrider || !Vehicle) return;
  m_CloneLowrider = AddLowrider(Vehicle->Object());
  if (auto* lowrider = dynamic_cast<IVehicleLowrider*>(m_CloneLowrider.get())) lowrider->Initialize(*Vehicle);
}

void MultiplayerVehicleLowriderSync::RPCVehicleJump(TypeItem type, float duration) {
  auto* lowrider = dynamic_cast<IVehicleLowrider*>(m_CloneLowrider.get());
  // Before RPCStartGame there is no lowrider, the cast gives null and the jump is dropped. Type
  // and duration come from another machine, so unknown types are refused and the duration is
  // limited: 25 becomes 10, -1 becomes 0.
  if (IsMine || !lowrider || type > TypeItem::DownRight) return;
  lowrider->Jump(type, std::clamp(duration, 0.f, 10.f));
}

void MultiplayerVehicleLowriderSync::RPCConpletedGame() {
  if (m_CloneLowrider) engine::world.Destroy(m_CloneLowrider.get());
}

void MultiplayerVehiclePassiveMode::InitOnce() {
  VehiclePassiveMode = Object().GetOrAdd<PassiveMode>();
  // Vehicle must be set by now: Init reads from it the layer that the car returns to after passive
  // mode.
  VehiclePassiveMode->Init(*Vehicle);
  Events::GameplayEvents::OnVehiclePassiveModeChanged.Add(
      this, [this](const std::string& userId, bool isOn, bool transparency, bool transparencyForOthers) {
        SetPassiveMode(userId, isOn, transparency, transparencyForOthers);
      });
  Net().ClientRoomEvents.OnRoomPlayerPropertiesChanged.Add(this, [this](PlayerClientView& player) {
    // Restart cancels an update that still waits for its frame, so just the latest one takes
    // effect.
    if (!IsMine && Vehicle && player.UserId == OwnerId()) UpdateWithProperties(m_SetCts.Restart()).Detach();
  });
}

void MultiplayerVehiclePassiveMode::InitAsPlayer() {
  if (VehiclePassiveMode->Vehicle != Vehicle) {
    VehiclePassiveMode->ReInitialize(*Vehicle);
    // On has to come first, since Off does nothing while the car isn't passive. Off(0) then ends
    // the mode at once if the car stands free, and otherwise waits until it does.
    VehiclePassiveMode->On(false, false);  // it may be longer than the one before, and reach into who is parked there
    VehiclePassiveMode->Off(0);
  }
  SetProperties(false, true, 0);
}
void MultiplayerVehiclePassiveMode::InitAsClone() {
  // This comes before PassFor, because ReInitialize switches passive mode off.
  if (VehiclePassiveMode->Vehicle != Vehicle) VehiclePassiveMode->ReInitialize(*Vehicle);
  PassFor(1);  // it appears where its owner changed cars, maybe inside others, and has yet to catch up with him
}

void MultiplayerVehiclePassiveMode::SetPassiveMode(const std::string& userId, bool isOn, bool transparency,
                                                   bool transparencyForOthers) {
  // The event names a user, and just the component of that user's own car acts on it. Copies
  // follow through the properties.
  if (!IsMine || userId != OwnerId()) return;
  if (isOn)
    Enable(transparency, transparencyForOthers);
  else
    Disable(0);
}
void MultiplayerVehiclePassiveMode::Enable(bool transparency, bool transparencyForOthers) {
  // The first flag concerns what the driver sees himself, the second one goes into the properties
  // for the others.
  VehiclePassiveMode->On(transparency, false);
  SetProperties(true, transparencyForOthers, 0);
}
void MultiplayerVehiclePassiveMode::Disable(uint8_t waitSeconds) {
  // The wait is sent along, so that the copies count it down, too.
  VehiclePassiveMode->Off(waitSeconds);
  SetProperties(false, false, waitSeconds);
}

void MultiplayerVehiclePassiveMode::SetProperties(bool passiveMode, bool transparency, uint8_t waitSeconds) {
  OwnerProperties().SetProperties({{std::string(Keys::TRANSFER_DATA_VEHICLE_PASSIVE_MODE), passiveMode},
                                   {std::string(Keys::TRANSFER_DATA_VEHICLE_PASSIVE_MODE_TRANSPARENCY), transparency},
                                   {std::string(Keys::TRANSFER_DATA_VEHICLE_PASSIVE_MODE_WAIT_SECONDS), waitSeconds}});
}

engine::Task<void> MultiplayerVehiclePassiveMode::UpdateWithProperties(engine::CancelToken token) {
  const PropertyContainer& properties = OwnerProperties();
  const bool isOn = properties.GetPropertyOr<bool>(Keys::TRANSFER_DATA_VEHICLE_PASSIVE_MODE);
  const bool transparency = properties.GetPropertyOr<bool>(Keys::TRANSFER_DATA_VEHICLE_PASSIVE_MODE_TRANSPARENCY, true);
  const auto seconds = properties.GetPropertyOr<uint8_t>(Keys::TRANSFER_DATA_VEHICLE_PASSIVE_MODE_WAIT_SECONDS);
  co_await engine::NextFrame(token);  // several changes in a frame count as one
  // What is left of PassFor, measured after the frame has passed. With PassFor(1) at time 100, an
  // update at 100.25 has 0.75 left: an owner's wait of 0 becomes 0.75, and one of 3 stays 3. At
  // 101.5 it is -0.5, so the owner's wait counts alone.
  const float passes = float(m_PassesUntil - engine::loop.Time.Game);
  if (isOn)
    VehiclePassiveMode->On(transparency, true);
  else
    VehiclePassiveMode->Off(std::max(float(seconds), passes));
}

void MultiplayerVehiclePassiveMode::PassFor(float seconds) {
  m_PassesUntil = engine::loop.Time.Game + seconds;
  // Passive mode starts at once, because the update below acts a frame later. That one then keeps
  // it on if the owner is passive, or else starts the countdown to m_PassesUntil.
  VehiclePassiveMode->On(true, false);
  UpdateWithProperties(m_SetCts.Restart()).Detach();
}

}  // namespace Multiplayer::Gameplay
