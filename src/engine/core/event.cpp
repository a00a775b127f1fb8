#include "engine/core/event.h"

namespace engine {

Connections::~Connections() { Clear(); }

void Connections::operator+=(Connection connection) { m_All.push_back(std::move(connection)); }

void Connections::Clear() {
  auto all = std::move(m_All);
  m_All.clear();
  for (Connection& connection : all) connection.Disconnect();
}

EventBase::~EventBase() { Clear(); }

void EventBase::RemoveAll(const Tracked* owner) {
  if (!m_List) return;
  for (auto& subscription : m_List->Subscriptions)
    if (subscription->Owner == OwnerKey(owner)) subscription->Removed = true;
}

void EventBase::Clear() {
  if (!m_List) return;
  for (auto& subscription : m_List->Subscriptions) subscription->Removed = true;
}

bool EventBase::Empty() const {
  if (!m_List) return true;
  for (auto& subscription : m_List->Subscriptions)
    if (!subscription->Dead()) return false;
  return true;
}

Connection EventBase::Insert(Subscription* subscription, OwnerKey owner, const void* target, const void* method,
                             size_t size) {
  ExpectMainThread("a subscription");
  Shared<Subscription> kept(subscription);
  if (!m_List) m_List = Shared<List>(new List);
  // An event that is rarely raised but often subscribed to must not grow.
  if (m_List->Depth == 0 && m_List->Subscriptions.size() >= m_List->SweepAt) m_List->Sweep();
  kept->Owner = owner;
  kept->Target = target;
  if (method) std::memcpy(kept->Method, method, size);
  m_List->Subscriptions.push_back(kept);
  return Connection(kept);
}

Subscription* EventBase::Find(const void* target, const void* method, size_t size) const {
  if (!m_List) return nullptr;
  for (size_t i = m_List->Subscriptions.size(); i-- > 0;) {
    Subscription* handler = m_List->Subscriptions[i].get();
    if (!handler->Dead() && handler->Target == target && std::memcmp(handler->Method, method, size) == 0)
      return handler;
  }
  return nullptr;
}

void EventBase::Raise(Call call, void* arguments) const {
  struct Raising {
    Shared<List> Raised;  // the event may die in a handler
    ~Raising() {
      if (--Raised->Depth == 0 && Raised->HasDead) Raised->Sweep();
    }
  } raising{m_List};
  List& list = *m_List.get();
  ++list.Depth;
  for (size_t i = 0, count = list.Subscriptions.size(); i < count; ++i) {
    Subscription& handler = *list.Subscriptions[i].get();
    if (handler.Dead())
      list.HasDead = true;
    else
      call(handler, arguments);
  }
}

void EventBase::List::Sweep() {
  HasDead = false;
  std::erase_if(Subscriptions, [](auto& subscription) { return subscription->Dead(); });
  SweepAt = Subscriptions.size() * 2 + 8;
}

}  // namespace engine
