// A worker runs a second instance of this program only to make sounds (web/page/sound_maker.js). The samples go
// straight to the browser's audio and never lie in the game's memory.
#include <emscripten.h>

#include <map>
#include <stdexcept>

#include "engine/audio/clip_source.h"

// clang-format off
EM_JS(void, PageMakeClip, (int id, const char* name, const char* recipe, bool loops, int channels, double length), {
  Module.page.clips.make(id, {name: UTF8ToString(name), recipe: UTF8ToString(recipe), loops, channels, length});
});
EM_JS(void, PageForgetClip, (int id), { Module.page.clips.forget(id); });
EM_JS(void, MakerTakeChannel, (const float* samples, size_t count, int rate), {
  Module.maker.take(HEAPF32.slice(samples / 4, samples / 4 + count), rate);
});
EM_JS(void, MakerFail, (const char* why), { Module.maker.fail(UTF8ToString(why)); });
// clang-format on

namespace engine {
namespace {

int s_LastClip = 0;
std::map<int, Completion<void>> s_ClipsInMaking;
Task<void> s_SongInMaking;

// A song is released as soon as it plays, and a page has no disk to bring it back from after a pause.
struct {
  std::string Recipe;
  std::shared_ptr<ClipSamples> Samples;
} s_LastSong;

void ForgetSamples(ClipSamples* samples) {
  PageForgetClip(samples->InBrowser);
  delete samples;
}

}  // namespace

Task<std::shared_ptr<ClipSamples>> ObtainSamples(SoundPlan plan, std::string,
                                                 std::shared_ptr<const std::atomic<bool>> isNeeded) {
  if (plan.Recipe == s_LastSong.Recipe) {
    co_await NextFrame();
    co_return s_LastSong.Samples;
  }
  const bool isSong = plan.Length > ShortestSong;
  while (isSong && !s_SongInMaking.Done()) co_await NextFrame();  // a worker can't be told that it needn't begin
  if (!*isNeeded) co_return nullptr;
  const int id = ++s_LastClip;
  Task<void> made = s_ClipsInMaking[id].Get();
  if (isSong) s_SongInMaking = made;
  PageMakeClip(id, plan.Name.c_str(), plan.Recipe.c_str(), plan.Loop, plan.Channels, plan.Length);
  co_await made;
  std::shared_ptr<ClipSamples> samples(new ClipSamples{.Channels = plan.Channels, .InBrowser = id}, ForgetSamples);
  if (isSong && *isNeeded) s_LastSong = {plan.Recipe, samples};
  co_return samples;
}

extern "C" {

EMSCRIPTEN_KEEPALIVE void ClipMade(int id, const char* fault, size_t size) {
  loop.Post([done = s_ClipsInMaking.extract(id).mapped(), why = std::string(fault, size)] {
    if (why.empty())
      done.Set();
    else
      done.Fail(std::make_exception_ptr(std::runtime_error(why)));
  });
}

// In the worker.
EMSCRIPTEN_KEEPALIVE void MakeClipSamples(const char* name, size_t nameSize, const char* recipe, size_t recipeSize,
                                          bool loops, int channels, double length) {
  try {
    Sound sound = MakeSound({{name, nameSize}, {recipe, recipeSize}, loops, channels, length});
    for (const Samples& channel : sound.Channels) MakerTakeChannel(channel.data(), channel.size(), Sound::Rate);
  } catch (const std::exception& error) {
    MakerFail(error.what());
  }
}
}

}  // namespace engine
