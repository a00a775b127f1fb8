#include "foundation/json_helper.h"

namespace Kelto::Utils {

void JsonHelper::LogFailure(const engine::FieldReader& reader) {
  std::string what = reader.Problems.empty() ? "" : reader.Problems.front().What;
  engine::LogError("Error Convert Type!!! Type: JSON value. Exception: {}", what);
}

DESCRIBE(JsonPackerLogger) {}

void JsonPackerLogger::Log(std::string log) {
  if (!Instance) {
    engine::SceneObject& object = engine::world.Create("JSON_PACKER_LOGGER");
    object.Persist();
    Instance = object.Add<JsonPackerLogger>();
  }
  auto& lines = Instance->_logs;
  lines.push_back(std::move(log));
  if (lines.size() > MAX_LOGS) lines.erase(lines.begin());
  Instance->_textLog.clear();
  for (const std::string& line : lines) Instance->_textLog += (Instance->_textLog.empty() ? "" : "\n") + line;
}

}  // namespace Kelto::Utils
