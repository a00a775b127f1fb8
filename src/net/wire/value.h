#pragma once
// A value whose type is known only at run time. Packets, command payloads and property tables are made of these.
// Numbers, vectors and enumerations lie inside the value; texts, arrays and records stand beside it, immutable and
// shared by all copies.
#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/ref.h"
#include "engine/math/rotation.h"

namespace Nox::Serialization {

class IBinaryTypeConverter;
template <class K> class Dictionary;
class NonAllocDictionary;

// Identity of a C++ type on the wire. There is one for each type, so types are compared by address.
struct WireType {
  std::string (*FullName)();                        // for messages and derived ids: "Drav.Multiplayer.Common.RoomInfo"
  std::string (*Text)(const void* held);            // for debug texts
  const IBinaryTypeConverter* Converter = nullptr;  // none until one is registered
  uint8_t Id = 0;
  uint8_t PlainSize = 0;  // above 0: its payload is the value's own bytes

  std::string ShortName() const;
};
template <class T> WireType& WireTypeOf();

struct Vector2Int {
  int32_t x = 0, y = 0;
  friend bool operator==(const Vector2Int&, const Vector2Int&) = default;
};
struct Vector3Int {
  int32_t x = 0, y = 0, z = 0;
  friend bool operator==(const Vector3Int&, const Vector3Int&) = default;
};
struct RectInt {
  int32_t x = 0, y = 0, width = 0, height = 0;
  friend bool operator==(const RectInt&, const RectInt&) = default;
};
struct Color32 {
  uint8_t r = 0, g = 0, b = 0, a = 0;
  friend bool operator==(const Color32&, const Color32&) = default;
};

// Texts, arrays and most records may be missing: a null value reads as an empty one. A null number is an error.
// Records that can't be missing say so with `static constexpr bool IsValueType = true;`.
template <class T> constexpr bool CanBeNull() {
  if constexpr (requires { T::IsValueType; })
    return !T::IsValueType;
  else
    return !std::is_trivially_copyable_v<T>;
}

class Value {
 public:
  Value() = default;  // null
  Value(std::nullptr_t) {}
  Value(const char* text) : Value(std::string(text)) {}
  Value(std::string_view text) : Value(std::string(text)) {}
  template <class T, class Held = std::remove_cvref_t<T>>
    requires(!std::is_same_v<Held, Value> && !std::is_pointer_v<Held> && !std::is_array_v<std::remove_reference_t<T>>)
  Value(T&& value) : m_Type(&WireTypeOf<Held>()) {
    if constexpr (FitsInside<Held>()) {
      std::memcpy(m_Data.data(), &value, sizeof value);
      m_Stamp = ++s_LastStamp;
    } else {
      m_Boxed = true;
      SetBox(new BoxOf<Held>(std::forward<T>(value)));
    }
  }
  Value(const Value& other)
      : m_Type(other.m_Type), m_Data(other.m_Data), m_Stamp(other.m_Stamp), m_Boxed(other.m_Boxed) {
    if (m_Boxed) ++GetBox()->References;
  }
  Value(Value&& other) noexcept
      : m_Type(std::exchange(other.m_Type, nullptr)),
        m_Data(other.m_Data),
        m_Stamp(other.m_Stamp),
        m_Boxed(std::exchange(other.m_Boxed, false)) {}
  Value& operator=(Value other) noexcept {
    std::swap(m_Type, other.m_Type);
    std::swap(m_Data, other.m_Data);
    std::swap(m_Stamp, other.m_Stamp);
    std::swap(m_Boxed, other.m_Boxed);
    return *this;
  }
  ~Value() {
    if (m_Boxed && --GetBox()->References == 0) delete GetBox();
  }

  bool IsNull() const { return !m_Type; }
  const WireType* Type() const { return m_Type; }
  template <class T> bool Is() const { return m_Type == &WireTypeOf<T>(); }
  template <class T> const T* If() const { return Is<T>() ? static_cast<const T*>(Held()) : nullptr; }
  template <class T> const T& As() const {  // fails for another type, and for null unless a T may be missing
    if (const T* held = If<T>()) return *held;
    if (!IsNull() || !CanBeNull<T>()) FailCast(WireTypeOf<T>());
    static const T missing{};
    return missing;
  }
  template <class T> T Take() {  // like As, but moves the content out when no copy shares it
    if (m_Boxed && Is<T>() && GetBox()->References == 1) return std::move(*const_cast<T*>(If<T>()));
    return As<T>();
  }
  const void* Held() const { return m_Boxed ? GetBox()->Content() : m_Data.data(); }

  // True for copies of one value. Another value isn't the same, even if it is equal.
  bool IsSame(const Value& other) const {
    if (m_Type != other.m_Type || !m_Type) return m_Type == other.m_Type;
    return m_Boxed ? GetBox() == other.GetBox() : m_Stamp == other.m_Stamp;
  }
  bool operator==(const Value& other) const;  // of one type, and alike on the wire
  std::string ToString() const { return m_Type ? m_Type->Text(Held()) : std::string(); }

 private:
  struct Box : engine::Counted {
    virtual ~Box() = default;
    virtual const void* Content() const = 0;
  };
  template <class T> struct BoxOf final : Box {
    T Kept;
    template <class V> explicit BoxOf(V&& value) : Kept(std::forward<V>(value)) {}
    const void* Content() const override { return &Kept; }
  };
  template <class T> static constexpr bool FitsInside() {
    return std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof m_Data && alignof(T) <= 8;
  }
  Box* GetBox() const {
    Box* box;
    std::memcpy(&box, m_Data.data(), sizeof box);
    return box;
  }
  void SetBox(Box* box) {
    ++box->References;
    std::memcpy(m_Data.data(), &box, sizeof box);
  }
  [[noreturn]] void FailCast(const WireType& wanted) const;

