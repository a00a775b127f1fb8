#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "engine/audio/clip_source.h"

namespace engine {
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

Task<std::shared_ptr<ClipSamples>> ObtainSamples(SoundPlan plan, std::string cacheFolder,
                                                 std::shared_ptr<const std::atomic<bool>> isNeeded) {
  auto made = std::make_shared<std::shared_ptr<ClipSamples>>();
  co_await Background([plan, cacheFolder, isNeeded, made] {
    if (*isNeeded) *made = ObtainClip(plan, cacheFolder);
  });
  co_return *made;
}

}  // namespace engine
