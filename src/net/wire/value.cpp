#include "net/wire/value.h"

#include <fmt/format.h>

#include "net/wire/binary_stream.h"

namespace Nox::Serialization {

std::string WireType::ShortName() const {
  std::string name = FullName();
  return name.substr(name.rfind('.') + 1);  // npos + 1 is 0
}

void Value::FailCast(const WireType& wanted) const {
  throw WireError(fmt::format("Cannot cast {} to {}", m_Type ? m_Type->ShortName() : "null", wanted.ShortName()));
}

bool Value::operator==(const Value& other) const {
  if (IsSame(other)) return true;
  if (m_Type != other.m_Type) return false;
  if (!m_Boxed)
    return m_Type->PlainSize ? std::memcmp(Held(), other.Held(), m_Type->PlainSize) == 0 : m_Data == other.m_Data;
  BinaryWriter own, others;
  own.WriteValue(*this);
  others.WriteValue(other);
  return std::ranges::equal(own.Written(), others.Written());
}

std::string DotNamespaces(std::string_view cppName) {
  std::string name;
  for (size_t i = 0; i < cppName.size(); ++i) {
    const bool separates = cppName.substr(i, 2) == "::";
    name += separates ? '.' : cppName[i];
    if (separates) ++i;
  }
  return name;
}

std::string NumberText(double value) { return fmt::format("{}", float(value) == value ? float(value) : value); }

}  // namespace Nox::Serialization
