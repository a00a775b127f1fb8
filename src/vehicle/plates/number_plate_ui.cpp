/*
 * Shows a plate in the layout of its kind. Display switches the layouts off, picks one and hands
 * it the plate. The layout writes the number either into one text or piece by piece into several,
 * and the area into a text of its own if it has one.
 */
#include "vehicle/plates/number_plate_ui.h"

#include "engine/text/unicode.h"

namespace Kelto::NumberPlateSystem {

using Drav::VehicleManagment::NumberPlateData;
using Drav::VehicleManagment::NumberPlateType;

DESCRIBE(SeparatorText) { FIELDS(text, maxLength); }
DESCRIBE(NumberPlateUI::ContainerUI) {
  FIELDS(_objectVariant, _textNumberType, _separatedTexts);
  FIELD(_fullTextNumber).Optional();
  FIELD(_textArea).Optional();
}
DESCRIBE(NumberPlateUI) { FIELDS(_simple, _standard, _square); }

void NumberPlateUI::ContainerUI::SetData(const NumberPlateData& plate) {
  if (_textNumberType == TextNumberType::Separated)
    SetSeparatedTexts(plate.number);
  else if (_fullTextNumber)
    _fullTextNumber->ShowPlain(plate.number);
  if (_textArea) _textArea->ShowPlain(plate.area);
}

// Cuts by characters rather than bytes, because a Cyrillic letter takes two bytes in UTF-8. With
// lengths 2, 3 and -1, "А 007 ВЕ" becomes "А ", "007" and " ВЕ".
void NumberPlateUI::ContainerUI::SetSeparatedTexts(const std::string& number) {
  if (_separatedTexts.empty()) return engine::LogError("Error Set Number Text!!! Separated Texts is Empty!!!");
  std::u32string rest = engine::Characters(number);
  for (const SeparatorText& separator : _separatedTexts) {
    // An entry without a text uses up no characters; they go to the next one.
    if (!separator.text) continue;
    const size_t length = separator.maxLength < 0 ? rest.size() : size_t(separator.maxLength);
    // Once the number is used up, the remaining texts are set to empty, which clears what an
    // earlier plate left there.
    separator.text->ShowPlain(engine::FromCharacters(rest.substr(0, length)));
    rest.erase(0, length);
  }
  if (!rest.empty()) engine::LogError("Error Set Number Text!!! Text '{}' does not fit in Separated Texts!!!", number);
}

void NumberPlateUI::Hide() {
  for (ContainerUI* container : {&_simple, &_standard, &_square}) container->IsActive(false);
}

void NumberPlateUI::Display(const NumberPlateData& plate) {
  Hide();
  if (plate.IsEmpty()) return engine::LogError("Error Display Number Plate!!! Is Empty!!!");
  // The kind must equal one of these values. A mask of several finds no layout, and all stay
  // hidden.
  ContainerUI* container = plate.type == NumberPlateType::Simple     ? &_simple
                           : plate.type == NumberPlateType::Standard ? &_standard
                           : plate.type == NumberPlateType::Square   ? &_square
                                                                     : nullptr;
  if (!container)
    return engine::LogError("Error Display Number Plate!!! Type {} not Found!!!", engine::EnumText(plate.type));
  container->IsActive(true);
  container->SetData(plate);
}

}  // namespace Kelto::NumberPlateSystem
