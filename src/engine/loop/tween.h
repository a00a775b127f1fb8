#pragma once
// Values that move over time: one step, several at once, or a sequence.
//
//   Tween(this).Then(0.2f, Ease::EaseOutQuad, from, to, [=](Vec2 at) { panel->SetPosition(at); })
//              .With(0.1f, Ease::EaseInCubic, 0.f, 1.f, [=](float alpha) { panel->SetAlpha(alpha); })
//              .Wait(2).Call([=] { panel->Close(); }).Play();
#include "engine/loop/task.h"
#include "engine/math/easing.h"
#include "engine/math/vector.h"

namespace engine {

class Tween {  // a handle; dropping it lets the movement go on
 public:
  using Step = std::function<void(float part)>;  // 0 to 1, eased

  Tween() = default;
  // Ends silently with its owner. Real and unscaled time go on while the game is paused.
  explicit Tween(const Tracked* owner, Clock clock = Clock::Unscaled);

  Tween& Then(float seconds, Ease ease, Step step);  // after everything that stands before
  Tween& With(float seconds, Ease ease, Step step);  // beginning with the step before
  Tween& Wait(float seconds);
  Tween& Call(std::function<void()> call);
  template <class V, class F> Tween& Then(float seconds, Ease ease, V from, V to, F set) {
    return Then(seconds, ease, Between(from, to, std::move(set)));
  }
  template <class V, class F> Tween& With(float seconds, Ease ease, V from, V to, F set) {
    return With(seconds, ease, Between(from, to, std::move(set)));
  }

  Task<void> Play();  // sets the first values at once; the task also ends when the movement is stopped
  bool Playing() const;
  void Stop() const;    // everything stays as it is, and no more calls are made
  void Finish() const;  // jumps to the end, with all calls

 private:
  struct Part {
    float Start, Seconds;
    engine::Ease Ease;
    Step Move;
    std::function<void()> Call;
    bool Done = false;
  };
  struct State : Counted {
    std::vector<Part> Parts;
    OwnerKey Owner;
    engine::Clock Clock = engine::Clock::Unscaled;
    float Start = 0, End = 0;  // of the newest step, and of all
    bool Playing = false;
    void Advance(float time);
  };
  template <class V, class F> static Step Between(V from, V to, F set) {
    return [from, to, set = std::move(set)](float part) {
      if constexpr (std::is_same_v<V, Color>)
        set(Lerp(from, to, part));
      else
        set(from + (to - from) * part);  // unclamped, so that it may swing past
    };
  }
  static Task<void> Run(Shared<State> state);
  Tween& Add(float start, float seconds, Ease ease, Step step, std::function<void()> call);

  Shared<State> m_State;
};

}  // namespace engine
