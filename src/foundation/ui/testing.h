#pragma once
// For tests of panels.
#include <doctest/doctest.h>

#include "engine/ui/testing.h"

namespace Drav::UI {

// An object from a template that is written in the test.
inline engine::SceneObject& MakePart(const std::string& json, engine::SceneObject* parent) {
  static int number = 0;
  std::string address = "panelTest/" + std::to_string(++number);
  engine::content.AddFile(address + ".json", "{ \"" + address + "\": " + json + " }");
  engine::SceneObject* object = engine::content.New(address, parent);
  for (auto& problem : engine::content.Problems()) MESSAGE(problem.Text());
  REQUIRE(object);
  return *object;
}

}  // namespace Drav::UI
