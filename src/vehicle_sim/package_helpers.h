#pragma once
// Short helpers of the vehicle package.
#include "engine/scene/scene.h"
#include "foundation/game_settings.h"

namespace Kiv {

// A scene component that is reached through Instance. A second one removes itself.
template <class T> class Singleton : public engine::Component {
 public:
  static T* Instance() { return _Instance.get(); }  // never creates one

 protected:
  bool dontDestroyOnLoad = false;
  virtual void AwakeSingleton() {}
  void OnCreate() override {
    if (_Instance && _Instance.get() != this) return engine::world.Destroy(this);
    _Instance = static_cast<T*>(this);
    if (dontDestroyOnLoad) Object().Persist();
    AwakeSingleton();
  }

 private:
  static inline engine::Ref<T> _Instance;
};

struct MathExtentions {
  template <class N> static N Clamp(N value, N minValue, N maxValue) {
    return std::max(std::min(value, maxValue), minValue);
  }
  static float Clamp(float value) { return engine::Clamp01(value); }
  static float Abs(float value) { return std::abs(value); }
  static float AbsClamp(float value) { return std::min(std::abs(value), 1.f); }
  static int ToInt(float value) {
    return std::abs(value) < 2147483648.f ? engine::RoundToInt(value) : INT32_MIN;  // also for NaN
  }
  static uint8_t ToByte01(float value) { return uint8_t(engine::RoundToInt(engine::Clamp01(value) * 255)); }
  static int Repeat(int value, int minValue, int maxValue) {
    int64_t count = int64_t(maxValue) - minValue + 1;
    if (count <= 0) return minValue;
    int64_t over = (int64_t(value) - minValue) % count;
    return int(minValue + (over < 0 ? over + count : over));
  }
};

struct VectorExtentions {
  static engine::Vec3 ZeroHeight(const engine::Vec3& vector) { return {vector.x, 0, vector.z}; }
  // Follows a moving target evenly, whatever the frame rate; speed * time must be above 0.
  static engine::Vec3 SuperSmoothLerp(const engine::Vec3& currentPos, const engine::Vec3& targetOldPos,
                                      const engine::Vec3& targetCurrentPos, float time, float speed) {
    engine::Vec3 f = (targetCurrentPos - targetOldPos) / (speed * time);
    return targetCurrentPos - f + (currentPos - targetOldPos + f) * std::exp(-speed * time);
  }
};

struct MaskExtentions {
  static bool LayerInMask(uint32_t mask, int layer) { return mask >> (layer & 31) & 1; }
};

struct OtherExtentions {
  static void SetActive(engine::Component* obj, bool value) {
    if (obj) obj->Object().SetActive(value);
  }
  // An object on an ignored layer keeps it; its children are visited all the same.
  static void SetLayerRecursively(engine::SceneObject& obj, int layer, const std::vector<int>& ignoreLayers = {}) {
    if (std::find(ignoreLayers.begin(), ignoreLayers.end(), obj.Layer) == ignoreLayers.end()) obj.Layer = layer;
    for (auto* child = obj.FirstChild(); child; child = child->NextSibling())
      SetLayerRecursively(*child, layer, ignoreLayers);
  }
};

struct ActionExtentions {
  template <class... A>
  static void SafeInvoke(const engine::Event<A...>& action, std::type_identity_t<A>... arguments) {
    action(arguments...);
  }
};

struct ArrayExtentions {
  template <class T> static std::vector<T> Add(std::vector<T> array, T item) {
    array.push_back(std::move(item));
    return array;
  }
};

struct TransformExtensions {
  static void SetAnchoredY(auto& transform, float y) {  // of a rectangle of the interface
    transform.SetAnchoredPosition({transform.AnchoredPosition().x, y});
  }
  static bool CheckParent(const engine::SceneObject& tr, const engine::SceneObject* parent) {
    for (auto* above = tr.Parent(); above; above = above->Parent())
      if (above == parent) return true;
    return false;
  }
  template <class T> static T GetSafe(const std::vector<T>& array, int index) {
    return index >= 0 && size_t(index) < array.size() ? array[size_t(index)] : T{};
  }
  template <class T> static T* GetTopmostParentComponent(const engine::SceneObject& tr) {
    T* topmost = nullptr;
    for (auto* above = tr.Parent(); above; above = above->Parent())
      if (T* found = above->Get<T>()) topmost = found;
    return topmost;
  }
};

struct Layer {
  CLASS(Layer, void)
 public:
  int value = 0;
  operator int() const { return value; }
};

struct SceneField {  // a scene by the address that content gives it
  CLASS(SceneField, void)
 public:
  std::string SceneName;
  operator const std::string&() const { return SceneName; }
};

}  // namespace Kiv
