#pragma once
// How a recipe becomes a car, for the files car*.cpp only: shells are laid out as faces (car_skin.cpp), cut into
// panels, turned into meshes (car_mesh.cpp), and get what hangs on them (car_extras.cpp) and what stands in them
// (car_cabin.cpp). car.cpp runs the whole.
#include <array>
#include <functional>
#include <map>
#include <optional>

#include "recipes/car.h"
#include "recipes/car_shell.h"

namespace engine::recipes {

struct Corner {
  Vec3 Place, Normal;
  Vec3 Plan;  // x on the outline, row, z on the outline; the cabin's panels are cut by these
};
struct Face {
  std::vector<Corner> Corners;
  int Cell, Shell, Part, Material;
};

// Works over the six coordinates of a corner. What lies inside is positive.
struct Plane {
  std::array<float, 6> Factors{};
  float Constant = 0;
  float operator()(const Corner& c) const {
    return Factors[0] * c.Place.x + Factors[1] * c.Place.y + Factors[2] * c.Place.z + Factors[3] * c.Plan.x +
           Factors[4] * c.Plan.y + Factors[5] * c.Plan.z + Constant;
  }
};

// A place in eighths of a millimetre, so that faces recognise the corners that they share.
struct Spot {
  int X, Y, Z;
  explicit Spot(const Vec3& p)
      : X(int(std::lround(p.x * 8000))), Y(int(std::lround(p.y * 8000))), Z(int(std::lround(p.z * 8000))) {}
  friend auto operator<=>(const Spot&, const Spot&) = default;
};
struct SpotHash {
  size_t operator()(const Spot& s) const {
    return size_t(s.X) * 73856093u ^ size_t(s.Y) * 19349663u ^ size_t(s.Z) * 83492791u;
  }
};

// Stretches a car along one axis. Some sections grow or shrink, and what lies beyond them moves along.
class Stretch {
 public:
  void Add(float from, float to, float more) {
    if (more != 0 && to > from) m_Pieces.push_back({from, to, more});
  }
  float Shift = 0;
  float operator()(float at) const {
    float moved = at + Shift;
    for (const Piece& piece : m_Pieces) moved += Clamp01((at - piece.From) / (piece.To - piece.From)) * piece.More;
    return moved;
  }
  float Slope(float at) const {
    float slope = 1;
    for (const Piece& piece : m_Pieces)
      if (at > piece.From && at < piece.To) slope += piece.More / (piece.To - piece.From);
    return std::max(slope, 0.05f);
  }

 private:
  struct Piece {
    float From, To, More;
  };
  std::vector<Piece> m_Pieces;
};

constexpr int Unchanged = -1, TakeAway = -2;  // stand in for the number of a part or material
// The numbers of the shells. The inner one shows through gaps and where panels are lost.
constexpr int Body = 0, Cabin = 1, Inner = 2;

class CarMaker {
 public:
  CarMaker(const Recipe& recipe, CarDetail detail)
      : m_Recipe(recipe), m_Low(detail != CarDetail::Full), m_Hint(detail == CarDetail::Hint) {}
  CarShape Make();

 private:
  struct Part {
    std::string Name;
    float Gap = 0;  // metres that it steps back from its neighbours
    Vec3 Push;      // recess
    float Floor = NAN;
    std::string Walls = "trim";  // the material left and right of a recess
    bool OnMiddle = false;       // false: the car has one on each side
  };

  void ReadWheels();
  void ReadStretch();
  void AddShell(const Shell& shell, int number, const std::vector<float>& rows, const std::string& material);
  void OpenArches();
  void OpenCabin();
  void CutPanels();
  void CutOne(const std::string& name, const Recipe& cut);
  void Cut(const std::vector<Plane>& planes, const std::function<bool(const Face&)>& wanted, int part, int material);

  void Rejoin();
  void Stitch();
  void EmitFaces();
  void AddWheelHouses();
  void SeatDriver();
  void Furnish();
  void AddSeats();
  using Corners = std::array<Vec3, 3>;
  template <class Test> std::vector<Corners> SkinWithout(std::string_view material, Test isWanted) const;
  void FindScreen();
  float Screen(float x, float y) const;
  std::optional<Vec3> Ceiling(float x, float rise) const;
  void AddCeiling();
  void AddDashboard();
  void PressUnderScreen();
  void AddSteeringWheel();
  void AddDriver();
  void AddReversingLamps();
  void FindPlaces();
  void AddExtras();
  void AddBand(const std::string& material, const Recipe& band);
  float SurfaceAt(float height, bool front) const;

  MeshData TakeMesh(const std::string& part);
  int MaterialOf(const std::string& name);
  int PartNamed(const std::string& name) const;
  Vec3 Stretched(const Vec3& place) const;
  Vec3 StretchedNormal(const Corner& corner) const;
  float OverlayHeight() const;
  enum class View { Flank, Top, Nose, Tail };
  static View ViewOf(const Vec3& normal, float row);
  Vec2 OverlayPlace(const Vec3& place, View view) const;
  void Triangle(const std::string& part, int material, const Corner& a, const Corner& b, const Corner& c,
                bool mirror = true, bool sided = false, float dark = 1, std::optional<View> view = {});
  void Flat(const std::string& part, int material, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d,
            bool mirror = true, float dark = 1);
  void Box(int material, const Vec3& center, const Vec3& size, float taper, bool mirror);
  void Ball(int material, const Vec3& center, const Vec3& size, float square, bool mirror);
  void Tube(int material, const std::vector<Vec3>& path, float radius, bool mirror);

  const Recipe& m_Recipe;
  bool m_Low, m_Hint;
  CarShape m_Car;
  float m_ArchRadius = 0.32f;  // of the wheels that the arches are cut for
  std::array<Stretch, 3> m_Stretch;
  std::vector<Shell> m_Shells;
  std::vector<Face> m_Faces;
  std::vector<Part> m_Parts{{"body", 0.0035f}, {"body", 0}};  // skin, and floor with inner skin
  std::vector<std::string> m_Materials;
  std::vector<View> m_Cells;                              // which view of the livery paints each face of a shell
  std::map<std::string, std::map<int, MeshData>> m_Made;  // by part and material
  std::string m_ExtraPart = "body";
  Color m_Tint{1, 1, 1, 1};       // the colour of what is being added
  float m_SeatZ = 0;              // of the driver's eyes, before the stretch
  Vec3 m_Cowl;                    // the foot of the windscreen
  std::vector<Corners> m_Roof;    // triangles of the skin above the driver's eyes, without glass
  std::vector<Corners> m_Screen;  // triangles of the skin ahead of the driver, from his knees up
};

}  // namespace engine::recipes
