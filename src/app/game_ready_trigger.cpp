#include "app/entry_point.h"

namespace Drav::InitializeManagment {

// Only marks a scene. It is ready from the start, and logs an error when something initializes it.
// Ready, but no scene has it yet.
class GameReadyTrigger : public engine::Component, public IInitializable {
  CLASS(GameReadyTrigger, engine::Component)
 public:
  void Initialize() override { engine::LogError("[GameReadyTrigger] This method should not be called"); }
  bool IsInitialized() const override { return true; }
};
DESCRIBE(GameReadyTrigger) {}

}  // namespace Drav::InitializeManagment
