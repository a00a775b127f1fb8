#pragma once
// The one entry to saved data. Every system reads and writes its values through GameData::Current() once
// GameData::IsInitialized() is true; none touches files or the network for its saves.
//
// A guest's values stay on this device. Who signs in plays on with the copy that the game server keeps: what the device
// held moves there, and where both hold something the player chooses.
#include <functional>
#include <memory>

#include "data/save_provider.h"
#include "engine/core/event.h"
#include "engine/loop/task.h"

namespace Drav::Data {

class LocalFileDataProvider;

class GameData {
 public:
  static const char* const SAVE_KEY_CONFLICT_DATA;  // this store was in step with the cloud
  static constexpr const char* DRAFT_PREFIX = "DRAFT_";
  static constexpr int SAVE_COOLDOWN_IN_SECONDS = 5;  // between two writes of what changes all the time
  static inline bool Logging = true;
  static inline bool IsDraft = false;  // a draft build keeps its values apart

  static bool IsInitialized() { return s_IsInitialized; }
  static ISaveProvider& Current();  // before the first Initialize a store that keeps nothing
  static bool HasCurrent() { return s_Current != nullptr; }
  static bool ConflictData() { return s_ConflictData; }  // local and cloud data wait for the player's choice

  // Chooses the store: a guest's local file, or the cloud copy after it was merged with the local one. One of the two
  // is called, for guests before this returns.
  static void Initialize(bool isGuest, std::function<void()> onInitialized, std::function<void()> onError);
  // Another store is current now, after a sign-in or the player's choice: what was read of the old one is void.
  static inline engine::Event<> OnStoreChosen;
  static int ChosenStore() { return s_ChosenStore; }  // its number; another one counts up

  // For the moments after which the program may be gone. Systems write what they hold back (OnFlush, which also comes
  // every few seconds), and then everything is on the disk. Flush also begins to send it. Neither waits for the
  // network.
  static void Flush();
  static void WriteToDisk();
  static inline engine::Event<> OnFlush;
  // Progress is only in memory, since neither this device nor a server takes it. Heard at once, then every minute.
  static inline engine::Event<> OnUnwritten;
  static void ReportUnwritten();

  // The two sides of that choice: what this device holds, and the cloud copy. nullptr without a conflict.
  static ISaveProvider* SetupCurrent() { return s_ConflictData ? s_SetupCurrent.get() : nullptr; }
  static ISaveProvider* SetupExpected() { return s_ConflictData ? s_SetupExpected.get() : nullptr; }
  static void ResolveConflictUseCurrent();   // the local data replaces the cloud copy
  static void ResolveConflictUseExpected();  // the cloud copy stays, the local data is set aside

  // The key under which a store keeps a value, and back.
  static std::string ModifySaveKey(const std::string& key);
  static std::string UnmodifySaveKey(const std::string& key);

  // The choice itself; true: `expected` is now current.
  static bool InitializeService(std::shared_ptr<ISaveProvider> current, std::shared_ptr<ISaveProvider> expected);
  static void TransferData(ISaveProvider& from, ISaveProvider& to);
  static void RunProcessSaving();
  static void Log(const std::string& message);

  // For tests: everything goes to this store, and the facade counts as initialized.
  // With a cloud copy the player has to choose between the two.
  static void UseForTests(std::shared_ptr<ISaveProvider> provider, std::shared_ptr<ISaveProvider> cloud = {});

 private:
  static engine::Task<void> InitializeAsync(std::shared_ptr<LocalFileDataProvider> local,
                                            std::function<void()> onInitialized, std::function<void()> onError,
                                            engine::CancelToken token);
  static engine::Task<void> FlushNowAndThen(engine::CancelToken token);
  static bool CanResolve(const char* operation);
  static void UseExpected(const char* message);
  static void TellStoreChosen();
  static engine::Task<void> SetLocalAsideOnceSent(engine::CancelToken token);

  static inline bool s_IsInitialized = false, s_ConflictData = false;
  static inline std::shared_ptr<ISaveProvider> s_Current;
  static inline std::shared_ptr<ISaveProvider> s_SetupCurrent, s_SetupExpected;  // of the last signed-in start
  static inline engine::CancelSource s_Start;
  static inline double s_NextReport = 0;
  static inline int s_ChosenStore = 0;
};

class SaveProviderHelper {
 public:
  static void TryDisposeAndNull(const std::shared_ptr<ISaveProvider>& provider) {
    if (provider) provider->DisposeProvider();
  }
};

}  // namespace Drav::Data

namespace Drav {
using Data::GameData;
}
