#pragma once
// The client as a whole: opens what the machine offers, connects the subsystems with each other, loads the boot scene
// and turns frames.
#include <memory>
#include <string>

namespace Drav {

class Client {
 public:
  Client();
  ~Client();
  std::string Start();  // why it can't run, in words for a player; "" on success
  bool Frame();         // false: it is over
  void Quit();          // lets everybody save

 private:
  struct Parts;
  std::unique_ptr<Parts> m_Parts;
};

}  // namespace Drav
