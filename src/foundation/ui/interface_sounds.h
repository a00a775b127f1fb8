#pragma once
// Plays what the interface asks for by name: buttons, toggles, refusals, rewards. One for the whole run.
#include "engine/audio/audio.h"
#include "foundation/singletons.h"

namespace Drav {

class InterfaceSounds : public SingletoneBase<InterfaceSounds> {
  CLASS(InterfaceSounds, engine::Component)
 public:
  static void Play(const std::string& sound);  // "interface/press"

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::AudioSource> m_Source;
  std::string m_Last;
  double m_LastTime = -1;
};

}  // namespace Drav
