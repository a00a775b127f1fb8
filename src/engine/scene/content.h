#pragma once
// Everything that is described by data: templates of scene objects, scenes, and configuration assets, each with an
// address. All files speak one language; the first key of a record says what it is, its name and its main value:
//
//   { "labels": ["Preload"],
//     "street/lamp":  { "thing": null, "Lamp": {}, "children": [ { "thing light": [0, 5, 0], "Light": {} } ] },
//     "town/corner":  { "thing": null, "children": [ { "street/lamp first": [4, 0, 4], "light.range": 20 } ] },
//     "levels/town":  { "LevelData": null, "address": "scenes/town" },
//     "scenes/town":  { "scene": 2, "children": [ { "town/corner": [0, 0, 0] } ] } }
//
// docs/content.md explains the language. Whatever a file names and nobody knows is reported with file and line, and the
// rest loads.
#include <filesystem>

#include "engine/core/in_content.h"
#include "engine/scene/scene.h"
#include "engine/types/document.h"

namespace engine {

// Base of configuration: values that are shared and read-only while the game runs. Assets may refer to each other.
class Asset : public Tracked {
  CLASS(Asset, void)
 public:
  ~Asset() override = default;
  const std::string& Address() const { return m_Address; }

 protected:
  virtual void OnLoaded() {}  // all fields and references are set, also those of other assets
  // For what is heavy: made when the first handle is taken, dropped after the last one is gone.
  virtual void OnFirstUse() {}
  virtual void OnLastUse() {}

 private:
  friend class Content;
  template <class T> friend class Handle;
  void Use(int change);
  std::string m_Address;
  int m_Uses = 0;
};

// Keeps an asset in use.
template <class T> class Handle {
 public:
  Handle() = default;
  explicit Handle(T* asset) : m_Asset(asset) { Use(1); }
  Handle(const Handle& other) : m_Asset(other.m_Asset) { Use(1); }
  Handle(Handle&& other) noexcept : m_Asset(std::exchange(other.m_Asset, nullptr)) {}
  Handle& operator=(Handle other) noexcept {
    std::swap(m_Asset, other.m_Asset);
    return *this;
  }
  ~Handle() { Use(-1); }
  T* get() const { return m_Asset.get(); }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return bool(m_Asset); }

 private:
  void Use(int change) {
    if (m_Asset) static_cast<Asset*>(m_Asset.get())->Use(change);
  }
  Ref<T> m_Asset;
};

// A field of this type tells where its object is written.
struct SourcePlace {
  std::string File;
  int Line = 0;
  std::string Text() const { return fmt::format("{}:{}", File, Line); }
  static const CustomValue& Custom();
};

enum class LoadStatus { None, Succeeded, Failed };  // None: it is running
ENUM(LoadStatus, None, Succeeded, Failed)

// A piece of loading that takes several frames. Copies speak of the same one.
class Loading {
 public:
  Loading() = default;  // none: failed and not valid
  LoadStatus Status() const { return m_State ? m_State->Status : LoadStatus::Failed; }
  bool Done() const { return Status() != LoadStatus::None; }
  bool Valid() const { return bool(m_State); }
  float Progress() const { return m_State ? m_State->Progress : 0; }  // 0 to 1
  size_t TotalBytes() const { return m_State ? m_State->Bytes : 0; }
  void Release() { m_State = {}; }
  Task<bool> Wait() const;  // true: it succeeded

 private:
  friend class Content;
  struct State : Counted {
    LoadStatus Status = LoadStatus::None;
    float Progress = 0;
    size_t Bytes = 0;
    Completion<bool> Finished;
  };
  explicit Loading(State* state) : m_State(state) {}
  void Finish(bool success) const;
  Shared<State> m_State;
};

struct Template;
class TemplateBuilder;

class Content {
 public:
  Content();
  ~Content();
  Content(const Content&) = delete;

  // Reads all files of the folder that hold content of this kind, off the main thread.
  Loading Initialize(const std::filesystem::path& folder);
  // Makes everything ready that stands in files with this label.
  Loading Prepare(std::string label);
  std::vector<std::string> AddressesOf(std::string_view label) const;

