/*
 * Changes property maps and tells listeners about it. Single changes go straight to the map, whole
 * sets through MergeAny, and both end in Changed, which stamps the time and raises the event.
 * Reading from the wire replaces the map without an event.
 */
#include "net/wire/property_container.h"

#include <algorithm>
#include <ctime>

namespace Drav::Multiplayer::Hashtables {

using namespace Nox::Serialization;

bool Extensions::MergeStringKeys(PropertyMap& target, const PropertyMap& add, bool removeKeysNotInAddHash) {
  if (&target == &add) return false;
  bool changed = false;
  if (removeKeysNotInAddHash)
    changed = target.RemoveIf([&](const auto& entry) { return !add.Contains(entry.Key); }) > 0;
  for (const auto& [key, value] : add) {
    const Value* held = target.Find(key);
    if (held && held->IsSame(value)) continue;
    target[key] = value;
    changed = true;
  }
  return changed;
}

bool Extensions::StripKeysWithNullValues(PropertyMap& map) {
  return map.RemoveIf([](const auto& entry) { return entry.Held.IsNull(); }) > 0;
}

std::string Extensions::ToDebugString(const PropertyMap& map) {
  std::string text;
  for (const auto& [key, value] : map) text += (text.empty() ? "" : ", ") + key + "=" + value.ToString() + "\n";
  return text;
}

bool Extensions::IsBlank(std::string_view text) { return text.find_first_not_of(" \t\r\n\f\v") == text.npos; }

// Doesn't compare with the old value, so the event comes even when both are equal. A null is
// stored and stays until the next merge strips it.
void PropertyContainer::SetProperty(std::string_view key, Value value) {
  if (Extensions::IsBlank(key)) return;
  m_Properties[key] = std::move(value);
  Changed();
}

bool PropertyContainer::RemoveProperty(std::string_view key) {
  if (Extensions::IsBlank(key) || !m_Properties.Remove(key)) return false;
  Changed();
  return true;
}

bool PropertyContainer::Merge(const PropertyMap& properties, bool removeKeysNotInContainer, bool sendEvent) {
  return !properties.Empty() && MergeAny(properties, removeKeysNotInContainer, sendEvent);
}

bool PropertyContainer::Merge(const PropertyContainer& container, bool removeKeysNotInContainer, bool sendEvent) {
  // With removeKeysNotInContainer an empty container does go on, and removes every property; the
  // overload for maps stops at an empty map.
  if (!removeKeysNotInContainer && container.Count() == 0) return false;
  return MergeAny(container.m_Properties, removeKeysNotInContainer, sendEvent);
}

bool PropertyContainer::MergeAny(const PropertyMap& properties, bool removeKeysNotInContainer, bool sendEvent) {
  if (&properties == &m_Properties) return false;
  bool merged = Extensions::MergeStringKeys(m_Properties, properties, removeKeysNotInContainer);
  // A null in the incoming set deletes its key: the merge copies it over the old value, and this
  // step takes it out. {a: 1, b: 2} merged with {b: null, c: 3} leaves {a: 1, c: 3}.
  bool stripped = Extensions::StripKeysWithNullValues(m_Properties);
  if (sendEvent && (merged || stripped)) Changed();
  return merged || stripped;
}

void PropertyContainer::Clear() {
  m_Properties.Clear();
  OnPropertiesChanged.Clear();
}

void PropertyContainer::Changed() {
  // Set before the event, so that listeners already see the new time.
  TimestampLastModified = std::time(nullptr);
  OnPropertiesChanged(*this);
}

std::string PropertyContainer::ToDebugString() const {
  return fmt::format("LastModified: {}\nProperty Count: {}\nProperties: {}", TimestampLastModified, Count(),
                     Extensions::ToDebugString(m_Properties));
}

void PropertyContainerConvertor::Fields(BinaryWriter& writer, const PropertyContainer& container) {
  writer.Write(int32_t(container.Count()));
  for (const auto& [key, value] : container.m_Properties) {
    writer.Write(key);
    writer.WriteValue(value);
  }
}

void PropertyContainerConvertor::Fields(BinaryReader& reader, PropertyContainer& container) {
  size_t count = reader.Count(reader.Read<int32_t>(), sizeof(PropertyMap::Entry));
  // Checked before any memory is reserved for the entries.
  if (count > BinaryReader::MaxTextKeys) throw WireError("A property container has too many keys");
  std::vector<PropertyMap::Entry> entries;
  entries.reserve(count);
  for (size_t i = 0; i < count; ++i) {
    std::string key = reader.Text();
    // Read even if the key is blank, because the next key starts after it.
    Value value = reader.ReadValue();
    if (!Extensions::IsBlank(key)) entries.push_back({std::move(key), std::move(value)});
  }
  // Assigned only when all entries are read, so a failure halfway leaves the old properties in
  // place.
  container.m_Properties.Assign(std::move(entries));
  if (count > 0) container.TimestampLastModified = std::time(nullptr);
}

}  // namespace Drav::Multiplayer::Hashtables
