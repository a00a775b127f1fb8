#pragma once
// Debug windows of the application: what the next scene will know, and how the content stands.
#include "engine/scene/debug_window.h"
#include "foundation/singletons.h"

namespace Drav::SceneManagment {

class DataTransferDebug : public SingletoneNulleble<DataTransferDebug>, public engine::IDebugWindow {
  CLASS(DataTransferDebug, engine::Component)
 public:
  std::string DebugTitle() const override { return "DataTransferDebug"; }
  void DrawDebug(engine::DebugGui& gui) override;

 protected:
  void OnCreate() override {
    if (!RemoveIfSurplus()) SetDontDestroyOnLoad();
  }
};

}  // namespace Drav::SceneManagment

namespace AssetsContent::Debug {

// Ready, but no scene has it yet.
class ContentManagerDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(ContentManagerDebugWindow, engine::Component)
 public:
  std::string DebugTitle() const override { return "ContentManager"; }
  void DrawDebug(engine::DebugGui& gui) override;

 protected:
  void OnCreate() override;

 private:
  bool m_LogEnabled = true;
};

}  // namespace AssetsContent::Debug
