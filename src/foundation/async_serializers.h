#pragma once
// One way to turn described values into text and back, with three forms of that text behind it.
//
//   std::string text = co_await serializer.SerializeAsync(&record);
//   Record copy = co_await serializer.DeserializeAsync<Record>(text);
//
// Null data and blank or damaged texts throw std::invalid_argument from the call. Only the binary form fails its task
// instead when the data is null. A text can only name described classes, and only where such a class may stand.
#include "engine/loop/task.h"
#include "engine/types/type.h"

namespace UtilityScripts::Serializer {

class IAsyncSerializer {
 public:
  virtual ~IAsyncSerializer() = default;
  template <class T> engine::Task<std::string> SerializeAsync(const T* data) {
    return Write(data, engine::ValueTypeOf<T>());
  }
  template <class T> engine::Task<T> DeserializeAsync(std::string_view text) {
    T value{};
    Read(&value, engine::ValueTypeOf<T>(), text);
    engine::Completion<T> read;
    read.Set(std::move(value));
    return read.Get();
  }

 protected:
  virtual engine::Task<std::string> Write(const void* data, const engine::ValueType& type) = 0;
  virtual void Read(void* to, const engine::ValueType& type, std::string_view text) = 0;
};

// Writes the fields in their order, without names: short, but only the same classes can read it. It isn't plain text.
class BinaryAsyncSerializer final : public IAsyncSerializer {
  engine::Task<std::string> Write(const void* data, const engine::ValueType& type) override;
  void Read(void* to, const engine::ValueType& type, std::string_view serializedData) override;
};

// Writes every field. A field that is missing from the text keeps the default of its class.
class JsonUtilityAsyncSerializer final : public IAsyncSerializer {
  engine::Task<std::string> Write(const void* data, const engine::ValueType& type) override;
  void Read(void* to, const engine::ValueType& type, std::string_view json) override;
};

// The form of saved documents, which leaves out what is zero or empty.
class JsonLibraryAsyncSerializer final : public IAsyncSerializer {
  engine::Task<std::string> Write(const void* data, const engine::ValueType& type) override;
  void Read(void* to, const engine::ValueType& type, std::string_view json) override;
};

}  // namespace UtilityScripts::Serializer
