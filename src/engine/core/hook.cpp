#include "engine/core/hook.h"

#include <algorithm>

#include "engine/core/log.h"

namespace engine {

static std::vector<const HookBase*>& AllHooks() {
  static std::vector<const HookBase*> hooks;
  return hooks;
}

HookBase::HookBase(const char* name) : m_Name(name) { AllHooks().push_back(this); }
HookBase::~HookBase() { std::erase(AllHooks(), this); }

void HookBase::Complain() const { LogError("The hook {} was called, but nobody has filled it", m_Name); }

std::vector<std::string> EmptyHooks() {
  std::vector<std::string> names;
  for (const HookBase* hook : AllHooks())
    if (!hook->IsFilled()) names.emplace_back(hook->m_Name);
  std::ranges::sort(names);
  return names;
}

}  // namespace engine
