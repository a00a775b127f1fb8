#pragma once
// Random choice by weight, for prizes, offers and items.
#include <vector>

#include "engine/core/random.h"

namespace Kelto {

// Returns the index of the choice, or -1 if nothing has any weight.
inline int PickWeighted(const std::vector<float>& weights, engine::Random& random = engine::random) {
  float sum = 0;
  int last = -1;
  for (size_t i = 0; i < weights.size(); ++i)
    if (weights[i] > 0) sum += weights[i], last = int(i);
  float drawn = random.Range(0.f, sum), passed = 0;
  for (size_t i = 0; i < weights.size(); ++i)
    if (weights[i] > 0 && drawn <= (passed += weights[i])) return int(i);
  return last;  // -1 if nothing has any weight; otherwise only rounding leads here
}

}  // namespace Kelto
