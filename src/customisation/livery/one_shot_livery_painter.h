#pragma once
// Paints the liveries of all cars that aren't being edited, one in a frame. Cars that look alike share a picture.
#include <deque>

#include "customisation/livery/livery_painter.h"
#include "vehicle/livery_target.h"

namespace Kelto::LiveryCreatorSystem {

class OneShotLiveryPainter : public LiveryPainter, public ILiveryTextures {
  CLASS(OneShotLiveryPainter, LiveryPainter)
 public:
  engine::Task<engine::Shared<engine::Texture>> CreateTexture(std::vector<DecalData> decals, engine::Vec3 paintedSize,
                                                              engine::CancelToken token,
                                                              bool halfSize = false) override;
  int QueueCount() const { return int(_queueTasks.size()); }
  static void ClearTextureCache() { Cache().clear(); }  // cars keep the picture that they show

 private:
  struct LiveryKey {
    int32_t hash;
    std::vector<DecalData> decals;  // what is seen of them: two liveries may hash alike
    engine::Vec3 paintedSize;
    bool halfSize;
    friend bool operator==(const LiveryKey&, const LiveryKey&) = default;
  };
  struct LiveryTask {
    LiveryKey key;
    engine::CancelToken token;
    engine::Completion<engine::Shared<engine::Texture>> tcs;
  };
  struct CacheEntry {
    LiveryKey key;
    engine::Shared<engine::Texture> texture;
  };

  void OnDestroy() override;
  engine::Task<void> CreateTexturesFromQueueAsync();
  engine::Task<engine::Shared<engine::Texture>> CreateTextureAsync(LiveryTask task);
  static std::vector<CacheEntry>& Cache();  // outlives scenes; the least recently used first
  static engine::Shared<engine::Texture> TryGetCachedTexture(const LiveryKey& key);
  void StoreCachedTexture(const LiveryKey& key, const engine::Shared<engine::Texture>& texture);

  int _cacheSize = 10;
  bool _destroyCachedTextures = false;  // with this painter
  std::deque<LiveryTask> _queueTasks;
  engine::Task<void> _worker;
};

}  // namespace Kelto::LiveryCreatorSystem
