#pragma once
// Builds scene objects from content. Only the loader and value types that look around in the template need it.
#include <functional>
#include <unordered_map>

#include "engine/scene/content.h"

namespace engine {

struct Template;

// An object of a template, and the word or template that it was made from.
struct TemplateNode {
  SceneObject* Object = nullptr;
  const Template* Kind = nullptr;
};

// A short name by which users of a template set a field inside it, and the path to that field.
struct TemplateTake {
  std::string Name, Path;
  const Template* Owner;  // whose parts the path names
};
struct TemplatePart {
  std::string Name;
  std::vector<int> Way;  // from the root, by the index of each child
  const Template* Kind;
  int Line;
  std::shared_ptr<bool> Used;  // shared with the templates that are made from this one
  std::string Misspelled;      // a hint, if it is nearly the name of a part that a component looks for in vain
};

struct Template {
  std::string Address;
  const std::string* File = nullptr;
  const JsonValue* Json = nullptr;
  Asset* Configuration = nullptr;    // of an address that names an asset
  SceneObject* Root = nullptr;       // of a template, once it was built
  std::vector<SceneObject*> Inside;  // objects written in place as values
  std::vector<TemplateTake> Takes;   // those of the template that it is made from come last
  std::vector<std::string> Needs;    // those short names that each user has to give a value
  std::vector<TemplatePart> Parts;
  bool Building = false;

  const TemplatePart* FindPart(std::string_view name) const;
  bool IsAsset() const;
  bool IsScene() const;
};

class TemplateBuilder : public FieldReader {
 public:
  TemplateBuilder(Content& content, Template& owner);

  SceneObject& Build(const JsonValue& json, SceneObject* parent);
  void ReadAsset(Asset& asset, const TypeInfo& type, const Template& from);
  bool FinishSome(size_t count);  // resolves what names other parts; true when all is done
  void Finish() { FinishSome(SIZE_MAX); }
  void KeepParts(SceneObject& root);  // for those who use this template
  void ReportLeftovers();             // of a scene, an asset or an object written in place, which nobody else can use

  // ---- For value types that refer to other parts ----

  struct Target {
    TemplateNode Node;
    Component* Part = nullptr;
    const engine::Field* Field = nullptr;  // none: a property of the object itself
    std::string_view Property;
    char* Place() const { return Field ? reinterpret_cast<char*>(Part) + Field->Offset : nullptr; }
  };
  const TemplateNode& Current() const { return m_Current; }  // whose field is being read
  // "gap", "label.color", "Layout.gap", "active"
  bool Resolve(const TemplateNode& node, std::string_view key, const JsonValue& at, Target& target, bool wholeScope,
               const Template* without = nullptr);
  bool ReadInto(const Target& target, const JsonValue& from);
  const TemplateNode* FindPart(std::string_view path, const TemplateNode& from);
  // When all parts exist. Skipped if the field that is being read now has been read again by then.
  void Later(std::function<void()> call);

 protected:
  bool ReadReference(void* to, const ValueType& type, const JsonValue& from) override;

 private:
  struct ScopePart {
    TemplateNode Node;
    int Line;
    std::shared_ptr<bool> Used = std::make_shared<bool>(false);
  };
  struct Need {  // a reference that must not stay empty
    const void* Place;
    const engine::Field* Field;
    std::string_view Of, Name;
    int Line;
  };
  struct Postponed {
    std::function<void()> Call;
    const void* Field;
    int Reading;
    const std::string* Source;  // the file that says it
  };

  void Apply(const TemplateNode& node, const JsonValue& value, bool forThisScreen);
  void ApplyComponent(const TemplateNode& node, const JsonValue& value, bool forThisScreen);
  void ApplyChildren(const TemplateNode& node, const JsonValue& children);
  void AddComponent(SceneObject& object, const TypeInfo& type);
  void TellPlace(SceneObject& object, int line);
  void Name(const TemplateNode& node, std::string_view name, const JsonValue& at);
  bool ReadProperty(const Target& target, const JsonValue& from);
  bool ReadForOtherScreen(const Target& target, const JsonValue& from);
  bool FindField(const TemplateNode& node, std::string_view key, const JsonValue& at, Target& target);
  bool Aim(void* to, const ValueType& type, const TemplateNode& node);
  void AimAtNamed(void* to, const ValueType& type, const JsonValue& from, const TemplateNode& around);
  void AimByFieldName(Component& component, const engine::Field& field, const TemplateNode& node, int line);
  bool Fault(int line, std::string what);
  bool IsEmpty(const Need& need) const;
  void ReportEmptyNeeds();
  void CheckIndent(const JsonValue& record, const JsonValue& children);

  Content& m_Content;
  Template& m_Owner;
  const std::string* m_Source;
  std::map<std::string, ScopePart, std::less<>> m_Parts;
  std::vector<Postponed> m_Later;
  size_t m_LaterDone = 0;
  std::unordered_map<const void*, int> m_Readings;  // how often each field that may wait was read
  const void* m_Field = nullptr;
  TemplateNode m_Current, m_Found;
  std::string Misspelled(std::string_view part) const;

  std::vector<Need> m_Needs;
  std::vector<std::string_view> m_Missing;           // parts that components may have and here have not
  std::vector<std::unique_ptr<Component>> m_Unused;  // took the values of the other screen class
};

}  // namespace engine
