#include "engine/scene/states.h"

#include <algorithm>

#include "engine/scene/builder.h"

namespace engine {

static void* FieldOf(Component& component, const Field& field) {
  return reinterpret_cast<char*>(&component) + field.Offset;
}
static std::shared_ptr<Component> NewHolder(const TypeInfo& type) {
  return std::shared_ptr<Component>(static_cast<Component*>(type.Create()));
}

void StateSet::Enter(Change& change) {
  if (!change.Object) return;
  if (!change.Field) {
    change.WasActive = change.Object->ActiveSelf();
    change.Object->SetActive(change.Active);
    return;
  }
  if (!change.Target) return;
  if (!change.Before) change.Before = NewHolder(change.Target->Type());
  void* field = FieldOf(*change.Target, *change.Field);
  CopyValue(FieldOf(*change.Before, *change.Field), field, *change.Field->Value);
  CopyValue(field, FieldOf(*change.Value, *change.Field), *change.Field->Value);
}
void StateSet::Leave(Change& change) {
  if (!change.Object) return;
  if (!change.Field)
    change.Object->SetActive(change.WasActive);
  else if (change.Target && change.Before)
    CopyValue(FieldOf(*change.Target, *change.Field), FieldOf(*change.Before, *change.Field), *change.Field->Value);
}

void StateSet::Apply(int64_t state) {
  if (state == m_Current) return;
  int64_t before = std::exchange(m_Current, state);
  std::vector<Ref<Component>> changed;
  auto note = [&](const Change& change) {
    if (change.Field && std::ranges::find(changed, change.Target) == changed.end()) changed.push_back(change.Target);
  };
  for (size_t i = m_Changes.size(); i-- > 0;)  // backwards, so that two changes of one field end with the first value
    if (m_Changes[i].State == before) Leave(m_Changes[i]), note(m_Changes[i]);
  for (Change& change : m_Changes)
    if (change.State == state) Enter(change), note(change);
  for (Ref<Component>& component : changed)
    if (auto* listener = component ? ComponentCast::To<IFieldsChanged>(component.get()) : nullptr)
      listener->OnFieldsChanged();
}

void StateSet::Copy(StateSet& to, const StateSet& from) {
  to.m_Changes = from.m_Changes;
  to.m_Current = from.m_Current;
  for (Change& change : to.m_Changes) {
    change.Object.FollowMirror();
    change.Target.FollowMirror();
    if (!change.Before || !change.Target) continue;
    Holder own = NewHolder(change.Target->Type());
    CopyValue(FieldOf(*own, *change.Field), FieldOf(*change.Before, *change.Field), *change.Field->Value);
    change.Before = own;
  }
}

bool StateSet::Read(StateSet& to, const JsonValue& from, FieldReader& reader, std::span<const EnumName> names) {
  auto* builder = dynamic_cast<TemplateBuilder*>(&reader);
  if (!builder || !from.IsRecord()) return reader.Report(from, "wanted {{\"State\": {{\"field\": value}}}}");
  to.m_Changes.clear();
  for (const JsonValue& state : from.Items()) {
    auto name = std::ranges::find_if(names, [&](const EnumName& known) { return state.Key == known.Name; });
    if (name == names.end()) {
      Nearest nearest(state.Key);
      for (const EnumName& known : names) nearest.Try(known.Name);
      reader.Report(from, "no state '{}'{}", state.Key, nearest.Hint());
      continue;
    }
    builder->Later([&to, &state, builder, number = name->Value, node = builder->Current()] {
      for (const JsonValue& value : state.Items()) {
        TemplateBuilder::Target target;
        if (!builder->Resolve(node, value.Key, value, target, true)) continue;
        Change change{number, target.Node.Object, target.Part, target.Field};
        if (target.Field) {
          change.Value = NewHolder(target.Part->Type());
          target.Part = change.Value.get();
          builder->ReadInto(target, value);
        } else if (target.Property != "active") {
          builder->Report(value, "a state can't change this");
          continue;
        } else if (!builder->Read(change.Active, value)) {
          continue;
        }
        to.m_Changes.push_back(std::move(change));
      }
    });
  }
  return true;
}

}  // namespace engine
