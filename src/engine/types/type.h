#pragma once
// The field registry: what classes and records hold, by name. Scenes, templates, assets, cloning, saved documents and
// wired calls all work from these tables.
//
//   class Door : public engine::Component {        DESCRIBE(Door) {
//     CLASS(Door, engine::Component)                 FIELDS(m_Speed, m_Hinge);
//     ...                                            METHOD(Open);
//   };                                             }
//   struct Item { CLASS(Item, void) ... };         DESCRIBE(Item) { FIELD(VehicleId).As("vID"); }
//   enum class Mode { Once, Loop };  ENUM(Mode, Once, Loop)   (in the namespace of the enumeration)
#include <array>
#include <bit>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <typeinfo>
#include <vector>

#include "engine/core/ref.h"

namespace engine {

class Component;
struct TypeInfo;
struct ValueType;

struct EnumName {
  const char* Name;
  int64_t Value;
};

enum class Kind : uint8_t {
  Bool,
  Int,
  UInt,
  Float,
  Double,
  String,
  Enum,
  Floats,  // vectors, rotations, colours: a fixed number of floats
  Record,  // a described struct
  Array,
  Map,
  Optional,
  Owned,   // unique_ptr to a described class of a closed set
  Ref,     // to a scene object, component, interface or asset
  Custom,  // has functions of its own, see CustomValue
};

// Types that are written in a way of their own, such as wired calls, name a static CustomValue: `static const
// engine::CustomValue& Custom();`
struct CustomValue {
  const char* Name;
  void (*Copy)(void* to, const void* from);
  bool (*Same)(const void* a, const void* b);
  // Both speak the JSON of engine/types/json.h.
  bool (*Read)(void* to, const class JsonValue& from, class FieldReader& reader) = nullptr;
  void (*Write)(const void* from, std::string& to) = nullptr;
};

// Reads, writes, copies and compares a field's value without knowing its C++ type.
struct ValueType {
  engine::Kind Kind;
  bool Plain;  // copied and compared as bytes
  uint32_t Size;
  const ValueType* Element = nullptr;                      // Array, Map, Optional
  TypeInfo& (*Type)() = nullptr;                           // Record, Owned
  std::span<const EnumName> (*Names)() = nullptr;          // Enum
  size_t (*Count)(const void*) = nullptr;                  // Array, Map
  void (*Resize)(void*, size_t) = nullptr;                 // Array (not for fixed ones); Map: clears
  void* (*At)(void*, size_t) = nullptr;                    // Array
  void* (*Insert)(void*, std::string_view key) = nullptr;  // Map; nullptr: no such key
  void (*ForEach)(const void*, void* context, void (*)(void* context, std::string_view key, const void*)) = nullptr;
  void* (*Get)(const void*) = nullptr;                 // Optional, Owned: nullptr when empty
  void* (*Emplace)(void*, const TypeInfo*) = nullptr;  // Owned: of that class; Optional: any class; nullptr: clears
  const TypeInfo* (*Dynamic)(const void*) = nullptr;   // Owned: the class of what is there
  Tracked* (*Target)(const void*) = nullptr;           // Ref
  bool (*Aim)(void*, Tracked*) = nullptr;              // Ref; false: not of the wanted class
  void (*FollowMirror)(void*) = nullptr;               // Ref
  const std::type_info* Wanted = nullptr;              // Ref: what it points to
  const CustomValue* Custom = nullptr;
};
template <class F> const ValueType& ValueTypeOf();

struct Field {
  std::string Name;       // as content writes it: without a leading "m_" or "_"
  std::string ShortName;  // as saved documents write it
  uint32_t Offset;
  const ValueType* Value;
  bool Optional = false;  // a reference that may stay empty
  bool ByName = false;    // saved documents hold the names of its enumeration
};

struct Arguments {  // of a call that comes from content or from a peer
  virtual ~Arguments() = default;
  virtual bool Read(size_t index, void* value, const ValueType& type) = 0;
  virtual size_t Count() const = 0;
};
struct Method {
  std::string Name;
  std::vector<const ValueType*> Parameters;
  bool (*Invoke)(void* self, const Method& method, Arguments& arguments);
  unsigned char Pointer[16] = {};
  bool Call(void* self, Arguments& arguments) const { return Invoke(self, *this, arguments); }
};

struct Hooks {
  enum : unsigned { Update = 1, LateUpdate = 2, PhysicsStep = 4 };
};

struct TypeInfo {
  std::string Name;
  const TypeInfo* Base = nullptr;
  std::vector<Field> Fields;  // inherited ones first
  std::vector<Method> Methods;
  std::vector<TypeInfo* (*)()> Companions;  // components that are added to the object when missing
  int Order = 0;                            // of hooks among classes: lower ones first
  unsigned Hooks = 0;
  uint32_t Index = 0;
  void* (*Create)() = nullptr;  // nullptr: abstract
  const std::type_info* Rtti = nullptr;

