#pragma once
// Pictures from web addresses: one download at a time, and each picture is kept until the program ends.
#include <map>
#include <memory>
#include <queue>

#include "engine/loop/task.h"
#include "engine/render/device.h"
#include "engine/ui/graphics.h"
#include "foundation/singletons.h"

namespace Drav {

class DownloadHandle {
 public:
  DownloadHandle(std::string link, std::string identifier) : Link(std::move(link)), Identifier(std::move(identifier)) {}
  const std::string Link, Identifier;
  const std::string& Key() const { return Identifier.empty() ? Link : Identifier; }
  engine::Event<const engine::Shared<engine::Texture>&> OnDowload;
  engine::Event<> OnError;
};

class Dowloader : public SingletoneBase<Dowloader> {
  CLASS(Dowloader, engine::Component)
 public:
  bool Logger = true;
  // Returns false for an empty link. Ask GetFromCache first: for a picture that is already here, the handle's event
  // comes before the caller can listen to it.
  static bool Download(const std::string& link, std::shared_ptr<DownloadHandle>& handle, std::string identifier = {});
  static engine::Shared<engine::Texture> GetFromCache(const std::string& identifier);  // none if it isn't here

 protected:
  void OnCreate() override;

 private:
  void Log(const std::string& message) const;
  void TryStartDownload();
  engine::Task<void> DownloadAll();
  engine::Task<void> DownloadOne(std::shared_ptr<DownloadHandle> handle);

  std::map<std::string, engine::Shared<engine::Texture>, std::less<>> m_DownloadedTextures;
  std::queue<std::shared_ptr<DownloadHandle>> m_DownloadQueue;
  bool m_Running = false;
};

struct ImageExtensions {
  // Hides the image until its picture has come; an image that is gone by then is left alone. The caller handles a
  // failed load.
  static engine::Task<void> SetSpriteTaskAsync(engine::Ref<engine::ui::Image> image,
                                               engine::Task<engine::ui::Picture> spriteTask,
                                               engine::CancelToken token = {});
};

}  // namespace Drav
