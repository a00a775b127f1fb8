#pragma once
// What start-up, loading and settings need of the subsystems that stand above this folder. The client connects them
// when it starts (client/connect_services.cpp), tests put in what they watch. As they stand, everything is there and
// quiet.
#include <ctime>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/loop/task.h"

namespace Drav {

struct AppServices {
  // Platform
  std::function<bool()> IsPlatformReady = [] { return true; };
  std::function<void()> InitializePlatform = [] {};
  std::function<engine::Task<void>()> AuthorizeUser = [] { return engine::Task<void>(); };
  std::function<bool()> IsAuthorized = [] { return false; };                     // else the player is a guest
  std::function<std::string()> PlatformLanguage = [] { return std::string(); };  // its name in English
  std::function<void()> InitializeRateUs = [] {};
  std::function<void()> MarkGameReady = [] {}, MarkGameplayStart = [] {}, MarkGameplayStop = [] {};
  // Ends when the advertisement is closed, or at once when none can be shown.
  std::function<engine::Task<void>(std::string placement)> ShowInterstitial = [](std::string) {
    return engine::Task<void>();
  };

  // The region's game server
  std::function<engine::Task<bool>(std::string url, int timeout)> Ping = [](std::string, int) -> engine::Task<bool> {
    co_return true;
  };
  std::function<engine::Task<std::optional<int64_t>>()> AskServerTime = []() -> engine::Task<std::optional<int64_t>> {
    co_return std::time(nullptr);
  };

  // Identity, chat and rooms
  std::function<engine::Task<void>()> InitializeIdentity = [] { return engine::Task<void>(); };
  std::function<engine::Task<void>(float timeout)> ConnectChat = [](float) { return engine::Task<void>(); };
  std::function<void()> LeaveLocalChatRoom = [] {};  // and tell the chat that the player is in the garage
  std::function<bool()> IsNetworkConnected = [] { return false; };

  // Interface
  std::function<engine::Task<void>()> PrepareTexts = [] { return engine::Task<void>(); };  // fonts and text settings
  // One message with one button; `onPressed` runs when the player has pressed it.
  std::function<void(std::string text, std::string button, std::function<void()> onPressed)> ShowInformation =
      [](std::string, std::string, std::function<void()>) {};
  std::function<void(std::string text, float seconds)> ShowToast = [](std::string, float) {};
  std::function<void()> RemoveBootScreen = [] {};
  std::function<std::string()> CommunityLink = [] { return std::string(); };

  std::function<void()> OpenShop = [] {};
  std::function<std::vector<std::string>()> VehicleIds = [] { return std::vector<std::string>(); };  // the catalogue
  std::function<void(int money, int crystals)> ShowReward = [](int, int) {};  // credited when the player takes it

  // Level
  std::function<void()> LeaveLevel = [] {};  // for the garage
  // How far the mouse or a finger turns the driver's camera; nullptr outside of levels.
  std::function<float*(bool vertical)> CameraSensitivity = [](bool) { return nullptr; };

  // Garage
  engine::Event<>* UserVehicleInitialized = nullptr;  // it has set up the player's car
};
inline AppServices services;

}  // namespace Drav
