#pragma once
// The texts of the server's notifications. They stay in the language that the game had when it showed the first one.
#include <string>
#include <vector>

#include "net/wire/text_type.h"
#include "net/wire/value.h"

namespace Drav::Multiplayer::Client {

class TextProvider {
 public:
  static std::string Provide(TextType type);  // "" and an error for a type without a text
  static std::string ProvideFormatted(TextType type, const std::vector<Nox::Serialization::Value>& arguments);
};

}  // namespace Drav::Multiplayer::Client
