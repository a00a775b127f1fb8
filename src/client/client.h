#pragma once
// The whole client: opens the window, sound and files, connects the subsystems with each other, loads the boot scene
// and runs the frames.
#include <memory>
#include <string>

namespace Drav {

class Client {
 public:
  Client();
  ~Client();
  std::string Start();  // returns the reason for a failure, in words for the player; "" on success
  bool Frame();         // returns false when the game is over
  void Quit();          // saves everything

 private:
  struct Parts;
  std::unique_ptr<Parts> m_Parts;
};

}  // namespace Drav
