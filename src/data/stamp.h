#pragma once
// A short number that stands for some content. It is the same in every run, so it may be stored.
#include <cstdint>
#include <string_view>

namespace Drav::Data {

class Stamp {
 public:
  Stamp& Add(std::string_view content) {
    for (char byte : content) m_Value = (m_Value ^ uint8_t(byte)) * 0x100000001B3;
    m_Value = (m_Value ^ content.size()) * 0x100000001B3;  // so that "ab", "c" differs from "a", "bc"
    return *this;
  }
  int64_t Value() const { return int64_t(m_Value >> 1) + 1; }  // above 0, so that 0 can mean nothing

 private:
  uint64_t m_Value = 0xCBF29CE484222325;
};

}  // namespace Drav::Data
