// Loads every scene, template and asset as the client would, and names each fault with file and line.
//   content_check              all of content/, and the examples in docs/
//   content_check --typos N    changes N letters of names, one at a time: none may go unnoticed
#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <set>

#include "app/content_manager.h"
#include "engine/audio/clip.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/platform/files.h"
#include "engine/scene/content.h"
#include "engine/text/localization.h"
#include "engine/ui/interface.h"
#include "engine/ui/pictures.h"
#include "engine/ui/skeleton.h"
#include "engine/ui/theme.h"
#include "foundation/ui/base_panel.h"
#include "tools/page_examples.h"

using namespace engine;

namespace {

std::vector<ContentFile> ReadAllFiles(const std::string& folder) {
  std::vector<ContentFile> files;
  for (const std::filesystem::path& path : Content::ListFiles(folder)) {
    std::string text;
    ReadFile(path.string(), text);
    files.push_back({path.lexically_relative(folder).generic_string(), std::move(text)});
  }
  return files;
}

size_t Report(const std::vector<Problem>& problems) {
  for (const Problem& problem : problems) std::printf("%s\n", problem.Text().c_str());
  return problems.size();
}

// Counts bones that an animation moves but its figure lacks.
size_t CountLostBones(bool tells) {
  size_t lost = 0;
  for (const ui::SkeletonData* figure : content.FindAll<ui::SkeletonData>())
    for (const auto& [name, animation] : figure->Animations)
      for (const auto& [bone, timeline] : animation.Bones) {
        if (std::ranges::count(figure->Bones, bone, &ui::SkeletonBone::Name)) continue;
        if (tells) std::printf("the animation '%s' moves '%s', which is no bone\n", name.c_str(), bone.c_str());
        ++lost;
      }
  return lost;
}

// Whether content has anything that code may mean by this name.
bool IsInContent(const std::string& name, const std::string& folder) {
  return content.Has(name) || !content.AddressesOf(name).empty() || audioClips.Find(name) || ui::FindPicture(name) ||
         ui::theme.Gradients.Find(name) >= 0 ||
         std::ranges::any_of(std::array{name, "recipes/" + name + ".json", "social/" + name + ".txt"},
                             [&](const std::string& file) { return std::filesystem::exists(folder + "/" + file); });
}

// Counts the classes and names that code makes or seeks, and that no file has.
size_t CountMissing(const std::vector<ContentFile>& files, const std::string& folder) {
  std::vector<std::string> missing = AssetsContent::ContentManager::FindMissing();
  std::string all = "\"StorePanel\"";  // ready, but no scene has it yet
  for (const ContentFile& file : files) all += file.Text;
  for (const ContentFile& example : ReadPageExamples()) all += example.Text;
  std::set<const TypeInfo*> bases;
  for (const TypeInfo* type : AllTypes()) bases.insert(type->Base);
  for (const TypeInfo* type : AllTypes())
    if (type->Is(Drav::UI::BasePanel::StaticType()) && !bases.contains(type) &&
        all.find('"' + type->Name + '"') == all.npos)
      missing.push_back(type->Name);
  for (const std::string& face : ui::theme.Faces.Names())
    if (const std::string& sound = ui::theme.Faces[ui::theme.Faces.Find(face)].Sound;
        !sound.empty() && !audioClips.Find(sound))
      missing.push_back(fmt::format("sound '{}', which the face '{}' has", sound, face));
  for (const NameInContent* asked = NameInContent::Last(); asked; asked = asked->Next)
    if (!IsInContent(asked->Text, folder)) missing.push_back(fmt::format("'{}', which code asks for", asked->Text));
  for (const std::string& name : missing) std::printf("no file has a %s\n", name.c_str());
  return missing.size();
}

// Finds the letters of names that a typo would break: fields, templates, classes, states, and the addresses in their
// values.
std::vector<size_t> LettersOfNames(const std::string& text) {
  std::vector<size_t> letters;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text.compare(i, 2, "//") == 0) {
      i = std::min(text.find('\n', i), text.size());
    } else if (text[i] == '"') {
      size_t end = text.find('"', i + 1);
      while (end != text.npos && text[end - 1] == '\\') end = text.find('"', end + 1);
      if (end == text.npos) break;
      // The keys of these tables are names that other files use.
      std::string_view name(&text[i + 1], end - i - 1);
      if (name == "takes" || name == "templates") end = text.find('}', end);
      if (name == "animations") {  // code knows the name of the first one
        i = text.find('"', text.find('"', end + 1) + 1);
        continue;
      }
      const bool isKey = text.compare(end, 2, "\":") == 0;
      // A picture may have the same name as an address.
      const bool isPicture = std::string_view(text).substr(0, i).ends_with("refIconButton\": ");
      if (isKey || (name.find('/') != name.npos && content.Has(name) && !isPicture))
        for (size_t k = i + 1; k < end && text[k] != ' '; ++k)
          if (std::isalpha(uint8_t(text[k]))) letters.push_back(k);
      i = end;
    }
  }
  return letters;
}

