#include "data/local_file_data_provider.h"

#include <cmath>
#include <filesystem>

#include "data/game_data.h"
#include "data/ordered_file.h"
#include "data/stamp.h"
#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "engine/scene/scene.h"
#include "engine/text/format.h"
#include "records/save_keys.h"
#include "records/text_form.h"

namespace Drav::Data {

using engine::JsonValue;
using Network::Common::Data::TypeMapper;

static std::string ToDocument(const StoredValues<JsonValue>::Snapshot& values) {
  std::string json = "{";
  for (const auto& [key, value] : *values) {
    json += json.size() == 1 ? "\n  " : ",\n  ";
    engine::WriteJsonString(json, *key);
    json += ": ";
    engine::WriteJson(json, *value, 1);
  }
  return json + (values->empty() ? "}" : "\n}");
}

LocalFileDataProvider::LocalFileDataProvider() : LocalFileDataProvider(engine::DataFolder()) {}

LocalFileDataProvider::LocalFileDataProvider(const std::string& folder, const std::string& name)
    : _file(new OrderedFile(folder + "/" + name)), _isAside(name != SAVE_FILE_NAME) {
  LoadData();
  if (!_file->Aside().empty()) Damaged = _file->Aside();
  _connections += engine::world.OnQuit.Add([this] {
    if (IsDirty()) ForceSave();
  });
  SaveLoopAsync(_ctsSaveLoop.Token()).Detach();
}

LocalFileDataProvider::~LocalFileDataProvider() { DisposeProvider(); }

void LocalFileDataProvider::LoadData() {
  std::string json;
  if (!_file->Read(json) || json.empty()) return;
  engine::Problem problem{{}, 0, "it holds no values"};
  auto root = engine::ParseJson(json, &problem);
  if (!root || (!root->IsRecord() && !root->IsNull())) {
    engine::LogError("[LocalFileDataProvider] Error Load Data: {}", problem.Text());
    _file->SetAside(problem.Text());
    return;
  }
  for (JsonValue& value : root->Items()) {
    std::string key = value.Key;
    _data.Set(key, std::move(value));
  }
}

bool LocalFileDataProvider::SaveData(OrderedFile& file, const Values::Snapshot& values, uint64_t change) {
  if (file.Write(change, [&] { return ToDocument(values); })) return true;
  engine::LogError("[LocalFileDataProvider] Error Save Data: {} isn't written", file.Path());
  return false;
}

void LocalFileDataProvider::Set(const std::string& key, JsonValue value) {
  if (_disposed) return;
  _data.Set(key, std::move(value));
  ++_changes;
}

void LocalFileDataProvider::DeleteKey(const std::string& key) {
  if (_disposed) return;
  _data.Erase(key);
  ++_changes;
}

bool LocalFileDataProvider::IsEmpty() const { return !HasKey(GameConstants::SAVE_KEY_MONEY); }

static bool IsPlain(const JsonValue* value) {
  return value && (value->IsBool() || value->IsNumber() || value->IsString());
}

// Numbers are rounded to the nearest whole, halves to the even one. Texts that are no numbers give the default.
static int64_t ToInteger(const JsonValue* value, int64_t defaultValue, int64_t lowest, int64_t highest) {
  if (!IsPlain(value)) return defaultValue;
  if (value->IsBool()) return value->AsBool();
  if (value->IsString()) return engine::ParseInteger(value->AsString(), lowest, highest).value_or(defaultValue);
  if (value->IsInteger())
    return value->AsInteger() >= lowest && value->AsInteger() <= highest ? value->AsInteger() : defaultValue;
  double number = std::nearbyint(value->AsDouble());
  return number >= double(lowest) && number < double(highest) + 1 ? int64_t(number) : defaultValue;
}

int LocalFileDataProvider::GetInt(const std::string& key, int defaultValue) const {
  return int(ToInteger(_data.Find(key), defaultValue, INT32_MIN, INT32_MAX));
}
int64_t LocalFileDataProvider::GetLong(const std::string& key, int64_t defaultValue) const {
  return ToInteger(_data.Find(key), defaultValue, INT64_MIN, INT64_MAX);
}
float LocalFileDataProvider::GetFloat(const std::string& key, float defaultValue) const {
  const JsonValue* value = _data.Find(key);
  if (!IsPlain(value)) return defaultValue;
  if (value->IsBool()) return value->AsBool();
  return value->IsString() ? TypeMapper::FromString(value->AsString(), defaultValue) : float(value->AsDouble());
}
bool LocalFileDataProvider::GetBool(const std::string& key, bool defaultValue) const {
  const JsonValue* value = _data.Find(key);
  if (!IsPlain(value)) return defaultValue;
  if (value->IsString()) return TypeMapper::FromString(value->AsString(), defaultValue);
  return value->IsBool() ? value->AsBool() : value->AsDouble() != 0;
}
std::string LocalFileDataProvider::GetString(const std::string& key, const std::string& defaultValue) const {
  const JsonValue* value = _data.Find(key);
  if (!value || value->IsNull()) return defaultValue;
  if (value->IsString()) return value->AsString();
  if (value->IsBool()) return TypeMapper::ToString(value->AsBool());
  if (value->IsInteger()) return TypeMapper::ToString(value->AsInteger());
  return value->IsNumber() ? engine::NumberText(value->AsDouble()) : engine::WriteJson(*value);
}

std::optional<std::vector<std::string>> LocalFileDataProvider::Keys() const { return _data.Keys(); }

void LocalFileDataProvider::MarkAsDirty() { ++_changes; }
bool LocalFileDataProvider::IsDirty() const { return !_disposed && _file->Newest() < _changes; }

int64_t LocalFileDataProvider::FileStamp() const {
  std::string content;
  return engine::ReadFile(_file->Path(), content) == engine::FileState::Read ? Stamp().Add(content).Value() : 0;
}

void LocalFileDataProvider::ForceSave() {
  if (_disposed) return;
  if (!IsDirty()) ++_changes;  // the caller wants a file, also when nothing has changed
  SaveData(*_file, _data.Take(), _changes);
}

void LocalFileDataProvider::ClearAllSaves() {
  if (_disposed) return;
  _data.Clear();
  ++_changes;
  ForceSave();
}

std::shared_ptr<LocalFileDataProvider> LocalFileDataProvider::LastAside() {
  std::string last;
  for (int number = 1;; ++number) {
    std::string name = fmt::format("{}.{}{}", SAVE_FILE_NAME, s_Aside, number);
    if (!std::filesystem::exists(engine::DataFolder() + "/" + name)) break;
    last = std::move(name);
  }
  return last.empty() ? nullptr : std::make_shared<LocalFileDataProvider>(engine::DataFolder(), last);
}

void LocalFileDataProvider::SetAside() {
  DisposeProvider();
  if (!_isAside) engine::SetFileAside(_file->Path(), s_Aside);
}

void LocalFileDataProvider::DisposeProvider() {
  if (std::exchange(_disposed, true)) return;
  _file->Close();  // a write that still waits for its thread must not come after those of the next store
  _ctsSaveLoop.Cancel();
  _connections.Clear();
  _data.Clear();
}

engine::Task<void> LocalFileDataProvider::SaveLoopAsync(engine::CancelToken token) {
  for (;;) {
    co_await engine::Delay(SAVE_INTERVAL, engine::Clock::Real, token);
    if (!IsDirty()) continue;
    const uint64_t change = _changes;
    auto write = [file = _file, data = _data.Take(), change] { SaveData(*file, data, change); };
    engine::Task<void> written = engine::Background(write);
    co_await written.With(token);
    if (_file->Newest() < change) GameData::ReportUnwritten();
  }
}

}  // namespace Drav::Data
