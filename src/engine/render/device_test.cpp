#include "engine/render/device.h"

#include <doctest/doctest.h>

#include "engine/render/testing.h"

using namespace engine;

TEST_CASE("a batch of coloured and textured triangles is drawn offscreen, read back and written") {
  REQUIRE(StartOffscreen(320, 180));
  struct Vertex {
    Vec2 Position, Uv;
    uint32_t Color;
  };
  auto shader = Shader::Create("test", R"(
    layout(location=0) in vec2 aPosition; layout(location=1) in vec2 aUv; layout(location=2) in vec4 aColor;
    uniform vec4 uSize; out vec2 vUv; out vec4 vColor;
    void main() {
      vUv = aUv; vColor = vec4(aColor.rgb * aColor.a, aColor.a);
      gl_Position = vec4(aPosition / uSize.xy * 2.0 - 1.0, 0.0, 1.0);
    })",
                               R"(
    uniform sampler2D uTexture; in vec2 vUv; in vec4 vColor; out vec4 oColor;
    void main() { oColor = texture(uTexture, vUv) * vColor; })");
  const uint32_t pixels[] = {0xff0000ff, 0xff00ff00};  // red above green
  auto texture = Texture::Create(1, 2, pixels, {.Smooth = false});
  auto geometry = Geometry::Create({{0, 2}, {1, 2}, {2, 4, true}}, true);
  Vertex vertices[] = {
      {{20, 20}, {0, 0}, ~0u}, {{100, 20}, {1, 0}, ~0u}, {{100, 100}, {1, 1}, ~0u}, {{20, 100}, {0, 1}, ~0u}};
  const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
  geometry->SetVertices(vertices, sizeof vertices);
  geometry->SetIndices(indices);

  RenderTarget& screen = device.Screen();
  screen.Clear({0, 0, 1, 1});
  shader->Set("uSize", Vec4{320, 180});
  shader->SetTexture("uTexture", *texture);
  device.Draw(*shader, *geometry, {.Blend = Blend::Premultiplied, .Scissor = Rect{0, 0, 90, 180}}, 0, 6);
  screen.Resolve();

  Image image = screen.Read();
  CHECK(image.Pixel(50, 30) == Color{1, 0, 0, 1});
  CHECK(image.Pixel(50, 90) == Color{0, 1, 0, 1});
  CHECK(image.Pixel(95, 30) == Color{0, 0, 1, 1});  // cut off
  CHECK(image.Pixel(50, 150) == Color{0, 0, 1, 1});
  CHECK(SavePng("build/pictures/device.png", image));
  CHECK(LoadImage("build/pictures/device.png").Pixels == image.Pixels);
}

TEST_CASE("broken pictures are refused with a reason") {
  LogCapture log;
  CHECK(DecodeImage("no picture", "sign.png").Empty());
  CHECK(log.Contains("sign.png"));
}
