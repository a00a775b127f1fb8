#pragma once
// Where game code reports what players do. Nothing is delivered: the sinks (statwell_providers.h) stand ready for
// the day when it is.
#include <map>
#include <string>
#include <vector>

#include "engine/scene/scene.h"
#include "engine/types/json.h"

namespace Kelto::Statwell {

using TextMap = std::map<std::string, std::string>;
using ValueMap = engine::JsonValue;  // a record of texts, numbers and flags, in their order; null is none
class IStatwellProvider;

class StatwellParameter {
  CLASS(StatwellParameter, void)
 public:
  std::string key, value;
};
enum class EventSendLimit : int32_t { None = 0, PerSession = 1, PerSceneSession = 2, OnceEver = 3 };
ENUM(EventSendLimit, None, PerSession, PerSceneSession, OnceEver)

class StatwellSender {
 public:
  static void Init();  // once; later calls change nothing
  static void SendEvent(const std::string& eventName, EventSendLimit sendLimit = EventSendLimit::None) {}
  static void SendEvent(const std::string& eventName, const TextMap& parameters) {}
  static void SendEvent(const std::string& eventName, EventSendLimit sendLimit, const TextMap& parameters) {}
  static void SendEventParams(const std::string& eventName, const std::vector<StatwellParameter>& parameters) {}
  static void SendEventParams(const std::string& eventName, EventSendLimit sendLimit,
                              const std::vector<StatwellParameter>& parameters) {}
  static void SendEventObjects(const std::string& eventName, const ValueMap& parameters) {}
  static void SendEventObjects(const std::string& eventName, EventSendLimit sendLimit, const ValueMap& parameters) {}
  static void SetUserAttribute(const std::string& name, const std::string& value) {}
  static void SetUserAttributes(const ValueMap& attributes) {}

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
  static std::vector<std::unique_ptr<IStatwellProvider>> _providers;
};

struct StatwellUtils {
  static ValueMap ToObjectDictionary(const TextMap& stringDictionary);  // none for an empty one
  static TextMap ToStringDictionary(const ValueMap& objectDictionary);
  static std::string ToText(const engine::JsonValue& value);  // flags are "True" and "False", null is ""
};

// Reports an event when its scene begins.
// Ready, but no scene has it yet.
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
