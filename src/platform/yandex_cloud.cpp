/*
 * Keeps a map of texts in memory and exchanges it, encrypted, with the page around the game. Data
 * comes in through the callbacks component, is decrypted and parsed, and replaces the whole map
 * before the listeners are told. Changes go out the other way: a setter marks the map as changed,
 * and a timed loop or a forced send packs all of it for PageStorage. The state is static, so
 * Initialize should run before the page answers, and RunProcessSendToCloud has to be called for
 * the timed sending to begin.
 */
#include "platform/yandex_cloud.h"

#include "engine/platform/options.h"
#include "engine/text/format.h"
#include "engine/text/unicode.h"
#include "engine/types/document.h"
#include "foundation/json_packer.h"

namespace Vandor::Yandex::Data {

DESCRIBE(YandexCloudCallbacks) {
  METHOD(SetDataFromJs);
  METHOD(ErrorDataReceivedFromJs);
}

void YandexCloudCallbacks::SetDataFromJs(const std::string& packed) { YandexCloud::ReceiveFromCloud(packed); }
void YandexCloudCallbacks::ErrorDataReceivedFromJs() { YandexCloud::ErrorDataReceivedFromCloud(); }

// Waits before it sends, so the first check comes four seconds after the start. The real clock
// keeps it going while game time is paused.
engine::Routine YandexCloudCallbacks::SendProcess() {
  for (;;) {
    co_await engine::Delay(YandexCloud::INTERVAL_SEND_DATA_TO_CLOUD_IN_SEC, engine::Clock::Real);
    YandexCloud::SendIfChanged("SendToCloudProcess");
  }
}

void YandexCloud::Log(const std::string& message) {
  if (Logging) engine::LogInfo("[YandexCloud] {}", message);
}

// Makes the scene object on first use and again if the reference has become empty. It persists
// because the page's calls and the sending loop must outlive a change of scene.
YandexCloudCallbacks& YandexCloud::Callbacks() {
  if (!m_ObjCallbacks) {
    engine::SceneObject& object = engine::world.Create(CALLBACKS_OBJECT_NAME);
    object.Persist();
    m_ObjCallbacks = object.Add<YandexCloudCallbacks>();
  }
  return *m_ObjCallbacks;
}

void YandexCloud::Initialize(std::function<void()> onDataReceived, std::function<void()> onError) {
  m_OnDataReceived = std::move(onDataReceived);
  m_OnErrorDataReceived = std::move(onError);
  Callbacks();
  Log("Initialize");
}

void YandexCloud::RunProcessSendToCloud() {
  // Stopping the earlier routine first keeps a repeated call from leaving two loops running.
  m_SteprunProcessSendDataToCloud.Stop();
  m_SteprunProcessSendDataToCloud = Callbacks().StartRoutine(Callbacks().SendProcess());
}

void YandexCloud::ForceSend() { SendIfChanged("ForceSend"); }

// The copy is read on other devices, so the key of this one's files won't do.
static const std::string& SharedKey() {
  return engine::options.Given("service-key") ? engine::options.Text("service-key") : Kelto::Utils::XXTEA::Key();
}

// Sends the whole map, not the differences: ten calls of Set within one interval lead to a single
// send with the final values.
void YandexCloud::SendIfChanged(const char* who) {
  if (!IsChanged) return;
  Log(std::string(who) + ", SendToCloud");
  std::string packed = Kelto::Utils::XXTEA::Encrypt(engine::Save(m_Data, engine::PlainFormat), SharedKey());
  if (PageStorage) PageStorage(packed);
  IsChanged = false;
}

void YandexCloud::ReceiveFromCloud(const std::string& packed) {
  std::string json;
  try {
    // The bare word null is the page's unencrypted way to say there is nothing, so it skips
    // decryption and leaves json empty.
    if (packed != "null") json = Kelto::Utils::XXTEA::Decrypt(packed, SharedKey());
  } catch (const std::invalid_argument& error) {  // taken for empty, it would be overwritten
    engine::LogError("ReceiveFromCloud Error!!! Error: {}", error.what());
    return ErrorDataReceivedFromCloud();
  }
  if (json.empty() || engine::EqualsIgnoringCase(json, "null")) {
    Log("ReceiveFromCloud, Empty data received");
  } else if (std::map<std::string, std::string> data;
             engine::Load(data, json, engine::PlainFormat, "the portal's data")) {
    // Parsing fills a separate map first, so a failed parse can't leave m_Data half replaced.
    // Values held before are dropped, not merged.
    m_Data = std::move(data);
    Log(fmt::format("ReceiveFromCloud, success parse data, {} items", m_Data.size()));
  } else {
    engine::LogError("ReceiveFromCloud Error!!! Error: the data is damaged");
  }
  IsDataReceived = true;
  if (m_OnDataReceived) m_OnDataReceived();
  OnDataReceived();
  // Once an answer has been handled, a later error report no longer reaches the caller of
  // Initialize.
  m_OnErrorDataReceived = nullptr;
}

void YandexCloud::ErrorDataReceivedFromCloud() {
  if (m_OnErrorDataReceived) m_OnErrorDataReceived();
  Log("ErrorDataReceivedFromCloud");
}

std::string YandexCloud::Get(const std::string& key, const std::string& defaultValue) {
  auto found = m_Data.find(key);
  return found == m_Data.end() ? defaultValue : found->second;
}
void YandexCloud::Set(const std::string& key, const std::string& value) {
  m_Data[key] = value;
  MarkAsChanged();
  Log("Set key: " + key);  // some values are logins
}
int YandexCloud::GetInt(const std::string& key, int defaultValue) {
  // Text that doesn't parse or doesn't fit an int gives the default: 3000000000 is above
  // INT32_MAX, so it reads as the default here but as itself through GetLong.
  return int(engine::ParseInteger(Get(key, ""), INT32_MIN, INT32_MAX).value_or(defaultValue));
}
int64_t YandexCloud::GetLong(const std::string& key, int64_t defaultValue) {
  return engine::ParseInteger(Get(key, "")).value_or(defaultValue);
}
float YandexCloud::GetFloat(const std::string& key, float defaultValue) {
  return float(engine::ParseNumber(Get(key, "")).value_or(defaultValue));
}
void YandexCloud::SetFloat(const std::string& key, float value) { Set(key, engine::NumberText(value)); }

void YandexCloud::DeleteKey(const std::string& key) {
  // Deleting an absent key changes nothing, so it causes no send.
  if (m_Data.erase(key) == 0) return;
  MarkAsChanged();
  Log("Delete key: " + key);
}
std::vector<std::string> YandexCloud::Keys() {
  std::vector<std::string> keys;
  for (auto& [key, value] : m_Data) keys.push_back(key);
  return keys;
}

}  // namespace Vandor::Yandex::Data
