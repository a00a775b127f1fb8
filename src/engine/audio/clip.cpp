#include "engine/audio/clip.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "engine/core/log.h"
#include "engine/types/document.h"

namespace engine {

AudioClips audioClips;

namespace {

// A cached clip: this head, then the samples.
struct CachedClipHead {
  uint32_t Magic = 0x31504C43;  // "CLP1"
  uint32_t Channels = 0, Rate = 0, Count = 0;
};

std::filesystem::path CachedClipPath(const SoundPlan& plan, const std::string& folder) {
  uint64_t hash = 14695981039346656037ull ^ uint64_t(SynthesisVersion);
  for (char c : plan.Recipe) hash = (hash ^ uint8_t(c)) * 1099511628211ull;
  return std::filesystem::path(folder) / fmt::format("{:016x}.clip", hash);
}

std::shared_ptr<ClipSamples> ReadCachedClip(const std::filesystem::path& path, const SoundPlan& plan) {
  std::ifstream file(path, std::ios::binary);
  CachedClipHead head, wanted;
  if (!file.read(reinterpret_cast<char*>(&head), sizeof head)) return nullptr;
  uint64_t most = uint64_t(plan.Length * Sound::Rate + 1) * uint64_t(plan.Channels);
  if (head.Magic != wanted.Magic || head.Channels != uint32_t(plan.Channels) || head.Count > most) return nullptr;
  auto samples = std::make_shared<ClipSamples>();
  samples->Channels = int(head.Channels);
  samples->Rate = int(head.Rate);
  samples->Values.resize(head.Count);
  if (!file.read(reinterpret_cast<char*>(samples->Values.data()), std::streamsize(head.Count * 2))) return nullptr;
  return samples;
}

void WriteCachedClip(const std::filesystem::path& path, const ClipSamples& samples) {
  std::error_code ignored;
  std::filesystem::create_directories(path.parent_path(), ignored);
  std::filesystem::path unfinished = path;
  unfinished += fmt::format(".{}", uint64_t(std::hash<const void*>()(&samples)));  // several programs may write at once
  {
    std::ofstream file(unfinished, std::ios::binary);
    CachedClipHead head;
    head.Channels = uint32_t(samples.Channels);
    head.Rate = uint32_t(samples.Rate);
    head.Count = uint32_t(samples.Values.size());
    file.write(reinterpret_cast<const char*>(&head), sizeof head);
    file.write(reinterpret_cast<const char*>(samples.Values.data()), std::streamsize(samples.Values.size() * 2));
    if (!file) return std::filesystem::remove(unfinished, ignored), void();
  }
  std::filesystem::rename(unfinished, path, ignored);
}

std::shared_ptr<ClipSamples> ToClipSamples(const Sound& sound) {
  auto samples = std::make_shared<ClipSamples>();
  size_t channels = sound.Channels.size(), count = sound.Channels[0].size();
  samples->Channels = int(channels);
  samples->Values.resize(channels * count);
  for (size_t channel = 0; channel < channels; ++channel)
    for (size_t i = 0; i < count; ++i) {
      float value = std::clamp(sound.Channels[channel][i], -1.f, 1.f);
      samples->Values[i * channels + channel] = int16_t(std::lround(value * 32767));
    }
  return samples;
}

std::shared_ptr<ClipSamples> ObtainClip(const SoundPlan& plan, const std::string& cacheFolder) {
  if (cacheFolder.empty()) return ToClipSamples(MakeSound(plan));
  std::filesystem::path path = CachedClipPath(plan, cacheFolder);
  if (auto cached = ReadCachedClip(path, plan)) return cached;
  auto made = ToClipSamples(MakeSound(plan));
  WriteCachedClip(path, *made);
  return made;
}

}  // namespace

AudioClip::AudioClip(SoundPlan plan) : m_Plan(std::move(plan)) {}
AudioClip::AudioClip(std::string name, ClipSamples samples, bool loop)
    : m_Samples(std::make_shared<ClipSamples>(std::move(samples))), m_Generated(false) {
  m_Plan.Name = std::move(name);
  m_Plan.Loop = loop;
  m_Plan.Channels = m_Samples->Channels;
  m_Plan.Length = double(m_Samples->Values.size()) / m_Samples->Channels / m_Samples->Rate;
}

std::shared_ptr<const ClipSamples> AudioClip::Samples() {
  if (!m_Samples && !m_Started && !m_Failed) Prepare().Detach();
  return m_Samples;
}

static Task<void> MakeClip(Ref<AudioClip> clip, SoundPlan plan, std::string cacheFolder,
                           std::function<void(std::shared_ptr<ClipSamples>)> keep) {
  auto made = std::make_shared<std::shared_ptr<ClipSamples>>();
  auto problem = std::make_shared<std::string>();
  co_await Background([plan, cacheFolder, made, problem] {
    try {
      *made = ObtainClip(plan, cacheFolder);
    } catch (const std::exception& error) {
      *problem = error.what();
    }
  });
  if (!problem->empty()) LogError("[Audio] {}", *problem);
  if (clip) keep(*made);
}

Task<void> AudioClip::Prepare() {
  if (m_Samples || m_Failed || m_Started) return m_Making;
  m_Started = true;
  m_Making = MakeClip(this, m_Plan, audioClips.CacheFolder(), [this](std::shared_ptr<ClipSamples> samples) {
    m_Started = false;
    m_Failed = !samples;
    m_Samples = std::move(samples);
  });
  return m_Making;
}

void AudioClip::Release() {
  if (m_Generated) m_Samples = nullptr;
}

AudioClip* ClipRef::get() const {
  if (!m_Clip && !m_Name.empty()) m_Clip = audioClips.Find(m_Name);
  return m_Clip.get();
}

const CustomValue& ClipRef::Custom() {
  static const CustomValue custom{
      .Name = "the name of a sound",
      .Copy = [](void* to, const void* from) { *static_cast<ClipRef*>(to) = *static_cast<const ClipRef*>(from); },
      .Same = [](const void* a,
                 const void* b) { return *static_cast<const ClipRef*>(a) == *static_cast<const ClipRef*>(b); },
      .Read =
          [](void* to, const JsonValue& from, FieldReader& reader) {
            if (!from.IsString()) return reader.Report(from, "a sound is named by a text");
            const std::string& name = from.AsString();
            if (!name.empty() && !audioClips.Empty() && !audioClips.Find(name)) {
              Nearest nearest(name);
              for (AudioClip* clip : audioClips.All()) nearest.Try(clip->Name());
              return reader.Report(from, "there is no sound '{}'{}", name, nearest.Hint());
            }
            *static_cast<ClipRef*>(to) = ClipRef(name);
            return true;
          },
      .Write = [](const void* from,
                  std::string& to) { WriteJsonString(to, static_cast<const ClipRef*>(from)->Name()); },
  };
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
