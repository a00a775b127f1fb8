#include "recipes/layout.h"

#include <fmt/format.h>

#include "engine/core/random.h"

namespace engine::recipes {

namespace {

class Planner {
 public:
  Planner(const TownPlan& plan, const Ground& ground, const Roads& roads)
      : m_Plan(plan), m_Ground(ground), m_Roads(roads) {}

  TownLayout Make() {
    for (const Street& street : m_Plan.Streets)
      if (street.Houses != "none")
        for (float side : {1.f, -1.f}) LineHouses(street, side);
    ClearCorners();
    for (size_t i = 0; i < m_Plan.Streets.size(); ++i) LineStreet(i);
    for (const Area& area : m_Plan.Areas) FillArea(area);
    for (const Standing& landmark : m_Plan.Landmarks) m_Layout.Things.push_back(landmark);
    PlantTrees();
    std::erase_if(m_Layout.Plants, [&](const Standing& plant) { return m_Layout.HidesLight(plant); });
    return std::move(m_Layout);
  }

 private:
  struct Size {
    float Width, Depth;
    int Floors;
    float Gap;
  };
  Size HouseSize(const std::string& style) {
    auto bays = [&](int low, int high) { return float(m_Random.Range(low, high)) * 3; };
    if (style == "old") return {bays(2, 5), bays(3, 4), m_Random.Range(2, 5), 0.05f};
    if (style == "tower") return {bays(6, 10), bays(5, 6), m_Random.Range(5, 10), m_Random.Range(7.f, 9.f)};
    if (style == "works") return {bays(9, 14), bays(7, 9), m_Random.Range(2, 4), m_Random.Range(7.f, 14.f)};
    return {bays(4, 7), bays(4, 5), m_Random.Range(3, 6), m_Random.Chance(0.7f) ? 0.05f : m_Random.Range(7.f, 9.f)};
  }

  Color WallColor(const std::string& style) {
    static const std::vector<Color> town = {
        {0.95f, 0.81f, 0.58f, 1}, {0.93f, 0.89f, 0.80f, 1}, {0.90f, 0.66f, 0.54f, 1}, {0.80f, 0.86f, 0.88f, 1},
        {0.75f, 0.82f, 0.69f, 1}, {0.96f, 0.91f, 0.77f, 1}, {0.88f, 0.76f, 0.72f, 1}, {0.70f, 0.77f, 0.82f, 1}};
    static const std::vector<Color> tower = {
        {0.90f, 0.91f, 0.90f, 1}, {0.85f, 0.81f, 0.75f, 1}, {0.79f, 0.83f, 0.85f, 1}, {0.93f, 0.87f, 0.79f, 1}};
    static const std::vector<Color> works = {
        {0.80f, 0.58f, 0.46f, 1}, {0.76f, 0.68f, 0.60f, 1}, {0.70f, 0.73f, 0.75f, 1}, {0.85f, 0.70f, 0.56f, 1}};
    return m_Random.Pick(style == "tower" ? tower : style == "works" ? works : town);
  }

  static Vec2 Forward(float yaw) { return {std::sin(yaw * DegToRad), std::cos(yaw * DegToRad)}; }
  static Vec2 Right(const Vec2& way) { return {way.y, -way.x}; }

  bool HasRoom(const House& house) const {
    Vec2 out = house.Front(), along = Right(out);
    for (int i = -2; i <= 2; ++i)
      for (int k = -2; k <= 2; ++k) {
        Vec2 p = house.At + along * ((house.Width / 2 - 0.3f) * float(i) / 2) +
                 out * ((house.Depth / 2 - 0.3f) * float(k) / 2);
        if (p.x < 4 || p.y < 4 || p.x > m_Plan.Size - 4 || p.y > m_Plan.Size - 4) return false;
        if (m_Ground.At(p) != Surface::Grass || m_Ground.LineHeight(p) > 1.5f) return false;
        if (m_Ground.Field(Surface::Water, p) > -4 || m_Plan.RailDistance(p) < 4) return false;
        for (const Area& area : m_Plan.Areas)
          if (Inside(area.Outline, p)) return false;
      }
    for (const House& other : m_Layout.Houses)
      if (Distance(other.At, house.At) < 60 && (Overlap(house, other) || Overlap(other, house))) return false;
    return true;
  }
  static bool Overlap(const House& a, const House& b) {
    Vec2 out = b.Front(), along = Right(out);
    for (int i = -3; i <= 3; ++i)
      for (int k = -3; k <= 3; ++k)
        if (a.Within(b.At + along * (b.Width / 6 * float(i)) + out * (b.Depth / 6 * float(k))) > 0.25f) return true;
    return false;
  }