  const void* Defaults() const;  // one untouched instance; nullptr for abstract classes
  const Field* FindField(std::string_view name) const;
  const Method* FindMethod(std::string_view name) const;
  bool Is(const TypeInfo& base) const {
    for (auto* type = this; type; type = type->Base)
      if (type == &base) return true;
    return false;
  }

  // The world's lists of this class's components, in the order of their creation. Holes are closed between frames.
  struct List {
    std::vector<Component*> Items;
    size_t Holes = 0;
  };
  mutable List Living, Stepped;

 private:
  mutable std::once_flag m_HasDefaults;  // several threads of a server may ask first
  mutable const void* m_Defaults = nullptr;
};
TypeInfo* FindType(std::string_view name);      // nullptr if it isn't described, so outside texts may name it
const TypeInfo* TypeOf(const std::type_info&);  // dynamic type of a polymorphic value
const std::vector<TypeInfo*>& AllTypes();       // sorted by order, then name: independent of how programs are linked

// References to originals turn to their mirrors, so this also clones.
void CopyValue(void* to, const void* from, const ValueType& type);
void CopyRecord(void* to, const void* from, const TypeInfo& type);
bool SameValue(const void* a, const void* b, const ValueType& type);

class FieldEdit {  // what can be said of a field after its name
 public:
  explicit FieldEdit(Field& field) : m_Field(field) {}
  FieldEdit& As(const char* shortName) {
    m_Field.ShortName = shortName;
    return *this;
  }
  FieldEdit& Optional() {
    m_Field.Optional = true;
    return *this;
  }
  FieldEdit& ByName() {
    m_Field.ByName = true;
    return *this;
  }

 private:
  Field& m_Field;
};

class DescriptionBase {  // the part that needs no template, which halves the compile time
 public:
  explicit DescriptionBase(TypeInfo& type) : m_Type(type) {}
  void Order(int order) { m_Type.Order = order; }

 protected:
  FieldEdit AddField(const char* name, ptrdiff_t offset, const ValueType& type);
  void AddMethod(Method method) { m_Type.Methods.push_back(std::move(method)); }
  TypeInfo& m_Type;
};

template <class T> class Description : public DescriptionBase {
 public:
  using DescriptionBase::DescriptionBase;
  template <class F, class B> FieldEdit Member(const char* name, F B::* member) {
    F T::* own = member;  // also one of a base that isn't described
    return AddField(name, std::bit_cast<ptrdiff_t>(own), ValueTypeOf<F>());
  }
  template <class R, class B, class... A> void Callable(const char* name, R (B::*method)(A...)) {
    R (T::*own)(A...) = method;
    Method entry{name, {&ValueTypeOf<std::decay_t<A>>()...}, &Invoke<R, A...>};
    std::memcpy(entry.Pointer, &own, sizeof own);
    AddMethod(std::move(entry));
  }
  template <class C> void Needs() {
    m_Type.Companions.push_back([] { return &C::StaticType(); });
  }

 private:
  template <class R, class... A> static bool Invoke(void* self, const Method& entry, Arguments& arguments) {
    R (T::*method)(A...);
    std::memcpy(&method, entry.Pointer, sizeof method);
    std::tuple<std::decay_t<A>...> values;
    if (arguments.Count() != sizeof...(A)) return false;
    return [&]<size_t... I>(std::index_sequence<I...>) {
      if (!(arguments.Read(I, &std::get<I>(values), *entry.Parameters[I]) && ...)) return false;
      (static_cast<T*>(self)->*method)(std::get<I>(values)...);
      return true;
    }(std::index_sequence_for<A...>());
  }
};

class Registration {  // joins a list when the program starts; its type is built on first use
 public:
  Registration(const char* name, void (*build)(TypeInfo&));
  TypeInfo& Info();
  static Registration* First();
  Registration* Next() const { return m_Next; }

