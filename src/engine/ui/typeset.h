#pragma once
// Rich text, laid out in lines. No graphics are needed until it is painted.
//
// Marks: <b> <i> <s> <u> <br>, <color=danger>, <color=#FF0000>, <size=120%>, <size=20>, <gradient=name>, <icon=lock>,
// <sprite name=Soft>. Marks may stay open; unknown ones are shown as they are.
// &lt; &gt; and &amp; are shown as < > and &.
#include <string>
#include <string_view>
#include <vector>

#include "engine/types/type.h"
#include "engine/ui/painter.h"
#include "engine/ui/values.h"

namespace engine::ui {

struct TextLook;

enum class Align { Stretch, Start, Center, End };
ENUM(Align, Stretch, Start, Center, End)

struct TextOptions {
  const TextLook* Look = nullptr;
  Tint Ink;
  float Width = 0;    // 0: as wide as it likes
  bool Wrap = false;  // else a line that is too wide shrinks by up to a tenth, then ends in three dots
  int MostLines = 0;  // 0: any number
  ui::Align Align = ui::Align::Start;
  bool Rich = true;
  const FontFamily* Font = nullptr;  // none: the theme's
};

class TypesetText {
 public:
  struct Piece {
    char32_t Character = 0;  // 0: a picture, or a gap
    int Picture = 0;
    float X = 0, Advance = 0, Size = 0;  // units
    Tint Color, Low;                     // Low: at the foot of the letter
    uint32_t Source = 0;                 // the byte of the text it came from
    int8_t Font = 0;
    bool Slanted = false, Struck = false, Underlined = false;
  };
  struct Line {
    size_t First = 0, Count = 0;
    float X = 0, Width = 0, Top = 0, Height = 0;
  };
  std::vector<Piece> Pieces;
  std::vector<Line> Lines;  // at least one
  Vec2 Size;
  bool Shortened = false;  // some of it isn't shown

  void Paint(Painter& painter, Vec2 at, int visible = -1) const;  // `visible`: only the first pieces
  size_t LineAt(float y) const;
  size_t LineOf(size_t piece) const;
  // For carets: between pieces, 0 to Pieces.size().
  float CaretX(size_t piece) const;
  size_t PieceAt(Vec2 point) const;
};

TypesetText Typeset(std::string_view text, const TextOptions& options);

std::string Escaped(std::string_view plain);  // names and messages from other players inside rich text
std::string WithoutMarks(std::string_view rich);

// Returns the text that "term", "#icon", "#icon term" or "=sample" stands for.
std::string ResolveWords(const std::string& words);
std::string FaultOfWords(const std::string& words);  // "" when the icon and the term exist in every language
extern bool showSamples;                             // previews show what code will replace

}  // namespace engine::ui
