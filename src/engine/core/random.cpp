#include "engine/core/random.h"

#include <fmt/core.h>

#include <random>

namespace engine {

Random random;

Random::Random() {
  std::random_device device;
  m_State = uint64_t(device()) << 32 | device();
}

uint64_t Random::Next() {  // splitmix64: one addition and a good mix; passes the usual statistical tests
  uint64_t mixed = (m_State += 0x9E3779B97F4A7C15ull);
  mixed = (mixed ^ (mixed >> 30)) * 0xBF58476D1CE4E5B9ull;
  mixed = (mixed ^ (mixed >> 27)) * 0x94D049BB133111EBull;
  return mixed ^ (mixed >> 31);
}

int Random::Range(int low, int high) {
  if (high <= low) return low;
  uint64_t span = uint64_t(int64_t(high) - low);
  return int(low + int64_t((Next() >> 32) * span >> 32));
}

float Random::Value() { return float(Next() >> 40) / float((1 << 24) - 1); }

std::string Random::Guid() {
  uint64_t high = Next(), low = Next();
  high = (high & ~0xF000ull) | 0x4000;       // version 4
  low = (low & ~(3ull << 62)) | 2ull << 62;  // variant 1
  return fmt::format("{:08x}-{:04x}-{:04x}-{:04x}-{:012x}", high >> 32, high >> 16 & 0xFFFF, high & 0xFFFF, low >> 48,
                     low & 0xFFFFFFFFFFFF);
}

}  // namespace engine