// Whether a typo here would be no fault: the name is an address that nothing refers to yet, or the key of a table.
bool IsFree(const std::string& text, size_t at) {
  size_t line = text.rfind('\n', at) + 1;
  return text.compare(line, 3, "  \"") == 0 && text.find('"', line + 3) > at;
}

int SearchTypos(const std::vector<ContentFile>& files, int count) {
  Random dice(std::getenv("KERBSIDE_TEST_LONG") ? uint64_t(std::time(nullptr)) : 1);
  int unnoticed = 0;
  LogObserver quiet([](LogLevel, std::string_view) {}, true);
  for (int i = 0; i < count; ++i) {
    const ContentFile& file = dice.Pick(const_cast<std::vector<ContentFile>&>(files));
    std::vector<size_t> letters = LettersOfNames(file.Text);
    if (letters.empty()) continue;
    size_t at = dice.Pick(letters);
    if (IsFree(file.Text, at)) continue;
    std::string changed = file.Text;
    changed[at] = changed[at] == 'x' ? 'y' : 'x';
    content.AddFile(file.Name, changed);
    content.Check();
    if (content.Problems().empty() && CountLostBones(false) == 0) {
      size_t start = file.Text.rfind('\n', at) + 1;
      std::printf("%s:%d: nobody notices: %s\n", file.Name.c_str(),
                  1 + int(std::count(file.Text.begin(), file.Text.begin() + ptrdiff_t(at), '\n')),
                  changed.substr(start, changed.find('\n', start) - start).c_str());
      ++unnoticed;
    }
    content.AddFile(file.Name, file.Text);
    content.ForgetProblems();
  }
  return unnoticed;
}

}  // namespace

int main(int count, char** arguments) {
  const std::string folder = "content";
  int typos = count > 2 && std::strcmp(arguments[1], "--typos") == 0 ? std::atoi(arguments[2]) : 0;
  std::vector<ContentFile> files = ReadAllFiles(folder);
  size_t faults = 0;
  {
    LogObserver quiet([](LogLevel, std::string_view) {}, true);  // all that matters is printed below
    faults += Report(localization.Load(folder + "/texts"));
    faults += Report(localization.FindGaps());
    faults += Report(ui::StartInterface(folder));
    for (const std::string& fault : audioClips.Open(folder + "/sounds")) {
      std::printf("%s\n", fault.c_str());
      ++faults;
    }
    for (const ContentFile& file : files) content.AddFile(file.Name, file.Text);
    for (const ContentFile& example : ReadPageExamples()) content.AddFile(example.Name, example.Text);
    content.Check();
    faults += Report(content.Problems()) + CountLostBones(true) + CountMissing(files, folder);
  }
  if (faults == 0 && typos > 0) faults += size_t(SearchTypos(files, typos));
  std::printf("%zu files, %zu faults\n", files.size(), faults);
  content.Clear();
  return faults ? 1 : 0;
}
