#pragma once
// Where game code reports what players do. Nothing is delivered: the sinks below stand ready for the day when it is.
#include <map>
#include <string>
#include <vector>

#include "engine/scene/scene.h"

namespace Kelto::Statwell {

using TextMap = std::map<std::string, std::string>;

class StatwellParameter {
  CLASS(StatwellParameter, void)
 public:
  std::string key, value;
};
enum class EventSendLimit : int32_t { None = 0, PerSession = 1, PerSceneSession = 2, OnceEver = 3 };
ENUM(EventSendLimit, None, PerSession, PerSceneSession, OnceEver)

class IStatwellProvider {
 public:
  virtual ~IStatwellProvider() = default;
  virtual void Init() = 0;
  virtual void SendEvent(const std::string& eventName, const TextMap& parameters) = 0;
  virtual void SetUserAttribute(const std::string& name, const std::string& value) = 0;
  virtual void SetUserAttributes(const TextMap& attributes) = 0;
};

class RavletStatwellProvider final : public IStatwellProvider {  // to the bridge; tells it about the device
 public:
  void Init() override;
  void SendEvent(const std::string& eventName, const TextMap& parameters) override;
  void SetUserAttribute(const std::string& name, const std::string& value) override;
  void SetUserAttributes(const TextMap& attributes) override;
};
class StatwellProviderEditor final : public IStatwellProvider {  // to the log
 public:
  void Init() override {}
  void SendEvent(const std::string& eventName, const TextMap& parameters) override;
  void SetUserAttribute(const std::string& name, const std::string& value) override;
  void SetUserAttributes(const TextMap& attributes) override;
};
class YandexStatwellProvider final : public IStatwellProvider {  // a portal that wants none
 public:
  void Init() override {}
  void SendEvent(const std::string&, const TextMap&) override {}
  void SetUserAttribute(const std::string&, const std::string&) override {}
  void SetUserAttributes(const TextMap&) override {}
};

class StatwellSender {
 public:
  static void Init();  // once; later calls change nothing
  static void SendEvent(const std::string& eventName, EventSendLimit sendLimit = EventSendLimit::None) {}
  static void SendEvent(const std::string& eventName, const TextMap& parameters) {}
  static void SendEvent(const std::string& eventName, EventSendLimit sendLimit, const TextMap& parameters) {}
  static void SendEventParams(const std::string& eventName, const std::vector<StatwellParameter>& parameters) {}
  static void SendEventParams(const std::string& eventName, EventSendLimit sendLimit,
                              const std::vector<StatwellParameter>& parameters) {}
  static void SetUserAttribute(const std::string& name, const std::string& value) {}
  static void SetUserAttributes(const TextMap& attributes) {}

  // The rules of the limits, for whoever will deliver.
  struct EventLimits {
    bool CanSendEvent(const std::string& eventName, EventSendLimit sendLimit, const std::string& scene) const;
    void AddEventToLimits(const std::string& eventName, EventSendLimit sendLimit, const std::string& scene);

   private:
    struct EventLimitContainer {
      EventSendLimit sendLimit;
      std::string sceneName;
    };
    std::map<std::string, EventLimitContainer> _eventLimits;
  };

 private:
  static inline std::vector<std::unique_ptr<IStatwellProvider>> _providers;
};

// Reports an event when its scene begins.
class SceneEventSender : public engine::Component {
  CLASS(SceneEventSender, engine::Component)
 protected:
  void OnCreate() override;

 private:
  EventSendLimit _sendLimit = EventSendLimit::None;
  std::string _eventName;
  std::vector<StatwellParameter> _parameters;
};

}  // namespace Kelto::Statwell

namespace Drav {
using Kelto::Statwell::EventSendLimit;
using Kelto::Statwell::StatwellSender;
}  // namespace Drav
