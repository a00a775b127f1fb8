#pragma once
// Turns a list of decals into the picture that lies over a car's paint. What is transparent in it shows the paint.
//
// The picture holds the five sides of a car, each stretched to its field. A decal's size is in metres, so that it looks
// the same on all sides. It shows only on the side that its middle lies on.
#include <memory>

#include "engine/render/device.h"
#include "engine/scene/content.h"
#include "engine/ui/values.h"
#include "records/decal_data.h"

namespace Kelto::LiveryCreatorSystem {

class LiveryDecalConfig;
class LiveryPainterManager;

struct DecalSprite {
  engine::Shared<engine::Texture> Texture;  // for painters; premultiplied
  engine::ui::Picture Picture;              // for the interface
};

class LiveryPainterConfig : public engine::Asset {
  CLASS(LiveryPainterConfig, engine::Asset)
 public:
  int TextureWidth() const { return std::max(_textureWidth, 64); }
  int TextureHeight() const { return std::max(_textureHeight, 64); }

 private:
  int _textureWidth = 1024, _textureHeight = 1024;
};

class LiveryPainter : public engine::Component {
  CLASS(LiveryPainter, engine::Component)
 public:
  void Init(LiveryPainterManager& manager);
  bool IsInited() const;
  bool IsRendering() const { return _isRendering; }
  bool HasDirtyDecals() const;
  std::vector<DecalData> GetDecalDatas() const;

 protected:
  struct DecalInstance {
    DecalData decalData;
    const LiveryDecalConfig* decalConfig = nullptr;  // whose picture `sprite` is, or will be
    engine::Shared<engine::Texture> sprite;
    bool isDirty = true;  // its picture is still on the way
  };

  void OnLateUpdate() override { Render(); }
  LiveryPainterManager& Manager() const { return *_manager; }

  // The render texture follows every change at the end of its frame. `paintedSize`: the body in metres.
  void EnableRender(const engine::Vec3& paintedSize, bool halfSize = false);
  void DisableRender() { _isRendering = false; }    // it keeps its last picture
  engine::Shared<engine::Texture> CreateTexture();  // gives the picture away as it is now; none before EnableRender
  void Clear();

  void SetDecals(const std::vector<DecalData>& decals);
  void AddDecal(const DecalData& decal);
  DecalData AddDecal(const LiveryDecalConfig& decalConfig, engine::Vec2 uvPosition, const engine::Vec3& hitLocalPoint,
                     const engine::Vec3& hitLocalPointNormal);
  void RemoveDecal(size_t index);
  void ClearDecals();
  void ApplyDecal(const std::shared_ptr<DecalInstance>& decalInstance) { ApplyDecalAsync(decalInstance).Detach(); }

  engine::Shared<engine::RenderTarget> _renderTexture;
  std::vector<std::shared_ptr<DecalInstance>> _decalInstances;  // later ones cover earlier ones

 private:
  engine::Task<void> ApplyDecalAsync(std::shared_ptr<DecalInstance> decalInstance);
  void Render();
  void Draw(const DecalInstance& decalInstance);

  engine::Ref<LiveryPainterConfig> _config;
  engine::Ref<LiveryPainterManager> _manager;
  engine::Shared<engine::Shader> _shader;
  engine::Vec3 _paintedSize;
  bool _isRendering = false, _isChanged = false;
};

}  // namespace Kelto::LiveryCreatorSystem
