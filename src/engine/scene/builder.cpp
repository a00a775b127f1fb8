#include "engine/scene/builder.h"

#include <algorithm>

#include "engine/types/missing.h"

namespace engine {

const TemplatePart* Template::FindPart(std::string_view name) const {
  auto found = std::ranges::find(Parts, name, &TemplatePart::Name);
  return found == Parts.end() ? nullptr : &*found;
}
static bool StartsLikeClass(std::string_view name) { return !name.empty() && name[0] >= 'A' && name[0] <= 'Z'; }
static std::string_view FirstKey(const JsonValue* record) {
  return record && record->IsRecord() && record->Size() ? std::string_view(record->Items()[0].Key) : "";
}
bool Template::IsAsset() const { return StartsLikeClass(FirstKey(Json)); }
bool Template::IsScene() const { return FirstKey(Json) == "scene"; }

static SceneObject* Follow(SceneObject* object, const std::vector<int>& way) {
  for (int index : way) {
    object = object ? object->FirstChild() : nullptr;
    while (object && index-- > 0) object = object->NextSibling();
  }
  return object;
}
static bool IsBelow(const SceneObject* object, const SceneObject* root) {
  while (object && object != root) object = object->Parent();
  return object;
}
static std::pair<std::string_view, std::string_view> SplitAtDot(std::string_view path) {
  size_t dot = path.find('.');
  if (dot == path.npos) return {path, {}};
  return {path.substr(0, dot), path.substr(dot + 1)};
}

TemplateBuilder::TemplateBuilder(Content& content, Template& owner)
    : FieldReader(*owner.File, {}, true), m_Content(content), m_Owner(owner), m_Source(owner.File) {}

bool TemplateBuilder::Fault(int line, std::string what) {
  JsonValue place;
  place.Line = line;
  return Report(place, std::move(what));
}

// ---- Objects ----

SceneObject& TemplateBuilder::Build(const JsonValue& json, SceneObject* parent) {
  if (!json.IsRecord() || json.Size() == 0) {
    Fault(json.Line, "wanted an object such as {\"thing\": null, ...}");
    return world.Store(parent);
  }
  const JsonValue& first = json.Items()[0];
  size_t blank = first.Key.find(' ');
  std::string_view kind = std::string_view(first.Key).substr(0, blank);
  std::string_view name = blank == first.Key.npos ? "" : std::string_view(first.Key).substr(blank + 1);

  TemplateNode node;
  if (kind == "object") {
    node.Object = &world.Store(parent);
    if (!first.IsNull()) ReadProperty({node, nullptr, nullptr, "position"}, first);
  } else {
    Template* word = m_Content.FindEntry(kind);
    if (!word || word->IsAsset() || word->IsScene() || word->Building) {
      Nearest nearest(kind);
      for (auto& [address, entry] : m_Content.m_Entries) nearest.Try(address);
      Fault(first.Line, !word            ? fmt::format("no word or template '{}'{}", kind, nearest.Hint())
                        : word->Building ? fmt::format("'{}' contains itself", kind)
                                         : fmt::format("'{}' is no template", kind));
      return world.Store(parent);
    }
    node.Kind = m_Content.Compile(*word);
    node.Object = &world.StoreCopy(*word->Root, parent);
    if (!first.IsNull()) {
      Target target;
      if (word->Takes.empty())
        Fault(first.Line, fmt::format("'{}' has no main value: write null", kind));
      else if (Resolve(node, word->Takes[0].Name, first, target, false))
        ReadInto(target, first);
    }
    for (const std::string& name : word->Needs) {
      Target target;
      if (Resolve(node, name, first, target, false))
        m_Needs.push_back({target.Place(), target.Field, word->Address, name, first.Line});
    }
  }
  node.Object->Name = name.empty() ? kind : name;
  if (!name.empty()) Name(node, name, first);

  for (size_t i = 1; i < json.Size(); ++i)
    if (json.Items()[i].Key != "phone") Apply(node, json.Items()[i], true);
  if (const JsonValue* phone = json.Find("phone")) {  // the variant has the last word
    if (!phone->IsRecord()) Fault(phone->Line, "phone: wanted {...}");
    for (const JsonValue& value : phone->Items()) Apply(node, value, m_Content.Phone);
  }
  if (const JsonValue* children = json.Find("children")) CheckIndent(json, *children);
  TellPlace(*node.Object, first.Line);
  return *node.Object;
}

void TemplateBuilder::TellPlace(SceneObject& object, int line) {
  static std::unordered_map<const TypeInfo*, const Field*> fields;
  for (Component* component : object.Components()) {
    auto [known, isNew] = fields.try_emplace(&component->Type());
    if (isNew) {
      auto& all = component->Type().Fields;
      auto found = std::ranges::find(all, &ValueTypeOf<SourcePlace>(), &Field::Value);
      known->second = found == all.end() ? nullptr : &*found;
    }
    if (!known->second) continue;
    auto& place = *reinterpret_cast<SourcePlace*>(reinterpret_cast<char*>(component) + known->second->Offset);
    place = {*m_Source, line};
  }
}

void TemplateBuilder::Name(const TemplateNode& node, std::string_view name, const JsonValue& at) {
  if (!m_Parts.emplace(name, ScopePart{node, at.Line}).second)
    Fault(at.Line, fmt::format("two parts are called '{}'", name));
}

// Reports brackets that close too early or too late: the indent then shows another tree than they do.
void TemplateBuilder::CheckIndent(const JsonValue& record, const JsonValue& children) {
  const JsonValue* before = nullptr;
  for (const JsonValue& child : children.Items()) {
    if (!child.StartsLine) continue;
    bool odd = before ? child.Indent != before->Indent : child.Indent <= record.Indent && child.Line != record.Line;
    if (odd) {
      Fault(child.Line, "indented differently from what the brackets say");
      return;
    }
    before = &child;
  }
}

void TemplateBuilder::Apply(const TemplateNode& node, const JsonValue& value, bool forThisScreen) {
  if (value.Key == "children") return ApplyChildren(node, value);
  if (value.Key == "takes") {
    if (!value.IsRecord() || m_Owner.Json->Find("takes") != &value) {
      Fault(value.Line, "\"takes\": {...} belongs to a template as a whole");
      return;
    }
    auto place = m_Owner.Takes.begin();
    for (const JsonValue& take : value.Items())
      place = m_Owner.Takes.insert(place, {take.Key, take.AsString(), &m_Owner}) + 1;
    return;
  }
  if (StartsLikeClass(value.Key) && value.Key.find('.') == std::string::npos)
    return ApplyComponent(node, value, forThisScreen);
  Target target;
  if (!Resolve(node, value.Key, value, target, false)) return;
  if (forThisScreen)
    ReadInto(target, value);
  else
    ReadForOtherScreen(target, value);
}

void TemplateBuilder::ApplyChildren(const TemplateNode& node, const JsonValue& children) {
  if (!children.IsList()) {
    Fault(children.Line, "children: wanted a list");
    return;
  }
  SceneObject* into = node.Object;
  if (const TemplatePart* inner = node.Kind ? node.Kind->FindPart("content") : nullptr) {
    *inner->Used = true;
    if (SceneObject* found = Follow(node.Object, inner->Way)) into = found;
  }
  for (const JsonValue& child : children.Items()) Build(child, into);
}

void TemplateBuilder::AddComponent(SceneObject& object, const TypeInfo& type) {
  for (auto* companion : type.Companions) {
    const TypeInfo& needed = *companion();
    bool present = std::ranges::any_of(object.Components(), [&](Component* c) { return c->Type().Is(needed); });
    if (!present) AddComponent(object, needed);
  }
  object.Add(type);
}

void TemplateBuilder::ApplyComponent(const TemplateNode& node, const JsonValue& value, bool forThisScreen) {
  const TypeInfo* type = FindType(value.Key);
  if (!type || !type->Create || !type->Is(Component::StaticType())) {
    Nearest nearest(value.Key);
    for (const TypeInfo* other : AllTypes())
      if (other->Create && other->Is(Component::StaticType())) nearest.Try(other->Name);
    Fault(value.Line, fmt::format("no component class '{}'{}", value.Key, nearest.Hint()));
    return;
  }
  if (!value.IsRecord()) {
    Fault(value.Line, fmt::format("{}: wanted {{...}}", value.Key));
    return;
  }
  auto find = [&]() -> Component* {
    for (Component* component : node.Object->Components())
      if (&component->Type() == type) return component;
    return nullptr;
  };
  Component* component = find();
  if (!component) {
    size_t before = node.Object->Components().size();
    AddComponent(*node.Object, *type);
    component = find();
    for (size_t i = before; i < node.Object->Components().size(); ++i) {
      Component* added = node.Object->Components()[i];
      for (const Field& field : added->Type().Fields) {
        const void* place = reinterpret_cast<char*>(added) + field.Offset;
        if (field.Value->Kind == Kind::Ref)
          m_Later.push_back(
              {[=, this, &field] { AimByFieldName(*added, field, node, value.Line); }, nullptr, 0, m_Source});
        else if (LacksReference(field, place))
          m_Needs.push_back({place, &field, added->Type().Name, field.Name, value.Line});
      }
    }
  }
  for (const JsonValue& member : value.Items()) {
    const Field* field = type->FindField(member.Key);
    if (field) {
      Target target{node, component, field, {}};
      if (forThisScreen)
        ReadInto(target, member);
      else
        ReadForOtherScreen(target, member);
    } else if (member.Key == "enabled" && member.IsBool()) {
      if (forThisScreen) component->SetEnabled(member.AsBool());
    } else {
      Nearest nearest(member.Key);
      for (const Field& other : type->Fields) nearest.Try(other.Name);
      Fault(member.Line, fmt::format("no field '{}' in {}{}", member.Key, type->Name, nearest.Hint()));
    }
  }
}

// ---- Names ----

constexpr std::string_view s_Properties[] = {"active", "name", "tag", "layer", "position", "turn", "scale"};

const TemplateNode* TemplateBuilder::FindPart(std::string_view path, const TemplateNode& from) {
  auto [head, rest] = SplitAtDot(path);
  if (auto part = m_Parts.find(head); part != m_Parts.end()) {
    *part->second.Used = true;
    m_Found = part->second.Node;
  } else if (const TemplatePart* inner = from.Kind ? from.Kind->FindPart(head) : nullptr) {
    *inner->Used = true;
    m_Found = {Follow(from.Object, inner->Way), inner->Kind};
    if (!m_Found.Object) return nullptr;
  } else {
    return nullptr;
  }
  while (!rest.empty()) {
    std::tie(head, rest) = SplitAtDot(rest);
    const TemplatePart* inner = m_Found.Kind ? m_Found.Kind->FindPart(head) : nullptr;
    if (!inner) return nullptr;
    *inner->Used = true;
    m_Found = {Follow(m_Found.Object, inner->Way), inner->Kind};
    if (!m_Found.Object) return nullptr;
  }
  return &m_Found;
}

// A short name may stand for one of a template further down, but not for one of its own template, which is `without`.
bool TemplateBuilder::Resolve(const TemplateNode& node, std::string_view key, const JsonValue& at, Target& target,
                              bool wholeScope, const Template* without) {
  if (node.Kind) {
    for (const TemplateTake& take : node.Kind->Takes)
      if (take.Name == key && take.Owner != without)
        return Resolve({node.Object, take.Owner}, take.Path, at, target, false, take.Owner);
  }
  auto [head, rest] = SplitAtDot(key);
  if (rest.empty()) return FindField(node, key, at, target);

  if (StartsLikeClass(head)) {
    for (Component* component : node.Object->Components()) {
      if (component->Type().Name != head) continue;
      const Field* field = component->Type().FindField(rest);
      target = {node, component, field, {}};
      if (field) return true;
      Nearest nearest(rest);
      for (const Field& other : component->Type().Fields) nearest.Try(other.Name);
      return Fault(at.Line, fmt::format("no field '{}' in {}{}", rest, head, nearest.Hint()));
    }
    return Fault(at.Line, fmt::format("no {} here", head));
  }

  if (const TemplatePart* inner = node.Kind ? node.Kind->FindPart(head) : nullptr) {
    *inner->Used = true;
    if (SceneObject* object = Follow(node.Object, inner->Way))
      return Resolve({object, inner->Kind}, rest, at, target, false);
  }
  auto part = m_Parts.find(head);
  if (part != m_Parts.end() && (wholeScope || IsBelow(part->second.Node.Object, node.Object))) {
    *part->second.Used = true;
    return Resolve(part->second.Node, rest, at, target, false);
  }
  Nearest nearest(head);
  if (node.Kind)
    for (const TemplatePart& inner : node.Kind->Parts) nearest.Try(inner.Name);
  for (auto& [name, other] : m_Parts)
    if (wholeScope || IsBelow(other.Node.Object, node.Object)) nearest.Try(name);
  return Fault(at.Line, fmt::format("no part '{}' here{}", head, nearest.Hint()));
}

bool TemplateBuilder::FindField(const TemplateNode& node, std::string_view key, const JsonValue& at, Target& target) {
  int count = 0;
  for (Component* component : node.Object->Components()) {
    const Field* field = component->Type().FindField(key);
    if (field && ++count == 1) target = {node, component, field, {}};
  }
  if (count == 1) return true;
  if (count > 1) {
    std::string all;
    for (Component* component : node.Object->Components())
      if (component->Type().FindField(key)) all += fmt::format(" {}.{}", component->Type().Name, key);
    return Fault(at.Line, fmt::format("'{}' is ambiguous, write one of{}", key, all));
  }
  if (auto property = std::ranges::find(s_Properties, key); property != std::end(s_Properties)) {
    target = {node, nullptr, nullptr, *property};
    return true;
  }
  Nearest nearest(key);
  if (node.Kind)
    for (const TemplateTake& take : node.Kind->Takes) nearest.Try(take.Name);
  for (Component* component : node.Object->Components())
    for (const Field& field : component->Type().Fields) nearest.Try(field.Name);
  for (std::string_view property : s_Properties) nearest.Try(property);
  return Fault(at.Line, fmt::format("no field '{}' here{}", key, nearest.Hint()));
}

// ---- Values ----

bool TemplateBuilder::ReadProperty(const Target& target, const JsonValue& from) {
  SceneObject& object = *target.Node.Object;
  std::string_view property = target.Property;
  if (property == "active") {
    bool active = true;
    if (!Read(active, from)) return false;
    object.SetActive(active);
    return true;
  }
  if (property == "name") return Read(object.Name, from);
  if (property == "tag") return Read(object.Tag, from);
  if (property == "layer") return Read(object.Layer, from);

  Vec3 value;
  if (from.IsNumber() && property != "position") {
    float number = float(from.AsDouble());
    value = property == "scale" ? Vec3{number, number, number} : Vec3{0, number, 0};
  } else if (!Read(value, from)) {
    return false;
  }
  if (property == "position")
    object.SetLocalPosition(value);
  else if (property == "scale")
    object.SetLocalScale(value);
  else
    object.SetLocalRotation(Quat::Euler(value));
  return true;
}

static bool MayWait(const ValueType& type) {
  switch (type.Kind) {
    case Kind::Ref:
    case Kind::Custom:
    case Kind::Record:
    case Kind::Owned: return true;
    case Kind::Array:
    case Kind::Map:
    case Kind::Optional: return MayWait(*type.Element);
    default: return false;
  }
}

bool TemplateBuilder::ReadInto(const Target& target, const JsonValue& from) {
  if (!target.Field) return ReadProperty(target, from);
  char* field = target.Place();
  const void* outer = std::exchange(m_Field, field);
  TemplateNode outerNode = std::exchange(m_Current, target.Node);
  if (MayWait(*target.Field->Value)) ++m_Readings[field];
  bool good = ReadValue(field, *target.Field->Value, from);
  m_Current = outerNode;
  m_Field = outer;
  return good;
}

// Values for the other screen class are read as well, to find their faults, and thrown away.
bool TemplateBuilder::ReadForOtherScreen(const Target& target, const JsonValue& from) {
  Target unused = target;
  SceneObject* object = nullptr;
  if (target.Field) {
    m_Unused.emplace_back(static_cast<Component*>(target.Part->Type().Create()));
    unused.Part = m_Unused.back().get();
  } else {
    unused.Node.Object = object = &world.Store();
  }
  bool good = ReadInto(unused, from);
  if (object) world.DropStored(*object);
  return good;
}

void TemplateBuilder::Later(std::function<void()> call) {
  m_Later.push_back({std::move(call), m_Field, m_Field ? m_Readings[m_Field] : 0, m_Source});
}

bool TemplateBuilder::FinishSome(size_t count) {
  while (m_LaterDone < m_Later.size() && count-- > 0) {
    Postponed next = std::move(m_Later[m_LaterDone++]);  // the list may grow
    if (next.Field && m_Readings[next.Field] != next.Reading) continue;
    if (next.Source != m_Source) File = *(m_Source = next.Source);
    next.Call();
  }
  if (m_LaterDone < m_Later.size()) return false;
  m_Later.clear();
  m_LaterDone = 0;
  m_Unused.clear();
  return true;
}

// ---- References ----

bool TemplateBuilder::ReadReference(void* to, const ValueType& type, const JsonValue& from) {
  if (from.IsNull()) return type.Aim(to, nullptr);
  if (from.IsRecord()) {  // an object written in place
    TemplateBuilder inner(m_Content, m_Owner);
    SceneObject& object = inner.Build(from, nullptr);
    inner.Finish();
    inner.ReportLeftovers();
    for (Problem& problem : inner.Problems) Problems.push_back(std::move(problem));
    m_Owner.Inside.push_back(&object);
    return Aim(to, type, {&object, nullptr}) || Report(from, "this object isn't of the class that is needed here");
  }
  if (!from.IsString()) return Report(from, "wanted a name, found {}", WriteJson(from));

  bool provided = false;
  Tracked* found = m_Content.FindProvided(*type.Wanted, from.AsString(), provided);
  if (found) return type.Aim(to, found);
  if (provided) return Report(from, "there is no '{}'", from.AsString());
  if (Template* entry = m_Content.FindEntry(from.AsString()); entry && entry->IsAsset()) {
    if (entry->Configuration && type.Aim(to, entry->Configuration)) return true;
    return Report(from, "'{}' isn't of the class that is needed here", from.AsString());
  }
  Later([=, this, &type, &from, node = m_Current] { AimAtNamed(to, type, from, node); });
  return true;
}

bool TemplateBuilder::Aim(void* to, const ValueType& type, const TemplateNode& node) {
  if (type.Aim(to, node.Object)) return true;
  for (Component* component : node.Object->Components())
    if (type.Aim(to, component)) return true;
  // The wanted component may be inside a template, where a short name of the template leads, such as a button's text.
  if (node.Kind) {
    for (const TemplateTake& take : node.Kind->Takes) {
      const TemplatePart* inner = take.Owner->FindPart(SplitAtDot(take.Path).first);
      SceneObject* object = inner ? Follow(node.Object, inner->Way) : nullptr;
      if (!object) continue;
      for (Component* component : object->Components())
        if (type.Aim(to, component)) return true;
    }
  }
  type.Aim(to, nullptr);
  return false;
}

void TemplateBuilder::AimAtNamed(void* to, const ValueType& type, const JsonValue& from, const TemplateNode& around) {
  const std::string& name = from.AsString();
  TemplateNode node;
  if (const TemplateNode* part = FindPart(name, around)) {
    node = *part;
  } else if (Template* entry = m_Content.FindEntry(name); entry && !entry->IsScene()) {
    if (entry->Building) {
      Report(from, "'{}' refers to itself in a circle", name);
      return;
    }
    m_Content.Compile(*entry);
    node = {entry->Root, entry};
  } else {
    Nearest nearest(name);
    for (auto& [other, part] : m_Parts) nearest.Try(other);
    for (auto& [other, entry] : m_Content.m_Entries) nearest.Try(other);
    Report(from, "nothing is called '{}'{}", name, nearest.Hint());
    return;
  }
  if (!Aim(to, type, node)) Report(from, "'{}' isn't of the class that is needed here", name);
}

// A reference that content leaves out is to the part that is called like the field, or to a component beside this one.
void TemplateBuilder::AimByFieldName(Component& component, const Field& field, const TemplateNode& node, int line) {
  char* to = reinterpret_cast<char*>(&component) + field.Offset;
  if (m_Readings.contains(to) || field.Value->Target(to)) return;
  const TypeInfo* wanted = TypeOf(*field.Value->Wanted);
  bool provided = false;
  m_Content.FindProvided(*field.Value->Wanted, "", provided);
  if (provided || (wanted && wanted->Is(Asset::StaticType()))) {
    if (!field.Optional) m_Needs.push_back({to, &field, component.Type().Name, field.Name, line});
    return;
  }
  if (const TemplateNode* part = FindPart(field.Name, node)) {
    if (!Aim(to, *field.Value, *part))
      Fault(line, fmt::format("part '{}' isn't of the class that {} needs", field.Name, component.Type().Name));
  } else if (field.Optional) {
    m_Missing.push_back(field.Name);
  } else if (*field.Value->Wanted == typeid(SceneObject) || !Aim(to, *field.Value, {node.Object, nullptr})) {
    Nearest nearest(field.Name);
    for (auto& [name, other] : m_Parts) nearest.Try(name);
    Fault(line, fmt::format("{} needs a part '{}'{}", component.Type().Name, field.Name, nearest.Hint()));
  }
}

void TemplateBuilder::KeepParts(SceneObject& root) {
  const JsonValue& first = m_Owner.Json->Items()[0];
  std::string_view word = std::string_view(first.Key).substr(0, first.Key.find(' '));
  const Template* base = word == "object" ? nullptr : m_Content.FindEntry(word);
  if (base) m_Owner.Takes.insert(m_Owner.Takes.end(), base->Takes.begin(), base->Takes.end());

  for (auto& [name, part] : m_Parts) {
    std::vector<int> way;
    for (SceneObject* object = part.Node.Object; object != &root; object = object->Parent()) {
      if (!object->Parent()) break;
      way.push_back(object->SiblingIndex());
    }
    std::ranges::reverse(way);
    m_Owner.Parts.push_back({name, std::move(way), part.Node.Kind, part.Line, part.Used, Misspelled(name)});
  }
  if (base) m_Owner.Parts.insert(m_Owner.Parts.end(), base->Parts.begin(), base->Parts.end());
  auto leaveToUsers = [&](const std::string& name, const Target& target) {
    auto isMeant = [&](const Need& need) { return need.Place == target.Place() && IsEmpty(need); };
    if (std::erase_if(m_Needs, isMeant)) m_Owner.Needs.push_back(name);
  };
  if (base)
    for (const std::string& name : base->Needs)
      if (Target target; Resolve({&root, base}, name, m_Owner.Json->Items()[0], target, false))
        leaveToUsers(name, target);
  if (const JsonValue* takes = m_Owner.Json->Find("takes")) {  // a short name must lead somewhere, used or not
    Target target;
    for (const JsonValue& take : takes->Items())
      if (Resolve({&root, &m_Owner}, take.AsString(), take, target, false, &m_Owner)) leaveToUsers(take.Key, target);
  }
  ReportEmptyNeeds();
}

bool TemplateBuilder::IsEmpty(const Need& need) const {
  return !m_Readings.contains(need.Place) && LacksReference(*need.Field, need.Place);
}
void TemplateBuilder::ReportEmptyNeeds() {
  File = *(m_Source = m_Owner.File);
  for (const Need& need : m_Needs)
    if (IsEmpty(need)) Fault(need.Line, fmt::format("{} needs a value for '{}'", need.Of, need.Name));
}

std::string TemplateBuilder::Misspelled(std::string_view part) const {
  Nearest nearest(part);
  for (std::string_view missing : m_Missing) nearest.Try(missing);
  return nearest.Hint();
}
void TemplateBuilder::ReportLeftovers() {
  ReportEmptyNeeds();
  for (auto& [name, part] : m_Parts)
    if (std::string hint = *part.Used ? "" : Misspelled(name); !hint.empty())
      Fault(part.Line, fmt::format("nothing uses the name '{}'{}", name, hint));
}

// ---- Assets ----

void TemplateBuilder::ReadAsset(Asset& asset, const TypeInfo& type, const Template& from) {
  File = *(m_Source = from.File);
  for (size_t i = 1; i < from.Json->Size(); ++i) {
    const JsonValue& member = from.Json->Items()[i];
    char* self = reinterpret_cast<char*>(&asset);
    if (const Field* field = type.FindField(member.Key)) {
      m_Field = self + field->Offset;
      ++m_Readings[m_Field];
      ReadValue(self + field->Offset, *field->Value, member);
      continue;
    }
    Nearest nearest(member.Key);
    for (const Field& other : type.Fields) nearest.Try(other.Name);
    Fault(member.Line, fmt::format("no field '{}' in {}{}", member.Key, type.Name, nearest.Hint()));
  }
  if (&from != &m_Owner) return;
  for (const Field& field : type.Fields)
    if (const void* place = reinterpret_cast<char*>(&asset) + field.Offset; LacksReference(field, place))
      m_Needs.push_back({place, &field, type.Name, field.Name, from.Json->Line});
}

}  // namespace engine
