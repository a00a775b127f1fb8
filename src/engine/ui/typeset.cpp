#include "engine/ui/typeset.h"

#include <cmath>
#include <cstdlib>

#include "engine/text/localization.h"
#include "engine/text/unicode.h"
#include "engine/types/document.h"
#include "engine/ui/fonts.h"
#include "engine/ui/pictures.h"
#include "engine/ui/theme.h"

namespace engine::ui {

bool showSamples = false;

namespace {

constexpr char32_t LineBreak = U'\n';
constexpr float IconSize = 1.25f, PictureSize = 1.2f, CoinGap = 0.18f, CapMiddle = 0.36f;  // in parts of the text size

int FontOf(const TextOptions& options, int weight) {
  return (options.Font ? *options.Font : theme.DefaultFont).Weights[std::clamp(weight, 0, 2)];
}

// Follows an emoji to change its colour. Each letter is drawn by itself, so it would be a patch beside it.
bool IsSkin(char32_t character) { return character >= 0x1F3FB && character <= 0x1F3FF; }

float Luminance(Tint color) {
  auto linear = [&](int shift) { return std::pow(float(color.Value >> shift & 255) / 255, 2.2f); };
  return 0.2126f * linear(0) + 0.7152f * linear(8) + 0.0722f * linear(16);
}

// A colour given by number, such as that of a player's name, is shown on any plate. Where the ink is dark the plate is
// light, and a light colour is darkened until it can be read there.
Tint Legible(Tint color, Tint ink) {
  constexpr float darkInk = 0.15f, lightest = 0.22f;
  if (!ink.Opaque() || Luminance(ink) > darkInk || Luminance(color) <= lightest) return color;
  return Mix(Tint(color.Value & 0xFF000000u), color, std::pow(lightest / Luminance(color), 1 / 2.2f));
}

// Reads the marks and gives each character its look.
class RichTextReader {
 public:
  RichTextReader(std::string_view text, const TextOptions& options, float size, std::vector<TypesetText::Piece>& out)
      : m_Text(text),
        m_Look(*options.Look),
        m_Font(FontOf(options, m_Look.Font)),
        m_BoldFont(FontOf(options, 2)),
        m_Out(out),
        m_Sizes{size},
        m_Colors{m_Look.Color ? m_Look.Color : options.Ink} {}

  void Read(bool rich) {
    std::string_view rest = m_Text;
    while (!rest.empty()) {
      m_At = uint32_t(m_Text.size() - rest.size());
      if (rich && (TakeMark(rest) || TakeEscape(rest))) continue;
      Add(TakeCharacter(rest), m_Font);
    }
  }

