#pragma once
// A signed-in player's values: the game server keeps them, this is the working copy. Changes are sent every few
// seconds; until the server has them they also stand in a file of this account, so that neither a crash nor a dead
// network loses them.
#include <functional>
#include <map>
#include <memory>

#include "data/stored_values.h"
#include "data/text_save_provider.h"
#include "engine/core/event.h"
#include "engine/loop/task.h"

namespace Drav::Data {
class OrderedFile;
}

namespace Network::Client::Data {

class NetworkSaveSystem {
 public:
  static inline int intervalSaves = 5;  // seconds between two attempts to send
  static constexpr const char* pathGet = "/getsaves";
  static constexpr const char* pathSet = "/setsaves";

  // Sends a JSON text to the game server's service: the answer, or nothing when it failed.
  using PostFunction = std::function<engine::Task<std::optional<std::string>>(std::string path, std::string json)>;
  static PostFunction Post;

  // Loads the saves of the player who is signed in now. What another one had is put away first.
  static engine::Task<void> InitializeAsync();
  static bool IsInitialized() { return s_IsInitialized; }
  static bool IsEmpty() { return s_Data.Empty(); }
  static std::vector<std::string> Keys() { return s_Data.Keys(); }

  static std::string Get(const std::string& key, const std::string& defaultValue);
  static void Set(const std::string& key, const std::string& value);
  static bool Has(const std::string& key);
  static void Delete(const std::string& key);
  static void Clear();

  static void ForceSave();
  static void RunProcessSaving();
  static engine::Task<bool> SaveImmediatelyAsync();  // true: the server has everything up to now
  static bool HasPendingChanges() { return s_IsInitialized && !s_IsOvertaken && s_Changes != s_SentChange; }

  static uint64_t LastChange() { return s_Changes; }
  static bool HasSent(uint64_t change) { return s_IsInitialized && s_SentChange >= change; }

  // Names the local save that was copied into this one: it may go once the server has the copy. Never 0 until then.
  static void SetCopiedStamp(int64_t stamp) { s_CopiedStamp = stamp; }
  static int64_t CopiedStamp() { return s_CopiedStamp; }

  // Another device went on with the same saves; what this one hadn't sent was set aside. `mustRestart`: that happened
  // in the middle of the game, whose values are old now, and nothing more is sent until the saves are loaded anew.
  static inline engine::Event<bool> OnOvertaken;

  static void Reset();  // for tests: as at program start

 private:
  using SaveMap = std::map<std::string, std::string>;
  static engine::Task<std::optional<SaveMap>> LoadSavesAsync();
  static void SetAside(bool mustRestart);
  static engine::Task<bool> SendSaveAsync();
  static engine::Task<void> RunSaveLoopInternal();
  static engine::Task<void> RunKeepLoop();
  static engine::Task<std::optional<std::string>> Ask(std::string path, std::string json);
  static std::function<void()> KeepUnsent();
  static void TakeUnsent();
  static void FlushAtQuit();
  static bool CheckInitialized(const char* operation, const std::string& consequence);

  static inline bool s_IsInitialized = false, s_LoopRuns = false, s_IsSaving = false;
  static inline std::string s_Account;  // whose saves these are
  static inline Drav::Data::StoredValues<std::string> s_Data;
  static inline uint64_t s_Changes = 0, s_SentChange = 0;
  static inline std::shared_ptr<Drav::Data::OrderedFile> s_UnsentFile;
  static inline uint64_t s_FileState = 0, s_KeptChange = 0;
  // What the server may hold: the copy that it confirmed, and those whose answer got lost.
  static inline std::vector<int64_t> s_ServerStamps;
  static inline bool s_LateAnswer = false;  // an older copy may still arrive at the server
  static inline bool s_IsOvertaken = false;
  static inline double s_LastContact = 0;
  static inline int64_t s_CopiedStamp = 0;
  static inline engine::Connections s_Connections;
};

// The save facade's view of it.
class NetworkSaveProvider : public Drav::Data::TextSaveProvider {
 public:
  bool IsEmpty() const override { return NetworkSaveSystem::IsEmpty(); }
  bool HasKey(const std::string& key) const override;
  void DeleteKey(const std::string& key) override;
  void ForceSave() override { NetworkSaveSystem::ForceSave(); }
  void ClearAllSaves() override { NetworkSaveSystem::Clear(); }
  std::optional<std::vector<std::string>> Keys() const override;

 protected:
  std::string ReadText(const std::string& key, const std::string& defaultText) const override;
  void WriteText(const std::string& key, const std::string& text) override;
};

}  // namespace Network::Client::Data
