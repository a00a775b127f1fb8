#pragma once
// One way to turn described values into text and back, with three forms of that text behind it.
//
//   std::string text = co_await serializer.SerializeAsync(&record);
//   Record copy = co_await serializer.DeserializeAsync<Record>(text);
//
// No data, a blank text and a damaged one throw std::invalid_argument from the call, except that the binary form fails
// its task for missing data. A text can only name classes that are described, and only where such a class may stand.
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

// Fields in their order, without names: short, but only the same classes read it again. The text is any bytes.
class BinaryAsyncSerializer final : public IAsyncSerializer {
  engine::Task<std::string> Write(const void* data, const engine::ValueType& type) override;
  void Read(void* to, const engine::ValueType& type, std::string_view serializedData) override;
};

// Every field is written, and one that the text lacks keeps what the class gives it.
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
