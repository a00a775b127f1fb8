#pragma once
// Sounds by name. The recipes of a folder say which clips there are; their samples are made or read from the disk cache
// in the background when somebody first needs them.
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "engine/audio/synthesis.h"
#include "engine/loop/task.h"

namespace engine {

struct ClipSamples {  // 16 bit, channels interleaved
  int Channels = 1, Rate = Sound::Rate;
  std::vector<int16_t> Values;
};

class AudioClip : public Tracked {
 public:
  AudioClip(std::string name, ClipSamples samples, bool loop = false);
  explicit AudioClip(SoundPlan plan);
  ~AudioClip() override { Retire(); }

  const std::string& Name() const { return m_Plan.Name; }
  float Length() const { return float(m_Plan.Length); }  // seconds
  bool Loops() const { return m_Plan.Loop; }             // closes without a seam
  // Layers of an engine: revs it was made at, the engine's highest revs, seconds of one working cycle.
  float Revs() const { return float(m_Plan.Revs); }
  float TopRevs() const { return float(m_Plan.TopRevs); }
  float Cycle() const { return float(m_Plan.Cycle); }

  // None until the clip is ready; the first call begins to make it.
  std::shared_ptr<const ClipSamples> Samples();
  bool Making() { return !Samples() && !m_Failed; }
  Task<void> Prepare();  // ends when it is ready, or when it can't be made
  void Release();        // frees the samples; they come back when they are needed

 private:
  friend class AudioClips;
  SoundPlan m_Plan;
  std::shared_ptr<const ClipSamples> m_Samples;
  Task<void> m_Making;
  bool m_Generated = true, m_Started = false, m_Failed = false;
};

class AudioClips {
 public:
  // Reads every recipe of the folder. Returns what is wrong with them, each with its place.
  std::vector<std::string> Open(const std::string& folder, const std::string& cacheFolder = {});
  AudioClip* Find(std::string_view name) const;
  std::vector<AudioClip*> All() const;
  // Makes these ahead, a few at a time: the clips whose names begin so, or all of them.
  Task<void> Prepare(std::string beginning = {});
  const std::string& CacheFolder() const { return m_CacheFolder; }

 private:
  std::map<std::string, std::unique_ptr<AudioClip>, std::less<>> m_Clips;
  std::string m_CacheFolder;
};
extern AudioClips audioClips;

}  // namespace engine
