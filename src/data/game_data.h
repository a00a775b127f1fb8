#pragma once
// All saved data goes through here. Once GameData::IsInitialized() is true, every system reads and writes its values
// with GameData::Current(), and none cares about files or the network.
//
// A guest's values stay on this device. When he signs in, they move to the game server, which keeps them from then on.
// If the server has values of his already, he chooses between the two.
#include <functional>
#include <memory>

#include "data/save_provider.h"
#include "engine/core/event.h"
#include "engine/loop/task.h"

namespace Drav::Data {

class LocalFileDataProvider;

class GameData {
 public:
  // Marks the save with which a signed-in player has started the game. If only the server's save has the mark,
  // the game takes that save without asking him.
  static const char* const SAVE_KEY_CONFLICT_DATA;
  static constexpr const char* DRAFT_PREFIX = "DRAFT_";
  static constexpr int SAVE_COOLDOWN_IN_SECONDS = 5;  // between two writes of what changes all the time
  static inline bool Logging = true;
  static inline bool IsDraft = false;  // a draft build keeps its values apart

  static bool IsInitialized() { return s_IsInitialized; }
  static ISaveProvider& Current();  // before the first Initialize, a store that is only in memory
  static bool HasCurrent() { return s_Current != nullptr; }
  static bool ConflictData() { return s_ConflictData; }  // local and cloud data wait for the player's choice

  // Chooses the store: the local file for a guest, else the server's copy. Then it calls one of the two functions; for
  // a guest before it returns.
  static void Initialize(bool isGuest, std::function<void()> onInitialized, std::function<void()> onError);
  // Another store is current now, after a sign-in or the player's choice. Systems have to read their values anew.
  static inline engine::Event<> OnStoreChosen;
  static int ChosenStore() { return s_ChosenStore; }  // another number whenever another store is chosen

  // Call one of these when the program may end soon. Both write everything to the disk. Flush also begins to send it to
  // the server, and doesn't wait for that.
  static void Flush();
  static void WriteToDisk();
  // Comes every few seconds, and before those two write. Systems then save what they hold back, such as metres driven.
  static inline engine::Event<> OnFlush;
  // Comes only when the game may end, or before it takes another save. Systems then also save what takes long.
  static inline engine::Event<> OnFlushAll;
  // The player's progress is only in memory, as neither the disk nor the server takes it. This comes at once, and then
  // every minute.
  static inline engine::Event<> OnUnwritten;
  static void ReportUnwritten();

  // The two saves that the player chooses between: this device's and the cloud copy. nullptr without a conflict.
  static ISaveProvider* SetupCurrent() { return s_ConflictData ? s_SetupCurrent.get() : nullptr; }
  static ISaveProvider* SetupExpected() { return s_ConflictData ? s_SetupExpected.get() : nullptr; }
  static void ResolveConflictUseCurrent();   // the local data replaces the cloud copy
  static void ResolveConflictUseExpected();  // the cloud copy stays, the local data is set aside

  // The first one turns the game's key into the store's key, the second one turns it back.
  static std::string ModifySaveKey(const std::string& key);
  static std::string UnmodifySaveKey(const std::string& key);

  // Chooses between the two stores by what they hold. Returns true if it chose `expected`.
  static bool InitializeService(std::shared_ptr<ISaveProvider> current, std::shared_ptr<ISaveProvider> expected);
  static void TransferData(ISaveProvider& from, ISaveProvider& to);
  static void RunProcessSaving();
  static void Log(const std::string& message);

  // For tests: makes this store current. With a cloud copy, the player has to choose between the two.
  static void UseForTests(std::shared_ptr<ISaveProvider> provider, std::shared_ptr<ISaveProvider> cloud = {});

 private:
  static engine::Task<void> InitializeAsync(std::shared_ptr<LocalFileDataProvider> local,
                                            std::function<void()> onInitialized, std::function<void()> onError,
                                            engine::CancelToken token);
  static engine::Task<void> RunFlushLoop(engine::CancelToken token);
  static void FlushAll();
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
