#pragma once
// The version that keeps clients of different kinds in lobbies of their own.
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
