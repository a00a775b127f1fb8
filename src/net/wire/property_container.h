#pragma once
// The properties of a room or of a player: values under short text keys, merged when a change arrives, with an event
// for those who show or forward them. Copies hold the same values, but have no listeners.
#include "engine/core/event.h"
#include "net/wire/binary_converter.h"

namespace Drav::Multiplayer::Hashtables {

using Nox::Serialization::Value;
using PropertyMap = Nox::Serialization::Dictionary<std::string>;

class Extensions {
 public:
  // Copies each value of `add` that isn't the same object as the one in `target`, even if the two are equal.
  static bool MergeStringKeys(PropertyMap& target, const PropertyMap& add, bool removeKeysNotInAddHash);
  static bool StripKeysWithNullValues(PropertyMap& map);
  static std::string ToDebugString(const PropertyMap& map);
  static bool IsBlank(std::string_view text);  // empty or nothing but white space
};

class PropertyContainer {
 public:
  PropertyContainer() = default;
  PropertyContainer(PropertyMap properties) : m_Properties(std::move(properties)) {}
  PropertyContainer(const PropertyContainer& other)
      : TimestampLastModified(other.TimestampLastModified), m_Properties(other.m_Properties) {}
  PropertyContainer& operator=(const PropertyContainer& other) {
    TimestampLastModified = other.TimestampLastModified;
    m_Properties = other.m_Properties;
    return *this;
  }

  engine::Event<PropertyContainer&> OnPropertiesChanged;
  int64_t TimestampLastModified = 0;  // Unix seconds; 0: never changed

  size_t Count() const { return m_Properties.Count(); }
  const PropertyMap& Properties() const { return m_Properties; }
  bool ContainsProperty(std::string_view key) const { return m_Properties.Contains(key); }
  // Fails when the property is of another type.
  template <class T> T GetProperty(std::string_view key, const T& defaultValue = {}) const {
    const Value* held = Extensions::IsBlank(key) ? nullptr : m_Properties.Find(key);
    return held ? held->As<T>() : defaultValue;
  }
  // For properties that a player's program may have filled with anything. A value of another type counts as missing.
  template <class T> T GetPropertyOr(std::string_view key, const T& defaultValue = {}) const {
    const Value* held = m_Properties.Find(key);
    const T* typed = held ? held->If<T>() : nullptr;
    return typed ? *typed : defaultValue;
  }

  void SetProperty(std::string_view key, Value value);  // blank keys are ignored
  void SetProperties(const PropertyMap& properties) { Merge(properties, false, true); }
  bool RemoveProperty(std::string_view key);
  // Both answer whether anything changed. Without an event the timestamp stays, too.
  bool Merge(const PropertyMap& properties, bool removeKeysNotInContainer, bool sendEvent);
  bool Merge(const PropertyContainer& container, bool removeKeysNotInContainer, bool sendEvent);
  void Clear();  // forgets the listeners, too
  std::string ToDebugString() const;

 private:
  friend struct PropertyContainerConvertor;
  bool MergeAny(const PropertyMap& properties, bool removeKeysNotInContainer, bool sendEvent);
  void Changed();

  PropertyMap m_Properties;
};

struct PropertyContainerConvertor : Nox::Serialization::RecordConverter<PropertyContainer, PropertyContainerConvertor,
                                                                        Nox::Serialization::Presence::OneMeansPresent> {
  static void Fields(Nox::Serialization::BinaryWriter& writer, const PropertyContainer& container);
  static void Fields(Nox::Serialization::BinaryReader& reader, PropertyContainer& container);
};

}  // namespace Drav::Multiplayer::Hashtables

namespace Drav::Multiplayer {
using Hashtables::PropertyContainer;
using Nox::Serialization::Value;
}  // namespace Drav::Multiplayer
