#pragma once
// Sounds by name. The recipes of a folder say which clips there are; their samples are made or read from the disk cache
// in the background when somebody first needs them.
#include <atomic>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "engine/audio/synthesis.h"
#include "engine/loop/task.h"
#include "engine/types/type.h"

namespace engine {

inline constexpr double ShortestSong = 20;  // seconds

struct ClipSamples {  // 16 bit, channels interleaved
  int Channels = 1, Rate = Sound::Rate;
  std::vector<int16_t> Values;
  int InBrowser = 0;  // a page has no Values: the browser holds them under this number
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
  bool Making() const { return m_Started; }
  Task<void> Prepare();  // ends when it is ready, can't be made, or was released meanwhile
  // Frees the samples, or keeps them from being made if their turn hasn't come. The next call of Samples() makes them.
  void Release();

 private:
  friend class AudioClips;
  static Task<void> Make(Ref<AudioClip> clip);  // outlives it
  SoundPlan m_Plan;
  std::shared_ptr<const ClipSamples> m_Samples;
  Task<void> m_Making;
  // Tells the thread that makes the samples whether anybody still needs them.
  std::shared_ptr<std::atomic<bool>> m_IsNeeded = std::make_shared<std::atomic<bool>>(false);
  bool m_Generated = true, m_Started = false, m_Failed = false;
};

// A clip by its name, as fields of content hold it. It is looked up when it is first needed, so that programs without
// sound can read the same content.
class ClipRef {
 public:
  ClipRef() = default;
  ClipRef(AudioClip* clip) : m_Name(clip ? clip->Name() : ""), m_Clip(clip) {}
  explicit ClipRef(std::string name) : m_Name(std::move(name)) {}

  const std::string& Name() const { return m_Name; }
  AudioClip* get() const;  // none when there is no such clip
  AudioClip* operator->() const { return get(); }
  AudioClip& operator*() const { return *get(); }
  explicit operator bool() const { return get() != nullptr; }
  friend bool operator==(const ClipRef& a, const ClipRef& b) { return a.m_Name == b.m_Name && a.get() == b.get(); }
  static const CustomValue& Custom();

 private:
  std::string m_Name;
  mutable Ref<AudioClip> m_Clip;
};

// Names a file of recipes whose clips belong together, such as an engine's: "engine-calm".
struct ClipSet : std::string {
  using std::string::string;
  static const CustomValue& Custom();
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
  bool Empty() const { return m_Clips.empty(); }

 private:
  std::map<std::string, std::unique_ptr<AudioClip>, std::less<>> m_Clips;
  std::string m_CacheFolder;
};
extern AudioClips audioClips;

}  // namespace engine