  static inline thread_local constinit uint32_t s_LastStamp = 0;

  const WireType* m_Type = nullptr;
  alignas(8) std::array<unsigned char, 16> m_Data{};
  uint32_t m_Stamp = 0;
  bool m_Boxed = false;
};

// A small map that keeps the order of insertion, which is also the order on the wire.
template <class K> class Dictionary {
 public:
  struct Entry {
    K Key;
    Value Held;
  };
  using View = std::conditional_t<std::is_same_v<K, std::string>, std::string_view, K>;

  Dictionary() = default;
  Dictionary(std::initializer_list<Entry> entries) {
    for (const Entry& entry : entries) (*this)[entry.Key] = entry.Held;
  }
  // Takes many entries at once, without a search for each. A key that comes again keeps its place and its last value.
  void Assign(std::vector<Entry> entries) {
    m_Entries = std::move(entries);
    if (HasRepeatedKeys()) MergeRepeatedKeys();
  }
  Value& operator[](View key) {
    if (Value* held = Find(key)) return *held;
    return m_Entries.emplace_back(Entry{K(key), {}}).Held;
  }
  const Value* Find(View key) const {
    for (const Entry& entry : m_Entries)
      if (entry.Key == key) return &entry.Held;
    return nullptr;
  }
  Value* Find(View key) { return const_cast<Value*>(std::as_const(*this).Find(key)); }
  bool Contains(View key) const { return Find(key) != nullptr; }
  bool Remove(View key) {
    return std::erase_if(m_Entries, [&](const Entry& entry) { return entry.Key == key; }) > 0;
  }
  template <class F> size_t RemoveIf(F test) { return std::erase_if(m_Entries, test); }
  void Clear() { m_Entries.clear(); }
  size_t Count() const { return m_Entries.size(); }
  bool Empty() const { return m_Entries.empty(); }
  auto begin() const { return m_Entries.begin(); }
  auto end() const { return m_Entries.end(); }

 private:
  std::vector<Entry*> ByKey() {  // equal keys in the order in which they came
    std::vector<Entry*> order;
    order.reserve(m_Entries.size());
    for (Entry& entry : m_Entries) order.push_back(&entry);
    std::stable_sort(order.begin(), order.end(), [](const Entry* a, const Entry* b) { return a->Key < b->Key; });
    return order;
  }
  bool HasRepeatedKeys() {
    if (m_Entries.size() <= 16) {
      for (const Entry& entry : m_Entries)
        if (Find(entry.Key) != &entry.Held) return true;
      return false;
    }
    std::vector<Entry*> order = ByKey();
    auto same = [](const Entry* a, const Entry* b) { return a->Key == b->Key; };
    return std::adjacent_find(order.begin(), order.end(), same) != order.end();
  }
  void MergeRepeatedKeys() {
    std::vector<Entry*> firsts;
    for (Entry* entry : ByKey()) {
      if (firsts.empty() || firsts.back()->Key != entry->Key)
        firsts.push_back(entry);
      else
        firsts.back()->Held = std::move(entry->Held);
    }
    std::sort(firsts.begin(), firsts.end());
    std::vector<Entry> merged;
    for (Entry* entry : firsts) merged.push_back(std::move(*entry));
    m_Entries = std::move(merged);
  }

  std::vector<Entry> m_Entries;
};

// The same content as Dictionary<uint8_t>, but a type of its own on the wire: payloads and event snapshots.
class NonAllocDictionary : public Dictionary<uint8_t> {
 public:
  using Dictionary::Dictionary;
};

// Names and texts of types.
std::string DotNamespaces(std::string_view cppName);
std::string NumberText(double value);
template <class T> std::string FullNameOf() {
  if constexpr (std::is_same_v<T, Value>)
    return "Value";
  else if constexpr (std::is_same_v<T, std::string>)
    return "String";
  else if constexpr (requires {
                       typename T::value_type;
                       typename T::allocator_type;
                     })
    return FullNameOf<typename T::value_type>() + "[]";
  else {
    std::string_view name = __PRETTY_FUNCTION__;  // "... [T = Name]"
    name.remove_prefix(name.find("T = ") + 4);
    return DotNamespaces(name.substr(0, name.size() - 1));
  }
}
template <class T> std::string TextOf(const void* held) {
  const T& value = *static_cast<const T*>(held);
  if constexpr (std::is_same_v<T, bool>)
    return value ? "True" : "False";
  else if constexpr (std::is_integral_v<T>)
    return std::to_string(value);
  else if constexpr (std::is_floating_point_v<T>)
    return NumberText(value);
  else if constexpr (std::is_enum_v<T>)
    return std::to_string(std::underlying_type_t<T>(value));
  else if constexpr (std::is_same_v<T, std::string>)
    return value;
  else if constexpr (requires { value.ToDebugString(); })
    return value.ToDebugString();
  else if constexpr (requires { T::FloatCount; }) {
    std::string text = "(";
    for (int i = 0; i < T::FloatCount; ++i) {
      float part;
      std::memcpy(&part, static_cast<const char*>(held) + i * 4, 4);
      text += (i ? ", " : "") + NumberText(part);
    }
    return text + ")";
  } else if constexpr (requires { value.size(); })
    return FullNameOf<T>() + " (" + std::to_string(value.size()) + ")";
  else
    return FullNameOf<T>();
}

template <class T> inline WireType s_WireType{&FullNameOf<T>, &TextOf<T>};
template <class T> WireType& WireTypeOf() { return s_WireType<T>; }

}  // namespace Nox::Serialization
