/*
 * Converts described C++ values to JSON text and back by walking their ValueType and TypeInfo
 * descriptions. Saving goes through WriteValue and WriteRecord, which call each other for nested
 * values. Loading goes from LoadValue through ParseJson to a FieldReader, whose ReadValue and
 * ReadRecord recurse in the same way. Both directions share one notion of zero: what IsZero lets
 * WriteRecord leave out, SetZero puts back when the field is absent. A FieldReader gathers
 * problems and reads on, and LoadValue copies the result to the caller's value only if there were
 * none.
 */
#include "engine/types/document.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/expect.h"
#include "engine/core/log.h"
#include "engine/types/missing.h"
#include "engine/types/stored_name.h"

namespace engine {

// ---- Names ----

static int EditDistance(std::string_view a, std::string_view b) {
  // One row of the Levenshtein table is enough: row[j] is the distance between the first i letters
  // of `a` and the first j of `b`. `diagonal` saves the entry above and to the left before row[j]
  // is overwritten. "gpa" and "gap" are 2 apart, as a swap costs two edits.
  std::vector<int> row(b.size() + 1);
  for (size_t j = 0; j <= b.size(); ++j) row[j] = int(j);
  for (size_t i = 1; i <= a.size(); ++i) {
    int diagonal = std::exchange(row[0], int(i));
    for (size_t j = 1; j <= b.size(); ++j)
      diagonal = std::exchange(row[j], std::min({row[j] + 1, row[j - 1] + 1, diagonal + (a[i - 1] != b[j - 1])}));
  }
  return row[b.size()];
}
// Only a strictly nearer name replaces the best one, so the first of equals wins. As m_Distance
// starts at 4, at most 3 edits are accepted. There must also be fewer edits than wanted letters,
// or a two-letter word would match every other two-letter name.
void Nearest::Try(std::string_view name) {
  // Lengths that differ by more than 4 need at least 5 edits, so the table needn't be computed.
  if (name.size() > m_Wanted.size() + 4 || m_Wanted.size() > name.size() + 4) return;
  int distance = EditDistance(m_Wanted, name);
  if (distance >= m_Distance || distance >= int(m_Wanted.size())) return;
  m_Distance = distance;
  m_Best = name;
}
std::string Nearest::Hint() const { return m_Best.empty() ? "" : "; did you mean '" + m_Best + "'?"; }

// Made at first use and never destroyed, so names can be added during static initialisation in
// whatever order and looked up until the program ends.
static auto& NamesInSaves() {
  static auto& names = *new std::map<std::string, const TypeInfo*, std::less<>>;
  return names;
}
void AddStoredName(const TypeInfo& type, const char* name) { NamesInSaves()[name] = &type; }
const std::map<std::string, const TypeInfo*, std::less<>>& StoredNames() {
  AllTypes();  // describes them
  return NamesInSaves();
}

// The map is keyed by name, so this searches it for the type's address. Of several names for one
// type, the first in alphabetical order is written.
std::string StoredTypeName(const TypeInfo& type) {
  auto found = std::ranges::find(StoredNames(), &type, [](const auto& entry) { return entry.second; });
  Expect(found != StoredNames().end(), "a class is saved by its name, but its DESCRIBE has no STORED_AS");
  return (found == StoredNames().end() ? type.Name : found->first) + ", Kerbside";
}
// Only the part before the first comma counts: "Prizes.Car, Kerbside" and "Prizes.Car" both look
// up "Prizes.Car".
const TypeInfo* FindStoredType(std::string_view name) {
  auto found = StoredNames().find(name.substr(0, name.find(',')));
  return found == StoredNames().end() ? nullptr : found->second;
}

// ---- Zeros ----

static const void* DefaultOf(const Field& field, const TypeInfo& type) {
  // Null when the type offers no default record. Callers must allow for that: Omit::Defaults then
  // leaves nothing out, and a Custom never counts as zero.
  const void* defaults = type.Defaults();
  return defaults ? static_cast<const char*>(defaults) + field.Offset : nullptr;
}

static bool IsZeroRecord(const void* record, const TypeInfo& type);

// `usual` is the field's value in a new record. It counts as the zero of a CustomValue.
static bool IsZero(const void* value, const ValueType& type, const void* usual) {
  switch (type.Kind) {
    // Compared as a number, not by bytes, so that -0.0 counts as zero too.
    case Kind::Float: return *static_cast<const float*>(value) == 0;
    case Kind::Double: return *static_cast<const double*>(value) == 0;
    case Kind::String: return static_cast<const std::string*>(value)->empty();
    case Kind::Record: return IsZeroRecord(value, type.Type());
    // An array of fixed size is never zero here, even if its elements are. It is written in full,
    // because ReadValue insists on the exact number of items.
    case Kind::Array:
    case Kind::Map: return type.Resize && type.Count(value) == 0;
    case Kind::Optional:
    case Kind::Owned: return !type.Get(value);
    case Kind::Ref: return true;  // references are never saved
    case Kind::Custom: return usual && type.Custom->Same(value, usual);
    // Bool, Int, UInt, Enum and Floats are zero when all their bytes are.
    default: {
      auto* bytes = static_cast<const char*>(value);
      return std::all_of(bytes, bytes + type.Size, [](char byte) { return byte == 0; });
    }
  }
}
// Looks into nested records with the defaults of their own type, not those of the record around
// them. A type without fields is always zero.
static bool IsZeroRecord(const void* record, const TypeInfo& type) {
  return std::ranges::all_of(type.Fields, [&](const Field& field) {
    return IsZero(static_cast<const char*>(record) + field.Offset, *field.Value, DefaultOf(field, type));
  });
}

// The counterpart of IsZero for fields that a document leaves out. `usual` is used by Custom
// values alone, which have no other zero.
static void SetZero(void* value, const ValueType& type, const void* usual) {
  switch (type.Kind) {
    case Kind::String: static_cast<std::string*>(value)->clear(); break;
    case Kind::Record:
      for (const Field& field : type.Type().Fields)
        SetZero(static_cast<char*>(value) + field.Offset, *field.Value, DefaultOf(field, type.Type()));
      break;
    case Kind::Array:
    case Kind::Map:
      // What can be resized is emptied. A fixed array keeps its count, so its elements are set to
      // zero one by one.
      if (type.Resize)
        type.Resize(value, 0);
      else
        for (size_t i = 0, count = type.Count(value); i < count; ++i)
          SetZero(type.At(value, i), *type.Element, nullptr);
      break;
    case Kind::Optional:
    // Emplace with a null type empties the value, here as in ReadValue and ReadOwned.
    case Kind::Owned: type.Emplace(value, nullptr); break;
    case Kind::Custom:
      if (usual) type.Custom->Copy(value, usual);
      break;
    case Kind::Ref: type.Aim(value, nullptr); break;
    default: std::memset(value, 0, type.Size);
  }
}

// ---- Reading ----

bool FieldReader::Report(const JsonValue& at, std::string what) {
  // Only the innermost key is put in front: a bad Wear in the list "p" is reported as "Wear: ...".
  // The root and the items of lists have no key.
  if (!at.Key.empty()) what = at.Key + ": " + what;
  Problem problem{File, at.Line, std::move(what)};
  if (std::ranges::find(Problems, problem) == Problems.end()) Problems.push_back(std::move(problem));
  return false;
}

// Texts of up to 40 bytes stay whole. Longer ones keep at most 37 bytes, and "..." fills up to 40.
static std::string Shortened(const JsonValue& value) {
  std::string text = WriteJson(value);
  if (text.size() <= 40) return text;
  // Moves back while the first byte to be cut is a UTF-8 continuation byte (10xxxxxx), so that no
  // character is split in the message.
  size_t end = 37;
  while (end > 0 && (text[end] & 0xC0) == 0x80) --end;
  return text.substr(0, end) + "...";
}

// Copies the value into the low bytes of an int64_t, which relies on a little-endian machine. For
// one signed byte 0xFF the copy gives 255, and shifting by 56 bits left and right makes it -1.
// Enums are treated as signed too.
static int64_t GetInteger(const void* value, const ValueType& type) {
  int64_t number = 0;
  std::memcpy(&number, value, type.Size);
  if (type.Kind == Kind::UInt || type.Size == 8) return number;
  int shift = 64 - int(type.Size) * 8;  // extends the sign
  return int64_t(uint64_t(number) << shift) >> shift;
}

bool FieldReader::ReadInteger(void* to, const ValueType& type, const JsonValue& from) {
  int64_t number = from.AsInteger();
  // AsInteger cuts off the fraction, so comparing it with AsDouble tells whole numbers from
  // others: 3.0 is accepted, while 2.5 becomes 2 and is refused.
  if (!from.IsNumber() || (!from.IsInteger() && double(number) != from.AsDouble()))
    return Report(from, "wanted a whole number, found {}", Shortened(from));
  // The range is tested by storing the number and reading it back, which works for every size. 300
  // in a signed byte comes back as 44, so the old value is restored. A uint64_t would give -1 back
  // unchanged, hence the extra test of the sign.
  int64_t before = GetInteger(to, type);
  std::memcpy(to, &number, type.Size);
  if (GetInteger(to, type) == number && (type.Kind == Kind::Int || number >= 0)) return true;
  std::memcpy(to, &before, type.Size);
  return Report(from, "{} is out of range", number);
}

bool FieldReader::ReadEnum(void* to, const ValueType& type, const JsonValue& from) {
  // Documents hold enumerations as numbers, taken as they are, so combined flags need no name of
  // their own. Content has to use names.
  if (from.IsInteger() && !m_Content) {
    int64_t number = from.AsInteger();
    std::memcpy(to, &number, type.Size);
    return true;
  }
  // Flags are written with blanks between them.
  int64_t number = 0;
  std::string_view rest = from.AsString();
  // AsString is empty for whatever isn't a text, so a list, null or a number in content is refused
  // here as well.
  if (rest.empty()) return Report(from, "wanted a name, found {}", Shortened(from));
  while (!rest.empty()) {
    // Both searches give npos at the last word, which the size replaces. From "Petrol, Gas" this
    // takes "Petrol" and then skips the comma and the blank together.
    size_t end = std::min(rest.find_first_of(", "), rest.size());
    std::string_view word = rest.substr(0, end);
    rest.remove_prefix(std::min(rest.find_first_not_of(", ", end), rest.size()));
    auto names = type.Names();
    auto found = std::ranges::find_if(names, [&](const EnumName& name) { return word == name.Name; });
    if (found == names.end()) {
      std::string all;
      for (const EnumName& name : names) all += std::string(" ") + name.Name;
      return Report(from, "'{}' is none of{}", word, all);
    }
    // Names are combined bit by bit: values 1 and 4 give 5. `to` is written only after the last
    // word was found, so an unknown name leaves it unchanged.
    number |= found->Value;
  }
  std::memcpy(to, &number, type.Size);
  return true;
}

// Null empties the owner. Otherwise the class is settled before Emplace, so a wrong or missing
// "$type" leaves the present object in place.
bool FieldReader::ReadOwned(void* to, const ValueType& type, const JsonValue& from) {
  if (from.IsNull()) {
    type.Emplace(to, nullptr);
    return true;
  }
  if (!from.IsRecord()) return Report(from, "wanted a record, found {}", Shortened(from));
  const TypeInfo* actual = &type.Type();
  // Documents use the names of STORED_AS, content those of FindType. The class must be the
  // declared one or derive from it, since the owner will hold the object as the declared type.
  if (const JsonValue* name = from.Find("$type")) {
    actual = m_Content ? FindType(name->AsString()) : FindStoredType(name->AsString());
    if (!actual || !actual->Is(type.Type())) return Report(from, "'{}' is no {}", name->AsString(), type.Type().Name);
  }
  // Without "$type" the declared class itself is tried, and one that has no Create can't be made.
  if (!actual->Create) return Report(from, "\"$type\" is missing: which {} is it?", actual->Name);
  return ReadRecord(type.Emplace(to, actual), *actual, from);
}

// Accepts null without touching the target. A derived reader overrides this to find what a
// reference means.
bool FieldReader::ReadReference(void*, const ValueType&, const JsonValue& from) {
  return from.IsNull() || Report(from, "a reference can't be read here");
}

// Colours are also written "#RRGGBB" or "#RRGGBBAA".
static bool ReadHexColor(const std::string& text, float* color) {
  // The whole text is checked before anything is written, so `color` is unchanged on false and
  // stoi meets hexadecimal digits only.
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#') return false;
  if (text.find_first_not_of("0123456789abcdefABCDEF", 1) != text.npos) return false;
  // The fourth float stays 1 unless the text has nine characters. i takes 1, 3, 5 and 7, so i / 2
  // gives the places 0 to 3; "80" becomes 128 / 255, about 0.5.
  color[3] = 1;
  for (size_t i = 1; i < text.size(); i += 2) color[i / 2] = float(std::stoi(text.substr(i, 2), nullptr, 16)) / 255;
  return true;
}

// Chooses the reader by Kind. Simple values stay as they were when the JSON has the wrong type;
// lists, maps and records may be filled in part, so callers who must not see that read into a
// fresh value.
bool FieldReader::ReadValue(void* to, const ValueType& type, const JsonValue& from) {
  auto wanted = [&](std::string_view what) { return Report(from, "wanted {}, found {}", what, Shortened(from)); };
  switch (type.Kind) {
    case Kind::Bool:
      if (!from.IsBool()) return wanted("true or false");
      *static_cast<bool*>(to) = from.AsBool();
      return true;
    case Kind::Int:
    case Kind::UInt: return ReadInteger(to, type, from);
    case Kind::Float:
      if (!from.IsNumber()) return wanted("a number");
      *static_cast<float*>(to) = float(from.AsDouble());
      return true;
    case Kind::Double:
      if (!from.IsNumber()) return wanted("a number");
      *static_cast<double*>(to) = from.AsDouble();
      return true;
    case Kind::String:
      // Documents are read leniently: null gives "" and 5 gives "5". Content must have a text.
      if (!from.IsString() && (m_Content || !(from.IsNull() || from.IsNumber()))) return wanted("a text");
      *static_cast<std::string*>(to) = from.IsNumber() ? WriteJson(from) : from.AsString();
      return true;
    case Kind::Enum: return ReadEnum(to, type, from);
    case Kind::Floats: {
      size_t count = type.Size / sizeof(float);
      if (m_Content && count == 4 && ReadHexColor(from.AsString(), static_cast<float*>(to))) return true;
      auto numbers = [](const JsonValue& item) { return item.IsNumber(); };
      if (!from.IsList() || from.Size() != count || !std::ranges::all_of(from.Items(), numbers))
        return wanted(fmt::format("{} numbers", count));
      for (size_t i = 0; i < count; ++i) static_cast<float*>(to)[i] = float(from.Items()[i].AsDouble());
      return true;
    }
    case Kind::Record: return from.IsRecord() ? ReadRecord(to, type.Type(), from) : wanted("a record");
    case Kind::Array: {
      if (from.IsNull() && type.Resize) {
        type.Resize(to, 0);
        return true;
      }
      if (!from.IsList()) return wanted("a list");
      size_t count = from.Size();
      if (!type.Resize && type.Count(to) != count) return wanted(fmt::format("{} items", type.Count(to)));
      // Emptied first so that every element is made anew. Otherwise fields absent under
      // Omit::Defaults would keep what an old element had.
      if (type.Resize) {
        type.Resize(to, 0);
        type.Resize(to, count);
      }
      bool good = true;
      // `&=` doesn't stop at the first failure as `&&` would, so the problems of later items are
      // gathered too.
      for (size_t i = 0; i < count; ++i) good &= ReadValue(type.At(to, i), *type.Element, from.Items()[i]);
      return good;
    }
    case Kind::Map: {
      if (!from.IsRecord() && !from.IsNull()) return wanted("a record");
      type.Resize(to, 0);
      bool good = true;
      for (const JsonValue& member : from.Items()) {
        if (member.Key == "$type") continue;
        // Insert gives null for a key it can't take, and the member is then reported instead of
        // read.
        void* value = type.Insert(to, member.Key);
        good &= value ? ReadValue(value, *type.Element, member) : Report(member, "no such key");
      }
      return good;
    }
    case Kind::Optional: {
      // Emplace takes a null type as "make it empty". An optional has just one possible type, so
      // this blank TypeInfo only says "not null".
      static const TypeInfo any;
      if (!from.IsNull()) return ReadValue(type.Emplace(to, &any), *type.Element, from);
      type.Emplace(to, nullptr);
      return true;
    }
    case Kind::Owned: return ReadOwned(to, type, from);
    case Kind::Ref: return ReadReference(to, type, from);
    case Kind::Custom:
      if (type.Custom->Read) return type.Custom->Read(to, from, *this);
      return Report(from, "{} can't be read", type.Custom->Name);
  }
  return false;
}

static bool SameIgnoringCase(std::string_view a, std::string_view b) {
  // tolower is undefined for negative numbers, which a signed char gives for bytes from 0x80 on,
  // hence uint8_t.
  return std::ranges::equal(a, b, [](char x, char y) { return std::tolower(uint8_t(x)) == std::tolower(uint8_t(y)); });
}
const Field* FieldReader::FindField(const TypeInfo& type, std::string_view key) const {
  // Documents try the exact short name before ignoring case, so two fields that differ only in
  // case are each found by their own name.
  if (m_Content) return type.FindField(key);
  auto found = std::ranges::find(type.Fields, key, &Field::ShortName);
  if (found == type.Fields.end())
    found =
        std::ranges::find_if(type.Fields, [&](const Field& field) { return SameIgnoringCase(field.ShortName, key); });
  return found == type.Fields.end() ? nullptr : &*found;
}

bool FieldReader::ReadRecord(void* to, const TypeInfo& type, const JsonValue& from) {
  bool good = true;
  std::vector<const Field*> present;
  for (const JsonValue& member : from.Items()) {
    if (member.Key == "$type") continue;
    const Field* field = FindField(type, member.Key);
    if (field) {
      present.push_back(field);
      good &= ReadValue(static_cast<char*>(to) + field->Offset, *field->Value, member);
    } else if (m_Content) {
      Nearest nearest(member.Key);
      for (const Field& other : type.Fields) nearest.Try(other.Name);
      // A value without a key, because Report would otherwise repeat the key in front of a message
      // that names it already.
      JsonValue place;
      place.Line = member.Line;
      good = Report(place, "no field '{}' in {}{}", member.Key, type.Name, nearest.Hint());
    }
  }
  // Now the absent fields. Under Omit::Zeros they are set to zero, since that is why they were
  // left out; in the other formats they keep what `to` held before.
  for (const Field& field : type.Fields) {
    if (std::ranges::find(present, &field) != present.end()) continue;
    char* value = static_cast<char*>(to) + field.Offset;
    if (!m_Content && m_Format.Omit == Omit::Zeros) SetZero(value, *field.Value, DefaultOf(field, type));
    if (m_Content && LacksReference(field, value))
      good = Report(from, "{} needs a value for '{}'", type.Name, field.Name);
  }
  return good;
}

bool LoadValue(void* value, void* fresh, const ValueType& type, std::string_view text, const Format& format,
               std::string_view name) {
  // `fresh` must be a new value of the same type: it takes whatever could be read, good or bad, so
  // `value` never sees a half-read document. ParseJson fills in the line and the text of `damage`
  // and leaves its file name alone.
  FieldReader reader{std::string(name), format};
  Problem damage{std::string(name)};
  if (std::optional<JsonValue> json = ParseJson(text, &damage))
    reader.ReadValue(fresh, type, *json);
  else
    reader.Problems.push_back(damage);
  for (const Problem& problem : reader.Problems) LogError("can't read {}", problem.Text());
  if (!reader.Problems.empty()) return false;
  CopyValue(value, fresh, type);
  return true;
}

// ---- Writing ----

static void NewLine(std::string& to, int indent) {
  if (indent < 0) return;
  to += '\n';
  to.append(size_t(indent) * 2, ' ');
}

static void WriteRecord(std::string& to, const void* record, const TypeInfo& type, const TypeInfo* declared,
                        const Format& format, int indent) {
  // -1 means everything on one line and must stay -1 further in; adding 1 would give 0 and switch
  // line breaks on.
  int inner = indent < 0 ? -1 : indent + 1;
  bool first = true;
  // The comma goes before each member but the first, as the loop below can't know which field will
  // be the last one written.
  auto begin = [&](std::string_view key) {
    if (!std::exchange(first, false)) to += ',';
    NewLine(to, inner);
    WriteJsonString(to, key);
    to += indent < 0 ? ":" : ": ";
  };
  to += '{';
  // The reader assumes the declared class, so only another one needs its name. Plain records pass
  // the same type twice and never get "$type".
  if (&type != declared) {
    begin("$type");
    WriteJsonString(to, StoredTypeName(type));
  }
  for (const Field& field : type.Fields) {
    auto* value = static_cast<const char*>(record) + field.Offset;
    const void* usual = DefaultOf(field, type);
    if (field.Value->Kind == Kind::Ref) continue;
    if (format.Omit == Omit::Zeros && IsZero(value, *field.Value, usual)) continue;
    if (format.Omit == Omit::Defaults && usual && SameValue(value, usual, *field.Value)) continue;
    begin(field.ShortName);
    // ByName holds for everything inside the field, such as a list of enumerations. The copy keeps
    // it from reaching the next fields, and `|=` keeps names that were already asked for.
    Format inside = format;
    inside.EnumNames |= field.ByName;
    WriteValue(to, value, *field.Value, inside, inner);
  }
  if (!first) NewLine(to, indent);
  to += '}';
}

void WriteValue(std::string& to, const void* value, const ValueType& type, const Format& format, int indent) {
  int inner = indent < 0 ? -1 : indent + 1;
  switch (type.Kind) {
    case Kind::Bool: to += *static_cast<const bool*>(value) ? "true" : "false"; break;
    case Kind::Int: WriteJsonNumber(to, GetInteger(value, type)); break;
    // A uint64_t above the range of int64_t comes out of GetInteger negative, and the cast
    // restores it.
    case Kind::UInt: WriteJsonNumber(to, uint64_t(GetInteger(value, type))); break;
    case Kind::Float: WriteJsonNumber(to, *static_cast<const float*>(value)); break;
    case Kind::Double: WriteJsonNumber(to, *static_cast<const double*>(value)); break;
    case Kind::String: WriteJsonString(to, *static_cast<const std::string*>(value)); break;
    case Kind::Enum: {
      int64_t number = GetInteger(value, type);
      // A number that has no name, such as combined flags, is written as a number even where names
      // are wanted.
      if (format.EnumNames)
        for (const EnumName& name : type.Names())
          if (name.Value == number) return WriteJsonString(to, name.Name);
      WriteJsonNumber(to, number);
      break;
    }
    case Kind::Floats:
      for (size_t i = 0; i < type.Size / sizeof(float); ++i) {
        to += i ? ',' : '[';
        WriteJsonNumber(to, static_cast<const float*>(value)[i]);
      }
      to += ']';
      break;
    case Kind::Record: WriteRecord(to, value, type.Type(), &type.Type(), format, indent); break;
    case Kind::Array: {
      size_t count = type.Count(value);
      to += '[';
      for (size_t i = 0; i < count; ++i) {
        if (i) to += ',';
        NewLine(to, inner);
        WriteValue(to, type.At(const_cast<void*>(value), i), *type.Element, format, inner);
      }
      if (count) NewLine(to, indent);
      to += ']';
      break;
    }
    case Kind::Map: {
      // The lambda captures nothing, so all it needs travels through the void pointer. It works on
      // the context itself, and First afterwards tells whether there was any entry.
      struct Context {
        std::string& To;
        const ValueType& Element;
        const Format& Format;
        int Inner;
        bool First = true;
      } context{to, *type.Element, format, inner};
      to += '{';
      type.ForEach(value, &context, [](void* c, std::string_view key, const void* entry) {
        auto& [text, element, style, depth, first] = *static_cast<Context*>(c);
        if (!std::exchange(first, false)) text += ',';
        NewLine(text, depth);
        WriteJsonString(text, key);
        text += depth < 0 ? ":" : ": ";
        WriteValue(text, entry, element, style, depth);
      });
      if (!context.First) NewLine(to, indent);
      to += '}';
      break;
    }
    case Kind::Optional:
      if (void* inside = type.Get(value))
        WriteValue(to, inside, *type.Element, format, indent);
      else
        to += "null";
      break;
    case Kind::Owned:
      // Dynamic gives the class of the object held, which WriteRecord compares with the declared
      // one to decide on "$type".
      if (void* inside = type.Get(value))
        WriteRecord(to, inside, *type.Dynamic(value), &type.Type(), format, indent);
      else
        to += "null";
      break;
    case Kind::Custom:
      if (type.Custom->Write)
        type.Custom->Write(value, to);
      else
        to += "null";
      break;
    case Kind::Ref: to += "null"; break;
  }
}

}  // namespace engine