  // Templates. Unknown addresses are logged and give nullptr.
  bool Has(std::string_view address) const;
  SceneObject* FindTemplate(std::string_view address);
  SceneObject* New(std::string_view address, SceneObject* parent = nullptr);
  template <class T> T* New(std::string_view address, SceneObject* parent = nullptr) {
    SceneObject* object = New(address, parent);
    return object ? object->Get<T>() : nullptr;
  }
  template <class T> T* New(SceneObject* parent = nullptr) {  // the template whose root has a T
    return New<T>(TemplateWith(T::StaticType()), parent);
  }

  // Assets.
  template <class T> T* Find(std::string_view address) { return dynamic_cast<T*>(FindAsset(address)); }
  template <class T> std::vector<T*> FindAll() {
    std::vector<T*> found;
    for (Asset* asset : Assets())
      if (T* match = dynamic_cast<T*>(asset)) found.push_back(match);
    return found;
  }
  // A handle, and one more that the content itself keeps until the next scene, if wanted. Empty when there is none.
  template <class T> Handle<T> Load(std::string_view address, bool untilSceneChange = false) {
    Handle<T> handle(Find<T>(address));
    if (handle && untilSceneChange) m_SceneHandles.emplace_back(handle.get());
    return handle;
  }
  // For content that is no asset, such as a mesh made from a recipe: `find` gives what a Ref<T> field names.
  template <class T> void Provide(std::function<T*(std::string_view name)> find) {
    m_Providers.emplace_back(&typeid(T), [find](std::string_view name) -> Tracked* { return find(name); });
  }

  // Scenes. The new one is built beside the old one, which ends when all is ready; persistent objects stay.
  Loading LoadScene(std::string address);
  Loading LoadScene(int buildIndex);
  const std::string& ActiveScene() const { return m_ActiveScene; }
  int ActiveSceneIndex() const;
  Event<const std::string&> OnSceneLoaded;

  // For programs that read single files, and for tests. Reading a file again replaces what it held.
  void AddFile(std::string name, std::string text);
  static std::vector<std::filesystem::path> ListFiles(const std::filesystem::path& folder);
  void Check();    // builds everything, to find every fault
  void Rebuild();  // builds templates anew when they are next used: the screen class or a file changed
  void Clear();
  bool Phone = false;  // the screen class: applies what stands under "phone"
  const std::vector<Problem>& Problems() const { return m_Problems; }
  void ForgetProblems() { m_Problems.clear(); }

 private:
  friend class TemplateBuilder;
  struct File;
  void AddParsed(std::string name, std::optional<JsonValue> json, Problem problem, size_t size);
  void ReadAssets();
  std::vector<const Template*> LayersOf(const Template& asset);
  Asset* FindAsset(std::string_view address);
  const std::vector<Asset*>& Assets();
  std::string_view TemplateWith(const TypeInfo& component);
  Template* FindEntry(std::string_view address) const;
  const Template* Compile(Template& entry);
  Tracked* FindProvided(const std::type_info& type, std::string_view name, bool& provided) const;
  void Report(Problem problem);
  void Take(TemplateBuilder& builder);
  Task<void> ReadFolder(std::filesystem::path folder, Loading loading);
  Task<void> PrepareAll(std::vector<std::string> addresses, Loading loading);
  Task<void> BuildScene(Template* entry, Loading loading);

  std::vector<std::unique_ptr<File>> m_Files;
  std::map<std::string, std::unique_ptr<Template>, std::less<>> m_Entries;
  std::vector<Asset*> m_Assets;
  std::vector<std::pair<const std::type_info*, std::function<Tracked*(std::string_view)>>> m_Providers;
  std::vector<Handle<Asset>> m_SceneHandles;
  std::vector<Problem> m_Problems;
  std::string m_ActiveScene;
  int m_SceneLoads = 0;
  bool m_AssetsRead = false;
};
extern Content content;

}  // namespace engine