  // Makes two neighbours touch, or leaves a passage for cars between them, whichever changes them less. False if
  // neither is possible.
  static bool CloseGap(House& a, House& b, float side) {
    const Vec2 toB = Right(a.Front()) * side, toA = Right(b.Front()) * -side;
    auto gap = [](const House& house, const Vec2& way, const House& next) {  // to its closest corner
      const Vec2 front = next.Front();
      return Dot(next.At - house.At, way) - house.Width / 2 - std::abs(Dot(Right(front), way)) * next.Width / 2 -
             std::abs(Dot(front, way)) * next.Depth / 2;
    };
    auto widen = [](House& house, const Vec2& way, float by) {
      house.At = house.At + way * (by / 2);
      house.Width += by;
    };
    constexpr float joint = 0.05f, slit = 1.5f, passage = 7, narrowest = 5;
    const float open = gap(a, toB, b), missing = passage - open;
    const float bend = std::abs(Dot(toA, a.Front())) * b.Depth / 2;  // how far their angle keeps the walls apart
    const float spareA = a.Width - narrowest, spare = spareA + b.Width - narrowest;
    if (missing <= 0) return true;
    if (bend < slit && (open < missing || spare < missing)) {
      widen(a, toB, (open - joint) / 2);
      widen(b, toA, gap(b, toA, a) - joint);
    } else if (spare >= missing) {
      widen(a, toB, -missing * spareA / spare);
      widen(b, toA, -missing * (1 - spareA / spare));
    } else {
      return false;
    }
    return true;
  }

  // Houses stand shoulder to shoulder along their street, fronts to the pavement.
  void LineHouses(const Street& street, float side) {
    const size_t first = m_Layout.Houses.size();
    for (float at = 4; at < street.Length - 4;) {
      Size size = HouseSize(street.Houses);
      float middle = at + size.Width / 2;
      if (middle >= street.Length) break;
      size_t i = std::min(size_t(middle / street.Length * float(street.Line.size() - 1)), street.Line.size() - 2);
      float share = middle / street.Length * float(street.Line.size() - 1) - float(i);
      Vec2 along = Normalized(street.Line[std::min(i + 2, street.Line.size() - 1)] - street.Line[i ? i - 1 : 0]);
      Vec2 out = Vec2{along.y, -along.x} * side;
      float yard = street.Houses == "old" ? 0.15f : street.Houses == "town" ? 0.1f : 3.f;
      House house{street.Houses};
      house.Width = size.Width;
      house.Depth = size.Depth;
      house.Floors = size.Floors;
      house.At = Lerp(street.Line[i], street.Line[i + 1], share) +
                 out * (street.Width / 2 + street.Pavement + yard + size.Depth / 2);
      house.Yaw = Repeat(std::atan2(-out.x, -out.y) * RadToDeg, 360);
      house.Wall = WallColor(street.Houses);
      house.Variant = m_Random.Range(0, 1000);
      if (!HasRoom(house) || (m_Layout.Houses.size() > first && !CloseGap(m_Layout.Houses.back(), house, side))) {
        at += 3;
        continue;
      }
      m_Layout.Houses.push_back(house);
      at += size.Width + size.Gap;
    }
  }

  // Takes away houses between which a car would get stuck, as happens where two rows meet.
  void ClearCorners() {
    std::vector<House>& houses = m_Layout.Houses;
    for (size_t i = houses.size(); i-- > 0;) {
      if (!m_Layout.WedgesCars(houses[i])) continue;
      houses.erase(houses.begin() + ptrdiff_t(i));
      i = houses.size();  // starts again, since its neighbours may have enough room now
    }
  }

  bool IsClear(const Vec2& p, float margin) const {
    if (p.x < 3 || p.y < 3 || p.x > m_Plan.Size - 3 || p.y > m_Plan.Size - 3) return false;
    if (m_Ground.Field(Surface::Water, p) > -margin || m_Plan.RailDistance(p) < 2.6f) return false;
    return std::ranges::none_of(m_Layout.Houses, [&](const House& house) { return house.Within(p) > -margin; });
  }

