#pragma once
// The values that a games portal keeps for its user: a map of texts, packed and handed to the page that shows the game.
// Only the web build has such a page.
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/scene/scene.h"

namespace Vandor::Yandex::Data {

// The page calls its methods by name.
class YandexCloudCallbacks : public engine::Component {
  CLASS(YandexCloudCallbacks, engine::Component)
 public:
  void SetDataFromJs(const std::string& packed);
  void ErrorDataReceivedFromJs();
  engine::Routine SendProcess();
};

class YandexCloud {
 public:
  static constexpr const char* CALLBACKS_OBJECT_NAME = "YandexCloudCallbacks";
  static constexpr const char* SAVE_KEY = "player_prefs";
  static constexpr float INTERVAL_SEND_DATA_TO_CLOUD_IN_SEC = 4;
  static inline bool Logging = false;
  static inline bool IsChanged = false, IsDataReceived = false;
  static inline engine::Event<> OnDataReceived;
  static inline std::function<void(const std::string& packed)> PageStorage;  // where a portal page takes the data

  static void Initialize(std::function<void()> onDataReceived, std::function<void()> onError);
  static void RequestFromCloud() {}  // the page sends its data by itself
  static void RunProcessSendToCloud();
  static void ForceSend();
  static void MarkAsChanged() { IsChanged = true; }

  static std::string Get(const std::string& key, const std::string& defaultValue);
  static void Set(const std::string& key, const std::string& value);
  static int GetInt(const std::string& key, int defaultValue);
  static void SetInt(const std::string& key, int value) { Set(key, std::to_string(value)); }
  static int64_t GetLong(const std::string& key, int64_t defaultValue);
  static void SetLong(const std::string& key, int64_t value) { Set(key, std::to_string(value)); }
  static float GetFloat(const std::string& key, float defaultValue);
  static void SetFloat(const std::string& key, float value);
  static std::string GetString(const std::string& key, const std::string& value) { return Get(key, value); }
  static void SetString(const std::string& key, const std::string& value) { Set(key, value); }
  static bool GetBool(const std::string& key, bool defaultValue) { return Get(key, defaultValue ? "1" : "0") == "1"; }
  static void SetBool(const std::string& key, bool value) { Set(key, value ? "1" : "0"); }
  static bool HasKey(const std::string& key) { return m_Data.contains(key); }
  static void DeleteKey(const std::string& key);
  static void ClearAll() { m_Data.clear(); }  // isn't sent before the next change
  static bool IsEmpty() { return m_Data.empty(); }
  static std::vector<std::string> Keys();

 private:
  friend class YandexCloudCallbacks;
  static void Log(const std::string& message);
  static void SendIfChanged(const char* who);
  static void ReceiveFromCloud(const std::string& packed);
  static void ErrorDataReceivedFromCloud();
  static YandexCloudCallbacks& Callbacks();

  static inline std::map<std::string, std::string> m_Data;
  static inline engine::Ref<YandexCloudCallbacks> m_ObjCallbacks;
  static inline engine::RoutineHandle m_SteprunProcessSendDataToCloud;
  static inline std::function<void()> m_OnDataReceived, m_OnErrorDataReceived;
};

}  // namespace Vandor::Yandex::Data
