#include "engine/input/input.h"

#include <doctest/doctest.h>

using namespace engine;
using Happened = InputEvent::Kind;

TEST_CASE("keys count in the frame that they change in, and push smoothed axes") {
  Input hands;
  hands.Feed({.What = Happened::KeyDown, .Key = Key::D});
  hands.BeginFrame(0.1f);
  CHECK(hands.Pressed(Key::D));
  CHECK(hands.Axis("Horizontal") == doctest::Approx(0.3f));
  CHECK(hands.AxisRaw("Horizontal") == 1);
  hands.BeginFrame(0.1f);
  CHECK(hands.Held(Key::D));
  CHECK(!hands.Pressed(Key::D));
  hands.Feed({.What = Happened::KeyUp, .Key = Key::D});
  hands.Feed({.What = Happened::KeyDown, .Key = Key::Left});  // starts from zero
  hands.BeginFrame(0.1f);
  CHECK(hands.Released(Key::D));
  CHECK(hands.Axis("Horizontal") == doctest::Approx(-0.3f));
  hands.Feed({.What = Happened::FocusLost});
  hands.BeginFrame(0.1f);
  CHECK(!hands.Held(Key::Left));
  CHECK(hands.Axis("Nothing") == 0);

  // Down and up between two frames
  hands.Feed({.What = Happened::KeyDown, .Key = Key::R});
  hands.Feed({.What = Happened::KeyUp, .Key = Key::R});
  hands.BeginFrame(0.1f);
  CHECK((hands.Pressed(Key::R) && hands.Released(Key::R) && !hands.Held(Key::R)));
}

TEST_CASE("the mouse acts as a finger, and the first finger as the mouse") {
  Input hands;
  hands.MouseIsFinger = true;
  hands.Feed({.What = Happened::ButtonDown, .Position = {10, 20}});
  hands.BeginFrame(0.1f);
  REQUIRE(hands.Touches().size() == 1);
  CHECK(hands.Touches()[0].Phase == TouchPhase::Began);
  hands.Feed({.What = Happened::Move, .Position = {15, 20}});
  hands.BeginFrame(0.1f);
  CHECK(hands.Touches()[0].Delta == Vec2{5, 0});
  hands.Feed({.What = Happened::ButtonUp, .Position = {15, 20}});
  hands.BeginFrame(0.1f);
  CHECK(hands.Touches()[0].Phase == TouchPhase::Ended);
  hands.BeginFrame(0.1f);
  CHECK(hands.Touches().empty());

  for (int finger : {4, 7})
    hands.Feed({.What = Happened::Touch, .Button = finger, .Phase = TouchPhase::Began, .Position = {float(finger), 1}});
  hands.BeginFrame(0.1f);
  CHECK(hands.Touches().size() == 2);
  CHECK(hands.ButtonPressed(0));
  CHECK(hands.Pointer() == Vec2{4, 1});
}
