#pragma once
// How a language writes numbers and dates.
#include <array>
#include <string>
#include <string_view>

namespace engine {

struct NumberStyle {
  std::string Point = ".", Group = ",";
};

struct Culture {
  std::string Code;  // "ru"; empty for the invariant culture, which texts for programs are written in
  std::string EnglishName = "Invariant Language", NativeName = "Invariant Language";
  NumberStyle Numbers;
  std::string ShortDate = "MM/dd/yyyy", ShortTime = "HH:mm", LongTime = "HH:mm:ss";
  std::array<std::string, 12> Months, ShortMonths;
  std::array<std::string, 7> Days, ShortDays;  // from Sunday
  std::string Am = "AM", Pm = "PM";

  static const Culture& Invariant();
  static const Culture& Of(std::string_view code);  // the invariant one for an unknown code
  static const Culture& Current();                  // the player's; the invariant one on a server
  static void SetCurrent(std::string_view code);
};

// The two-letter code of a language, given by its code, English name or own name in any case; "" for an unknown one.
std::string FindLanguageCode(std::string_view name);

}  // namespace engine
