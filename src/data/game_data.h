#pragma once
// The one entry to saved data. Every system reads and writes its values through GameData::Current() once
// GameData::IsInitialized() is true; none touches files or the network for its saves.
#include <functional>
#include <memory>

#include "data/save_provider.h"

namespace Drav::Data {

class GameData {
 public:
  static bool IsInitialized() { return s_IsInitialized; }
  static ISaveProvider& Current() { return *s_Current; }
  static bool HasCurrent() { return s_Current != nullptr; }
  static bool ConflictData() { return s_ConflictData; }  // local and cloud data wait for the player's choice

  // Chooses the store: a guest's local file, or the cloud copy after it was merged with the local one.
  static void Initialize(bool isGuest, std::function<void()> onInitialized, std::function<void()> onError);

  // For tests: everything goes to this store, and the facade counts as initialized.
  static void UseForTests(std::shared_ptr<ISaveProvider> provider);

 private:
  static inline bool s_IsInitialized = false, s_ConflictData = false;
  static inline std::shared_ptr<ISaveProvider> s_Current;
};

}  // namespace Drav::Data