  bool NearPlace(const Vec2& p, float distance) const {  // ramps, stations and spawn points stay free
    for (const Place& place : m_Plan.Places)
      if (Distance(place.At, p) < distance) return true;
    return false;
  }

  bool MayPark(const Vec2& p) const {
    return m_Plan.RailDistance(p) > TownPlan::KeptClear && !m_Plan.IsNearJunction(p, TownPlan::KeptClear);
  }

  void Put(std::vector<Standing>& list, const char* kind, const Vec2& at, float yaw, float size = 1, int level = 0) {
    list.push_back({kind, at, Repeat(yaw, 360), size, level});
  }

  // Lamps, trees and small things along the pavements.
  void LineStreet(size_t number) {
    const Street& street = m_Plan.Streets[number];
    if (street.Surface == "gravel" || street.Width < 7) return;
    bool old = street.Surface == "cobbles";
    for (size_t i = 3; i + 3 < street.Line.size(); ++i) {
      if (!m_Roads.IsFree(number, i) || street.Covered[i] || street.Covered[std::min(i + 2, street.Line.size() - 1)] ||
          street.Covered[i - 2])
        continue;
      Vec2 along = street.Along(i), right{along.y, -along.x}, p = street.Line[i];
      float yaw = std::atan2(along.x, along.y) * RadToDeg, half = street.Halves[i];
      bool median = street.Median && half > 12.5f;
      if (median && i % 8 == 0) Put(m_Layout.Things, "double lamp", p, yaw + 90);
      if (median && i % 4 == 2) Put(m_Layout.Plants, "tree", p, float(i) * 50, 0.8f);
      float kerb = half + (old ? 0.45f : 0.75f);
      for (float side : {1.f, -1.f}) {
        Vec2 at = p + right * (kerb * side);
        if (!IsClear(at, 0.3f) || m_Ground.At(at) != Surface::Paving) continue;
        float toStreet = yaw - 90 * side;
        size_t step = i + (side > 0 ? 0 : 4);
        if (!median && step % 8 == 0) Put(m_Layout.Things, old ? "old lamp" : "lamp", at, toStreet);
        if (street.Pavement >= 3.4f && step % 4 == 3 && street.Elevations[i] < 1) {
          Put(m_Layout.Plants, "tree", p + right * ((half + 1.5f) * side), float(i * 37), m_Random.Range(0.78f, 1.05f));
          continue;
        }
        if (street.Width >= 12 && !street.IsWide() && street.Houses != "none" && i % 2 == 0 && !NearPlace(p, 16) &&
            m_Random.Chance(0.35f) && MayPark(at)) {
          static constexpr const char* kinds[] = {"parked hatch", "parked saloon", "parked estate", "parked classic",
                                                  "parked van"};
          float drift = m_Random.Range(-0.12f, 0.12f), lean = m_Random.Range(-1.5f, 1.5f);
          Put(m_Layout.Things, kinds[m_Random.Range(0, 5)], p + right * ((half - 1.25f + drift) * side),
              yaw + (side > 0 ? 0.f : 180.f) + lean);
        }
        if (street.Pavement < 3 || street.Houses == "none") continue;
        if (step % 16 == 5)
          Put(m_Layout.Things, "bench", p + right * ((half + street.Pavement - 0.6f) * side), toStreet);
        if (step % 16 == 7) Put(m_Layout.Things, "bin", at, toStreet);
        if (step % 64 == 37)
          Put(m_Layout.Things, "bus stop", p + right * ((half + street.Pavement - 1.1f) * side), toStreet);
      }
    }
    if (street.Width < 12) return;
    for (size_t i = 1; i + 1 < street.Line.size(); ++i) {  // lights where the street meets another
      bool begins = !m_Roads.IsFree(number, i - 1) && m_Roads.IsFree(number, i);
      bool ends = m_Roads.IsFree(number, i) && !m_Roads.IsFree(number, i + 1);
      if ((!begins && !ends) || street.Covered[i]) continue;
      Vec2 along = street.Along(i) * (begins ? 1.f : -1.f), right{along.y, -along.x};
      Vec2 at = street.Line[i] - right * (street.Halves[i] + 0.6f);  // traffic keeps to the right
      if (m_Ground.At(at) == Surface::Paving)
        Put(m_Layout.Things, "traffic light", at, std::atan2(along.x, along.y) * RadToDeg);
    }
  }

