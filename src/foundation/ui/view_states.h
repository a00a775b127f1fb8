/*
 * Turns an enumeration value into changes of widgets. Content fills StateNames with a mask of
 * states, and each handler joins that mask to packs of one kind. The controller passes an applied
 * state to its handlers list by list; a handler compares it with its mask and runs its packs.
 * ActivePack is the exception, as it runs on a mismatch too.
 */
#pragma once
// Views that look different in each state of an enumeration, set up in content and switched by code:
//
//   class QuestViewStateController : public ViewStateController<QuestStatus> { CLASS(...) ... };
//   DESCRIBE(QuestViewStateController) { DescribeStates(d); }
//   controller.Apply(QuestStatus::Active);
//
// Enumerations are bit flags, so one handler may name several states, unless they are declared with PLAIN_STATES.
#include <vector>

#include "engine/types/custom_value.h"
#include "engine/ui/graphics.h"

namespace Kelto::ViewState {

template <class E> inline constexpr bool IsNotFlag = false;
// Use it in a namespace that encloses Kelto::ViewState, such as the global one, and before
// anything instantiates Apply for E: a specialization that comes after the first use is an error.
#define PLAIN_STATES(E) template <> inline constexpr bool Kelto::ViewState::IsNotFlag<E> = true

// The base of the handlers for all enumerations.
struct ViewStateTarget {
  // Wide enough for a mask of up to 64 flags, so one comparison serves all enumerations.
  int64_t _targetState = 0;
  bool EqualsStates(int64_t state, bool isFlag) const {
    // For flags, each bit of state must be in _targetState. A target of 6 (2 and 4) matches 2, 4
    // and 6, but not 3, since 6 & 3 is 2. State 0 has no bits to miss and so matches every target.
    return isFlag ? (_targetState & state) == state : _targetState == state;
  }
  bool operator==(const ViewStateTarget&) const = default;
};

struct GraphicColorPack {
  CLASS(GraphicColorPack, void)
 public:
  engine::ui::Tint _color{0xFFFFFFFF};
  std::vector<engine::Ref<engine::ui::Graphic>> _graphics;
  void Apply() const;
};
struct GradientPack {
  CLASS(GradientPack, void)
 public:
  engine::Gradient _gradient;
  std::vector<engine::Ref<engine::ui::GradientEffect>> _gradientComponents;
  void Apply() const;
};
struct GraphicMaterialPack {  // the interface knows two materials: with and without colours
  CLASS(GraphicMaterialPack, void)
 public:
  bool _gray = false;
  std::vector<engine::Ref<engine::ui::Graphic>> _graphics;
  void Apply() const;
};
struct CanvasGroupPack {
  CLASS(CanvasGroupPack, void)
 public:
  std::vector<engine::Ref<engine::ui::CanvasGroup>> canvasGroups;
  float alpha = 1;
  bool interactable = true, blocksRaycasts = true;
  void Apply() const;
};
struct ActivePack {
  CLASS(ActivePack, void)
 public:
  bool _invert = false;
  std::vector<engine::Ref<engine::SceneObject>> _scenodes, _scenodesActivate, _scenodesDeactivate;
  void Apply(bool matches) const;  // it also acts when the state doesn't match
};

// The states of an enumeration as content names them: one, or a list of flags.
template <class E> struct StateNames : ViewStateTarget {
  static const engine::CustomValue& Custom() {
    constexpr auto read = [](StateNames& to, const engine::JsonValue& from, engine::FieldReader& reader) {
      // Gathered apart and stored at the end, so an unknown name leaves the target as it was.
      int64_t all = 0;
      auto add = [&](const engine::JsonValue& name) {
        auto state = engine::ParseEnum<E>(name.AsString());
        if (!state) return reader.Report(name, "no state '{}'", name.AsString());
        // Names join as bits: 1 and 4 give 5. An empty list gives 0, which matches state 0 alone.
        // Under PLAIN_STATES a list makes no sense, because 1 and 2 would give 3, a different
        // state.
        all |= int64_t(*state);
        return true;
      };
      if (from.IsList()) {
        for (const engine::JsonValue& name : from.Items())
          if (!add(name)) return false;
      } else if (!add(from)) {
        return false;
      }
      to._targetState = all;
      return true;
    };
    // Built at the first call, once for each enumeration.
    static const engine::CustomValue custom = engine::CustomOf<StateNames, read>("states");
    return custom;
  }
};

template <class E, class Pack> struct ViewStateHandler {
  CLASS(ViewStateHandler, void)
 public:
  StateNames<E> _targetState;
  std::vector<Pack> _packs;

  void Apply(E state, bool isFlag) const {
    bool matches = _targetState.EqualsStates(int64_t(state), isFlag);
    for (const Pack& pack : _packs) {
      // Decided at compile time, because ActivePack::Apply takes the result of the comparison
      // while the other packs take no argument and run on a match alone.
      if constexpr (std::is_same_v<Pack, ActivePack>)
        pack.Apply(matches);
      else if (matches)
        pack.Apply();
    }
  }
};
// Handlers of every enumeration are described alike.
template <class E, class Pack> engine::TypeInfo& ViewStateHandler<E, Pack>::StaticType() {
  // Made once for each pair of E and Pack, at the first call. The object isn't deleted here, so
  // the reference stays good for the whole run. All these types share one Name.
  static engine::TypeInfo& info = []() -> engine::TypeInfo& {
    auto* type = new engine::TypeInfo;
    type->Name = "ViewStateHandler";
    engine::BuildType<ViewStateHandler>(*type);
    return *type;
  }();
  return info;
}
template <class E, class Pack> void ViewStateHandler<E, Pack>::Describe(engine::Description<ViewStateHandler>& d) {
  d.Member("_targetState", &ViewStateHandler::_targetState);
  d.Member("_packs", &ViewStateHandler::_packs);
}

template <class E> using ViewStateColorHandler = ViewStateHandler<E, GraphicColorPack>;
template <class E> using ViewStateGradientHandler = ViewStateHandler<E, GradientPack>;
template <class E> using ViewStateActiveHandler = ViewStateHandler<E, ActivePack>;
template <class E> using ViewStateMaterialHandler = ViewStateHandler<E, GraphicMaterialPack>;
template <class E> using ViewStateCanvasGroupHandler = ViewStateHandler<E, CanvasGroupPack>;

template <class E> class ViewStateController : public engine::Component {
 public:
  // Applying the same state again isn't filtered out: all packs run again, which also restores
  // what other code changed in between.
  virtual void Apply(E state) {
    constexpr bool isFlags = !IsNotFlag<E>;
    _appliedState = state;
    auto each = [&](const auto& handlers) {
      // Handlers run in the order of their list, so when two that match set the same property, the
      // later one wins.
      for (const auto& handler : handlers) handler.Apply(state, isFlags);
    };
    each(_color);
    each(_gradient);
    each(_active);
    each(_material);
    each(_canvasGroups);
  }

 protected:
  // A derived class calls this from its own Describe, so that the five lists become members of its
  // description.
  template <class Derived> static void DescribeStates(engine::Description<Derived>& d) {
    auto add = [&]<class F>(const char* name, F ViewStateController::* member) {
      // The pointer to a member of this base has to become one of Derived, the type that the
      // description is for. F is deduced as the type of the list.
      d.Member(name, static_cast<F Derived::*>(member));
    };
    add("_color", &ViewStateController::_color);
    add("_gradient", &ViewStateController::_gradient);
    add("_active", &ViewStateController::_active);
    add("_material", &ViewStateController::_material);
    add("_canvasGroups", &ViewStateController::_canvasGroups);
  }
  // Holds the value 0 until the first Apply, whether or not the enumeration has a name for it.
  E _appliedState{};
  std::vector<ViewStateColorHandler<E>> _color;
  std::vector<ViewStateGradientHandler<E>> _gradient;
  std::vector<ViewStateActiveHandler<E>> _active;
  std::vector<ViewStateMaterialHandler<E>> _material;
  std::vector<ViewStateCanvasGroupHandler<E>> _canvasGroups;
};

}  // namespace Kelto::ViewState
