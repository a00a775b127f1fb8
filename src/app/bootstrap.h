#pragma once
// The client's start, from a bare engine to the garage with the player's car: platform, content, sign-in, remote
// configuration, region, server time, saved data, chat, garage. Where the player can do something about a failure, a
// dialog says so and tries again when its button is pressed. The log tells how long each step took.
#include "engine/scene/scene.h"

namespace Drav::Boot {

class Bootstrap {
 public:
  static void Initialize();
  static void StartLoading();  // the second half, from remote configuration on
  // Starts the client again in the middle of the game, and reads the saves anew. If a level is loading, this waits for
  // it: the loader would take the boot scene for a failure, and go to the garage. Ends when the boot scene is there.
  static engine::Task<void> Restart();
  // The text that asks whether this server belongs to the same person as the one that it claims to be.
  static std::string NewAddressQuestion();

  // How many seconds a short step may take before the player is asked to try again. Tests shorten it.
  static inline float Patience = 20;
  static void Reset();  // as before the start

 private:
  static engine::Task<void> InitializeAsync();
  static engine::Task<void> ContentIntialize();
  static engine::Task<void> PreloadDependecies();
  static engine::Task<void> LoadDependecies(std::string label);
  static engine::Task<void> StartLoadingAsync();
  static void LoadingAsAuthorizedUser();
  static void LoadingAsGuest();
  static engine::Task<void> AskToSynchronizeAgain();
  static engine::Task<void> LoadGame();
  static engine::Task<void> LoadGarageScene();
  static void BackgroundLoadAssets();
  static void VehicleProtoformsLoadedHadnler();
  static void UserVehicleInitializedHadnler();
  static engine::Task<void> ShowInformation(std::string termTitle, std::string termDescription);

  static inline bool m_LoadAssetsInProgress = false, m_PrelaodCompleted = false;
};

// Starts the sequence in the boot scene's first frame.
class BootstrapRunner : public engine::Component {
  CLASS(BootstrapRunner, engine::Component)
 protected:
  void OnStart() override { Bootstrap::Initialize(); }
};

}  // namespace Drav::Boot
