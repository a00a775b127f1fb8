#include "engine/audio/clip.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

#include "engine/audio/clip_source.h"
#include "engine/core/log.h"
#include "engine/types/custom_value.h"

namespace engine {

AudioClips audioClips;

AudioClip::AudioClip(SoundPlan plan) : m_Plan(std::move(plan)) {}
AudioClip::AudioClip(std::string name, ClipSamples samples, bool loop)
    : m_Samples(std::make_shared<ClipSamples>(std::move(samples))), m_Generated(false) {
  m_Plan.Name = std::move(name);
  m_Plan.Loop = loop;
  m_Plan.Channels = m_Samples->Channels;
  m_Plan.Length = double(m_Samples->Values.size()) / m_Samples->Channels / m_Samples->Rate;
}

std::shared_ptr<const ClipSamples> AudioClip::Samples() {
  if (!m_Samples) Prepare().Detach();
  return m_Samples;
}

Task<void> AudioClip::Make(Ref<AudioClip> clip) {
  std::shared_ptr<ClipSamples> made;
  bool failed = false;
  try {
    made = co_await ObtainSamples(clip->m_Plan, audioClips.CacheFolder(), clip->m_IsNeeded);
  } catch (const std::exception& error) {
    LogError("[Audio] {}", error.what());
    failed = true;
  }
  if (!clip) co_return;
  clip->m_Started = false;
  clip->m_Failed = failed && *clip->m_IsNeeded;
  if (*clip->m_IsNeeded) clip->m_Samples = std::move(made);
}

Task<void> AudioClip::Prepare() {
  *m_IsNeeded = true;
  if (m_Samples || m_Failed || m_Started) return m_Making;
  m_Started = true;
  m_Making = Make(this);
  return m_Making;
}

void AudioClip::Release() {
  if (!m_Generated) return;
  m_Samples = nullptr;
  m_Failed = false;  // a browser may have memory for it the next time
  *m_IsNeeded = false;
}

AudioClip* ClipRef::get() const {
  if (!m_Clip && !m_Name.empty()) m_Clip = audioClips.Find(m_Name);
  return m_Clip.get();
}

const CustomValue& ClipRef::Custom() {
  constexpr auto read = [](ClipRef& to, const JsonValue& from, FieldReader& reader) {
    if (!from.IsString()) return reader.Report(from, "a sound is named by a text");
    const std::string& name = from.AsString();
    if (!name.empty() && !audioClips.Empty() && !audioClips.Find(name)) {
      Nearest nearest(name);
      for (AudioClip* clip : audioClips.All()) nearest.Try(clip->Name());
      return reader.Report(from, "there is no sound '{}'{}", name, nearest.Hint());
    }
    to = ClipRef(name);
    return true;
  };
  constexpr auto write = [](const ClipRef& from, std::string& to) { WriteJsonString(to, from.Name()); };
  static const CustomValue custom = CustomOf<ClipRef, read, write>("the name of a sound");
  return custom;
}

const CustomValue& ClipSet::Custom() {
  constexpr auto read = [](std::string& name, const JsonValue& from, FieldReader& reader) {
    name = from.AsString();
    const bool isThere =
        name.empty() || audioClips.Empty() ||
        std::ranges::any_of(audioClips.All(), [&](AudioClip* clip) { return clip->Name().starts_with(name + "/"); });
    return isThere || reader.Report(from, "there are no sounds '{}'", name);
  };
  static const CustomValue custom = CustomOf<ClipSet, read>("the name of a set of sounds");
  return custom;
}

std::vector<std::string> AudioClips::Open(const std::string& folder, const std::string& cacheFolder) {
  m_CacheFolder = cacheFolder;
  std::vector<std::string> problems;
  std::error_code error;
  std::vector<std::string> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder, error))
    if (entry.path().extension() == ".json") files.push_back(entry.path().string());
  if (error) problems.push_back(folder + ": " + error.message());
  std::sort(files.begin(), files.end());
  for (const std::string& file : files) {
    try {
      for (SoundPlan& plan : ReadSoundPlans(file)) {
        std::string name = plan.Name;
        m_Clips[name] = std::make_unique<AudioClip>(std::move(plan));
      }
    } catch (const std::exception& failure) {
      problems.push_back(failure.what());
    }
  }
  for (const std::string& problem : problems) LogError("[Audio] {}", problem);
  return problems;
}

AudioClip* AudioClips::Find(std::string_view name) const {
  auto found = m_Clips.find(name);
  return found == m_Clips.end() ? nullptr : found->second.get();
}
std::vector<AudioClip*> AudioClips::All() const {
  std::vector<AudioClip*> all;
  for (const auto& [name, clip] : m_Clips) all.push_back(clip.get());
  return all;
}

Task<void> AudioClips::Prepare(std::string beginning) {
  std::vector<Task<void>> running;
  for (AudioClip* clip : All()) {
    if (!clip->Name().starts_with(beginning)) continue;
    running.push_back(clip->Prepare());
    if (running.size() < 4) continue;
    co_await WhenAll(std::move(running));
    running.clear();
  }
  co_await WhenAll(std::move(running));
}

}  // namespace engine
