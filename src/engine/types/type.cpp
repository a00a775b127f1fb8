/*
 * Keeps the table of described classes, and copies and compares values whose C++ type the caller
 * doesn't know. Registrations only link themselves into a list as they are constructed; a TypeInfo
 * is built when Info is first called. The first lookup by name, by RTTI or of the whole list
 * builds and sorts them all, so a class that registers later isn't found. CopyValue and SameValue
 * choose by Kind, reach into containers through the function pointers of ValueType, and recurse
 * through the fields of records.
 */
#include "engine/types/type.h"

#include <algorithm>
#include <charconv>
#include <typeindex>
#include <unordered_map>

#include "engine/core/log.h"

namespace engine {

template const ValueType& ValueTypeOf<bool>();
template const ValueType& ValueTypeOf<int>();
template const ValueType& ValueTypeOf<float>();
template const ValueType& ValueTypeOf<std::string>();

// With constinit this is null before any constructor runs, so registrations in other source files
// can join in whatever order they are initialised.
static constinit Registration* s_FirstRegistration = nullptr;

Registration::Registration(const char* name, void (*build)(TypeInfo&))
    : m_Name(name), m_Build(build), m_Next(s_FirstRegistration) {
  s_FirstRegistration = this;
}
Registration* Registration::First() { return s_FirstRegistration; }

TypeInfo& Registration::Info() {
  // m_Info is set before m_Build runs, so a description that asks for its own type gets the entry
  // being built instead of starting again.
  if (!m_Info) {
    m_Info = new TypeInfo;
    std::string_view name = m_Name;
    if (size_t scope = name.rfind("::"); scope != name.npos) name.remove_prefix(scope + 2);
    m_Info->Name = name;
    m_Build(*m_Info);
  }
  return *m_Info;
}

FieldEdit DescriptionBase::AddField(const char* member, ptrdiff_t offset, const ValueType& type) {
  std::string_view name = member;
  if (name.starts_with("m_")) name.remove_prefix(2);
  if (name.starts_with("_")) name.remove_prefix(1);
  // Lowers the leading capitals, except one that starts the next word: in "RPMLimit" the L stays
  // because a small letter follows. The short name keeps its capitals, so m_Speed is "speed" in
  // content and "Speed" in saved documents.
  std::string contentName(name);
  for (size_t i = 0; i < name.size() && std::isupper(name[i]); ++i)  // "ABS" is "abs", "RPMLimit" is "rpmLimit"
    if (i == 0 || i + 1 == name.size() || !std::islower(name[i + 1])) contentName[i] = char(std::tolower(name[i]));
  m_Type.Fields.push_back({contentName, std::string(name), uint32_t(offset), &type});
  // Refers into the vector, so it must be used before the next field is added, which may move them
  // all.
  return FieldEdit(m_Type.Fields.back());
}

// Replaces the lists instead of adding to them, so it has to run before the class describes its
// own members, as BuildType does. Order can still be changed by the description.
void Inherit(TypeInfo& type, const TypeInfo& base) {
  type.Base = &base;
  type.Fields = base.Fields;
  type.Methods = base.Methods;
  type.Companions = base.Companions;
  type.Order = base.Order;
}

namespace {

// The keys of ByName are views of TypeInfo::Name, so neither the names nor the TypeInfos may
// change or go away afterwards.
struct TypeTable {
  std::vector<TypeInfo*> All;
  std::unordered_map<std::string_view, TypeInfo*> ByName;
  std::unordered_map<std::type_index, TypeInfo*> ByRtti;

  TypeTable() {
    for (Registration* entry = Registration::First(); entry; entry = entry->Next()) All.push_back(&entry->Info());
    std::ranges::sort(All, [](const TypeInfo* a, const TypeInfo* b) {
      return a->Order != b->Order ? a->Order < b->Order : a->Name < b->Name;
    });
    for (uint32_t i = 0; i < All.size(); ++i) {
      TypeInfo* type = All[i];
      type->Index = i;
      ByRtti[*type->Rtti] = type;
      // emplace keeps the entry that is there, so of two classes with one name the one sorted
      // first is found by it; the other is still in All and ByRtti.
      if (!ByName.emplace(type->Name, type).second)
        LogError("two classes are called '{}': describe one of them with DESCRIBE_AS", type->Name);
    }
  }
};
TypeTable& Types() {
  static TypeTable table;
  return table;
}

template <class K> auto Find(const std::unordered_map<K, TypeInfo*>& map, const K& key) {
  auto found = map.find(key);
  return found == map.end() ? nullptr : found->second;
}

}  // namespace

TypeInfo* FindType(std::string_view name) { return Find(Types().ByName, name); }
const TypeInfo* TypeOf(const std::type_info& type) { return Find(Types().ByRtti, std::type_index(type)); }
const std::vector<TypeInfo*>& AllTypes() { return Types().All; }

const void* TypeInfo::Defaults() const {
  // Create is null for an abstract class, and that null is then the remembered answer.
  std::call_once(m_HasDefaults, [this] { m_Defaults = Create ? Create() : nullptr; });
  return m_Defaults;
}
const Field* TypeInfo::FindField(std::string_view name) const {
  // Finds the first match, and as inherited fields come first, a base's field wins over a later
  // one of the same name.
  auto found = std::ranges::find(Fields, name, &Field::Name);
  return found == Fields.end() ? nullptr : &*found;
}
const Method* TypeInfo::FindMethod(std::string_view name) const {
  auto found = std::ranges::find(Methods, name, &Method::Name);
  return found == Methods.end() ? nullptr : &*found;
}

bool detail::ParseKey(std::string_view text, int64_t& key) {
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), key);
  // The whole text must be used up: "12a" stops at the a and fails, though key is already 12 by
  // then.
  return error == std::errc() && end == text.data() + text.size();
}
// The longest number, "-9223372036854775808", has 20 characters and so always fits. The result is
// a view of the buffer and lasts only until that is written again.
std::string_view detail::WriteKey(int64_t key, std::span<char, 24> buffer) {
  return {buffer.data(), std::to_chars(buffer.data(), buffer.data() + buffer.size(), key).ptr};
}

