#include "customisation/livery/one_shot_livery_painter.h"

#include <algorithm>

#include "app/data_transfer.h"
#include "customisation/livery/livery_painter_manager.h"
#include "records/decal_data_utility.h"

namespace Kelto::LiveryCreatorSystem {

using namespace engine;

DESCRIBE(OneShotLiveryPainter) { FIELDS(_cacheSize, _destroyCachedTextures); }

void OneShotLiveryPainter::OnDestroy() {
  if (_destroyCachedTextures) ClearTextureCache();
}

Task<Shared<Texture>> OneShotLiveryPainter::CreateTexture(std::vector<DecalData> decals, Vec3 paintedSize,
                                                          CancelToken token, bool halfSize) {
  if (decals.empty()) {
    LogError("Error Create Texture!!! Decals is Null or Empty!!!");
    co_return {};
  }
  token.ThrowIfCancelled();
  for (DecalData& decal : decals) DecalDataUtility::SetPlace(decal, {decal.uvPosX, decal.uvPosY}, {}, {});
  LiveryTask task{{DecalDataUtility::GetHash(decals), std::move(decals), paintedSize, halfSize}, token, {}};
  if (Shared<Texture> known = TryGetCachedTexture(task.key)) co_return known;
  _queueTasks.push_back(task);
  if (_worker.Done()) _worker = CreateTexturesFromQueueAsync();
  co_return co_await task.tcs.Get().With(token);
}

Task<void> OneShotLiveryPainter::CreateTexturesFromQueueAsync() {
  co_await Until([this] { return IsInited(); });
  while (!_queueTasks.empty()) {
    LiveryTask task = std::move(_queueTasks.front());
    _queueTasks.pop_front();
    // Two cars may have asked for the same before the first one got it.
    Shared<Texture> texture = TryGetCachedTexture(task.key);
    const bool paints = !texture && !task.token.Cancelled();
    if (paints) texture = co_await CreateTextureAsync(task);
    task.tcs.Set(texture);
    if (paints) co_await NextFrame();
  }
  if (Drav::DataTransfer::CurrentMode() == Drav::SceneMode::Multiplayer) Manager().ForgetSprites();
}

Task<Shared<Texture>> OneShotLiveryPainter::CreateTextureAsync(LiveryTask task) {
  SetDecals(task.key.decals);
  co_await Until([&] { return !HasDirtyDecals() || task.token.Cancelled(); });
  Shared<Texture> texture;
  if (!task.token.Cancelled()) {
    EnableRender(task.key.paintedSize, task.key.halfSize);
    texture = LiveryPainter::CreateTexture();
    DisableRender();
    StoreCachedTexture(task.key, texture);
  }
  Clear();
  co_return texture;
}

// ---- The cache ----

std::vector<OneShotLiveryPainter::CacheEntry>& OneShotLiveryPainter::Cache() {
  static auto* cache = new std::vector<CacheEntry>;  // never destroyed: the graphics card is gone by then
  return *cache;
}

Shared<Texture> OneShotLiveryPainter::TryGetCachedTexture(const LiveryKey& key) {
  auto found = std::ranges::find(Cache(), key, &CacheEntry::key);
  if (found == Cache().end()) return {};
  std::rotate(found, found + 1, Cache().end());
  return Cache().back().texture;
}

void OneShotLiveryPainter::StoreCachedTexture(const LiveryKey& key, const Shared<Texture>& texture) {
  Cache().push_back({key, texture});
  while (int(Cache().size()) > std::max(_cacheSize, 1)) Cache().erase(Cache().begin());
}

}  // namespace Kelto::LiveryCreatorSystem
