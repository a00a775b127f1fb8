#pragma once
// A number field with a range. When content gives a number outside the range, the log names the file and line.
//
//   RangeValidationAttribute<float, 0.001> m_Duration = 1;     // then it reads like any float
//
// Other demands on fields need no mark: a Ref must be set unless its FIELD is Optional, a Ref to an interface takes
// only what implements it, and what a DESCRIBE doesn't list can't be written at all.
#include <limits>

#include "engine/types/custom_value.h"

namespace Noxworks::Attributes {

template <class T, auto Min, auto Max = std::numeric_limits<T>::max()> class RangeValidationAttribute {
 public:
  static constexpr T MinValue = T(Min), MaxValue = T(Max);
  constexpr RangeValidationAttribute(T value = MinValue) : m_Value(value) {}
  constexpr operator T() const { return m_Value; }

  static const engine::CustomValue& Custom() {
    using Self = RangeValidationAttribute;
    constexpr auto read = [](Self& to, const engine::JsonValue& from, engine::FieldReader& reader) {
      T value{};
      if (!reader.Read(value, from)) return false;
      if (value < MinValue) return reader.Report(from, "wanted at least {}", MinValue);
      if (value > MaxValue) return reader.Report(from, "wanted at most {}", MaxValue);
      to = value;
      return true;
    };
    constexpr auto write = [](const Self& from, std::string& to) { to += engine::Save(T(from)); };
    static const engine::CustomValue custom = engine::CustomOf<Self, read, write>("number");
    return custom;
  }

 private:
  T m_Value;
};

}  // namespace Noxworks::Attributes

namespace Drav {
using Noxworks::Attributes::RangeValidationAttribute;
}
