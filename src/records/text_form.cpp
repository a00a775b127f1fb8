#include "records/text_form.h"

#include "engine/text/format.h"
#include "records/text_formats.h"

namespace Network::Common::Data {

namespace GameConstants = Drav::GameConstants;

// They have no state, so the order in which programs set up their statics doesn't matter.
constinit const IntConverter TypeMapper::s_IntConverter;
constinit const LongConverter TypeMapper::s_LongConverter;
constinit const FloatConverter TypeMapper::s_FloatConverter;
constinit const BoolConverter TypeMapper::s_BoolConverter;
constinit const StringConverter TypeMapper::s_StringConverter;

int32_t IntConverter::FromString(const std::string& value, const int32_t& defaultValue) const {
  return int32_t(engine::ParseInteger(value, INT32_MIN, INT32_MAX).value_or(defaultValue));
}
std::string IntConverter::ToString(const int32_t& value) const { return std::to_string(value); }

int64_t LongConverter::FromString(const std::string& value, const int64_t& defaultValue) const {
  return engine::ParseInteger(value).value_or(defaultValue);
}
std::string LongConverter::ToString(const int64_t& value) const { return std::to_string(value); }

float FloatConverter::FromString(const std::string& value, const float& defaultValue) const {
  auto number = engine::ParseNumber(value);
  return number ? float(*number) : defaultValue;
}
std::string FloatConverter::ToString(const float& value) const { return engine::NumberText(value); }

bool BoolConverter::FromString(const std::string& value, const bool& defaultValue) const {
  return value == GameConstants::BOOL_TRUE || (value != GameConstants::BOOL_FALSE && defaultValue);
}
std::string BoolConverter::ToString(const bool& value) const {
  return value ? GameConstants::BOOL_TRUE : GameConstants::BOOL_FALSE;
}

std::string StringConverter::FromString(const std::string& value, const std::string&) const { return value; }
std::string StringConverter::ToString(const std::string& value) const { return value; }

}  // namespace Network::Common::Data
