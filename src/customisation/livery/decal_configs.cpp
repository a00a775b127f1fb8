#include "customisation/livery/decal_configs.h"

#include <algorithm>

#include "engine/text/unicode.h"
#include "engine/ui/pictures.h"
#include "vehicle/lettering.h"

namespace Kelto::LiveryCreatorSystem {

DESCRIBE(LiveryDecalConfig) {
  FIELDS(_uniqueID, _spriteReference, _words, _sizeInMeters, _isRecolorable, _isAlphaEditable, _purchaseType, _price,
         _requireClanLevel, _requireAchievements);
}
DESCRIBE(ListLiveryDecalConfigs) { FIELD(_objects); }

engine::Image LiveryDecalConfig::MakePicture() const {
  constexpr int side = 256;
  engine::Image square(side, side);
  if (!_words.empty()) {
    for (size_t i = 0; i < square.Pixels.size(); i += 4) std::fill_n(&square.Pixels[i], 3, 255);  // against dark edges
    const bool sign = engine::Characters(_words)[0] >= 0xE000;                                    // of the icon font
    Drav::VehicleManagment::WriteWords(square, _words, {side / 2, side / 2}, side * (sign ? 1.1f : 0.82f), side * 0.96f,
                                       {1, 1, 1, 1});
    return square;
  }
  ui::Picture found = ui::FindPicture(_spriteReference);
  if (!found) return {};
  engine::Image image = ui::PixelsOf(found);
  int left = (side - image.Width) / 2, top = (side - image.Height) / 2;
  for (int y = std::max(0, -top); y < image.Height && y + top < side; ++y)
    for (int x = std::max(0, -left); x < image.Width && x + left < side; ++x)
      std::copy_n(image.At(x, y), 4, square.At(x + left, y + top));
  return square;
}

}  // namespace Kelto::LiveryCreatorSystem
