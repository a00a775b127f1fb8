/*
 * Carries events and user attributes to the bridge or, in the second sink, to the log as coloured
 * lines. For the bridge each JSON value is first turned into text by StatwellUtils::ToText,
 * whether it belongs to an event or to a user. Init sends the device's facts along the same path
 * as other attributes, so they follow the same conversion.
 */
#include "platform/statwell_providers.h"

#include "foundation/text_helper.h"
#include "platform/bridge/analytics.h"
#include "platform/device_info.h"

namespace Kelto::Statwell {

using Spanlet::Modules::Analytics::XAnalytics;

void RavletStatwellProvider::Init() {
  Drav::DeviceInfo::DeviceInfoData device = Drav::DeviceInfo::Get();
  ValueMap attributes;
  attributes.Set("userAgent", device.userAgent);
  attributes.Set("language", device.language);
  attributes.Set("resolution", device.resolution);
  // Stored as a flag; the bridge gets it as "True" or "False".
  attributes.Set("touchSupport", device.touchSupport);
  attributes.Set("deviceOs", device.deviceOs);
  attributes.Set("deviceType", device.deviceType);
  SetUserAttributes(attributes);
}
void RavletStatwellProvider::SendEvent(const std::string& eventName, const ValueMap& parameters) {
  if (parameters.Size() == 0) return XAnalytics::Send(eventName);
  Spanlet::Modules::Analytics::EventArguments arguments;
  // The arguments keep the order in which the record holds them.
  for (const engine::JsonValue& value : parameters.Items())
    arguments.emplace_back(value.Key, StatwellUtils::ToText(value));
  XAnalytics::Send(eventName, std::move(arguments));
}
void RavletStatwellProvider::SetUserAttribute(const std::string& name, const std::string& value) {
  XAnalytics::SetUserProperty(name, value);
}
void RavletStatwellProvider::SetUserAttributes(const ValueMap& attributes) {
  // The bridge gets one call for each attribute, so Init makes six.
  for (const engine::JsonValue& value : attributes.Items()) SetUserAttribute(value.Key, StatwellUtils::ToText(value));
}

static std::string Orange(const std::string& text) { return Drav::TextHelper::MarkupColorText(text, "orange"); }
static std::string Cyan(const char* text) { return Drav::TextHelper::MarkupColorText(text, engine::Color{0, 1, 1, 1}); }

void StatwellProviderEditor::SendEvent(const std::string& eventName, const ValueMap& parameters) {
  if (!_logEnabled || eventName.empty()) return;
  std::string line =
      Drav::TextHelper::MarkupColorText("Statwell Event:", engine::Color{0, 1, 0, 1}) + " " + Orange(eventName);
  if (parameters.Size() > 0) line += " | " + Orange("Parameters: " + engine::WriteJson(parameters));
  // The line goes in as an argument, not as the format, because the braces of the JSON would be
  // read as placeholders.
  engine::LogInfo("{}", line);
}
void StatwellProviderEditor::SetUserAttribute(const std::string& name, const std::string& value) {
  if (_logEnabled && !name.empty())
    engine::LogInfo("{} {} = {}", Cyan("Statwell User Attribute:"), Orange(name), Orange(value));
}
void StatwellProviderEditor::SetUserAttributes(const ValueMap& attributes) {
  // An empty set leaves no line at all.
  if (_logEnabled && attributes.Size() > 0)
    engine::LogInfo("{} {}", Cyan("Statwell User Attributes:"), Orange(engine::WriteJson(attributes)));
}

}  // namespace Kelto::Statwell
