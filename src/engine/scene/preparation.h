#pragma once
// For a component whose OnCreate would take long. While its scene is loaded it is asked for one small step after
// another, spread over frames: it has its fields then, but isn't in the world yet. Where it is created in another way,
// nobody asks, and OnCreate has to do what is left.

namespace engine {

class IPrepared {
 public:
  virtual ~IPrepared() = default;
  virtual float PrepareSome() = 0;  // the share that is done; 1 ends it
};

}  // namespace engine
