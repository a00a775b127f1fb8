/*
 * Builds a timeline of parts and plays it as a coroutine. Then, With, Wait and Call all go through
 * Add, which places a part by the Start and End kept in the shared state. Play starts Run, which
 * calls Advance once at time 0 and then after each frame until the end, a stop or the owner's
 * death. The coroutine holds its own share of the state, so the Tween handle may be dropped
 * meanwhile.
 */
#include "engine/loop/tween.h"

namespace engine {

Tween::Tween(const Tracked* owner, Clock clock) : m_State(new State) {
  m_State->Owner = OwnerKey(owner);
  m_State->Clock = clock;
}

// Then(1).With(0.5).Wait(1) gives parts at 0, 0 and 1 and moves End to 1, 1 and 2. Start is that
// of the newest part, so a With after a Wait begins together with the pause.
Tween& Tween::Add(float start, float seconds, Ease ease, Step step, std::function<void()> call) {
  if (!m_State) m_State = Shared<State>(new State);
  seconds = std::max(seconds, 0.f);
  m_State->Parts.push_back({start, seconds, ease, std::move(step), std::move(call)});
  m_State->Start = start;
  m_State->End = std::max(m_State->End, start + seconds);
  return *this;
}

Tween& Tween::Then(float seconds, Ease ease, Step step) {
  return Add(m_State ? m_State->End : 0, seconds, ease, std::move(step), {});
}
Tween& Tween::With(float seconds, Ease ease, Step step) {
  return Add(m_State ? m_State->Start : 0, seconds, ease, std::move(step), {});
}
Tween& Tween::Wait(float seconds) { return Then(seconds, Ease::Linear, {}); }
Tween& Tween::Call(std::function<void()> call) {
  return Add(m_State ? m_State->End : 0, 0, Ease::Linear, {}, std::move(call));
}

// Brings the parts to this time in the order they were added. A long frame that skips over a part
// still gives it its final 1 and its call.
void Tween::State::Advance(float time) {
  // A step may stop the movement or end its owner.
  for (size_t i = 0; i < Parts.size() && Playing && !Owner.Gone(); ++i) {
    Part& part = Parts[i];
    if (part.Done || time < part.Start) continue;
    float passed = part.Seconds > 0 ? std::min((time - part.Start) / part.Seconds, 1.f) : 1;
    // Set before the callbacks, so that a Finish called from one of them doesn't run a completed
    // part again.
    part.Done = passed >= 1;
    if (part.Move) part.Move(Apply(part.Ease, passed));
    if (part.Call) part.Call();
  }
}

Task<void> Tween::Run(Shared<State> state) {
  double start = loop.Time.Now(state->Clock);
  state->Advance(0);
  while (state->Playing && !state->Owner.Gone()) {
    float time = float(loop.Time.Now(state->Clock) - start);
    if (time >= state->End) break;
    co_await NextFrame();
    if (state->Playing) state->Advance(float(loop.Time.Now(state->Clock) - start));
  }
  state->Playing = false;
}

Task<void> Tween::Play() {
  if (!m_State || m_State->Playing) return {};
  m_State->Playing = true;
  for (Part& part : m_State->Parts) part.Done = false;
  return Run(m_State);
}

bool Tween::Playing() const { return m_State && m_State->Playing; }
void Tween::Stop() const {
  if (m_State) m_State->Playing = false;
}
void Tween::Finish() const {
  if (!Playing()) return;
  // A callback may destroy or reassign this Tween; the copy keeps the state alive until the last
  // line.
  auto state = m_State;
  state->Advance(INFINITY);
  state->Playing = false;
}

}  // namespace engine
