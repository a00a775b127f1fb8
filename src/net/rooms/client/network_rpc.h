#pragma once
// Functions of components that other clients may call. Nothing else can be reached by name:
//   static const NetworkRPC s_Kick("RpcKick", &RoomPlayerKicker::RpcKick);
// Arguments must be of the parameters' types; a number also fits an enumeration of its width, null fits anything, and a
// function with one array of values takes all arguments.
#include "engine/scene/scene.h"
#include "net/wire/network_stream.h"

namespace Drav::Multiplayer::Client::Rpc {

using Nox::Serialization::Value;

class NetworkRPC {
 public:
  template <class C, class... P> NetworkRPC(const char* name, void (C::*method)(P...)) : m_Name(name), m_Next(s_First) {
    m_Cast = [](engine::Component& component) { return dynamic_cast<C*>(&component) != nullptr; };
    m_Call = [method](engine::Component& component, const std::vector<Value>& arguments) {
      return Call(dynamic_cast<C&>(component), method, arguments, std::index_sequence_for<P...>());
    };
    s_First = this;
  }

  // Calls every fitting function of that name on these components. Answers how many fitted, how many have the name, and
  // whether any class of components has it.
  struct Result {
    int Called = 0, Named = 0;
    bool IsKnown = false;
  };
  static Result Invoke(const std::vector<engine::Component*>& components, std::string_view name,
                       const std::vector<Value>& arguments);

 private:
  template <class T> static bool CheckTypeMatch(const Value& value) {
    if constexpr (std::is_same_v<T, Value>)
      return true;
    else if constexpr (std::is_enum_v<T>)
      return value.IsNull() || value.Is<T>() || value.Is<std::underlying_type_t<T>>();
    else
      return value.IsNull() || value.Is<T>();
  }
  template <class T> static T Convert(const Value& value) {
    if constexpr (std::is_same_v<T, Value>)
      return value;
    else if (const T* typed = value.If<T>())
      return Common::NetworkValidator::Sanitize(*typed);
    if constexpr (std::is_enum_v<T>)
      if (auto* number = value.If<std::underlying_type_t<T>>()) return T(*number);
    return T{};
  }
  template <class C, class... P, size_t... I>
  static bool Call(C& component, void (C::*method)(P...), const std::vector<Value>& arguments,
                   std::index_sequence<I...>) {
    if constexpr (sizeof...(P) == 1 && (std::is_same_v<std::decay_t<P>, std::vector<Value>> && ...)) {
      if (arguments.empty()) return false;
      bool isArray = arguments.size() == 1 && arguments[0].Is<std::vector<Value>>();
      (component.*method)(isArray ? arguments[0].As<std::vector<Value>>() : arguments);
      return true;
    } else {
      if (arguments.size() != sizeof...(P) || !(CheckTypeMatch<std::decay_t<P>>(arguments[I]) && ...)) return false;
      (component.*method)(Convert<std::decay_t<P>>(arguments[I])...);
      return true;
    }
  }

  const char* m_Name;
  bool (*m_Cast)(engine::Component&);
  std::function<bool(engine::Component&, const std::vector<Value>&)> m_Call;
  const NetworkRPC* m_Next;
  static inline const NetworkRPC* s_First = nullptr;
};

}  // namespace Drav::Multiplayer::Client::Rpc

namespace Drav::Multiplayer::Client {
using Rpc::NetworkRPC;
}
