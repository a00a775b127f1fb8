#include "engine/scene/wiring.h"

#include "engine/scene/builder.h"

namespace engine {

namespace {

struct WiredValues : Arguments {
  const JsonValue& Values;
  const JsonValue* Last;
  WiredValues(const JsonValue& values, const JsonValue* last) : Values(values), Last(last) {}
  size_t Count() const override { return Values.Size() + (Last ? 1 : 0); }
  bool Read(size_t index, void* value, const ValueType& type) override {
    FieldReader reader("a wired call", {}, true);
    return reader.ReadValue(value, type, index < Values.Size() ? Values.Items()[index] : *Last);
  }
};

struct Callee {
  Component* Target = nullptr;
  const Method* Called = nullptr;
};

// Among the components of one object; gathers names for a hint on the way.
Callee FindMethod(const SceneObject& object, std::string_view name, Nearest& nearest) {
  for (Component* component : object.Components()) {
    for (const Method& method : component->Type().Methods) nearest.Try(method.Name);
    if (const Method* method = component->Type().FindMethod(name)) return {component, method};
  }
  return {};
}

Callee FindCallee(TemplateBuilder& builder, const TemplateNode& from, const JsonValue& at) {
  std::string_view path = at.AsString(), name = path;
  Nearest nearest(name);
  Callee callee;
  if (size_t dot = path.rfind('.'); dot != path.npos) {
    name = path.substr(dot + 1);
    nearest = Nearest(name);
    const TemplateNode* part = builder.FindPart(path.substr(0, dot), from);
    if (!part) {
      builder.Report(at, "no part '{}'", path.substr(0, dot));
      return {};
    }
    callee = FindMethod(*part->Object, name, nearest);
  } else {
    for (const SceneObject* object = from.Object; object && !callee.Target; object = object->Parent())
      callee = FindMethod(*object, name, nearest);
  }
  const char* searched = name == path ? "above" : "in this part";
  if (!callee.Target) builder.Report(at, "nothing {} has a method '{}'{}", searched, name, nearest.Hint());
  return callee;
}

}  // namespace

// "Buy", ["Show", "daily"], or a list of such calls.
bool Wiring::Read(Wiring& wiring, const JsonValue& from, FieldReader& reader, size_t own) {
  auto* builder = dynamic_cast<TemplateBuilder*>(&reader);
  if (!builder) return reader.Report(from, "calls belong to scenes and templates");
  wiring.m_Calls.clear();
  auto isCall = [](const JsonValue& value) {
    return value.IsString() || (value.IsList() && value.Size() && value.Items()[0].IsString());
  };
  auto add = [&wiring, builder, own, node = builder->Current()](const JsonValue& call) {
    builder->Later([&wiring, builder, own, node, &call] {
      const JsonValue& name = call.IsString() ? call : call.Items()[0];
      auto [target, method] = FindCallee(*builder, node, name);
      if (!target) return;
      JsonValue values = JsonValue::List();
      if (call.IsList()) values.Items().assign(call.Items().begin() + 1, call.Items().end());
      size_t wanted = method->Parameters.size();
      if (values.Size() != wanted && values.Size() + own != wanted) {
        builder->Report(call, "{} takes {} values, found {}", method->Name, wanted, values.Size());
        return;
      }
      // A value that doesn't fit is a fault now, not when the button is pressed.
      for (size_t i = 0; i < values.Size(); ++i) {
        const ValueType& type = *method->Parameters[i];
        std::string text;
        alignas(16) char plain[64] = {};
        if (type.Kind == Kind::String)
          builder->ReadValue(&text, type, values.Items()[i]);
        else if (type.Plain && type.Size <= sizeof plain && type.Kind != Kind::Ref)
          builder->ReadValue(plain, type, values.Items()[i]);
      }
      wiring.m_Calls.push_back({target, method, std::move(values)});
    });
  };
  if (from.IsNull()) return true;
  if (isCall(from)) {
    add(from);
    return true;
  }
  for (const JsonValue& call : from.Items()) {
    if (!isCall(call)) return reader.Report(from, "wanted calls such as [\"Show\", 2]");
    add(call);
  }
  return from.IsList() || reader.Report(from, "wanted a call such as \"Buy\" or [\"Show\", 2]");
}

void Wiring::Call(const JsonValue* last) const {
  auto calls = m_Calls;  // a call may destroy their owner
  for (const Wire& call : calls) {
    bool complete = call.Values.Size() == call.Called->Parameters.size();
    WiredValues values(call.Values, complete ? nullptr : last);
    if (call.Target && !call.Called->Call(call.Target.get(), values))
      LogError("a wired call of {} has wrong values", call.Called->Name);
  }
}

template <size_t Own> bool Wiring::Read(void* to, const JsonValue& from, FieldReader& reader) {
  return Read(*static_cast<Wiring*>(to), from, reader, Own);
}
CustomValue Wiring::Description(size_t own) {
  return {"a call",
          [](void* to, const void* from) {
            auto& calls = static_cast<Wiring*>(to)->m_Calls = static_cast<const Wiring*>(from)->m_Calls;
            for (Wire& call : calls) call.Target.FollowMirror();
          },
          [](const void* a, const void* b) {
            return static_cast<const Wiring*>(a)->m_Calls == static_cast<const Wiring*>(b)->m_Calls;
          },
          own ? &Wiring::Read<1> : &Wiring::Read<0>, nullptr};
}
const CustomValue& Wiring::Custom() {
  static const CustomValue custom = Description(0);
  return custom;
}
const CustomValue& ValueWiring::Custom() {
  static const CustomValue custom = Description(1);
  return custom;
}

}  // namespace engine
