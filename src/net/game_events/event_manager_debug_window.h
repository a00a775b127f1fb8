#pragma once
// A developer's window on the events of one room, with buttons that skip its phases. The dedicated server has no screen
// and makes none; it is for a game that runs a server itself.
#include "engine/scene/debug_window.h"
#include "engine/scene/scene.h"
#include "net/game_events/event_manager.h"

namespace Drav::Multiplayer::Server::Debug {

class EventManagerDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(EventManagerDebugWindow, engine::Component)
 public:
  static EventManagerDebugWindow& Create(GameEvents::EventManager& eventManager);  // it survives changes of the scene
  void Dispose() { engine::world.Destroy(&Object()); }
  void ResetRect() { m_Placed = false; }  // back to the upper left corner

  std::string DebugTitle() const override { return "EventManager Debug"; }
  void DrawDebug(engine::DebugGui& gui) override;

  engine::Ref<GameEvents::EventManager> EventManager;

 private:
  void DrawFacts(engine::DebugGui& gui) const;
  void DrawButtons(engine::DebugGui& gui);
  bool m_Placed = false;
};

}  // namespace Drav::Multiplayer::Server::Debug
