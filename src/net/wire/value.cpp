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

std::string DotNamespaces(std::string_view cppName) {
  std::string name;
  for (size_t i = 0; i < cppName.size(); ++i) {
    if (cppName.substr(i, 2) == "::")
      name += '.', ++i;
    else
      name += cppName[i];
  }
  return name;
}

std::string NumberText(double value) { return fmt::format("{}", float(value) == value ? float(value) : value); }

}  // namespace Nox::Serialization