  void FillArea(const Area& area) {
    Vec2 low = area.Around().Min(), high = area.Around().Max(), middle = area.Around().Center();
    auto free = [&](const Vec2& p, float margin) {
      return EdgeDistance(area.Outline, p) >= margin && !NearPlace(p, 22) && m_Plan.RailDistance(p) > margin;
    };
    if (area.Kind == "yard") {
      static constexpr const char* kinds[] = {"container", "blue container", "green container", "sand container"};
      for (const Vec2& bay : ContainerBays(area)) {
        if (!free(bay, 7) || m_Random.Chance(0.35f)) continue;
        int stack = m_Random.Range(1, 4);
        for (int level = 0; level < stack; ++level)
          Put(m_Layout.Things, kinds[m_Random.Range(0, 4)], {bay.x + m_Random.Range(-0.15f, 0.15f), bay.y},
              m_Random.Range(-0.6f, 0.6f), 1, level);
      }
      Put(m_Layout.Things, "crane", {high.x - 14, low.y + 14}, 215);
    } else if (area.Kind == "square") {
      Put(m_Layout.Things, "clock tower", middle + Vec2{0, 14}, 180);
      Put(m_Layout.Things, "fountain", middle + Vec2{13, -7}, 0);
      FillSquare(area, middle);
    } else if (area.Kind == "park") {
      for (size_t number = 0; number < m_Plan.Streets.size(); ++number) {
        const Street& path = m_Plan.Streets[number];
        if (path.Surface != "gravel") continue;
        for (size_t i = 4; i < path.Line.size(); i += 9) {
          Vec2 along = path.Along(i), right{along.y, -along.x}, at = path.Line[i] + right * (path.Width / 2 + 0.9f);
          if (!Inside(area.Outline, at) || !IsClear(at, 1)) continue;
          float toPath = std::atan2(-right.x, -right.y) * RadToDeg;
          Put(m_Layout.Things, i % 2 ? "bench" : "old lamp", at, toPath);
        }
      }
    } else if (area.Kind == "parking") {
      for (float x = low.x + 30; x < high.x; x += 46)
        for (float y : {low.y + 14, high.y - 14})
          if (free({x, y}, 4)) Put(m_Layout.Things, "double lamp", {x, y}, 0);
      FillParking(area);
    } else if (area.Kind == "promenade") {
      FillPromenade(area);
    }
  }

  // Traffic goes round the middle of a square, and streets end at its sides: the market has the corners.
  void FillSquare(const Area& area, const Vec2& middle) {
    static constexpr const char* stalls[] = {"market stall", "blue market stall", "green market stall"};
    float ring = EdgeDistance(area.Outline, middle) - 8;
    int number = 0;
    for (size_t i = 0; i < area.Outline.size(); ++i) {
      Vec2 a = area.Outline[i], b = area.Outline[(i + 1) % area.Outline.size()], along = Normalized(b - a);
      Vec2 in{along.y, -along.x};
      if (Dot(middle - a, in) < 0) in = in * -1.f;
      float yaw = std::atan2(in.x, in.y) * RadToDeg, length = Distance(a, b);
      for (float at = 3; at < length - 2; at += 3.6f, ++number) {
        Vec2 p = a + along * at + in * 2.2f, q = a + along * at + in * 6.5f;
        bool lane = false;  // of a street that ends here
        for (const Street& street : m_Plan.Streets)
          for (Vec2 end : {street.Line.front(), street.Line.back()}) {
            if (EdgeDistance(area.Outline, end) < -12) continue;
            Vec2 way = middle - end;
            float t = Clamp01(Dot(p - end, way) / Dot(way, way));
            lane |= Distance(p, end + way * t) < street.Width / 2 + 3.5f;
          }
        if (lane || m_Ground.RoadDistance(p) < 2 || NearPlace(p, 7) || !IsClear(p, 0.8f)) continue;
        if (number % 4 == 0) {
          Put(m_Layout.Things, "planter", p, 0);
          Put(m_Layout.Plants, "tree", p, float(number) * 40, 0.85f);
        } else if (number % 4 == 2 && number % 3 == 0) {
          Put(m_Layout.Things, "old lamp", p, yaw);
        } else {
          Put(m_Layout.Things, stalls[number % 3], p, yaw);
        }
        if (Distance(q, middle) > ring + 6 && number % 2 == 0 && !NearPlace(q, 7))
          Put(m_Layout.Things, number % 4 ? "cafe table" : "blue cafe table", q, float(number) * 50);
      }
    }
  }

