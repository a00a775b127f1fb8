#include "engine/scene/address.h"

#include "engine/types/document.h"

namespace engine {

const CustomValue& Address::Custom() {
  static const CustomValue value{
      "address", [](void* to, const void* from) { *static_cast<Address*>(to) = *static_cast<const Address*>(from); },
      [](const void* a, const void* b) { return *static_cast<const Address*>(a) == *static_cast<const Address*>(b); },
      [](void* to, const JsonValue& from, FieldReader& reader) {
        if (!from.IsString()) return reader.Report(from, "wanted the address of a template or a scene");
        std::string& name = *static_cast<Address*>(to);
        name = from.AsString();  // also an unknown one, which whoever looks for it will name again
        return name.empty() || content.Has(name) || reader.Report(from, fmt::format("nothing is called '{}'", name));
      }};
  return value;
}

}  // namespace engine
