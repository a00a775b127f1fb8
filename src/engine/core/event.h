#pragma once
// Events: ordered, synchronous calls to all subscribers. Raising an event calls the handlers that were present when it
// began, less those that were removed or lost their owner meanwhile. Handlers may add and remove handlers, destroy
// their owner, and destroy the event itself. An exception goes to the caller who raised the event.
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

// Ends its connections when it is cleared or destroyed. Owners that are no components need it, and components that only
// listen while they are enabled: they clear it in OnDisable.
class Connections {
 public:
  Connections() = default;
  Connections(const Connections&) = delete;
  ~Connections();
  void operator+=(Connection connection);
  void Clear();

 private:
  std::vector<Connection> m_All;
};

// All of an event that doesn't depend on its arguments, so that it is compiled once.
class EventBase {
 public:
  EventBase() = default;
  EventBase(const EventBase&) = delete;
  ~EventBase();

  void RemoveAll(const Tracked* owner);
  void Clear();
  bool Empty() const;

 protected:
  using Call = void (*)(Subscription&, void* arguments);

  Connection Insert(Subscription* subscription, OwnerKey owner, const void* target, const void* method, size_t size);
  Subscription* Find(const void* target, const void* method, size_t size) const;
  bool WasSubscribed() const { return bool(m_List); }
  void Raise(Call call, void* arguments) const;

 private:
  struct List : Counted {
    std::vector<Shared<Subscription>> Subscriptions;
    int Depth = 0;
    bool HasDead = false;
    size_t SweepAt = 8;
    void Sweep();
  };
  Shared<List> m_List;
};

template <class... A> class Event : public EventBase {
 public:
  // The subscription ends with its owner: an object, component or asset.
  template <class F> Connection Add(const Tracked* owner, F handler) {
    return Insert(new HandlerOf<F>(std::move(handler)), OwnerKey(owner), nullptr, nullptr, 0);
  }
  template <class C, class B, class... P> Connection Add(C* owner, void (B::*method)(P...)) {
    auto call = [owner, method](A... arguments) { (owner->*method)(static_cast<A&&>(arguments)...); };
    return Insert(new HandlerOf<decltype(call)>(call), OwnerKey(owner), owner, &method, sizeof method);
  }
  // Without an owner: keep the connection in a Connections, or let it live as long as the event.
  template <class F> Connection Add(F handler) {
    return Insert(new HandlerOf<F>(std::move(handler)), {}, nullptr, nullptr, 0);
  }

  // Takes the newest subscription of this method back; false when there is none.
  template <class C, class B, class... P> bool Remove(C* owner, void (B::*method)(P...)) {
    Subscription* found = Find(owner, &method, sizeof method);
    if (found) found->Removed = true;
    return found;
  }
  template <class C, class B, class... P> bool Has(C* owner, void (B::*method)(P...)) const {
    return Find(owner, &method, sizeof method);
  }

  void operator()(A... arguments) const {
    if (!WasSubscribed()) return;
    auto pass = [&](Subscription& handler) { static_cast<Handler&>(handler).Receive(arguments...); };
    Raise([](Subscription& handler, void* with) { (*static_cast<decltype(pass)*>(with))(handler); }, &pass);
  }

 private:
  struct Handler : Subscription {
    virtual void Receive(A&... arguments) = 0;
  };
  template <class F> struct HandlerOf final : Handler {
    F Function;
    explicit HandlerOf(F function) : Function(std::move(function)) {}
    void Receive(A&... arguments) override { Function(arguments...); }
  };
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