  // Cars in some bays, islands with trees between them, and things to drift around in the open middle.
  void FillParking(const Area& area) {
    static constexpr const char* kinds[] = {"parked hatch", "parked saloon", "parked estate", "parked classic",
                                            "parked van"};
    ParkingBays bays(area);
    int number = 0;
    for (const Vec2& bay : bays.Middles) {
      ++number;
      constexpr float mouth = 8;  // metres of free ground that a car needs to drive in from a street
      if (NearPlace(bay, 14) || !MayPark(bay) || m_Ground.RoadDistance(bay) < mouth) continue;
      if (number % 12 == 6) {
        Put(m_Layout.Things, "planter", bay, 0);
        Put(m_Layout.Plants, "tree", bay, float(number) * 40, 0.9f);
      } else if (m_Random.Chance(0.3f)) {
        Put(m_Layout.Things, kinds[m_Random.Range(0, 5)], bay,
            (m_Random.Chance(0.5f) ? 0.f : 180.f) + m_Random.Range(-2.f, 2.f));
      }
    }
    for (size_t i = 0; i < bays.Inner.size(); ++i)
      if (i % 20 == 10 && !NearPlace(bays.Inner[i], 18)) Put(m_Layout.Things, "double lamp", bays.Inner[i], 90);
    for (const DriftRing& ring : area.Rings) {
      Put(m_Layout.Things, "tyre island", ring.Middle, 0);
      Put(m_Layout.Things, "double lamp", ring.Middle, 90);
      for (int i = 0; i < 12; ++i) Put(m_Layout.Things, "cone", ring.Middle + Forward(float(i) * 30) * ring.Radius, 0);
    }
  }

  void FillPromenade(const Area& area) {
    Vec2 a = area.Outline[0], b = area.Outline[1];  // begins with the side along the water
    Vec2 along = Normalized(b - a), in{-along.y, along.x};
    float length = Distance(a, b), toSea = std::atan2(-in.x, -in.y) * RadToDeg;
    int number = 0;
    for (float at = 5; at < length - 3; at += 5, ++number) {
      Vec2 p = a + along * at;
      auto put = [&](const char* kind, float inland, float turn = 0) {
        Put(m_Layout.Things, kind, p + in * inland, toSea + turn);
      };
      if (number % 6 == 0) put("old lamp", 1.2f);
      if (number % 3 == 1) put("bench", 2.2f);
      if (number % 4 == 2) {
        put("planter", 7.5f);
        Put(m_Layout.Plants, "tree", p + in * 7.5f, float(number) * 40, 0.85f);
      }
      if (number % 10 == 5) put("kiosk", 8.4f);
      if (number % 10 == 6 || number % 10 == 4) put("cafe table", 6.5f, float(number) * 30);
      if (number % 12 == 9) put("flag pole", 8.8f);
      if (number % 5 == 3) put(number % 2 ? "fishing boat" : "sailing boat", -6.5f - float(number % 3), 90);
      if (number % 5 == 1) put("rowing boat", -3.2f, 80);
    }
  }

  void PlantTrees() {
    float scale = m_Plan.Size * m_Plan.Size / 1e6f;
    for (int i = 0; i < int(9500 * scale); ++i) {
      Vec2 p{m_Random.Value() * m_Plan.Size, m_Random.Value() * m_Plan.Size};
      float chance = m_Ground.LineHeight(p) > 2 ? 0.5f : 0.14f, size = m_Random.Range(0.85f, 1.5f);
      bool park = false;
      for (const Area& area : m_Plan.Areas)
        if (area.Kind == "park" && Inside(area.Outline, p)) park = true;
      if (park) chance = 0.7f;
      float turn = m_Random.Value() * 360;
      if (!m_Random.Chance(chance) || m_Ground.At(p) != Surface::Grass) continue;
      if (m_Ground.RoadDistance(p) < 4 || m_Ground.Field(Surface::Paving, p) > -1.5f ||
          m_Ground.Field(Surface::Gravel, p) > -2 || !IsClear(p, 4.5f))  // passages between houses stay free
        continue;
      bool near = false;
      for (const Standing& other : m_Layout.Plants) near |= Distance(other.At, p) < 3.6f;
      near |= NearPlace(p, 9);
      if (near) continue;
      const char* kind = m_Ground.LineHeight(p) > 12 ? "pine"
                         : m_Random.Chance(0.14f)    ? "tall"
                         : m_Random.Chance(0.2f)     ? "bush"
                                                     : "tree";
      Put(m_Layout.Plants, kind, p, turn, size);
    }
  }