 private:
  const char* m_Name;
  void (*m_Build)(TypeInfo&);
  Registration* m_Next;
  TypeInfo* m_Info = nullptr;
};

void Inherit(TypeInfo& type, const TypeInfo& base);

template <class T> void BuildType(TypeInfo& type) {
  if constexpr (requires { T::Super::StaticType(); }) Inherit(type, T::Super::StaticType());
  type.Hooks = T::template OwnHooks<T>();
  type.Rtti = &typeid(T);
  if constexpr (std::is_default_constructible_v<T>) type.Create = []() -> void* { return new T; };
  Description<T> description(type);
  T::Describe(description);
}

// A hook that a class doesn't override must cost nothing in each frame, so the registry notes which ones it has.
#define CLASS(Self_, Super_)                                                                 \
 public:                                                                                     \
  using Self = Self_;                                                                        \
  using Super = Super_;                                                                      \
  static engine::TypeInfo& StaticType();                                                     \
  static void Describe(engine::Description<Self_>&);                                         \
  template <class S> static constexpr unsigned OwnHooks() {                                  \
    unsigned hooks = 0;                                                                      \
    if constexpr (requires { S::Super::template OwnHooks<typename S::Super>(); }) {          \
      hooks = S::Super::template OwnHooks<typename S::Super>();                              \
      if constexpr (requires { S::Overrides(&S::OnUpdate); })                                \
        hooks |= S::Overrides(&S::OnUpdate) ? unsigned(engine::Hooks::Update) : 0;           \
      if constexpr (requires { S::Overrides(&S::OnLateUpdate); })                            \
        hooks |= S::Overrides(&S::OnLateUpdate) ? unsigned(engine::Hooks::LateUpdate) : 0;   \
      if constexpr (requires { S::Overrides(&S::OnPhysicsStep); })                           \
        hooks |= S::Overrides(&S::OnPhysicsStep) ? unsigned(engine::Hooks::PhysicsStep) : 0; \
    }                                                                                        \
    return hooks;                                                                            \
  }

#define DESCRIBE(T) DESCRIBE_AS(T, #T)
// For a class whose plain name another class already has in content.
#define DESCRIBE_AS(T, name) DESCRIBE_WITH_ID(T, name, __COUNTER__)
#define DESCRIBE_WITH_ID(T, name, id) DESCRIBE_WITH_ID_(T, name, id)
#define DESCRIBE_WITH_ID_(T, name, id)                                       \
  static engine::Registration registration##id(name, &engine::BuildType<T>); \
  engine::TypeInfo& T::StaticType() { return registration##id.Info(); }      \
  void T::Describe([[maybe_unused]] engine::Description<T>& d)
#define FIELD(member) d.Member(#member, &Self::member)
#define METHOD(method) d.Callable(#method, &Self::method)
#define FIELDS(...) ENGINE_EACH(ENGINE_FIELD, __VA_ARGS__)
#define ENGINE_FIELD(member) FIELD(member);

#define ENUM(E, ...)                                                                          \
  inline std::span<const engine::EnumName> EnumNames(E*) {                                    \
    using enum E;                                                                             \
    static constexpr engine::EnumName names[] = {ENGINE_EACH(ENGINE_ENUM_NAME, __VA_ARGS__)}; \
    return names;                                                                             \
  }
#define ENGINE_ENUM_NAME(value) {#value, int64_t(value)},

// Applies a macro to each argument; up to 256 of them.
#define ENGINE_EACH(m, ...) __VA_OPT__(ENGINE_X4(ENGINE_EACH_(m, __VA_ARGS__)))
#define ENGINE_EACH_(m, a, ...) m(a) __VA_OPT__(ENGINE_AGAIN ENGINE_PAIR(m, __VA_ARGS__))
#define ENGINE_AGAIN() ENGINE_EACH_
#define ENGINE_PAIR ()
#define ENGINE_X4(...) ENGINE_X3(ENGINE_X3(ENGINE_X3(ENGINE_X3(__VA_ARGS__))))
#define ENGINE_X3(...) ENGINE_X2(ENGINE_X2(ENGINE_X2(ENGINE_X2(__VA_ARGS__))))
#define ENGINE_X2(...) ENGINE_X1(ENGINE_X1(ENGINE_X1(ENGINE_X1(__VA_ARGS__))))
#define ENGINE_X1(...) ENGINE_X0(ENGINE_X0(ENGINE_X0(ENGINE_X0(__VA_ARGS__))))
#define ENGINE_X0(...) __VA_ARGS__

// "" for a value that has no name.
template <class E> std::string_view EnumText(E value) {
  for (const EnumName& name : EnumNames(static_cast<E*>(nullptr)))
    if (name.Value == int64_t(value)) return name.Name;
  return {};
}
template <class E> std::optional<E> ParseEnum(std::string_view text) {
  for (const EnumName& name : EnumNames(static_cast<E*>(nullptr)))
    if (text == name.Name) return E(name.Value);
  return {};
}

namespace detail {

template <class F> struct FieldTraits {};
template <class E> struct FieldTraits<std::vector<E>> {
  static constexpr Kind Is = Kind::Array;
};
template <class E, size_t N> struct FieldTraits<std::array<E, N>> {
  static constexpr Kind Is = Kind::Array;
};
template <class K, class E> struct FieldTraits<std::map<K, E>> {
  static constexpr Kind Is = Kind::Map;
};
template <class E> struct FieldTraits<std::optional<E>> {
  static constexpr Kind Is = Kind::Optional;
};
template <class E> struct FieldTraits<std::unique_ptr<E>> {
  static constexpr Kind Is = Kind::Owned;
};
template <class E> struct FieldTraits<Ref<E>> {
  static constexpr Kind Is = Kind::Ref;
  using Target = E;
};

bool ParseKey(std::string_view text, int64_t& key);
std::string_view WriteKey(int64_t key, std::span<char, 24> buffer);

template <class F> void DescribeArray(ValueType& v) {
  v.Element = &ValueTypeOf<typename F::value_type>();
  v.Count = [](const void* p) { return static_cast<const F*>(p)->size(); };
  v.At = [](void* p, size_t i) -> void* { return &(*static_cast<F*>(p))[i]; };
  if constexpr (requires(F f) { f.resize(1); }) v.Resize = [](void* p, size_t n) { static_cast<F*>(p)->resize(n); };
}
template <class F> void DescribeMap(ValueType& v) {
  using K = typename F::key_type;
  v.Element = &ValueTypeOf<typename F::mapped_type>();
  v.Count = [](const void* p) { return static_cast<const F*>(p)->size(); };
  v.Resize = [](void* p, size_t) { static_cast<F*>(p)->clear(); };
  if constexpr (std::is_same_v<K, std::string>) {
    v.Insert = [](void* p, std::string_view key) -> void* { return &(*static_cast<F*>(p))[std::string(key)]; };
    v.ForEach = [](const void* p, void* context, void (*f)(void*, std::string_view, const void*)) {
      for (auto& [key, value] : *static_cast<const F*>(p)) f(context, key, &value);
    };
  } else if constexpr (std::is_enum_v<K>) {  // by name; numbers are read as well
    v.Insert = [](void* p, std::string_view text) -> void* {
      int64_t key;
      if (ParseKey(text, key)) return &(*static_cast<F*>(p))[K(key)];
      auto named = ParseEnum<K>(text);
      return named ? &(*static_cast<F*>(p))[*named] : nullptr;
    };
    v.ForEach = [](const void* p, void* context, void (*f)(void*, std::string_view, const void*)) {
      char buffer[24];
      for (auto& [key, value] : *static_cast<const F*>(p)) {
        std::string_view name = EnumText(key);
        f(context, name.empty() ? WriteKey(int64_t(key), buffer) : name, &value);
      }
    };
  } else {
    v.Insert = [](void* p, std::string_view text) -> void* {
      int64_t key;
      return ParseKey(text, key) ? &(*static_cast<F*>(p))[K(key)] : nullptr;
    };
    v.ForEach = [](const void* p, void* context, void (*f)(void*, std::string_view, const void*)) {
      char buffer[24];
      for (auto& [key, value] : *static_cast<const F*>(p)) f(context, WriteKey(int64_t(key), buffer), &value);
    };
  }
}
template <class F> void DescribeOwned(ValueType& v) {
  using E = typename F::element_type;
  v.Type = &E::StaticType;
  v.Get = [](const void* p) -> void* { return const_cast<std::remove_const_t<E>*>(static_cast<const F*>(p)->get()); };
  v.Emplace = [](void* p, const TypeInfo* type) -> void* {
    auto& owner = *static_cast<F*>(p);
    owner.reset(type ? static_cast<E*>(type->Create()) : nullptr);
    return owner.get();
  };
  v.Dynamic = [](const void* p) -> const TypeInfo* {
    const E& value = **static_cast<const F*>(p);
    return TypeOf(typeid(value));
  };
}
template <class F> void DescribeRef(ValueType& v) {
  using T = typename FieldTraits<F>::Target;
  v.Wanted = &typeid(T);
  v.Target = [](const void* p) -> Tracked* {
    auto* target = const_cast<std::remove_const_t<T>*>(static_cast<const F*>(p)->get());
    if constexpr (std::is_convertible_v<decltype(target), Tracked*>)
      return target;
    else
      return dynamic_cast<Tracked*>(target);
  };
  v.Aim = [](void* p, Tracked* target) {
    T* wanted = dynamic_cast<T*>(target);
    *static_cast<F*>(p) = wanted;
    return wanted || !target;
  };
  v.FollowMirror = [](void* p) { static_cast<F*>(p)->FollowMirror(); };
}

template <class F> ValueType MakeValueType() {
  ValueType v{Kind::Record, std::is_trivially_copyable_v<F>, sizeof(F)};
  if constexpr (std::is_same_v<F, bool>) {
    v.Kind = Kind::Bool;
  } else if constexpr (std::is_enum_v<F>) {
    v.Kind = Kind::Enum;
    v.Names = [] { return EnumNames(static_cast<F*>(nullptr)); };
  } else if constexpr (std::is_integral_v<F>) {
    v.Kind = std::is_signed_v<F> ? Kind::Int : Kind::UInt;
  } else if constexpr (std::is_same_v<F, float>) {
    v.Kind = Kind::Float;
  } else if constexpr (std::is_same_v<F, double>) {
    v.Kind = Kind::Double;
  } else if constexpr (std::is_same_v<F, std::string>) {
    v.Kind = Kind::String;
  } else if constexpr (requires { F::Custom(); }) {
    v.Kind = Kind::Custom;
    v.Plain = false;
    v.Custom = &F::Custom();
  } else if constexpr (requires { F::FloatCount; }) {
    v.Kind = Kind::Floats;
  } else if constexpr (requires { FieldTraits<F>::Is; }) {
    v.Kind = FieldTraits<F>::Is;
    if constexpr (FieldTraits<F>::Is == Kind::Array) DescribeArray<F>(v);
    if constexpr (FieldTraits<F>::Is == Kind::Map) DescribeMap<F>(v);
    if constexpr (FieldTraits<F>::Is == Kind::Owned) DescribeOwned<F>(v);
    if constexpr (FieldTraits<F>::Is == Kind::Ref) DescribeRef<F>(v);
    if constexpr (FieldTraits<F>::Is == Kind::Optional) {
      v.Element = &ValueTypeOf<typename F::value_type>();
      v.Get = [](const void* p) -> void* {
        auto& value = *static_cast<F*>(const_cast<void*>(p));
        return value ? &*value : nullptr;
      };
      v.Emplace = [](void* p, const TypeInfo* type) -> void* {
        auto& value = *static_cast<F*>(p);
        if (type) return &value.emplace();
        value.reset();
        return nullptr;
      };
    }
  } else {
    v.Plain = false;
    v.Type = &F::StaticType;
  }
  return v;
}

}  // namespace detail

template <class F> const ValueType& ValueTypeOf() {
  static const ValueType type = detail::MakeValueType<F>();
  return type;
}

extern template const ValueType& ValueTypeOf<bool>();
extern template const ValueType& ValueTypeOf<int>();
extern template const ValueType& ValueTypeOf<float>();
extern template const ValueType& ValueTypeOf<std::string>();

}  // namespace engine
