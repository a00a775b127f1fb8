#pragma once
// Events: ordered, synchronous calls to whoever subscribed. Raising an event calls the handlers that were present when
// it began, less those that were removed or lost their owner meanwhile. Handlers may add and remove handlers, destroy
// their owner, and destroy the event itself. An exception goes to whoever raised the event.
#include <cstring>
#include <optional>
#include <tuple>
#include <vector>

#include "engine/core/ref.h"

namespace engine {

struct Subscription : Counted {
  bool Removed = false;
  OwnerKey Owner;
  const void* Target = nullptr;  // object and method, for Remove
  unsigned char Method[16] = {};

  virtual ~Subscription() = default;
  bool Dead() const { return Removed || Owner.Gone(); }
};

// Names one subscription. May outlive the event; dropping it changes nothing.
class Connection {
 public:
  Connection() = default;
  explicit Connection(Shared<Subscription> subscription) : m_Subscription(std::move(subscription)) {}
  void Disconnect() {
    if (m_Subscription) m_Subscription->Removed = true;
    m_Subscription = {};
  }
  bool Connected() const { return m_Subscription && !m_Subscription->Dead(); }

 private:
  Shared<Subscription> m_Subscription;
};

// Ends its connections when it is cleared or destroyed: for owners that are no components, and, cleared in OnDisable,
// for "only while enabled".
class Connections {
 public:
  Connections() = default;
  Connections(const Connections&) = delete;
  ~Connections() { Clear(); }
  void operator+=(Connection connection) { m_All.push_back(std::move(connection)); }
  void Clear() {
    auto all = std::move(m_All);
    m_All.clear();
    for (Connection& connection : all) connection.Disconnect();
  }

 private:
  std::vector<Connection> m_All;
};

template <class... A> class Event {
 public:
  Event() = default;
  Event(const Event&) = delete;
  ~Event() { Clear(); }

  // The subscription ends with its owner: an object, component or asset.
  template <class F> Connection Add(const Tracked* owner, F handler) {
    return Insert(OwnerKey(owner), std::move(handler), nullptr, nullptr, 0);
  }
  template <class C, class B, class... P> Connection Add(C* owner, void (B::*method)(P...)) {
    auto call = [owner, method](A... arguments) { (owner->*method)(static_cast<A&&>(arguments)...); };
    return Insert(OwnerKey(owner), call, owner, &method, sizeof method);
  }
  // Without an owner: keep the connection in a Connections, or let it live as long as the event.
  template <class F> Connection Add(F handler) { return Insert({}, std::move(handler), nullptr, nullptr, 0); }

  // Takes the newest subscription of this method back; false when there is none.
  template <class C, class B, class... P> bool Remove(C* owner, void (B::*method)(P...)) {
    Subscription* found = Find(owner, &method, sizeof method);
    if (found) found->Removed = true;
    return found;
  }
  void RemoveAll(const Tracked* owner) {
    if (!m_List) return;
    for (auto& subscription : m_List->Subscriptions)
      if (subscription->Owner == OwnerKey(owner)) subscription->Removed = true;
  }
  template <class C, class B, class... P> bool Has(C* owner, void (B::*method)(P...)) const {
    return Find(owner, &method, sizeof method);
  }
  void Clear() {
    if (!m_List) return;
    for (auto& subscription : m_List->Subscriptions) subscription->Removed = true;
  }
  bool Empty() const {
    if (!m_List) return true;
    for (auto& subscription : m_List->Subscriptions)
      if (!subscription->Dead()) return false;
    return true;
  }

  void operator()(A... arguments) const {
    if (!m_List || m_List->Subscriptions.empty()) return;
    Shared<List> list = m_List;  // the event may die in a handler
    Raise raise(*list);
    for (size_t i = 0, count = list->Subscriptions.size(); i < count; ++i) {
      Handler* handler = list->Subscriptions[i].get();
      if (handler->Dead())
        list->HasDead = true;
      else
        handler->Call(arguments...);
    }
  }

 private:
  struct Handler : Subscription {
    virtual void Call(A&... arguments) = 0;
  };
  template <class F> struct HandlerOf final : Handler {
    F Function;
    explicit HandlerOf(F function) : Function(std::move(function)) {}
    void Call(A&... arguments) override { Function(arguments...); }
  };
  struct List : Counted {
    std::vector<Shared<Handler>> Subscriptions;
    int Depth = 0;
    bool HasDead = false;
    size_t SweepAt = 8;
    void Sweep() {
      HasDead = false;
      std::erase_if(Subscriptions, [](auto& subscription) { return subscription->Dead(); });
      SweepAt = Subscriptions.size() * 2 + 8;
    }
  };
  struct Raise {
    List& Raised;
    explicit Raise(List& list) : Raised(list) { ++Raised.Depth; }
    ~Raise() {
      if (--Raised.Depth == 0 && Raised.HasDead) Raised.Sweep();
    }
  };

  template <class F>
  Connection Insert(OwnerKey owner, F function, const void* target, const void* method, size_t size) {
    if (!m_List) m_List = Shared<List>(new List);
    // An event that is rarely raised but often subscribed to must not grow.
    if (m_List->Depth == 0 && m_List->Subscriptions.size() >= m_List->SweepAt) m_List->Sweep();
    Shared<Handler> handler(new HandlerOf<F>(std::move(function)));
    handler->Owner = owner;
    handler->Target = target;
    if (method) std::memcpy(handler->Method, method, size);
    m_List->Subscriptions.push_back(handler);
    return Connection(Shared<Subscription>(handler.get()));
  }
  Subscription* Find(const void* target, const void* method, size_t size) const {
    if (!m_List) return nullptr;
    for (size_t i = m_List->Subscriptions.size(); i-- > 0;) {
      Handler* handler = m_List->Subscriptions[i].get();
      if (!handler->Dead() && handler->Target == target && std::memcmp(handler->Method, method, size) == 0)
        return handler;
    }
    return nullptr;
  }

  Shared<List> m_List;
};

// Remembers the last arguments; a new handler is called with them at once.
template <class... A> class ReplayEvent : public Event<A...> {
 public:
  template <class C, class F> Connection Add(C* owner, F handler) {
    Connection connection = Event<A...>::Add(owner, handler);
    if (m_Last) {
      auto last = *m_Last;
      std::apply(
          [&](const auto&... arguments) {
            if constexpr (std::is_member_pointer_v<F>)
              (owner->*handler)(arguments...);
            else
              handler(arguments...);
          },
          last);
    }
    return connection;
  }
  void operator()(A... arguments) {
    m_Last.emplace(arguments...);
    Event<A...>::operator()(static_cast<A&&>(arguments)...);
  }
  void Forget() { m_Last.reset(); }
  const std::optional<std::tuple<std::decay_t<A>...>>& Last() const { return m_Last; }

 private:
  std::optional<std::tuple<std::decay_t<A>...>> m_Last;
};

}  // namespace engine
