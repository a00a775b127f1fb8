#pragma once
// The sinks of the game's analytics. One more, over the chat, stands in social/.
#include "platform/statwell.h"

namespace Kelto::Statwell {

class IStatwellProvider {
 public:
  virtual ~IStatwellProvider() = default;
  virtual void Init() = 0;
  virtual void SendEvent(const std::string& eventName, const ValueMap& parameters) = 0;
  virtual void SetUserAttribute(const std::string& name, const std::string& value) = 0;
  virtual void SetUserAttributes(const ValueMap& attributes) = 0;
};

class RavletStatwellProvider final : public IStatwellProvider {  // to the bridge; tells it about the device
 public:
  void Init() override;
  void SendEvent(const std::string& eventName, const ValueMap& parameters) override;
  void SetUserAttribute(const std::string& name, const std::string& value) override;
  void SetUserAttributes(const ValueMap& attributes) override;
};

class StatwellProviderEditor final : public IStatwellProvider {  // to the log
 public:
  bool _logEnabled = true;
  void Init() override {}
  void SendEvent(const std::string& eventName, const ValueMap& parameters) override;
  void SetUserAttribute(const std::string& name, const std::string& value) override;
  void SetUserAttributes(const ValueMap& attributes) override;
};

class YandexStatwellProvider final : public IStatwellProvider {  // a portal that wants none
 public:
  void Init() override {}
  void SendEvent(const std::string&, const ValueMap&) override {}
  void SetUserAttribute(const std::string&, const std::string&) override {}
  void SetUserAttributes(const ValueMap&) override {}
};

}  // namespace Kelto::Statwell
