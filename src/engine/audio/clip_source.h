#pragma once
// Where the samples of a clip come from without holding up a frame: natively from the disk cache or a worker thread, in
// a page from a worker of the browser.
#include "engine/audio/clip.h"

namespace engine {

// Throws what MakeSound does. None: they were no longer needed when their turn came.
Task<std::shared_ptr<ClipSamples>> ObtainSamples(SoundPlan plan, std::string cacheFolder,
                                                 std::shared_ptr<const std::atomic<bool>> isNeeded);

}  // namespace engine
