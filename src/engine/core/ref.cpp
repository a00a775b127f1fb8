#include "engine/core/ref.h"

#include <vector>

namespace engine {
namespace {

struct SlotTable {
  std::vector<uint32_t> Generations{1};  // an empty Ref remembers generation 0
  std::vector<uint32_t> Free;
};
SlotTable& Slots() {
  static auto* table = new SlotTable;  // never destroyed: objects with static storage may hold references
  return *table;
}
uint32_t s_FirstSlot[1] = {1};

}  // namespace

constinit uint32_t* Tracked::s_Generations = s_FirstSlot;

Tracked::Tracked() {
  ExpectMainThread("an object");
  SlotTable& slots = Slots();
  if (slots.Free.empty()) {
    m_Slot = uint32_t(slots.Generations.size());
    slots.Generations.push_back(1);
    s_Generations = slots.Generations.data();
  } else {
    m_Slot = slots.Free.back();
    slots.Free.pop_back();
  }
  m_Generation = s_Generations[m_Slot];
}

void Tracked::Retire() {
  if (Alive()) ++s_Generations[m_Slot];
}

Tracked::~Tracked() {
  Retire();
  Slots().Free.push_back(m_Slot);
}

}  // namespace engine
