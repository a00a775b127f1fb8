/*
 * Turns a notification's type into translated text and puts the arguments that came with it into
 * that text.
 */
#include "net/rooms/client/text_provider.h"

#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "net/wire/network_logger.h"

namespace Drav::Multiplayer::Client {

std::string TextProvider::Provide(TextType type) {
  // Built on the first call and kept, so Translate runs only once for each key.
  static const std::map<TextType, std::string> texts = {
      {TextType::None, "None"},
      {TextType::GameEventStarted, engine::Translate("key_event_started")},
      {TextType::GameEventFinished, engine::Translate("key_event_ended")},
      {TextType::NotEnoughPlayers, engine::Translate("key_not_enough_players_to_start_event")},
  };
  auto found = texts.find(type);
  if (found != texts.end()) return found->second;
  Common::NetworkLogger::LogError("[TextProvider] Failed provide, TextType: {} ({})", engine::EnumText(type),
                                  int(type));
  // ProvideFormatted then works with an empty format.
  return {};
}

std::string TextProvider::ProvideFormatted(TextType type, const std::vector<Nox::Serialization::Value>& arguments) {
  std::vector<engine::FormatValue> values;
  for (const auto& argument : arguments) {
    // Numbers stay numbers for the formatter; an argument of another type goes in as its text.
    if (auto* number = argument.If<int32_t>())
      values.emplace_back(*number);
    else
      values.emplace_back(argument.ToString());
  }
  return engine::FormatValues(Provide(type), values);
}

}  // namespace Drav::Multiplayer::Client
