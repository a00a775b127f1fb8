#pragma once
// Happenings that concern the whole client rather than one scene. Whoever causes one calls its Invoke; listeners add
// themselves to the event, with themselves as owner.
#include "engine/core/event.h"
#include "records/scene_mode.h"

namespace Drav {
enum class AudioChannel : uint8_t;     // app/settings.h
enum class MobileInputType : int32_t;  // driver/mobile_controls.h
}  // namespace Drav

namespace Drav::Events {

class GameEvents {
 public:
  static inline engine::Event<int> OnMoneyChanged, OnCrystalsChanged, OnCardsChanged;  // the new balance
  static inline engine::Event<> OnVehicleOwned;                                        // bought, won or given
  static inline engine::Event<float, AudioChannel> OnAudioVolumeChanged;
  static inline engine::Event<bool> OnDisplayPlayerNamesChanged;
  static inline engine::Event<> OnPaused, OnUnpaused;
  static inline engine::Event<SceneMode> OnChangeMode;
  static inline engine::Event<> OnLoadingStart, OnLoadingEnd;
  static inline engine::Event<int> OnChangeQualityLevel;
  static inline engine::Event<MobileInputType> OnChangeMobileInput;
  static inline engine::Event<> OnVehicleProtoformsLoaded;

  static void InvokeMoneyChanged(int money) { OnMoneyChanged(money); }
  static void InvokeCrystalsChanged(int crystals) { OnCrystalsChanged(crystals); }
  static void InvokeCardsChanged(int cards) { OnCardsChanged(cards); }
  static void InvokeAudioVolumeChanged(float volume, AudioChannel channel) { OnAudioVolumeChanged(volume, channel); }
  static void InvokeDisplayPlayerNamesChanged(bool display) { OnDisplayPlayerNamesChanged(display); }
  static void InvokePaused() { OnPaused(); }
  static void InvokeUnpaused() { OnUnpaused(); }
  static void InvokeChangeMode(SceneMode mode) { OnChangeMode(mode); }
  static void InvokeLoadingStart() { OnLoadingStart(); }
  static void InvokeLoadingEnd() { OnLoadingEnd(); }
  static void InvokeChangeQualityLevel(int level) { OnChangeQualityLevel(level); }
  static void InvokeChangeMobileInput(MobileInputType type) { OnChangeMobileInput(type); }
  static void InvokeVehicleProtoformsLoaded() { OnVehicleProtoformsLoaded(); }
};

}  // namespace Drav::Events
