#pragma once
// The one text form of stored values. Client, server and all stores use it, so that what one writes the other reads.
#include <cstdint>
#include <string>
#include <type_traits>

namespace Network::Common::Data {

template <class T> class IConverter {
 public:
  virtual ~IConverter() = default;
  virtual T FromString(const std::string& value, const T& defaultValue) const = 0;  // the default when it doesn't parse
  virtual std::string ToString(const T& value) const = 0;
};

class IntConverter : public IConverter<int32_t> {
 public:
  int32_t FromString(const std::string& value, const int32_t& defaultValue) const override;
  std::string ToString(const int32_t& value) const override;
};
class LongConverter : public IConverter<int64_t> {
 public:
  int64_t FromString(const std::string& value, const int64_t& defaultValue) const override;
  std::string ToString(const int64_t& value) const override;
};
class FloatConverter : public IConverter<float> {
 public:
  float FromString(const std::string& value, const float& defaultValue) const override;
  std::string ToString(const float& value) const override;  // reads back as the same number
};
class BoolConverter : public IConverter<bool> {  // "1" and "0", nothing else
 public:
  bool FromString(const std::string& value, const bool& defaultValue) const override;
  std::string ToString(const bool& value) const override;
};
class StringConverter : public IConverter<std::string> {
 public:
  std::string FromString(const std::string& value, const std::string& defaultValue) const override;
  std::string ToString(const std::string& value) const override;
};

class TypeMapper {
 public:
  template <class T> static const IConverter<T>& GetConverter() {
    if constexpr (std::is_same_v<T, int32_t>)
      return s_IntConverter;
    else if constexpr (std::is_same_v<T, int64_t>)
      return s_LongConverter;
    else if constexpr (std::is_same_v<T, float>)
      return s_FloatConverter;
    else if constexpr (std::is_same_v<T, bool>)
      return s_BoolConverter;
    else {
      static_assert(std::is_same_v<T, std::string>, "stores hold 32 and 64 bit integers, floats, bools and strings");
      return s_StringConverter;
    }
  }
  // An empty text counts as absent, for strings too.
  template <class T> static T FromString(const std::string& value, const T& defaultValue) {
    return value.empty() ? defaultValue : GetConverter<T>().FromString(value, defaultValue);
  }
  template <class T> static std::string ToString(const T& value) { return GetConverter<T>().ToString(value); }

 private:
  static const IntConverter s_IntConverter;
  static const LongConverter s_LongConverter;
  static const FloatConverter s_FloatConverter;
  static const BoolConverter s_BoolConverter;
  static const StringConverter s_StringConverter;
};

}  // namespace Network::Common::Data
