/*
 * Fetches textures from links one at a time and keeps each success in a map by key. Download
 * answers from that map or queues a handle, and TryStartDownload starts DownloadAll unless it is
 * already running. That loop drains the queue through DownloadOne, and results reach the caller
 * through the handle's events. The component may go away during a fetch, so the coroutines test a
 * Ref to it before they touch members again.
 */
#include "foundation/ui/downloads.h"

#include <fmt/format.h>

#include "engine/net/http_client.h"

namespace Drav {

DESCRIBE(Dowloader) { FIELDS(Logger); }

void Dowloader::OnCreate() {
  if (!RemoveIfSurplus()) SetDontDestroyOnLoad();
}

void Dowloader::Log(const std::string& message) const {
  if (Logger) engine::LogInfo("Dowloader: {}", message);
}

bool Dowloader::Download(const std::string& link, std::shared_ptr<DownloadHandle>& handle, std::string identifier) {
  Dowloader& self = Instance();
  self.Log("Downloader: Try download: " + link);
  handle = nullptr;
  if (link.empty()) return false;
  // The link then serves as the cache key, so GetFromCache has to be asked with the full link.
  if (identifier.empty()) identifier = link;
  handle = std::make_shared<DownloadHandle>(link, std::move(identifier));
  if (auto known = self.m_DownloadedTextures.find(handle->Identifier); known != self.m_DownloadedTextures.end()) {
    handle->OnDowload(known->second);
    self.Log("Downloader: Try download cancel, already downloaded: " + link);
    return true;
  }
  self.m_DownloadQueue.push(handle);
  self.Log(fmt::format("Downloader: Add to queue: {}, Queue size: {}", link, self.m_DownloadQueue.size()));
  // If a loop is already running this starts nothing; that loop finds the new handle when it next
  // tests the queue.
  self.TryStartDownload();
  return true;
}

engine::Shared<engine::Texture> Dowloader::GetFromCache(const std::string& identifier) {
  Dowloader& self = Instance();
  // An empty identifier can't match: Download refuses empty links and replaces an empty identifier
  // by the link, so no key is empty.
  auto known = self.m_DownloadedTextures.find(identifier);
  if (identifier.empty())
    self.Log("Downloader: Get from cache fail, identifier is null or empty: ");
  else if (known == self.m_DownloadedTextures.end())
    self.Log("Downloader: Get from cache fail: " + identifier);
  else
    self.Log("Downloader: Get from cache: " + identifier);
  return known == self.m_DownloadedTextures.end() ? engine::Shared<engine::Texture>() : known->second;
}

void Dowloader::TryStartDownload() {
  Log(fmt::format("Downloader: Try start download, Queue size: {}", m_DownloadQueue.size()));
  if (m_Running) return;
  Log(fmt::format("Downloader: Start download, Queue size: {}", m_DownloadQueue.size()));
  DownloadAll().Detach();
}

engine::Task<void> Dowloader::DownloadAll() {
  // Set before the first wait, so that a Download made during a fetch only adds to the queue and
  // no second loop starts.
  m_Running = true;
  engine::Ref<Dowloader> self = this;
  // The order of the tests matters: after a wait the component may be gone, and then its queue
  // must not be read.
  while (self && !m_DownloadQueue.empty()) {
    // Taken out before the pop, so the handle lives on through the fetch even if the caller has
    // let go of it.
    std::shared_ptr<DownloadHandle> handle = m_DownloadQueue.front();
    m_DownloadQueue.pop();
    // The same key may have been queued twice before its first fetch ended. The later handle is
    // skipped here, and neither of its events fires.
    if (!m_DownloadedTextures.contains(handle->Key())) co_await DownloadOne(handle);
  }
  if (!self) co_return;
  m_Running = false;
  Log(fmt::format("Downloader: End download, Queue size: {}, cache size: {}", m_DownloadQueue.size(),
                  m_DownloadedTextures.size()));
}

engine::Task<void> Dowloader::DownloadOne(std::shared_ptr<DownloadHandle> handle) {
  engine::Ref<Dowloader> self = this;
  Log("Downloader: Download: " + handle->Link);
  engine::HttpAnswer answer = co_await engine::Fetch({.Url = handle->Link});
  if (!self) co_return;
  // Failures are not cached, so a later Download of the same link asks the server again.
  if (answer.Result != engine::HttpResult::Success) {
    handle->OnError();
    Log(fmt::format("Downloader: Download failed: {}, error: {}, result: {}", handle->Link, answer.Error,
                    engine::EnumText(answer.Result)));
    co_return;
  }
  engine::Image image = engine::DecodeImage(answer.Body, handle->Link);
  if (image.Empty()) {
    handle->OnError();
    Log("Downloader: Download failed: " + handle->Link + ", texture null");
    co_return;
  }
  Log("Downloader: Download success: " + handle->Link);
  Log(fmt::format("Downloader: Download success: {}, added to cache, cache size: {}", handle->Link,
                  m_DownloadedTextures.size()));
  // Stored before the event fires, so a listener can already find the texture with GetFromCache.
  auto texture = m_DownloadedTextures[handle->Key()] = engine::Texture::Create(image);
  handle->OnDowload(texture);
}

engine::Task<void> ImageExtensions::SetSpriteTaskAsync(engine::Ref<engine::ui::Image> image,
                                                       engine::Task<engine::ui::Picture> spriteTask,
                                                       engine::CancelToken token) {
  if (token.Cancelled() || !image) co_return;
  image->SetEnabled(false);
  engine::ui::Picture picture = co_await spriteTask;
  // Tested again, because the image may have gone or the token been cancelled during the wait.
  if (token.Cancelled() || !image) co_return;
  image->Show(picture);
  // An empty picture leaves the image hidden.
  image->SetEnabled(bool(picture));
}

}  // namespace Drav
