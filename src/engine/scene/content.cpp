/*
 * Turns JSON text into templates, shared assets and scenes, all found by address in one map. Each
 * entry points into the parsed tree of its file, so files outlive their entries. Assets are read
 * together, while templates are compiled at their first use and kept as stored objects that are
 * copied into the world. Scenes are built over several frames beside the running one and swapped
 * in at the end. Faults from parsing and building are gathered in one list, and the rest still
 * loads.
 */
#include "engine/scene/content.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iterator>

#include "engine/loop/time_slice.h"
#include "engine/scene/builder.h"
#include "engine/scene/preparation.h"

namespace engine {

Content content;
DESCRIBE(Asset) {}

// Each file sits in its own allocation, because entries point at Name and at members of Json.
// Growing m_Files must not move them, and Json must not change once AddParsed has made the
// entries.
struct Content::File {
  std::string Name;
  JsonValue Json;
  std::vector<std::string> Labels;
  size_t Size = 0;
};

Content::Content() = default;
Content::~Content() { Clear(); }

const CustomValue& SourcePlace::Custom() {
  static const CustomValue custom{
      "a place",
      [](void* to, const void* from) { *static_cast<SourcePlace*>(to) = *static_cast<const SourcePlace*>(from); },
      [](const void*, const void*) { return true; }};
  return custom;
}

void Asset::Use(int change) {
  // Only the steps from 0 to 1 and from 1 to 0 matter: a second handle takes the count from 1 to 2
  // and calls neither method.
  int before = std::exchange(m_Uses, m_Uses + change);
  if (before == 0) OnFirstUse();
  if (m_Uses == 0) OnLastUse();
}

// ---- Work over several frames ----

Task<bool> Loading::Wait() const {
  if (m_State) return m_State->Finished.Get();
  Completion<bool> failed;
  failed.Set(false);
  return failed.Get();
}
void Loading::Finish(bool success) const {
  m_State->Status = success ? LoadStatus::Succeeded : LoadStatus::Failed;
  if (success) m_State->Progress = 1;
  m_State->Finished.Set(success);
}

// ---- Files ----

static void FindRepeatedKeys(const JsonValue& value, const std::string& file, std::vector<Problem>& problems) {
  if (value.IsRecord()) {
    std::vector<const JsonValue*> members;
    for (const JsonValue& member : value.Items()) members.push_back(&member);
    // Brings equal keys side by side without changing the tree. The sort is stable, so the later
    // lines are the ones reported: three equal keys give two problems.
    std::ranges::stable_sort(members, {}, [](const JsonValue* member) { return std::string_view(member->Key); });
    for (size_t i = 1; i < members.size(); ++i)
      if (members[i]->Key == members[i - 1]->Key)
        problems.push_back({file, members[i]->Line, fmt::format("'{}' stands twice", members[i]->Key)});
  }
  for (const JsonValue& item : value.Items())
    if (item.Size()) FindRepeatedKeys(item, file, problems);
}

void Content::Report(Problem problem) {
  // The same problem can come up again, for instance when Check builds everything for both screen
  // classes.
  if (std::ranges::find(m_Problems, problem) != m_Problems.end()) return;
  LogError("{}", problem.Text());
  m_Problems.push_back(std::move(problem));
}
void Content::Take(TemplateBuilder& builder) {
  for (Problem& problem : builder.Problems) Report(std::move(problem));
  builder.Problems.clear();
}

void Content::AddFile(std::string name, std::string text) {
  Problem problem{name};
  std::optional<JsonValue> json = ParseJson(text, &problem);
  AddParsed(std::move(name), std::move(json), std::move(problem), text.size());
}

void Content::AddParsed(std::string name, std::optional<JsonValue> json, Problem problem, size_t size) {
  if (auto old = std::ranges::find(m_Files, name, [](auto& file) { return file->Name; }); old != m_Files.end()) {
    // Equal content changes nothing, so compiled templates and pointers into the old tree stay
    // valid. Text that can't be parsed isn't equal: the old entries go, and only the problem
    // remains.
    if (json && (*old)->Json == *json) return;
    // The order matters. Rebuild finds the stored objects through the entries, so it comes before
    // they are erased. The file goes last, because its entries are recognised by the address of
    // its Name.
    Rebuild();
    std::erase_if(m_Entries, [&](auto& entry) { return entry.second->File == &(*old)->Name; });
    std::erase_if(m_Problems, [&](const Problem& known) { return known.File == name; });
    m_Files.erase(old);
  }
  if (!json) return Report(std::move(problem));
  File& file = *m_Files.emplace_back(std::make_unique<File>());
  file.Name = std::move(name);
  file.Json = std::move(*json);
  file.Size = size;
  std::vector<Problem> repeated;
  FindRepeatedKeys(file.Json, file.Name, repeated);
  for (Problem& fault : repeated) Report(std::move(fault));
  for (const JsonValue& member : file.Json.Items()) {
    if (member.Key == "labels") {
      for (const JsonValue& label : member.Items()) file.Labels.push_back(label.AsString());
      continue;
    }
    // The first owner of an address keeps it. A later file, or a repeated key in the same file,
    // gets a problem and changes nothing.
    auto [entry, added] = m_Entries.try_emplace(member.Key);
    if (!added) {
      Report({file.Name, member.Line, fmt::format("'{}' is already in {}", member.Key, *entry->second->File)});
      continue;
    }
    entry->second = std::make_unique<Template>();
    entry->second->Address = member.Key;
    entry->second->File = &file.Name;
    entry->second->Json = &member;
  }
  // Lets the next ReadAssets look for new assets. It skips those that already have a
  // Configuration.
  m_AssetsRead = false;
}

namespace {

struct FileOnDisk {
  std::string Name;
  std::filesystem::path Path;
  std::optional<JsonValue> Json;
  Problem Fault;
  size_t Size = 0;
};

void ReadFromDisk(FileOnDisk& file) {
  std::ifstream stream(file.Path, std::ios::binary);
  std::string text(std::istreambuf_iterator<char>(stream), {});
  file.Size = text.size();
  // The iterators read the buffer and leave the stream's state alone, so this asks whether the
  // file could be opened. An empty file still goes to the parser.
  if (stream)
    file.Json = ParseJson(text, &file.Fault);
  else
    file.Fault.What = "can't be read";
}

}  // namespace

// Sorted, so that everything happens in the same order on every machine.
std::vector<std::filesystem::path> Content::ListFiles(const std::filesystem::path& folder) {
  constexpr std::string_view others[] = {"texts", "recipes", "sounds", "platform"};  // speak other languages
  std::vector<std::filesystem::path> files;
  std::error_code error;
  for (auto i = std::filesystem::recursive_directory_iterator(folder, error); !error && i != end(i);
       i.increment(error)) {
    // Relative, with forward slashes on every platform. Only folders directly below the content
    // folder are left out: "texts" matches, "street/texts" doesn't.
    std::string name = i->path().lexically_relative(folder).generic_string();
    if (i->is_directory() && std::ranges::find(others, name) != std::end(others))
      i.disable_recursion_pending();
    else if (i->is_regular_file() && i->path().extension() == ".json" && name != "ui/theme.json")
      files.push_back(i->path());
  }
  std::ranges::sort(files);
  return files;
}

Loading Content::Initialize(const std::filesystem::path& folder) {
  Loading loading(new Loading::State);
  ReadFolder(folder, loading).Detach();
  return loading;
}

Task<void> Content::ReadFolder(std::filesystem::path folder, Loading loading) {
  auto files = std::make_shared<std::vector<FileOnDisk>>();
  co_await Background([files, folder] {
    for (const std::filesystem::path& path : ListFiles(folder)) {
      std::string name = path.lexically_relative(folder).generic_string();
      files->push_back({name, path, {}, {name}});
    }
    for (FileOnDisk& file : *files) ReadFromDisk(file);
  });
  // Reads all files in one frame. Otherwise code that runs in between would get assets without the parts from later
  // files.
  for (FileOnDisk& file : *files)
    AddParsed(std::move(file.Name), std::move(file.Json), std::move(file.Fault), file.Size);
  ReadAssets();
  if (files->empty()) LogError("there is no content in '{}'", folder.string());
  loading.Finish(!files->empty());
}

std::vector<std::string> Content::AddressesOf(std::string_view label) const {
  std::vector<std::string> addresses;
  for (auto& file : m_Files) {
    if (std::ranges::find(file->Labels, label) == file->Labels.end()) continue;
    for (const JsonValue& member : file->Json.Items())
      if (member.Key != "labels") addresses.push_back(member.Key);
  }
  return addresses;
}

Loading Content::Prepare(std::string label) {
  Loading loading(new Loading::State);
  for (auto& file : m_Files)
    if (std::ranges::find(file->Labels, label) != file->Labels.end()) loading.m_State->Bytes += file->Size;
  // Addresses are handed over instead of entries and looked up one by one, because a file may be
  // read again between two frames and replace its entries.
  PrepareAll(AddressesOf(label), loading).Detach();
  return loading;
}

Task<void> Content::PrepareAll(std::vector<std::string> addresses, Loading loading) {
  TimeSlice slice(TimeSlice::InPlay);
  size_t count = 0;
  for (const std::string& address : addresses) {
    Template* entry = FindEntry(address);
    if (entry && !entry->IsAsset() && !entry->IsScene()) Compile(*entry);
    loading.m_State->Progress = float(++count) / float(addresses.size() + 1);
    if (slice.Over()) co_await slice.Next();
  }
  co_await NextFrame();
  loading.Finish(true);
}

// ---- Templates ----

Template* Content::FindEntry(std::string_view address) const {
  auto entry = m_Entries.find(address);
  return entry == m_Entries.end() ? nullptr : entry->second.get();
}
bool Content::Has(std::string_view address) const { return FindEntry(address); }

const Template* Content::Compile(Template& entry) {
  if (entry.Root) return &entry;
  ReadAssets();  // they hold what templates name, such as colours
  // While this is set, FindTemplate refuses the address, so a template that leads back to itself
  // isn't compiled again from there.
  entry.Building = true;
  TemplateBuilder builder(*this, entry);
  SceneObject& root = builder.Build(*entry.Json, nullptr);
  builder.Finish();
  builder.KeepParts(root);
  Take(builder);
  entry.Root = &root;
  entry.Building = false;
  return &entry;
}

SceneObject* Content::FindTemplate(std::string_view address) {
  Template* entry = FindEntry(address);
  if (entry && !entry->IsAsset() && !entry->IsScene() && !entry->Building) return Compile(*entry)->Root;
  Nearest nearest(address);
  for (auto& [other, any] : m_Entries) nearest.Try(other);
  LogError("there is no template '{}'{}", address, nearest.Hint());
  return nullptr;
}
SceneObject* Content::New(std::string_view address, SceneObject* parent) {
  SceneObject* root = FindTemplate(address);
  return root ? &world.Instantiate(*root, parent) : nullptr;
}

// Looks only at the keys written in the template itself, so one that merely starts from another
// with the component isn't found. Of several, the first in the order of addresses wins. Without a
// match the class name goes back, and New logs it as a missing template.
std::string_view Content::TemplateWith(const TypeInfo& component) {
  for (auto& [address, entry] : m_Entries)
    if (!entry->IsAsset() && !entry->IsScene() && entry->Json->Find(component.Name)) return address;
  return component.Name;
}

Tracked* Content::FindProvided(const std::type_info& type, std::string_view name, bool& provided) const {
  // `provided` tells two empty answers apart: it stays as the caller set it when nobody provides
  // the type, and becomes true when somebody does but has nothing of that name. The first provider
  // of a type answers alone.
  for (auto& [wanted, find] : m_Providers) {
    if (*wanted != type) continue;
    provided = true;
    return name.empty() ? nullptr : find(name);
  }
  return nullptr;
}

void Content::Rebuild() {
  for (auto& [address, entry] : m_Entries) {
    if (entry->Root) world.DropStored(*entry->Root);
    for (SceneObject* object : entry->Inside) world.DropStored(*object);
    entry->Root = nullptr;
    entry->Inside.clear();
    entry->Takes.clear();
    entry->Needs.clear();
    entry->Parts.clear();
  }
}

void Content::Clear() {
  Rebuild();
  // Handles call Use(-1) as they go, so they come before the assets are deleted, and OnLastUse
  // still runs.
  m_SceneHandles.clear();
  for (Asset* asset : m_Assets) delete asset;
  m_Assets.clear();
  m_Entries.clear();
  m_Files.clear();
  m_Problems.clear();
  m_ActiveScene.clear();
}

// ---- Assets ----

void Content::ReadAssets() {
  // The flag is set before the work starts. An asset can name a template, and Compile calls this
  // again, which then has to return at once.
  if (std::exchange(m_AssetsRead, true)) return;
  struct Unread {
    Template* Entry;
    const TypeInfo* Type;
    std::unique_ptr<TemplateBuilder> Builder;
  };
  std::vector<Unread> assets;
  for (auto& [address, entry] : m_Entries) {  // all exist before the first is read, so they may refer to each other
    if (entry->Configuration || !entry->IsAsset()) continue;
    const JsonValue& first = entry->Json->Items()[0];
    const TypeInfo* type = FindType(first.Key);
    if (!type || !type->Create || !type->Is(Asset::StaticType())) {
      Nearest nearest(first.Key);
      for (const TypeInfo* other : AllTypes())
        if (other->Is(Asset::StaticType())) nearest.Try(other->Name);
      Report({*entry->File, first.Line, fmt::format("no class of assets '{}'{}", first.Key, nearest.Hint())});
      continue;
    }
    entry->Configuration = static_cast<Asset*>(type->Create());
    entry->Configuration->m_Address = address;
    m_Assets.push_back(entry->Configuration);
    assets.push_back({entry.get(), type, std::make_unique<TemplateBuilder>(*this, *entry)});
  }
  std::set<const Template*> bases;  // which may leave something to those that start from them
  for (auto& [entry, type, builder] : assets)
    for (const Template* layer : LayersOf(*entry)) {
      builder->ReadAsset(*entry->Configuration, *type, *layer);
      if (layer != entry) bases.insert(layer);
    }
  // A separate pass, so that the values of all assets are in before the builders finish. An asset
  // that others start from may leave a needed value open; for the rest it is reported.
  for (Unread& asset : assets) {
    asset.Builder->Finish();
    if (!bases.contains(asset.Entry)) asset.Builder->ReportLeftovers();
    Take(*asset.Builder);
  }
  // Last of all, so that OnLoaded finds the other assets finished too.
  for (Unread& asset : assets) asset.Entry->Configuration->OnLoaded();
}

// An asset starts with the values of the one that its main value names. Where that is a list, each further one lays
// only its own values over the first. The result begins with the lowest, and ends with the asset itself.
std::vector<const Template*> Content::LayersOf(const Template& asset) {
  std::vector<const Template*> layers{&asset};
  for (;;) {
    // Only the lowest layer is followed further. With C naming B and B naming A, the list grows
    // from C to B C to A B C, and ends when the lowest names nothing.
    const JsonValue& first = layers[0]->Json->Items()[0];
    std::vector<const Template*> bases;
    for (const JsonValue& name :
         first.IsList() ? std::span(first.Items()) : std::span(&first, first.IsNull() ? 0 : 1)) {
      const Template* base = FindEntry(name.AsString());
      // A base must be an asset of the same class and not yet among the layers, which ends a
      // circle of assets that name each other. After a fault the layers from earlier rounds are
      // still used, but none from the current list.
      if (!base || !base->IsAsset() || base->Json->Items()[0].Key != first.Key ||
          std::ranges::find(layers, base) != layers.end()) {
        Report({*layers[0]->File, first.Line,
                fmt::format("there is no {} '{}' to start from", first.Key, name.AsString())});
        return layers;
      }
      bases.push_back(base);
    }
    if (bases.empty()) return layers;
    layers.insert(layers.begin(), bases.begin(), bases.end());
  }
}

const std::vector<Asset*>& Content::Assets() {
  ReadAssets();
  return m_Assets;
}
Asset* Content::FindAsset(std::string_view address) {
  ReadAssets();
  Template* entry = FindEntry(address);
  if (entry && entry->Configuration) return entry->Configuration;
  LogError("there is no asset '{}'", address);
  return nullptr;
}

// ---- Scenes ----

int Content::ActiveSceneIndex() const {
  Template* entry = FindEntry(m_ActiveScene);
  return entry && entry->IsScene() ? int(entry->Json->Items()[0].AsInteger(-1)) : -1;
}

Loading Content::LoadScene(int buildIndex) {
  for (auto& [address, entry] : m_Entries)
    if (entry->IsScene() && entry->Json->Items()[0].IsInteger() && entry->Json->Items()[0].AsInteger() == buildIndex)
      return LoadScene(address);
  LogError("there is no scene with the index {}", buildIndex);
  // A request that fails here doesn't reach BuildScene, so a scene that is already on its way goes
  // on loading.
  Loading loading(new Loading::State);
  loading.Finish(false);
  return loading;
}

Loading Content::LoadScene(std::string address) {
  Loading loading(new Loading::State);
  Template* entry = FindEntry(address);
  if (entry && entry->IsScene()) {
    BuildScene(entry, loading).Detach();
  } else {
    LogError("there is no scene '{}'", address);
    loading.Finish(false);
  }
  return loading;
}

static const JsonValue* ChildrenOf(const Template& scene, TemplateBuilder& builder) {
  const JsonValue* children = nullptr;
  for (const JsonValue& member : scene.Json->Items()) {
    if (member.Key == "children")
      children = &member;
    else if (member.Key != "scene")
      builder.Report(member, "a scene has only \"children\"");
  }
  return children;
}

Task<void> Content::BuildScene(Template* entry, Loading loading) {
  // The number is this request's ticket. A newer request raises m_SceneLoads, and after its next
  // wait the older one sees the difference, drops its roots and fails.
  int number = ++m_SceneLoads;
  ReadAssets();
  TemplateBuilder builder(*this, *entry);
  std::vector<SceneObject*> roots;
  const JsonValue* children = ChildrenOf(*entry, builder);
  size_t count = children ? children->Size() : 0;
  TimeSlice slice(TimeSlice::BehindLoadingScreen);
  auto drop = [&] {
    for (SceneObject* root : roots) world.DropStored(*root);
    loading.Finish(false);
  };
  for (size_t i = 0; i < count; ++i) {
    roots.push_back(&builder.Build(children->Items()[i], nullptr));
    // Building takes the progress to 0.2, preparing to 0.85: with two things to prepare and the
    // first half done, it is 0.2 + 0.65 * 0.5 / 2, about 0.36.
    loading.m_State->Progress = 0.2f * float(i + 1) / float(count);
    if (slice.Over()) co_await slice.Next();
    if (number != m_SceneLoads) co_return drop();  // another scene was asked for meanwhile
  }
  while (!builder.FinishSome(500)) {
    if (slice.Over()) co_await slice.Next();
    if (number != m_SceneLoads) co_return drop();
  }
  builder.ReportLeftovers();
  Take(builder);
  std::vector<IPrepared*> slow;
  for (SceneObject* root : roots) root->Collect(slow);
  for (size_t i = 0; i < slow.size(); ++i)
    for (float done = 0; done < 1;) {
      if (slice.Over()) co_await slice.Next();
      if (number != m_SceneLoads) co_return drop();
      done = slow[i]->PrepareSome();
      loading.m_State->Progress = 0.2f + 0.65f * (float(i) + done) / float(slow.size());
    }
  loading.m_State->Progress = 0.95f;
  co_await NextFrame();
  // The last wait is over. Nothing is awaited from here on, so no frame can fall between clearing
  // the old scene and admitting the new one.
  if (number != m_SceneLoads) co_return drop();

  world.ClearScene();
  // The old handles live in a local until the end, so an asset that the new scene has taken by
  // then isn't dropped and made again.
  auto handles = std::exchange(m_SceneHandles, {});
  m_ActiveScene = entry->Address;
  world.Admit(roots);
  loading.Finish(true);
  OnSceneLoaded(m_ActiveScene);
}

// ---- Checking ----

void Content::Check() {
  ReadAssets();
  // Both values are taken from Phone before the loop changes it, and the original comes last: if
  // it was false, the passes run with true, then false, and the setting is restored.
  for (bool phone : {!Phone, Phone}) {
    Phone = phone;
    // Without this, Compile would return the roots built for the other screen class.
    Rebuild();
    for (auto& [address, entry] : m_Entries) {
      if (entry->IsAsset()) continue;
      if (!entry->IsScene()) {
        Compile(*entry);
        continue;
      }
      TemplateBuilder builder(*this, *entry);
      std::vector<SceneObject*> roots;
      if (const JsonValue* children = ChildrenOf(*entry, builder))
        for (const JsonValue& child : children->Items()) roots.push_back(&builder.Build(child, nullptr));
      builder.Finish();
      builder.ReportLeftovers();
      Take(builder);
      for (SceneObject* root : roots) world.DropStored(*root);
    }
  }
  // Comes after both passes, when the templates and scenes have had their chance to use a name. An
  // unused name alone is no fault; it counts only when Misspelled holds a hint, as for 'spaer'
  // beside an open 'spare'.
  for (auto& [address, entry] : m_Entries)
    for (const TemplatePart& part : entry->Parts)
      if (!*part.Used && !part.Misspelled.empty())
        Report({*entry->File, part.Line, fmt::format("nothing uses the name '{}'{}", part.Name, part.Misspelled)});
}

}  // namespace engine
