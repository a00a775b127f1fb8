#pragma once
// Saved documents: described records, lists and maps of them to JSON text and back.
//
//   std::string text = Save(progress);
//   if (!Load(progress, text)) SetAside(text);          // damaged: it was logged, and `progress` is as it was
//
// Members are written under their short names, enumerations as numbers, the class of a polymorphic value as "$type"
// where it isn't the declared one. Reading ignores unknown members and accepts another case of a name.
#include <fmt/core.h>

#include "engine/types/json.h"
#include "engine/types/type.h"

namespace engine {

enum class Omit {
  Zeros,     // leaves out 0, false, "" and whatever is empty; what is absent reads as such, whatever the class says
  Defaults,  // leaves out what a new record has; what is absent keeps that
  Nothing,
};
struct Format {
  engine::Omit Omit = Omit::Zeros;
  bool EnumNames = false;
  bool Indented = false;
};
inline constexpr Format SharedFormat{};                      // of nearly all saved documents
inline constexpr Format PlainFormat{.Omit = Omit::Nothing};  // everything is written

// Finds the name that somebody may have meant.
class Nearest {
 public:
  explicit Nearest(std::string_view wanted) : m_Wanted(wanted) {}
  void Try(std::string_view name);
  std::string Hint() const;  // "; did you mean 'gap'?" or ""

 private:
  std::string_view m_Wanted;
  std::string m_Best;
  int m_Distance = 4;
};

// Reads JSON values into fields and gathers what is wrong. Documents use it as it is; the loader of scenes and
// templates derives from it. Types with a text form of their own get it in CustomValue::Read and call Report.
class FieldReader {
 public:
  explicit FieldReader(std::string file, Format format = {}, bool content = false)
      : File(std::move(file)), m_Format(format), m_Content(content) {}
  virtual ~FieldReader() = default;

  std::string File;
  std::vector<Problem> Problems;

  // False when anything in it was wrong; the field then keeps what could be read.
  bool ReadValue(void* to, const ValueType& type, const JsonValue& from);
  bool ReadRecord(void* to, const TypeInfo& type, const JsonValue& from);
  template <class T> bool Read(T& to, const JsonValue& from) { return ReadValue(&to, ValueTypeOf<T>(), from); }

  // Always false, so that a reader can return it. The key of the value is put in front.
  bool Report(const JsonValue& at, std::string what);
  template <class First, class... A>
  bool Report(const JsonValue& at, fmt::format_string<First, A...> format, First&& first, A&&... rest) {
    return Report(at, fmt::format(format, std::forward<First>(first), std::forward<A>(rest)...));
  }

 protected:
  virtual bool ReadReference(void* to, const ValueType& type, const JsonValue& from);

 private:
  bool ReadInteger(void* to, const ValueType& type, const JsonValue& from);
  bool ReadEnum(void* to, const ValueType& type, const JsonValue& from);
  bool ReadOwned(void* to, const ValueType& type, const JsonValue& from);
  const Field* FindField(const TypeInfo& type, std::string_view key) const;

  Format m_Format;
  bool m_Content;  // names as content writes them; unknown ones are faults
};

void WriteValue(std::string& to, const void* value, const ValueType& type, const Format& format, int indent = -1);
// False when the text is damaged: that is logged under the document's name, and the value stays as it was.
bool LoadValue(void* value, void* fresh, const ValueType& type, std::string_view text, const Format& format,
               std::string_view name);

template <class T> std::string Save(const T& value, const Format& format = {}) {
  std::string text;
  WriteValue(text, &value, ValueTypeOf<T>(), format, format.Indented ? 0 : -1);
  return text;
}
template <class T>
bool Load(T& value, std::string_view text, const Format& format = {}, std::string_view name = "a document") {
  T fresh{};
  return LoadValue(&value, &fresh, ValueTypeOf<T>(), text, format, name);
}
// From a value that was read already, such as the content of a message.
template <class T> bool FromJson(T& value, const JsonValue& from, const Format& format = {}) {
  T fresh{};
  FieldReader reader("a value", format);
  if (!reader.Read(fresh, from)) return false;
  CopyValue(&value, &fresh, ValueTypeOf<T>());
  return true;
}

// "Kelto.RewardSystem.RewardCurrency, Kerbside"
std::string StoredTypeName(const TypeInfo& type);
const TypeInfo* FindStoredType(std::string_view name);  // nullptr for a class without STORED_AS

}  // namespace engine
