// Builds the inside of a car. The driver's eyes are placed by the windscreen, and everything else by his eyes. So the
// player sees the road, a steering wheel and two dials in every car.
#include <utility>

#include "recipes/car_maker.h"

namespace engine::recipes {

namespace {

constexpr float WheelRadius = 0.165f;
constexpr Color Plain{1, 1, 1, 1}, Charcoal{0.24f, 0.245f, 0.26f, 1}, Slate{0.43f, 0.44f, 0.47f, 1},
    Silver{0.86f, 0.87f, 0.89f, 1};

Vec3 Around(float degrees, float radius) {  // clockwise from the top, as the driver sees it
  return Vec3{std::sin(degrees * DegToRad), std::cos(degrees * DegToRad), 0} * radius;
}

}  // namespace

void CarMaker::SeatDriver() {
  Vec3& eyes = m_Car.DriversEyes;
  if (m_Recipe.Has("eyes")) {
    eyes = m_Recipe["eyes"].Triple();
    m_SeatZ = eyes.z;
    eyes = Stretched(eyes);
  } else {
    if (m_Shells.size() < 2) m_Recipe.Refuse("a car without a cabin needs \"eyes\"");
    const Shell& cabin = m_Shells[1];
    float top = 0;
    for (const Vec2& corner : m_Recipe["cuts"]["windscreen"]["at"].Points()) top = std::max(top, corner.y);
    const Vec3 foot = cabin.Wall({0, cabin.Front}, 0), head = cabin.Wall({0, cabin.Front}, top);
    m_Cowl = Stretched({0, m_Shells[0].Top(foot.z) + m_Shells[0].Crown(foot.z), foot.z});
    const Vec3 header = Stretched(head);
    m_SeatZ = std::min(head.z - 0.22f, foot.z - 0.94f / m_Stretch[2].Slope(foot.z - 0.5f));
    eyes = Stretched({-cabin.HalfWidth * 0.43f, 0, m_SeatZ});
    // The eyes are low enough for the roof to end 18 degrees above the horizon, and high enough to see over the bonnet.
    auto sink = [&] {
      const float wanted = header.y - (header.z - eyes.z) * std::tan(18 * DegToRad);
      eyes.y = std::clamp(wanted, m_Cowl.y + 0.12f, m_Cowl.y + 0.44f);
    };
    sink();
    // Under a raked windscreen the driver sits further back, to leave room for the dials.
    for (float row = 0; row < top; row += 0.05f)
      if (const Vec3 glass = Stretched(cabin.Wall({0, cabin.Front}, row)); glass.y > eyes.y - 0.24f) {
        eyes.z = std::min(eyes.z, glass.z - 0.76f);
        break;
      }
    sink();
  }
  m_Car.SteeringHub = m_Recipe.Has("hub") ? Stretched(m_Recipe["hub"].Triple()) : eyes + Vec3{0, -0.335f, 0.5f};
}

void CarMaker::Furnish() {
  if (m_Low) return;
  const bool closed = !m_Recipe.Has("eyes");
  // Seats, dials and the driver keep their size when the car is stretched.
  const auto stretch = std::exchange(m_Stretch, {});
  m_ExtraPart = "body";
  if (closed) {
    AddSeats();
    FindScreen();
    AddDashboard();
    PressUnderScreen();
    AddCeiling();
  }
  AddSteeringWheel();
  if (m_Shells.size() < 2 || closed) AddDriver();  // an open single-seater's recipe has a helmet instead
  m_Tint = Plain;
  m_Stretch = stretch;
}

void CarMaker::AddSeats() {
  const Vec3& eyes = m_Car.DriversEyes;
  int cloth = MaterialOf("seat");
  for (int row = 0; row < m_Recipe["cabin"].Int("rows", 2); ++row) {
    float z = eyes.z - 0.2f - 0.88f * float(row);
    if (z < m_Car.Cabin.Min.z + 0.5f) break;
    Ball(cloth, {-eyes.x, eyes.y - 0.48f, z}, {0.48f, 0.66f, 0.17f}, 0.45f, true);
    Ball(cloth, {-eyes.x, eyes.y - 0.08f, z - 0.03f}, {0.23f, 0.17f, 0.10f}, 0.5f, true);
  }
}

template <class Test>
std::vector<CarMaker::Corners> CarMaker::SkinWithout(std::string_view material, Test isWanted) const {
  std::vector<Corners> skin;
  for (const auto& [part, meshes] : m_Made)
    for (const auto& [number, mesh] : meshes) {
      if (const std::string& name = m_Materials[size_t(number)]; name == "inside" || name == material) continue;
      for (size_t i = 0; i < mesh.Indices.size(); i += 3) {
        Corners corners;
        for (size_t k = 0; k < 3; ++k) corners[k] = mesh.Vertices[mesh.Indices[i + k]].Position;
        if (isWanted(corners)) skin.push_back(corners);
      }
    }
  return skin;
}

void CarMaker::FindScreen() {
  const Vec3& eyes = m_Car.DriversEyes;
  m_Screen = SkinWithout("trim", [&](const Corners& corners) {
    return std::ranges::all_of(corners, [&](const Vec3& p) { return p.z > eyes.z && p.y > eyes.y - 0.6f; });
  });
}

// How far ahead the windscreen or the body stands at this place. It is infinite where there is neither.
float CarMaker::Screen(float x, float y) const {
  auto cross = [](const Vec3& a, const Vec3& b) { return a.x * b.y - a.y * b.x; };
  float nearest = INFINITY;
  for (const auto& [a, b, c] : m_Screen) {
    const Vec3 p = Vec3{x, y, 0} - a, right = b - a, up = c - a;
    const float area = cross(right, up), u = cross(p, up) / area, v = cross(right, p) / area;
    if (u >= 0 && v >= 0 && u + v <= 1) nearest = std::min(nearest, a.z + u * right.z + v * up.z);
  }
  return nearest;
}

// Pushes what lies ahead of the driver's eyes back behind the windscreen. He can't see that it is flattened there.
void CarMaker::PressUnderScreen() {
  for (const char* material : {"cabin", "dial", "seat", "needle"})
    for (Vertex& vertex : m_Made["body"][MaterialOf(material)].Vertices) {
      Vec3& place = vertex.Position;
      if (place.z > m_Car.DriversEyes.z) place.z = std::min(place.z, Screen(place.x, place.y) - 0.02f);
    }
}

void CarMaker::AddDashboard() {
  const Vec3& eyes = m_Car.DriversEyes;
  const int plastic = MaterialOf("cabin"), lit = MaterialOf("dial");
  // Under a raked windscreen the dials stand nearer to the driver.
  const float face = std::min(eyes.z + 0.68f, Screen(eyes.x - 0.137f, eyes.y - 0.237f)),
              top = std::min(eyes.y - 0.27f, m_Cowl.y + 0.14f), half = m_Car.Cabin.Max.x * 0.86f;
  const Recipe trim = m_Recipe.Has("dash") ? m_Recipe["dash"] : Recipe::Parse("{}", "dash");
  const Color skin = trim.Has("color") ? trim["color"].Color() : Slate,
              accent = trim.Has("accent") ? trim["accent"].Color() : Silver;
  auto corner = [](const Vec3& place) { return Corner{place, -Vec3::Forward, {}}; };
  // Beside the dials, the dashboard follows the windscreen round to the doors.
  const float straight = (0.16f - eyes.x) / half, bend = std::min(Screen(half, top) - 0.1f - face, 0.f);
  auto bent = [&](const Vec3& place) {
    return place + Vec3::Forward * bend * Clamp01((std::abs(place.x) / half - straight) / (1 - straight));
  };
  auto plate = [&](int material, const Color& tint, const Vec3& middle, const Vec3& up, const Vec3& across) {
    m_Tint = tint;
    Flat("body", material, bent(middle - up - across), bent(middle + up - across), bent(middle + up + across),
         bent(middle - up + across), false);
  };

  // The dashboard's section, from the driver's knees over the rounded edge to the windscreen. It gets narrower there.
  const Vec3 section[] = {{half, top - 0.42f, face + 0.1f},   {half, top - 0.16f, face},
                          {half, top - 0.145f, face - 0.01f}, {half, top - 0.04f, face},
                          {half, top, face + 0.06f},          {half * 0.7f, m_Cowl.y - 0.03f, m_Cowl.z - 0.22f}};
  const Color tints[] = {Plain, accent, skin, skin, Charcoal};
  for (size_t i = 0; i < std::size(tints); ++i) {
    m_Tint = tints[i];
    for (auto [from, to] : {std::pair(0.f, straight), {straight, 1.f}}) {
      auto at = [&](size_t point, float across) { return bent(section[point] * Vec3{across, 1, 1}); };
      Flat("body", i == 0 ? MaterialOf("seat") : plastic, at(i, from), at(i + 1, from), at(i + 1, to), at(i, to));
    }
  }

  if (!m_Recipe.Has("hub")) m_Car.SteeringHub.z = face - 0.18f;
  const Vec3 dials{eyes.x, eyes.y - 0.305f, face - 0.025f};
  m_Tint = Charcoal;
  Ball(plastic, dials + Vec3{0, 0, 0.085f}, {0.36f, 0.17f, 0.16f}, 0.45f, false);
  for (float side : {-1.f, 1.f}) {
    const Vec3 middle = dials + Vec3{side * 0.073f, 0.004f, 0};
    for (auto [radius, tint, out] :
         {std::tuple(CarShape::DialRadius, accent, 0.f), {0.057f, Color{0.07f, 0.08f, 0.1f, 1}, 0.002f}}) {
      m_Tint = tint;
      const Vec3 center = middle - Vec3::Forward * out;
      for (float angle = 0; angle < 360; angle += 22.5f)
        Triangle("body", plastic, corner(center), corner(center + Around(angle, radius)),
                 corner(center + Around(angle + 22.5f, radius)), false);
    }
    const Vec3 marks = middle - Vec3::Forward * 0.004f;
    for (float angle = -CarShape::DialEnd; angle <= CarShape::DialEnd; angle += 30)
      plate(lit, Plain, marks + Around(angle, 0.046f), Around(angle, 0.006f), Around(angle + 90, 0.0018f));
    m_Car.Dials.push_back(marks - Vec3::Forward * 0.002f);
  }
  m_Tint = Plain;
  const Vec3 hub{0, 1, 0}, foot = hub - Vec3::Up * 0.006f, tip = hub + Vec3::Up * 0.042f, across{0.002f, 0, 0};
  Flat("needle", MaterialOf("needle"), foot - across, tip - across, tip + across, foot + across, false);
  m_Car.Needle.Append(TakeMesh("needle"), -hub);

  // The radio in the middle, or a screen with a map, and air vents to both sides.
  const Vec3 radio{0, top - 0.09f, face - 0.012f};
  if (trim.Flag("screen")) {
    const Vec3 screen = radio + Vec3{0, 0.06f, -0.01f}, nearer{0, 0, -0.002f};
    plate(plastic, accent, screen, {0, 0.075f, 0}, {0.14f, 0, 0});
    plate(plastic, {0.08f, 0.14f, 0.24f, 1}, screen + nearer, {0, 0.07f, 0}, {0.135f, 0, 0});
    for (float x : {-0.06f, 0.05f})
      plate(lit, Plain, screen + nearer * 2 + Vec3::Right * x, {0.015f, 0.062f, 0}, {0.002f, 0, 0});
    plate(lit, Plain, screen + nearer * 2, {0, 0.002f, 0}, {0.125f, 0.02f, 0});
    plate(MaterialOf("needle"), Plain, screen + nearer * 3, {0, 0.009f, 0}, {0.009f, 0, 0});
  } else {
    plate(plastic, Charcoal, radio, {0, 0.045f, 0}, {0.12f, 0, 0});
    plate(lit, Plain, radio + Vec3{0, 0.014f, -0.002f}, {0, 0.007f, 0}, {0.06f, 0, 0});
  }
  for (float x : {-half + 0.11f, half * 0.4f, half - 0.11f})
    for (float y : {-0.022f, 0.f, 0.022f})
      plate(plastic, Charcoal, radio + Vec3{x, y, 0}, {0, 0.007f, 0}, {0.055f, 0, 0});
}

// Where a person with eyes at `x` sees the roof when looking up by `rise` degrees.
std::optional<Vec3> CarMaker::Ceiling(float x, float rise) const {
  const Vec3 eye{x, m_Car.DriversEyes.y, m_Car.DriversEyes.z},
      way{0, std::sin(rise * DegToRad), std::cos(rise * DegToRad)};
  std::optional<float> nearest;
  for (const auto& [a, b, c] : m_Roof) {
    if ((a.x < x && b.x < x && c.x < x) || (a.x > x && b.x > x && c.x > x)) continue;  // skips most triangles
    const Vec3 right = b - a, up = c - a, across = Cross(way, up), from = eye - a, turned = Cross(from, right);
    const float area = Dot(right, across), u = Dot(from, across) / area, v = Dot(way, turned) / area,
                distance = Dot(up, turned) / area;
    if (u >= 0 && v >= 0 && u + v <= 1 && distance > 0) nearest = std::min(distance, nearest.value_or(distance));
  }
  if (!nearest) return {};
  return eye + way * *nearest;
}

// Seams of the lining, sun visors for the driver and his passenger, and the mirror, all below the roof.
void CarMaker::AddCeiling() {
  const Vec3& eyes = m_Car.DriversEyes;
  const int plastic = MaterialOf("cabin");
  m_Roof = SkinWithout("glass", [&](const Corners& corners) {
    return std::ranges::all_of(corners, [&](const Vec3& p) { return p.y > eyes.y; }) &&
           std::ranges::any_of(corners, [&](const Vec3& p) { return p.z > eyes.z; });
  });
  auto header = [&](float x) {  // where the windscreen ends
    float rise = 2;
    for (float step : {1.f, 0.25f, 0.05f}) {
      while (rise < 40 && !Ceiling(x, rise)) rise += step;
      rise -= step;
    }
    return rise + 0.05f;
  };
  // A strip across the roof. `low` and `high` are degrees above the windscreen, `below` is the distance from the
  // lining.
  auto strip = [&](float left, float right, float low, float high, float below, const Color& tint) {
    constexpr int pieces = 6;
    std::optional<Vec3> before[2];
    m_Tint = tint;
    for (int i = 0; i <= pieces; ++i) {
      const float x = Lerp(left, right, float(i) / pieces), edge = header(x);
      std::optional<Vec3> now[2] = {Ceiling(x, edge + low), Ceiling(x, edge + high)};
      for (std::optional<Vec3>& place : now)
        if (place) place = *place - Normalized(*place - Vec3{x, eyes.y, eyes.z}) * below;
      if (before[0] && before[1] && now[0] && now[1])
        Flat("body", plastic, *before[0], *before[1], *now[1], *now[0], false);
      std::ranges::copy(now, before);
    }
  };
  const Color seam{0.5f, 0.49f, 0.48f, 1}, edge{0.42f, 0.41f, 0.41f, 1}, visor{0.76f, 0.75f, 0.73f, 1};
  const float half = m_Car.Cabin.Max.x * 0.7f;
  for (float rise : {15.f, 24.f}) strip(-half, half, rise, rise + 0.3f, 0.03f, seam);
  for (float side : {-1.f, 1.f}) {
    const float middle = side * std::abs(eyes.x);
    strip(middle - 0.17f, middle + 0.17f, 0.8f, 11.5f, 0.04f, edge);
    strip(middle - 0.165f, middle + 0.165f, 1.3f, 11, 0.045f, visor);
  }

  const std::optional<Vec3> top = Ceiling(0, header(0));
  if (!top) return;
  // The mirror is turned to the driver, and narrower at its ends.
  const Vec3 mirror = *top + Vec3{0, -0.018f, -0.12f}, across{0.1f, 0, -0.03f}, up{0, 0.024f, 0};
  auto plate = [&](int material, const Color& tint, float size, float nearer) {
    m_Tint = tint;
    auto at = [&](float x, float y) { return mirror + across * x + up * y - Vec3::Forward * nearer; };
    const float end = 1 + size / 0.1f, shoulder = end - 0.16f, high = 1 + size / 0.024f;
    const float xs[] = {-end, -shoulder, shoulder, end}, ys[] = {high * 0.5f, high, high, high * 0.5f};
    for (size_t i = 0; i < 3; ++i)
      Flat("body", material, at(xs[i], -ys[i]), at(xs[i], ys[i]), at(xs[i + 1], ys[i + 1]), at(xs[i + 1], -ys[i + 1]),
           false);
  };
  const Vec3 stem{0.008f, 0, 0}, foot = *top + Vec3{0, 0.01f, -0.03f};
  m_Tint = Charcoal;
  Flat("body", plastic, mirror - stem, foot - stem, foot + stem, mirror + stem, false);
  plate(plastic, Charcoal, 0.005f, 0.002f);
  plate(MaterialOf("chrome"), Plain, 0, 0.004f);
  m_Tint = Plain;
}

void CarMaker::AddSteeringWheel() {
  const int plastic = MaterialOf("cabin");
  const Vec3 hub{0, 1, 0};  // made at this height, since lower parts of a car are shaded darker
  m_ExtraPart = "steering wheel";
  m_Tint = Charcoal;
  std::vector<Vec3> rim;
  for (float angle = 180; angle <= 540; angle += 15) rim.push_back(hub + Around(angle, WheelRadius));
  Tube(plastic, rim, 0.015f, false);
  Ball(plastic, hub, {0.12f, 0.11f, 0.05f}, 0.6f, false);
  m_Tint = Silver;
  for (float angle : {-95.f, 95.f, 180.f})
    Tube(plastic, {hub + Around(angle, 0.04f), hub + Around(angle, WheelRadius)}, 0.011f, false);
  m_Tint = {0.95f, 0.72f, 0.15f, 1};  // the mark that shows where the top is
  Tube(plastic, {hub + Around(-3.5f, WheelRadius), hub + Around(3.5f, WheelRadius)}, 0.0165f, false);
  m_Car.SteeringWheel.Append(TakeMesh(m_ExtraPart), -hub);
}

void CarMaker::AddDriver() {
  const Vec3 &eyes = m_Car.DriversEyes, head = eyes + Vec3{0, -0.035f, -0.06f};
  const int cloth = MaterialOf("cabin");
  m_ExtraPart = "driver";
  m_Tint = {0.93f, 0.72f, 0.58f, 1};
  Ball(cloth, head, {0.16f, 0.2f, 0.18f}, 0.9f, false);
  m_Tint = {0.25f, 0.17f, 0.12f, 1};
  Ball(cloth, head + Vec3{0, 0.04f, -0.02f}, {0.175f, 0.15f, 0.19f}, 0.9f, false);
  m_Tint = {0.9f, 0.9f, 0.86f, 1};
  Ball(cloth, eyes + Vec3{0, -0.4f, -0.06f}, {0.4f, 0.52f, 0.22f}, 0.6f, false);
  for (float side : {-1.f, 1.f})
    Tube(cloth,
         {eyes + Vec3{side * 0.17f, -0.22f, -0.05f}, eyes + Vec3{side * 0.22f, -0.4f, 0.2f},
          m_Car.SteeringHub + Vec3{side * WheelRadius, 0, -0.02f}},
         0.04f, false);
  m_Car.Driver = TakeMesh(m_ExtraPart);
}

}  // namespace engine::recipes
