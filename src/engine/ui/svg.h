#pragma once
// Draws pictures that are written as SVG text, at exactly the size that is seen. Takes what hand-written files need: g,
// rect, circle, ellipse, line, polygon, polyline, path, fill, stroke, opacity, transform and linearGradient.
#include <memory>
#include <string>
#include <string_view>

#include "engine/math/vector.h"
#include "engine/ui/atlas.h"

namespace engine::ui {

class SvgPicture {
 public:
  // `fault` says what is wrong, with its line; the picture is then empty.
  explicit SvgPicture(std::string_view text, std::string& fault);
  SvgPicture(SvgPicture&&) noexcept;
  SvgPicture& operator=(SvgPicture&&) noexcept;
  ~SvgPicture();

  Vec2 Size() const;
  Bitmap Draw(int width, int height) const;

 private:
  struct Content;
  std::unique_ptr<Content> m_Content;
};

}  // namespace engine::ui
