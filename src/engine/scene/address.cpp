#include "engine/scene/address.h"

#include "engine/types/custom_value.h"

namespace engine {

const CustomValue& Address::Custom() {
  constexpr auto read = [](std::string& name, const JsonValue& from, FieldReader& reader) {
    if (!from.IsString()) return reader.Report(from, "wanted the address of a template or a scene");
    name = from.AsString();  // also an unknown one: the search for it will report it
    return name.empty() || content.Has(name) || reader.Report(from, fmt::format("nothing is called '{}'", name));
  };
  static const CustomValue custom = CustomOf<Address, read>("address");
  return custom;
}

}  // namespace engine
