#pragma once
// Idioms that many components share. docs/helpers.md lists them with the others.
#include <concepts>

#include "engine/scene/scene.h"

namespace Drav {

// co_await Ready<ShopManager, GameData>(): goes on when all of them are there and initialized. Scene components are
// searched for, services with static functions are asked. It answers with the first, if that is a component.
template <class T> bool IsReady() {
  if constexpr (requires {
                  { T::IsInitialized() } -> std::convertible_to<bool>;
                }) {
    return T::IsInitialized();
  } else {
    T* manager = engine::world.FindFirst<T>();
    return manager && manager->IsInitialized();
  }
}
template <class First> struct ReadyWait : engine::UntilWait<bool (*)()> {
  using UntilWait::UntilWait;
  First* await_resume() const {
    UntilWait::await_resume();
    if constexpr (std::derived_from<First, engine::Component>) return engine::world.FindFirst<First>();
    return nullptr;
  }
};
template <class First, class... Others> ReadyWait<First> Ready(engine::CancelToken token = {}) {
  return {[] { return IsReady<First>() && (IsReady<Others>() && ...); }, engine::Phase::Update, std::move(token)};
}

// True once a second, for countdown labels and the like.
class SecondTicker {
 public:
  bool Tick(float deltaTime) {
    m_Passed += deltaTime;
    if (m_Passed < 1) return false;
    m_Passed = 0;
    return true;
  }
  void Restart() { m_Passed = 0; }

 private:
  float m_Passed = 0;
};

// Loads overlap when a player scrolls or clicks fast: only the result of the newest is used. Ends with its owner.
class NewestLoad {
 public:
  NewestLoad() = default;
  NewestLoad(const NewestLoad&) = delete;
  ~NewestLoad() { Cancel(); }
  void Cancel() { m_Running.Cancel(); }

  template <class T, class F> void Start(engine::Task<T> load, F use) {
    Use(std::move(load), std::move(use), m_Running.Restart()).Detach();
  }

 private:
  template <class T, class F> static engine::Task<void> Use(engine::Task<T> load, F use, engine::CancelToken token) {
    T result = co_await load.With(token);
    use(std::move(result));
  }
  engine::CancelSource m_Running;
};

// The rows of a list: copies of one template under one parent. Rows that a shorter list doesn't need are switched off
// and used again.
template <class Row> class RowList {
 public:
  RowList() = default;
  RowList(const Row& protoform, engine::SceneObject& parent) { Setup(protoform, parent); }
  void Setup(const Row& protoform, engine::SceneObject& parent) {
    m_Protoform = &protoform;
    m_Parent = parent;
  }

  // Calls init(row, item) or init(row, item, index) for each item, in order.
  template <class Items, class F> void Rebuild(const Items& items, F init) {
    size_t count = 0;
    for (const auto& item : items) {
      Row* row = Take(count);
      if (!row) return;
      if constexpr (std::invocable<F, Row&, decltype(item), int>)
        init(*row, item, int(count));
      else
        init(*row, item);
      ++count;
    }
    m_Count = count;
    for (size_t i = count; i < m_Rows.size(); ++i)
      if (m_Rows[i]) m_Rows[i]->Object().SetActive(false);
  }
  Row* Add() {  // one more at the end
    Row* row = Take(m_Count);
    if (row) ++m_Count;
    return row;
  }
  void Clear() {
    Rebuild(std::initializer_list<int>{}, [](Row&, int) {});
  }
  size_t Size() const { return m_Count; }
  Row* operator[](size_t index) const { return index < m_Count ? m_Rows[index].get() : nullptr; }
  template <class F> void ForEach(F action) const {
    for (size_t i = 0; i < m_Count; ++i)
      if (m_Rows[i]) action(*m_Rows[i]);
  }

 private:
  Row* Take(size_t index) {
    std::erase_if(m_Rows, [](const auto& row) { return !row; });
    if (index >= m_Rows.size()) {
      if (!m_Protoform || !m_Parent) return nullptr;
      m_Rows.push_back(engine::world.Instantiate(*m_Protoform, m_Parent.get()));
      index = m_Rows.size() - 1;
    }
    m_Rows[index]->Object().SetActive(true);
    return m_Rows[index].get();
  }

  engine::Ref<const Row> m_Protoform;
  engine::Ref<engine::SceneObject> m_Parent;
  std::vector<engine::Ref<Row>> m_Rows;
  size_t m_Count = 0;
};

}  // namespace Drav

namespace Kelto::Utils {

struct AsyncTaskHelper {
  // Ends the running job; true when there was one. CancelSource::Restart ends it and gives the token of the next.
  static bool CancelDispose(engine::CancelSource& source) {
    bool active = source.Active();
    source.Cancel();
    return active;
  }
};

}  // namespace Kelto::Utils
