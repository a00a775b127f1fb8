#pragma once
// The outside functions that start-up, loading and settings call. Tests replace them with their own. The hooks point to
// higher floors, and client/connect_*.cpp fills them.
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/hook.h"
#include "engine/loop/task.h"

namespace Drav {

struct AppServices {
  AppServices();

  // Platform
  std::function<bool()> IsPlatformReady;
  std::function<void()> InitializePlatform;
  std::function<engine::Task<void>()> AuthorizeUser;
  std::function<bool()> IsAuthorized;             // else the player is a guest
  std::function<std::string()> PlatformLanguage;  // its name in English
  std::function<void()> InitializeRateUs;
  std::function<void()> MarkGameReady, MarkGameplayStart, MarkGameplayStop;
  // Ends when the advertisement is closed, or at once when none can be shown.
  std::function<engine::Task<void>(std::string placement)> ShowInterstitial;

  // The region's game server
  std::function<engine::Task<bool>(std::string url, int timeout)> Ping;
  std::function<engine::Task<std::optional<int64_t>>()> AskServerTime;
  std::function<engine::Task<void>()> InitializeIdentity;
  std::function<bool()> IsNetworkConnected;
  std::function<bool()> IsOutdated;  // there is a newer version of the game

  // Interface
  std::function<engine::Task<void>()> PrepareTexts;  // fonts and text settings
  // One message with one button; `onPressed` runs when the player has pressed it.
  std::function<void(std::string text, std::string button, std::function<void()> onPressed)> ShowInformation;
  std::function<void(std::string text, float seconds)> ShowToast;
  std::function<void()> RemoveBootScreen;

  // Chat
  static inline engine::Hook<engine::Task<void>(float timeout)> ConnectChat{"AppServices::ConnectChat"};
  // Also tells the chat that the player is in the garage.
  static inline engine::Hook<void()> LeaveLocalChatRoom{"AppServices::LeaveLocalChatRoom"};

  // Garage and shop
  static inline engine::Hook<std::string()> CommunityLink{"AppServices::CommunityLink"};
  static inline engine::Hook<void()> OpenShop{"AppServices::OpenShop"};
  static inline engine::Hook<std::vector<std::string>()> VehicleIds{"AppServices::VehicleIds"};  // the catalogue
  // Credited when the player takes it.
  static inline engine::Hook<void(int money, int crystals)> ShowReward{"AppServices::ShowReward"};
  // Calls the handler whenever the garage has set up the player's car.
  static inline engine::Hook<engine::Connection(void (*handler)())> UserVehicleInitialized{
      "AppServices::UserVehicleInitialized"};

  // Level
  static inline engine::Hook<void()> LeaveLevel{"AppServices::LeaveLevel"};  // for the garage
  // How far the mouse or a finger turns the driver's camera; nullptr outside of levels.
  static inline engine::Hook<float*(bool vertical)> CameraSensitivity{"AppServices::CameraSensitivity"};
};
inline AppServices services;

}  // namespace Drav
