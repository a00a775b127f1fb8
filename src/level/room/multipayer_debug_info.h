#pragma once
// A developer's window on the connection, the lobby and the room.
#include "engine/scene/debug_window.h"
#include "foundation/singletons.h"

namespace Multiplayer::DebugScripts {

enum class DebugMode { Mini, Normal, full };  // Mini: the connection. Normal: also lobby and room. full: also players
ENUM(DebugMode, Mini, Normal, full)

class MultipayerDebugInfo : public Drav::SingletoneNulleble<MultipayerDebugInfo>, public engine::IDebugWindow {
  CLASS(MultipayerDebugInfo, engine::Component)
 public:
  static void Enable();  // from here on it survives changes of the scene
  static void DisableAndDestroy();

  std::string DebugTitle() const override { return "Network"; }
  void DrawDebug(engine::DebugGui& gui) override;

 private:
  void OnStart() override;
  bool m_ShowInStart = true;
  DebugMode m_Mode = DebugMode::full;
};

}  // namespace Multiplayer::DebugScripts
