#pragma once
// A hook is a call from a lower floor to a higher one, which it can't name. It has a name and no default: the program
// fills every hook when it starts, and refuses to run while one is empty.
//
//   static inline engine::Hook<void()> OpenShop{"AppServices::OpenShop"};
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace engine {

std::vector<std::string> EmptyHooks();  // their names, sorted

class HookBase {
 public:
  HookBase(const HookBase&) = delete;

 protected:
  explicit HookBase(const char* name);
  ~HookBase();
  void Complain() const;

 private:
  friend std::vector<std::string> EmptyHooks();
  virtual bool IsFilled() const = 0;
  const char* m_Name;
};

template <class Signature> class Hook;
template <class R, class... A> class Hook<R(A...)> final : HookBase {
 public:
  explicit Hook(const char* name) : HookBase(name) {}
  void operator=(std::function<R(A...)> function) { m_Function = std::move(function); }

  // An empty hook logs an error and answers the neutral value.
  R operator()(A... arguments) const {
    if (m_Function) return m_Function(std::forward<A>(arguments)...);
    Complain();
    return R();
  }

 private:
  template <class> friend class Replaced;
  bool IsFilled() const override { return bool(m_Function); }
  std::function<R(A...)> m_Function;
};

// For tests: puts a function into a hook or a seam, and the earlier one back when it ends.
//
//   engine::Replaced mode(GameControl::CurrentMode, [] { return SceneMode::Garage; });
template <class Signature> class Replaced {
 public:
  template <class F>
  Replaced(std::function<Signature>& seam, F function)
      : m_Place(seam), m_Earlier(std::exchange(seam, std::move(function))) {}
  template <class F> Replaced(Hook<Signature>& hook, F function) : Replaced(hook.m_Function, std::move(function)) {}
  Replaced(const Replaced&) = delete;
  ~Replaced() { m_Place = std::move(m_Earlier); }

 private:
  std::function<Signature>& m_Place;
  std::function<Signature> m_Earlier;
};

}  // namespace engine
