#pragma once
// Loosely typed JSON values into typed ones, and the packer's measurements in a debug window.
#include "engine/scene/debug_window.h"
#include "engine/scene/scene.h"
#include "engine/types/document.h"

namespace Kelto::Utils {

struct JsonHelper {
  static const engine::Format& GetDefaultJsonSerializerSettings() { return engine::SharedFormat; }

  // Returns false, with a default value in `result`, when the value is missing or of another type.
  template <class T> static bool TryConvert(const engine::JsonValue* value, T& result) {
    result = T{};
    if (!value || value->IsNull()) return false;
    engine::FieldReader reader("a value");
    T read{};
    if (!reader.Read(read, *value)) {
      LogFailure(reader);
      return false;
    }
    result = std::move(read);
    return true;
  }

 private:
  static void LogFailure(const engine::FieldReader& reader);
};

// The last few measurements of the packer.
class JsonPackerLogger : public engine::Component, public engine::IDebugWindow {
  CLASS(JsonPackerLogger, engine::Component)
 public:
  static constexpr size_t MAX_LOGS = 10;
  static inline engine::Ref<JsonPackerLogger> Instance;
  static void Log(std::string log);
  const std::string& Text() const { return _textLog; }
  std::string DebugTitle() const override { return "JSON packer"; }
  void DrawDebug(engine::DebugGui& gui) override { gui.Label(_textLog); }

 private:
  std::vector<std::string> _logs;
  std::string _textLog;
};

}  // namespace Kelto::Utils
