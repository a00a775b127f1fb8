#pragma once
// Debug windows of the platform's services.
#include "engine/scene/debug_window.h"
#include "platform/web_audio.h"

namespace Drav {

// Ready, but no scene has it yet.
class RemoteConfigDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(RemoteConfigDebugWindow, engine::Component)
 public:
  std::string DebugTitle() const override { return "RemoteConfig"; }
  void DrawDebug(engine::DebugGui& gui) override;

 protected:
  void OnCreate() override;

 private:
  bool m_LogEnabled = true;
  std::string key = "key", defaultValue = "value", value = "not received";
};

// Ready, but no scene has it yet.
class YandexAuthorizationDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(YandexAuthorizationDebugWindow, engine::Component)
 public:
  std::string DebugTitle() const override { return "Authorization"; }
  void DrawDebug(engine::DebugGui& gui) override;
};

class YandexMuteDebugWindow : public engine::Component, public engine::IDebugWindow {
  CLASS(YandexMuteDebugWindow, engine::Component)
 public:
  std::string DebugTitle() const override { return "YaMute"; }
  void DrawDebug(engine::DebugGui& gui) override;

 private:
  bool appFocus = true;
};

// Ready, but no scene has it yet.
class WebAudioSourceDebug : public engine::Component, public engine::IDebugWindow {  // inspects and drives one source
  CLASS(WebAudioSourceDebug, engine::Component)
 public:
  std::string DebugTitle() const override { return Object().Name; }
  void DrawDebug(engine::DebugGui& gui) override;

 protected:
  void OnCreate() override;

 private:
  engine::Ref<Web::Audio::WebAudioSource> m_WebAudioSourse;
};

}  // namespace Drav
