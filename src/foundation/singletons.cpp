/*
 * Turns a type's runtime name into readable dotted form, Drav::Toast becoming Drav.Toast, and
 * falls back on the engine's own name when demangling fails.
 */
#include "foundation/singletons.h"

#include <cxxabi.h>

#include <cstdlib>

namespace Drav {

std::string FullTypeName(const engine::TypeInfo& type) {
  std::unique_ptr<char, decltype(&std::free)> full(abi::__cxa_demangle(type.Rtti->name(), nullptr, nullptr, nullptr),
                                                   &std::free);
  std::string name = full ? full.get() : type.Name;
  for (size_t colons; (colons = name.find("::")) != name.npos;) name.replace(colons, 2, ".");
  return name;
}

}  // namespace Drav
