#pragma once
// The version that a client adds to the name of its lobby, so that only clients of the same version meet.
#include "engine/scene/content.h"

namespace Drav::Multiplayer::Client::Configs {

class MainConfig : public engine::Asset {
  CLASS(MainConfig, engine::Asset)
 public:
  const std::string& AppVersion() const { return m_AppVersion; }

 private:
  std::string m_AppVersion = "0.1";
};

}  // namespace Drav::Multiplayer::Client::Configs