  const TownPlan& m_Plan;
  const Ground& m_Ground;
  const Roads& m_Roads;
  Random m_Random{11};
  TownLayout m_Layout;
};

std::string ColorText(const Color& c) {
  uint32_t packed = PackColor(c);
  return fmt::format("#{:02x}{:02x}{:02x}", packed & 255, packed >> 8 & 255, packed >> 16 & 255);
}

}  // namespace

bool TownLayout::HidesLight(const Standing& plant) const {
  return plant.Kind != "bush" && std::ranges::any_of(Things, [&](const Standing& light) {
           if (light.Kind != "traffic light") return false;
           Vec2 facing{std::sin(light.Yaw * DegToRad), std::cos(light.Yaw * DegToRad)}, way = plant.At - light.At;
           return Dot(way, facing) > 0 && Dot(way, facing) < 24 && std::abs(way.x * facing.y - way.y * facing.x) < 3.9f;
         });
}

bool TownLayout::WedgesCars(const House& house) const {
  Vec2 out = house.Front();
  for (float wall : {house.Depth, house.Width, house.Depth, house.Width}) {
    float gap = 0;
    for (float room = CarTurns; room > 0.01f && gap < CarTurns; gap += room) {
      const Vec2 place = house.At + out * (wall / 2 + gap);
      for (const House& other : Houses)
        if (&other != &house) room = std::min(room, -other.Within(place));
    }
    if (gap > CarEnters && gap < CarTurns) return true;
    out = {out.y, -out.x};
  }
  return false;
}

TownLayout TownLayout::Generate(const TownPlan& plan, const Ground& ground, const Roads& roads) {
  return Planner(plan, ground, roads).Make();
}

TownLayout TownLayout::Read(const Recipe& recipe) {
  TownLayout layout;
  Recipe houses = recipe["houses"];
  for (size_t i = 0; i < houses.Size(); ++i) {
    Recipe item = houses[i];
    House house;
    house.Style = item[size_t(0)].Text();
    house.At = {item[1].Number(), item[2].Number()};
    house.Yaw = item[3].Number();
    house.Width = item[4].Number();
    house.Depth = item[5].Number();
    house.Floors = int(item[6].Number());
    house.Wall = item[7].Color();
    house.Variant = int(item[8].Number());
    layout.Houses.push_back(house);
  }
  layout.Plants = ReadStandings(recipe["plants"]);
  layout.Things = ReadStandings(recipe["things"]);
  return layout;
}

std::string TownLayout::Write() const {
  std::string text =
      "{ // Everything that stands in the town. Made by `preview layout` from the plan, then edited by hand.\n"
      "  // [style, x, y, heading of the front, width, depth, floors, colour, variant]\n  \"houses\": [\n";
  for (const House& h : Houses)
    text += fmt::format("    [\"{}\", {:.1f}, {:.1f}, {:.1f}, {:.1f}, {:.0f}, {}, \"{}\", {}],\n", h.Style, h.At.x,
                        h.At.y, h.Yaw, h.Width, h.Depth, h.Floors, ColorText(h.Wall), h.Variant);
  auto list = [&](const char* title, const char* name, const std::vector<Standing>& standings) {
    text += fmt::format("  ],\n  // {}\n  \"{}\": [\n", title, name);
    for (const Standing& s : standings) {
      text += fmt::format("    [\"{}\", {:.1f}, {:.1f}, {:.0f}", s.Kind, s.At.x, s.At.y, s.Yaw);
      if (s.Size != 1 || s.Level) text += fmt::format(", {:.2f}", s.Size);
      if (s.Level) text += fmt::format(", {}", s.Level);
      text += "],\n";
    }
  };
  list("[kind, x, y, heading, size]", "plants", Plants);
  list("[kind, x, y, heading, size, level in a stack]", "things", Things);
  return text + "  ]\n}\n";
}

}  // namespace engine::recipes
