/*
 * Creates the analytics sinks, decides how often an event may pass and converts parameters between
 * texts and JSON values. CanSendEvent only asks and AddEventToLimits only records, so a caller has
 * to ask first and record afterwards. The records live in memory, one for each event name.
 */
#include "platform/statwell.h"

#include "platform/statwell_providers.h"

namespace Kelto::Statwell {

DESCRIBE(StatwellParameter) { FIELDS(key, value); }
DESCRIBE(SceneEventSender) { FIELDS(_sendLimit, _eventName, _parameters); }

std::vector<std::unique_ptr<IStatwellProvider>> StatwellSender::_providers;

void StatwellSender::Init() {
  // A filled list is itself the mark that Init has run.
  if (!_providers.empty()) return;
  _providers.push_back(std::make_unique<RavletStatwellProvider>());
  for (auto& provider : _providers) provider->Init();
}

bool StatwellSender::EventLimits::CanSendEvent(const std::string& eventName, EventSendLimit sendLimit,
                                               const std::string& scene) const {
  auto known = _eventLimits.find(eventName);
  // Only a record made under the same limit can block: an event recorded as PerSession still
  // passes when asked as PerSceneSession.
  if (sendLimit == EventSendLimit::None || known == _eventLimits.end() || known->second.sendLimit != sendLimit)
    return true;
  // Only the latest scene is remembered, so recording garage, then town, lets garage through
  // again.
  return sendLimit == EventSendLimit::PerSceneSession && known->second.sceneName != scene;
}
void StatwellSender::EventLimits::AddEventToLimits(const std::string& eventName, EventSendLimit sendLimit,
                                                   const std::string& scene) {
  // try_emplace leaves an existing record alone, so the old limit is still there to compare with
  // the new one.
  auto [known, fresh] = _eventLimits.try_emplace(eventName, EventLimitContainer{sendLimit, scene});
  if (fresh) return;
  if (known->second.sendLimit != sendLimit)
    engine::LogInfo(
        "[StatwellSender] Event ({}) already exists with different EventSendLimit!!! Existing: {} - New: {}", eventName,
        engine::EnumText(known->second.sendLimit), engine::EnumText(sendLimit));
  known->second.sendLimit = sendLimit;
  if (sendLimit == EventSendLimit::PerSceneSession) known->second.sceneName = scene;
}

ValueMap StatwellUtils::ToObjectDictionary(const TextMap& stringDictionary) {
  ValueMap values;
  for (const auto& [key, text] : stringDictionary) values.Set(key, text);
  return values;
}
TextMap StatwellUtils::ToStringDictionary(const ValueMap& objectDictionary) {
  TextMap texts;
  // The map sorts by key, so the record's own order is lost.
  for (const engine::JsonValue& value : objectDictionary.Items()) texts[value.Key] = ToText(value);
  return texts;
}
std::string StatwellUtils::ToText(const engine::JsonValue& value) {
  if (value.IsBool()) return value.AsBool() ? "True" : "False";
  // WriteJson would put quotes around a text, so texts skip it; numbers go through it.
  return value.IsNull() || value.IsString() ? value.AsString() : engine::WriteJson(value);
}

void SceneEventSender::OnCreate() {
  if (_eventName.empty())
    engine::LogError("[SceneEventSender] Error Send to Statwell!!! Event Name is Null or Empty!!!");
  else
    StatwellSender::SendEventParams(_eventName, _sendLimit, _parameters);
}

}  // namespace Kelto::Statwell