// Only described fields are copied; other members of `to` keep what they had.
void CopyRecord(void* to, const void* from, const TypeInfo& type) {
  for (const Field& field : type.Fields)
    CopyValue(static_cast<char*>(to) + field.Offset, static_cast<const char*>(from) + field.Offset, *field.Value);
}

void CopyValue(void* to, const void* from, const ValueType& type) {
  if (type.Plain) {
    std::memcpy(to, from, type.Size);
    if (type.Kind == Kind::Ref) type.FollowMirror(to);
    return;
  }
  switch (type.Kind) {
    case Kind::String: *static_cast<std::string*>(to) = *static_cast<const std::string*>(from); break;
    case Kind::Record: CopyRecord(to, from, type.Type()); break;
    case Kind::Array: {
      size_t count = type.Count(from);
      // A std::array has no Resize, and its count is the same on both sides.
      if (type.Resize) type.Resize(to, count);
      for (size_t i = 0; i < count; ++i) CopyValue(type.At(to, i), type.At(const_cast<void*>(from), i), *type.Element);
      break;
    }
    case Kind::Map: {
      // ForEach takes a plain function pointer, so the lambda can't capture and gets the target
      // and the type through this context.
      struct Context {
        void* To;
        const ValueType& Type;
      } context{to, type};
      type.Resize(to, 0);
      type.ForEach(from, &context, [](void* c, std::string_view key, const void* value) {
        auto& [target, map] = *static_cast<Context*>(c);
        CopyValue(map.Insert(target, key), value, *map.Element);
      });
      break;
    }
    case Kind::Optional:
    case Kind::Owned: {
      void* value = type.Get(from);
      if (!value) {
        type.Emplace(to, nullptr);
      } else if (type.Kind == Kind::Optional) {
        // Emplace of an optional only asks whether the pointer is null, so an empty TypeInfo will
        // do.
        static const TypeInfo any;
        CopyValue(type.Emplace(to, &any), value, *type.Element);
      } else {
        // Creates the class that is really held, not the declared one, so the fields of a derived
        // class are copied too. That class has to be described, or Dynamic finds no type for it.
        const TypeInfo* dynamic = type.Dynamic(from);
        CopyRecord(type.Emplace(to, dynamic), value, *dynamic);
      }
      break;
    }
    case Kind::Custom: type.Custom->Copy(to, from); break;
    default: break;
  }
}

static bool SameRecord(const void* a, const void* b, const TypeInfo& type) {
  return std::ranges::all_of(type.Fields, [&](const Field& field) {
    return SameValue(static_cast<const char*>(a) + field.Offset, static_cast<const char*>(b) + field.Offset,
                     *field.Value);
  });
}

bool SameValue(const void* a, const void* b, const ValueType& type) {
  switch (type.Kind) {
    // Compared as numbers, not bytes: 0 equals -0, and NaN differs even from itself.
    case Kind::Float: return *static_cast<const float*>(a) == *static_cast<const float*>(b);
    case Kind::Double: return *static_cast<const double*>(a) == *static_cast<const double*>(b);
    case Kind::String: return *static_cast<const std::string*>(a) == *static_cast<const std::string*>(b);
    case Kind::Record: return SameRecord(a, b, type.Type());
    case Kind::Array: {
      size_t count = type.Count(a);
      if (type.Count(b) != count) return false;
      for (size_t i = 0; i < count; ++i)
        if (!SameValue(type.At(const_cast<void*>(a), i), type.At(const_cast<void*>(b), i), *type.Element)) return false;
      return true;
    }
    case Kind::Map: {
      if (type.Count(a) != type.Count(b)) return false;
      struct Entry {
        // A copy, because ForEach may write each number key into the same buffer. Both maps are
        // walked in key order, so the entries can be compared in pairs.
        std::string Key;
        const void* Value;
      };
      auto entries = [&](const void* map) {
        std::vector<Entry> result;
        type.ForEach(map, &result, [](void* c, std::string_view key, const void* value) {
          static_cast<std::vector<Entry>*>(c)->push_back({std::string(key), value});
        });
        return result;
      };
      return std::ranges::equal(entries(a), entries(b), [&](const Entry& x, const Entry& y) {
        return x.Key == y.Key && SameValue(x.Value, y.Value, *type.Element);
      });
    }
    case Kind::Optional:
    case Kind::Owned: {
      void *x = type.Get(a), *y = type.Get(b);
      // With at least one side empty, the pointers are equal only if both are.
      if (!x || !y) return x == y;
      if (type.Kind == Kind::Optional) return SameValue(x, y, *type.Element);
      const TypeInfo* dynamic = type.Dynamic(a);
      // The classes must match first, since one field table is then used for both objects.
      return dynamic == type.Dynamic(b) && SameRecord(x, y, *dynamic);
    }
    // The same object, not one with equal content.
    case Kind::Ref: return type.Target(a) == type.Target(b);
    case Kind::Custom: return type.Custom->Same(a, b);
    default: return std::memcmp(a, b, type.Size) == 0;
  }
}

}  // namespace engine
