#pragma once
// Cancellation of waits, and the life of components: a token ends with its source, a source with its parents.
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "engine/core/ref.h"

namespace engine {

// Thrown by a wait that was cancelled. It is no std::exception, so that "catch (const std::exception&)" lets it pass; a
// task that it ends is silent.
struct Cancelled {};

// A node or the head of a ring, linked without memory of its own.
struct Link {
  Link *Previous = this, *Next = this;
  Link() = default;
  Link(const Link&) = delete;
  ~Link() { Unlink(); }
  bool Linked() const { return Next != this; }
  void Unlink() {
    Previous->Next = Next;
    Next->Previous = Previous;
    Previous = Next = this;
  }
  void Append(Link& node) {
    node.Unlink();
    node.Previous = Previous;
    node.Next = this;
    Previous->Next = &node;
    Previous = &node;
  }
  void TakeAll(Link& from) {
    if (!from.Linked()) return;
    Next = from.Next;
    Previous = from.Previous;
    Next->Previous = Previous->Next = this;
    from.Previous = from.Next = &from;
  }
};

struct CancelNode : Link {
  virtual ~CancelNode() = default;
  virtual void OnCancelled() = 0;
};
struct CancelState : Counted {
  bool Cancelled = false;
  Link Nodes;
  std::vector<std::unique_ptr<CancelNode>> Owned;
  void Cancel();
};

// Copyable, comparable, hashable. The empty token is never cancelled.
class CancelToken {
 public:
  CancelToken() = default;
  explicit CancelToken(Shared<CancelState> state) : m_State(std::move(state)) {}
  bool Cancelled() const { return m_State && m_State->Cancelled; }
  void OnCancel(std::function<void()> call) const;  // runs inside Cancel(), or at once if it was cancelled before
  void ThrowIfCancelled() const {
    if (Cancelled()) throw engine::Cancelled{};
  }
  friend bool operator==(const CancelToken&, const CancelToken&) = default;
  CancelState* State() const { return m_State.get(); }

 private:
  Shared<CancelState> m_State;
};

class CancelSource {
 public:
  CancelSource() = default;
  template <class... Parents> explicit CancelSource(const CancelToken& parent, const Parents&... more) {
    Restart(parent, more...);
  }
  CancelToken Token() {
    if (!m_State) m_State = Shared<CancelState>(new CancelState);
    return CancelToken(m_State);
  }
  void Cancel() {  // waits unwind later in this frame, never inside the call
    if (auto state = std::exchange(m_State, {})) state->Cancel();
  }
  bool Active() const { return bool(m_State); }
  // The restartable job: cancels the run before and returns the token for the new one.
  template <class... Parents> CancelToken Restart(const Parents&... parents) {
    Cancel();
    (Follow(parents), ...);
    return Token();
  }

 private:
  void Follow(const CancelToken& parent);
  Shared<CancelState> m_State;
};

// Base of scene objects and components. Tasks that are member functions of a Living end with it.
class Living : public Tracked {
 public:
  CancelToken LifeToken() {
    if (!m_Life) m_Life = Shared<CancelState>(new CancelState);
    return CancelToken(m_Life);
  }

 protected:
  void EndLife();

 private:
  Shared<CancelState> m_Life;
};

}  // namespace engine

template <> struct std::hash<engine::CancelToken> {
  size_t operator()(const engine::CancelToken& token) const { return std::hash<const void*>()(token.State()); }
};
