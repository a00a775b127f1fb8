#pragma once
// Moves parts of the driving panel away while an event's panels are shown. This is for layouts where they would
// overlap; the present one has room for both.
#include "foundation/ui/layout_helpers.h"

namespace Drav::Multiplayer::Client::GameEvents {

// Ready, but no scene has it yet.
class GameEventsMainPanelFix : public engine::Component {
  CLASS(GameEventsMainPanelFix, engine::Component)
 public:
  struct UiElement {
    CLASS(UiElement, void)
    engine::Ref<engine::ui::RectTransform> RectTransform;  // none: it is skipped
    Kelto::Utils::PlatformRectAdjuster::RectData DefaultData, TargetData;
    void Apply() const;
    void Restore() const;
  };

 private:
  void OnCreate() override;
  const std::vector<UiElement>& CurrentDataElements() const;
  void OnEvetnStarted();
  void OnEvetnEnded();

  std::vector<UiElement> m_PCDataElements, m_MobileDataElements;
};

}  // namespace Drav::Multiplayer::Client::GameEvents
