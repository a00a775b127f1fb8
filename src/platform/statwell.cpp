#include "platform/statwell.h"

#include <sys/utsname.h>

#include "engine/input/display.h"
#include "engine/types/document.h"
#include "foundation/text_helper.h"
#include "platform/bridge/analytics.h"
#include "platform/bridge/device.h"

namespace Kelto::Statwell {

using Spanlet::Modules::Analytics::XAnalytics;

DESCRIBE(StatwellParameter) { FIELDS(key, value); }
DESCRIBE(SceneEventSender) { FIELDS(_sendLimit, _eventName, _parameters); }

void RavletStatwellProvider::Init() {
  utsname system{};
  uname(&system);
  const std::pair<const char*, std::string> device[] = {
      {"userAgent", fmt::format("{} {}", system.sysname, system.release)},
      {"language", Drav::XPlatform::GetLanguage()},
      {"resolution", fmt::format("{}x{}", engine::display.Width, engine::display.Height)},
      {"touchSupport", "False"},
      {"deviceOs", system.sysname},
      {"deviceType", "Desktop"}};
  for (const auto& [name, value] : device) SetUserAttribute(name, value);
}
void RavletStatwellProvider::SendEvent(const std::string& eventName, const TextMap& parameters) {
  if (parameters.empty())
    XAnalytics::Send(eventName);
  else
    XAnalytics::Send(eventName, {parameters.begin(), parameters.end()});
}
void RavletStatwellProvider::SetUserAttribute(const std::string& name, const std::string& value) {
  XAnalytics::SetUserProperty(name, value);
}
void RavletStatwellProvider::SetUserAttributes(const TextMap& attributes) {
  for (const auto& [name, value] : attributes) SetUserAttribute(name, value);
}

static std::string Orange(const std::string& text) { return Drav::TextHelper::MarkupColorText(text, "orange"); }
static std::string Cyan(const char* text) { return Drav::TextHelper::MarkupColorText(text, engine::Color{0, 1, 1, 1}); }
void StatwellProviderEditor::SendEvent(const std::string& eventName, const TextMap& parameters) {
  if (eventName.empty()) return;
  std::string line =
      Drav::TextHelper::MarkupColorText("Statwell Event:", engine::Color{0, 1, 0, 1}) + " " + Orange(eventName);
  if (!parameters.empty()) line += " | " + Orange("Parameters: " + engine::Save(parameters, engine::PlainFormat));
  engine::LogInfo("{}", line);
}
void StatwellProviderEditor::SetUserAttribute(const std::string& name, const std::string& value) {
  if (!name.empty()) engine::LogInfo("{} {} = {}", Cyan("Statwell User Attribute:"), Orange(name), Orange(value));
}
void StatwellProviderEditor::SetUserAttributes(const TextMap& attributes) {
  if (!attributes.empty())
    engine::LogInfo("{} {}", Cyan("Statwell User Attributes:"), Orange(engine::Save(attributes, engine::PlainFormat)));
}

void StatwellSender::Init() {
  if (!_providers.empty()) return;
  _providers.push_back(std::make_unique<RavletStatwellProvider>());
  for (auto& provider : _providers) provider->Init();
}

bool StatwellSender::EventLimits::CanSendEvent(const std::string& eventName, EventSendLimit sendLimit,
                                               const std::string& scene) const {
  auto known = _eventLimits.find(eventName);
  if (sendLimit == EventSendLimit::None || known == _eventLimits.end() || known->second.sendLimit != sendLimit)
    return true;
  return sendLimit == EventSendLimit::PerSceneSession && known->second.sceneName != scene;
}
void StatwellSender::EventLimits::AddEventToLimits(const std::string& eventName, EventSendLimit sendLimit,
                                                   const std::string& scene) {
  auto [known, fresh] = _eventLimits.try_emplace(eventName, EventLimitContainer{sendLimit, scene});
  if (fresh) return;
  if (known->second.sendLimit != sendLimit)
    engine::LogInfo(
        "[StatwellSender] Event ({}) already exists with different EventSendLimit!!! Existing: {} - New: {}", eventName,
        engine::EnumText(known->second.sendLimit), engine::EnumText(sendLimit));
  known->second.sendLimit = sendLimit;
  if (sendLimit == EventSendLimit::PerSceneSession) known->second.sceneName = scene;
}

void SceneEventSender::OnCreate() {
  if (_eventName.empty())
    engine::LogError("[SceneEventSender] Error Send to Statwell!!! Event Name is Null or Empty!!!");
  else
    StatwellSender::SendEventParams(_eventName, _sendLimit, _parameters);
}

}  // namespace Kelto::Statwell