 private:
  bool TakeEscape(std::string_view& rest) {
    static constexpr std::pair<std::string_view, char> escapes[] = {{"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}};
    for (auto& [written, meant] : escapes) {
      if (!rest.starts_with(written)) continue;
      rest.remove_prefix(written.size());
      Add(char32_t(meant), m_Font);
      return true;
    }
    return false;
  }

  bool TakeMark(std::string_view& rest) {
    if (rest[0] != '<') return false;
    size_t end = rest.find('>');
    if (end == rest.npos || !Apply(rest.substr(1, end - 1))) return false;
    rest.remove_prefix(end + 1);
    return true;
  }

  static std::string_view Value(std::string_view mark) {  // of  name=value  or  name="value"
    size_t equals = mark.rfind('=');
    std::string_view value = equals == mark.npos ? "" : mark.substr(equals + 1);
    if (value.size() > 1 && value.front() == '"' && value.back() == '"') value = value.substr(1, value.size() - 2);
    return value;
  }

  bool Apply(std::string_view mark) {
    if (mark == "b") return m_Bold = true;
    if (mark == "/b") return m_Bold = false, true;
    if (mark == "i") return m_Slanted = true;
    if (mark == "/i") return m_Slanted = false, true;
    if (mark == "s") return m_Struck = true;
    if (mark == "/s") return m_Struck = false, true;
    if (mark == "u") return m_Underlined = true;
    if (mark == "/u") return m_Underlined = false, true;
    if (mark == "br" || mark == "br/") return Add(LineBreak, m_Font), true;
    if (mark.starts_with("color=")) return PushColor(Value(mark));
    if (mark.starts_with("#")) return PushColor(mark);
    if (mark == "/color") return Pop(m_Colors);
    if (mark.starts_with("size=")) return PushSize(Value(mark));
    if (mark == "/size") return Pop(m_Sizes);
    // A game may add gradients while it runs; until then their texts are plain.
    if (mark.starts_with("gradient=")) return m_Gradient = theme.Gradients.Find(Value(mark)), true;
    if (mark == "/gradient") return m_Gradient = -1, true;
    if (mark.starts_with("icon=")) {
      int id = theme.Icons.Find(Value(mark));
      if (id >= 0) Add(theme.Icons[id], theme.IconFont, m_Sizes.back() * IconSize);
      return id >= 0;
    }
    if (mark.starts_with("sprite")) return AddPicture(FindPicture(Value(mark)));
    return false;
  }

  template <class T> static bool Pop(std::vector<T>& stack) {
    if (stack.size() > 1) stack.pop_back();
    return true;
  }
  bool PushColor(std::string_view name) {
    Tint color;
    if (!ParseHexColor(name, color)) {
      static constexpr std::pair<std::string_view, uint32_t> plain[] = {
          {"red", 0xFF0000FF},    {"green", 0xFF008000},  {"blue", 0xFFFF0000},  {"yellow", 0xFF00FFFF},
          {"orange", 0xFF0080FF}, {"purple", 0xFF800080}, {"black", 0xFF000000}, {"white", 0xFFFFFFFF}};
      int id = theme.Colors.Find(name);
      if (id >= 0) color = theme.Colors[id];
      for (auto& [word, value] : plain)
        if (id < 0 && word == name) color = Tint(value);
    }
    if (!color) return false;
    m_Colors.push_back(name.starts_with('#') ? Legible(color, m_Colors.front()) : color);
    return true;
  }
  bool PushSize(std::string_view value) {
    char* end = nullptr;
    std::string text(value);
    float number = std::strtof(text.c_str(), &end);
    if (end == text.c_str() || number <= 0 || number > 1000) return false;
    m_Sizes.push_back(*end == '%' ? m_Sizes.back() * number / 100 : number * m_Sizes.front() / m_Look.Size);
    return true;
  }

  void Add(char32_t character, int font, float size = 0) {
    if (character == '\r') return;
    if (m_Bold && font == m_Font) font = m_BoldFont;
    if (character >= '0' && character <= '9' && !m_Out.empty() && m_Out.back().Picture) {
      // Most prices follow their coin without a blank, and would touch it. No line breaks at this gap.
      TypesetText::Piece gap = Blank(m_Sizes.back());
      gap.Advance = gap.Size * CoinGap;
      m_Out.push_back(gap);
    }
    TypesetText::Piece piece = Blank(size > 0 ? size : m_Sizes.back());
    piece.Character = character;
    if (character != LineBreak) {
      piece.Font = int8_t(FontWith(font, character));
      bool steady = m_Look.Steady && character >= '0' && character <= '9';
      if (IsSkin(character) && !m_Out.empty() && m_Out.back().Font == EmojiFontNumber) piece.Size = 0;
      piece.Advance = Advance(piece.Font, steady ? U'0' : character) * piece.Size;
    }
    m_Out.push_back(piece);
  }
  bool AddPicture(Picture picture) {
    if (!picture) return false;
    TypesetText::Piece piece = Blank(m_Sizes.back() * PictureSize);
    Vec2 size = SizeOf(picture);
    piece.Picture = picture.Id;
    piece.Advance = size.y > 0 ? piece.Size * size.x / size.y : piece.Size;
    m_Out.push_back(piece);
    return true;
  }
  TypesetText::Piece Blank(float size) const {
    TypesetText::Piece piece;
    piece.Size = size;
    piece.Source = m_At;
    piece.Color = m_Gradient < 0 ? m_Colors.back() : theme.Gradients[m_Gradient].Top;
    piece.Low = m_Gradient < 0 ? piece.Color : theme.Gradients[m_Gradient].Bottom;
    piece.Slanted = m_Slanted;
    piece.Struck = m_Struck;
    piece.Underlined = m_Underlined;
    return piece;
  }

  std::string_view m_Text;
  const TextLook& m_Look;
  int m_Font, m_BoldFont;
  std::vector<TypesetText::Piece>& m_Out;
  std::vector<float> m_Sizes;
  std::vector<Tint> m_Colors;
  int m_Gradient = -1;
  uint32_t m_At = 0;
  bool m_Bold = false, m_Slanted = false, m_Struck = false, m_Underlined = false;
};

float WidestLine(const std::vector<TypesetText::Piece>& pieces) {
  float widest = 0, width = 0;
  for (auto& piece : pieces) {
    width = piece.Character == LineBreak ? 0 : width + piece.Advance;
    widest = std::max(widest, width);
  }
  return widest;
}

bool IsDigit(const TypesetText::Piece& piece) { return piece.Character >= '0' && piece.Character <= '9'; }

// No line breaks at this blank: it stands in an amount ("20 000", also after the mark of a currency), or before a dash.
bool Binds(const std::vector<TypesetText::Piece>& pieces, size_t blank) {
  if (blank + 1 == pieces.size()) return false;
  const TypesetText::Piece &before = pieces[blank - 1], &after = pieces[blank + 1];
  return after.Character == U'—' || (IsDigit(after) && (IsDigit(before) || before.Picture));
}

// Where the line that starts at `first` ends: at a break, or before the word that doesn't fit.
size_t EndOfLine(const std::vector<TypesetText::Piece>& pieces, size_t first, float room) {
  float width = 0;
  size_t space = 0;
  for (size_t i = first; i < pieces.size(); ++i) {
    if (pieces[i].Character == LineBreak) return i;
    if (pieces[i].Character == ' ' && (i == first || !Binds(pieces, i))) space = i;
    width += pieces[i].Advance;
    if (room > 0 && width > room && pieces[i].Character != ' ' && i > first) return space > first ? space : i;
  }
  return pieces.size();
}

// Ends the text in three dots that still fit.
void Shorten(TypesetText& text, size_t from, size_t end, float room, const TextOptions& options, float size) {
  TypesetText::Piece dots = text.Pieces[end > from ? end - 1 : from];
  dots.Character = U'…';
  dots.Picture = 0;
  dots.Font = int8_t(FontOf(options, options.Look->Font));
  dots.Size = size;
  dots.Advance = Advance(dots.Font, dots.Character) * size;
  float width = dots.Advance;
  size_t keep = from;
  while (keep < end && width + text.Pieces[keep].Advance <= room) width += text.Pieces[keep++].Advance;
  while (keep > from && text.Pieces[keep - 1].Character == ' ') --keep;
  text.Pieces.resize(keep);
  text.Pieces.push_back(dots);
  text.Shortened = true;
}

}  // namespace

TypesetText Typeset(std::string_view source, const TextOptions& options) {
  TypesetText text;
  const TextLook& look = *options.Look;
  const float room = options.Width > 0 ? options.Width + 0.51f : 0;
  float size = look.Size;
  RichTextReader(source, options, size, text.Pieces).Read(options.Rich);
  if (!options.Wrap && room > 0) {
    float wanted = WidestLine(text.Pieces);
    if (wanted > room) {
      size *= std::max(0.9f, room / wanted * 0.9999f);  // or rounding would cut it
      text.Pieces.clear();
      RichTextReader(source, options, size, text.Pieces).Read(options.Rich);
      if (WidestLine(text.Pieces) > room) Shorten(text, 0, text.Pieces.size(), room, options, size);
    }
  }

  float top = 0;
  for (size_t first = 0;;) {
    size_t end = EndOfLine(text.Pieces, first, options.Wrap ? room : 0);
    if (options.MostLines > 0 && int(text.Lines.size()) == options.MostLines - 1 && end < text.Pieces.size()) {
      const size_t lineBreak = EndOfLine(text.Pieces, first, 0);
      Shorten(text, first, lineBreak, room > 0 ? room : WidestLine(text.Pieces), options, size);
      end = text.Pieces.size();
    }
    TypesetText::Line line{first, end - first, 0, 0, top, look.Line};
    for (size_t i = first; i < end; ++i) {
      text.Pieces[i].X = line.Width;
      line.Width += text.Pieces[i].Advance;
      if (text.Pieces[i].Font != theme.IconFont) line.Height = std::max(line.Height, text.Pieces[i].Size * 1.15f);
    }
    while (end > first && options.Wrap && text.Pieces[end - 1].Character == ' ')
      line.Width -= text.Pieces[--end].Advance;
    end = first + line.Count;
    text.Size.x = std::max(text.Size.x, line.Width);
    top += line.Height;
    text.Lines.push_back(line);
    if (end >= text.Pieces.size()) break;
    first = text.Pieces[end].Character == LineBreak || text.Pieces[end].Character == ' ' ? end + 1 : end;
  }
  text.Size = {std::ceil(text.Size.x * 4) / 4, top};
  float width = options.Width > 0 ? options.Width : text.Size.x;
  for (auto& line : text.Lines) {
    if (options.Align == Align::Center) line.X = (width - line.Width) / 2;
    if (options.Align == Align::End) line.X = width - line.Width;
  }
  return text;
}

void TypesetText::Paint(Painter& painter, Vec2 at, int visible) const {
  const float scale = painter.Scale;
  for (const Line& line : Lines) {
    float middle = (at.y + line.Top + line.Height / 2) * scale;
    for (size_t i = line.First; i < line.First + line.Count; ++i) {
      if (visible >= 0 && int(i) >= visible) return;
      const Piece& piece = Pieces[i];
      float x = (at.x + line.X + piece.X) * scale, size = piece.Size * scale;
      // Everything in a line is centred on the middle of its capitals, whatever its size.
      float base = std::round(middle + (piece.Font == theme.IconFont ? 0.5f : CapMiddle) * size);
      if (piece.Picture) {
        float width = std::round(piece.Advance * scale), height = std::round(size);
        float left = std::round(x), top = std::round(middle - height / 2);
        PaintPicture(painter, {piece.Picture}, {left, top, left + width, top + height}, White);
      } else if (piece.Character > ' ' && piece.Size > 0) {
        float own = Advance(piece.Font, piece.Character) * size;
        float pen = x + (piece.Advance * scale - own) / 2 + 0.125f, whole = std::floor(pen);
        const Glyph& glyph = GetGlyph(piece.Font, piece.Character, size, int((pen - whole) * 4), piece.Slanted);
        const Tile& tile = glyph.Tile;
        if (tile.Width) {
          float left = whole + glyph.Left, top = base - glyph.Top;
          size_t from = painter.Out.size();
          const Tint color = glyph.Coloured ? Fade(White, float(piece.Color.Value >> 24) / 255) : piece.Color;
          painter.Tiled(tile, {left, top, left + float(tile.Width), top + float(tile.Height)}, color);
          if (piece.Low != piece.Color && !glyph.Coloured)
            painter.Out[from + 2].Color = painter.Out[from + 3].Color = piece.Low.Value;
        }
      }
      float thickness = std::max(1.f, std::round(size / 11));
      if (piece.Struck)
        painter.Fill({x, base - size * 0.3f, x + piece.Advance * scale, base - size * 0.3f + thickness}, piece.Color);
      if (piece.Underlined)
        painter.Fill({x, base + 2 * scale, x + piece.Advance * scale, base + 2 * scale + thickness}, piece.Color);
    }
  }
}

size_t TypesetText::LineAt(float y) const {
  size_t line = 0;
  while (line + 1 < Lines.size() && y >= Lines[line + 1].Top) ++line;
  return line;
}
size_t TypesetText::LineOf(size_t piece) const {
  size_t line = 0;
  while (line + 1 < Lines.size() && piece >= Lines[line + 1].First) ++line;
  return line;
}
float TypesetText::CaretX(size_t piece) const {
  const Line& line = Lines[LineOf(piece)];
  if (piece < line.First + line.Count) return line.X + Pieces[piece].X;
  if (line.Count == 0) return line.X;
  const Piece& last = Pieces[line.First + line.Count - 1];
  return line.X + last.X + last.Advance;
}
size_t TypesetText::PieceAt(Vec2 point) const {
  const Line& line = Lines[LineAt(point.y)];
  size_t piece = line.First;
  while (piece < line.First + line.Count && line.X + Pieces[piece].X + Pieces[piece].Advance / 2 < point.x) ++piece;
  return piece;
}

std::string Escaped(std::string_view plain) {
  std::string text;
  for (char c : plain) c == '<' ? text += "&lt;" : c == '>' ? text += "&gt;" : c == '&' ? text += "&amp;" : text += c;
  return text;
}
std::string WithoutMarks(std::string_view rich) {
  static const TextLook look;
  std::string text;
  for (auto& piece : Typeset(rich, {.Look = &look}).Pieces)
    if (piece.Character && piece.Font != theme.IconFont) AppendCharacter(text, piece.Character);
  return text;
}

// ---- Words ----

std::string ResolveWords(const std::string& words) {
  if (words.starts_with('=')) return showSamples ? words.substr(1) : "";
  if (!words.starts_with('#')) return Translate(words);
  size_t end = std::min(words.find(' '), words.size());
  std::string text = "<icon=" + words.substr(1, end - 1) + ">";
  if (end < words.size()) text += "  " + Translate(words.substr(end + 1));
  return text;
}

std::string FaultOfWords(const std::string& words) {
  if (words.empty() || words.starts_with('=')) return {};
  std::string_view term = words;
  if (words.starts_with('#')) {
    size_t end = std::min(words.find(' '), words.size());
    std::string icon = words.substr(1, end - 1);
    if (theme.Icons.Find(icon) < 0) {
      Nearest nearest(icon);
      for (const std::string& name : theme.Icons.Names()) nearest.Try(name);
      return "no icon '" + icon + "' in the theme" + nearest.Hint();
    }
    term = std::string_view(words).substr(std::min(end + 1, words.size()));
  }
  return FaultOfTerm(term);
}

}  // namespace engine::ui
