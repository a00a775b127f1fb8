// The time of a physics step per car, beside the same scene with Bullet's own ray-cast vehicle: 2,000 boxes, a ground
// of 50,000 triangles, and cars of ten colliders that drive about.
#include <btBulletDynamicsCommon.h>
#include <fmt/core.h>

#include <ctime>

#include "engine/core/random.h"
#include "engine/physics/wheel_collider.h"

using namespace engine;

namespace {

// 158 cells a side with two triangles each make 49,928 triangles.
constexpr int Cells = 158, Boxes = 2000, Steps = 300, WarmUp = 100;
constexpr float Side = 1000, StepTime = 0.02f;

// Gives the ground its shape and also the height at which boxes and cars are placed, so both
// agree. It stays within 1.65 of zero.
float HeightAt(float x, float z) {
  return 1.5f * std::sin(x * 0.02f) * std::cos(z * 0.017f) + 0.15f * std::sin(x * 0.11f + z * 0.07f);
}
// Time of this thread alone; what other threads do isn't counted.
double Microseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e6 + double(now.tv_nsec) * 1e-3;
}

struct Place {
  Vec3 Position;
  float Turn;
  Vec3 Size;
};
// The same seed gives the same places, so Ours and Bullets get equal scenes: 5 for the boxes, 9
// for the cars. Asking for more places only adds to the end of the list. Positions stay within 450
// of the middle, inside the ground's 500.
std::vector<Place> Places(uint64_t seed, int count) {
  Random dice(seed);
  std::vector<Place> places;
  for (int i = 0; i < count; ++i) {
    float x = dice.Range(-450.f, 450.f), z = dice.Range(-450.f, 450.f);
    Vec3 size{dice.Range(0.6f, 4.f), dice.Range(0.6f, 4.f), dice.Range(0.6f, 4.f)};
    places.push_back({{x, HeightAt(x, z), z}, dice.Range(0.f, 360.f), size});
  }
  return places;
}
void MakeTriangles(std::vector<Vec3>& vertices, std::vector<uint32_t>& indices) {
  for (int i = 0; i <= Cells; ++i)
    for (int j = 0; j <= Cells; ++j) {
      float x = (float(i) / Cells - 0.5f) * Side, z = (float(j) / Cells - 0.5f) * Side;
      vertices.push_back({x, HeightAt(x, z), z});
    }
  for (int i = 0; i < Cells; ++i)
    for (int j = 0; j < Cells; ++j) {
      // `a` is the vertex at (i, j), `b` the next along z, `c` the next along x and `d` the one
      // across. For i = 1 and j = 2 they are 161, 162, 320 and 321, as a row has 159 vertices.
      // Both triangles are wound the same way, so their normals agree.
      uint32_t a = uint32_t(i * (Cells + 1) + j), b = a + 1, c = a + Cells + 1, d = c + 1;
      indices.insert(indices.end(), {a, b, c, b, d, c});
    }
}
// The ten solids of a car: body, cabin and small parts.
void EachPart(auto add) {
  add(Vec3{0, 0.55f, 0}, Vec3{1.7f, 0.5f, 4.2f});
  add(Vec3{0, 1.05f, -0.2f}, Vec3{1.4f, 0.6f, 2});
  // Eight small parts, with even ones at the left and odd ones at the right, from z = -0.9 to
  // 2.25.
  for (int i = 2; i < 10; ++i) add(Vec3{i % 2 ? 0.8f : -0.8f, 0.6f, -1.8f + 0.45f * float(i)}, Vec3{0.2f, 0.3f, 0.6f});
}

// Builds the scene in the shared world, lets it settle, and returns the mean microseconds of a
// step for all cars together. The world is quit at the end, so that the next call can build its
// own.
double Ours(int cars, bool parked, int fixedCars = 0) {
  std::vector<Vec3> vertices;
  std::vector<uint32_t> indices;
  MakeTriangles(vertices, indices);
  world.Create("ground").Add<MeshCollider>().SetMesh(std::make_shared<CollisionMesh>(vertices, indices));
  for (const Place& place : Places(5, Boxes)) {
    SceneObject& object = world.Create("box");
    // The centre is raised by 0.4 of the height, not by half, so a tenth of the box is below the
    // ground's height there: a box 2 high reaches 0.2 down. Bullets does the same.
    object.SetPose(place.Position + Vec3::Up * (place.Size.y * 0.4f), Quat::Euler(0, place.Turn, 0));
    object.Add<BoxCollider>([&](BoxCollider& box) { box.Size = place.Size; });
  }
  for (const Place& place : Places(7, fixedCars)) {  // as a room has them at the kerb, a little sunk into the street
    SceneObject& object = world.Create("fixed car");
    object.SetPose(place.Position - Vec3::Up * 0.2f, Quat::Euler(0, place.Turn, 0));
    object.Add<RigidBody>().SetKinematic(true);
    EachPart([&](const Vec3& center, const Vec3& size) {
      BoxCollider& box = object.Add<BoxCollider>();
      box.Center = center;
      box.Size = size;
    });
  }
  std::vector<RigidBody*> bodies;
  for (const Place& place : Places(9, cars)) {
    SceneObject& object = world.Create("car");
    // Cars start one unit up and drop to the ground during the steps that aren't counted.
    object.SetPose(place.Position + Vec3::Up, Quat::Euler(0, place.Turn, 0));
    bodies.push_back(&object.Add<RigidBody>([](RigidBody& body) {
      body.SetMass(1300);
      body.SetDamping(0.05f, 0.05f);
      body.SetCenterOfMass({0, 0.45f, 0.05f});
      body.SetInertiaBox({1.7f, 1.2f, 4.2f});
    }));
    EachPart([&](const Vec3& center, const Vec3& size) {
      object.Add<BoxCollider>([&](BoxCollider& box) { box.Center = center, box.Size = size, box.Friction = 0.3f; });
    });
    for (int i = 0; i < 4; ++i) {
      SceneObject& wheel = world.Create("wheel", &object);
      // Wheels 0 and 1 are in front, 2 and 3 behind, and odd ones are at positive x. The loop
      // below steers the first two and drives the others, so it relies on this order.
      wheel.SetLocalPosition({i % 2 ? 0.78f : -0.78f, 0.43f, i < 2 ? 1.35f : -1.3f});
      wheel.Add<WheelCollider>();
    }
  }
  double time = 0;
  // Parked cars get 400 steps, 8 seconds, to come to rest; moving ones need just 100 to be under
  // way.
  int settle = parked ? 400 : WarmUp;
  for (int step = 0; step < settle + Steps; ++step) {
    // The clock also covers the setting of the wheels, as it does in Bullets.
    double start = Microseconds();
    for (size_t i = 0; i < bodies.size(); ++i)
      for (size_t w = 0; w < 4; ++w) {
        WheelCollider& wheel = *bodies[i]->Wheels()[w];
        if (parked)
          wheel.BrakeTorque = 3000;
        else if (w < 2)
          wheel.SteerAngle = std::sin(float(step) * 0.01f + float(i)) * 8;
        else
          wheel.MotorTorque = 500;
      }
    physics.Step(StepTime);
    if (step >= settle) time += Microseconds() - start;
  }
  world.Quit();
  return time / Steps;
}

// The same ground, boxes and cars built directly in Bullet, with its ray-cast vehicle in place of
// our wheels. The result is again the mean of a step for all cars.
double Bullets(int cars) {
  btDefaultCollisionConfiguration configuration;
  btCollisionDispatcher dispatcher(&configuration);
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld bullet(&dispatcher, &broadphase, &solver, &configuration);
  // Spares Bullet from renewing the bounds of the resting bodies at every step, which would add
  // the 2,000 boxes to its time.
  bullet.setForceUpdateAllAabbs(false);
  auto vector = [](const Vec3& v) { return btVector3(v.x, v.y, v.z); };
  auto turned = [](float degrees) { return btQuaternion(btVector3(0, 1, 0), degrees * DegToRad); };

  std::vector<Vec3> vertices;
  std::vector<uint32_t> indices;
  MakeTriangles(vertices, indices);
  // Bullet reads these arrays in place and doesn't copy them, so `vertices` and `indices` must
  // live as long as the shape. 12 bytes are the three indices of a triangle.
  btTriangleIndexVertexArray triangles(int(indices.size() / 3), reinterpret_cast<int*>(indices.data()), 12,
                                       int(vertices.size()), &vertices[0].x, sizeof(Vec3));
  btBvhTriangleMeshShape ground(&triangles, true);
  // Bullet keeps only bare pointers to shapes and bodies, so these lists own them.
  std::vector<std::unique_ptr<btCollisionShape>> shapes;
  std::vector<std::unique_ptr<btRigidBody>> bodies;
  // A mass of 0 makes a body that never moves. As there is no motion state, the starting place
  // comes from m_startWorldTransform.
  auto addBody = [&](float mass, btCollisionShape* shape, const btTransform& place, const btVector3& inertia) {
    btRigidBody::btRigidBodyConstructionInfo info(mass, nullptr, shape, inertia);
    info.m_startWorldTransform = place;
    info.m_friction = 0.5f;
    bodies.push_back(std::make_unique<btRigidBody>(info));
    bullet.addRigidBody(bodies.back().get());
    return bodies.back().get();
  };
  addBody(0, &ground, btTransform::getIdentity(), {0, 0, 0});
  for (const Place& place : Places(5, Boxes)) {
    shapes.push_back(std::make_unique<btBoxShape>(vector(place.Size * 0.5f)));
    addBody(0, shapes.back().get(),
            btTransform(turned(place.Turn), vector(place.Position + Vec3::Up * (place.Size.y * 0.4f))), {0, 0, 0});
  }
  btRaycastVehicle::btVehicleTuning tuning;
  std::vector<std::unique_ptr<btDefaultVehicleRaycaster>> rays;
  std::vector<std::unique_ptr<btRaycastVehicle>> vehicles;
  // In Bullet a body's origin is its centre of mass. So parts and wheels are shifted by this much,
  // and the body is placed 0.45 higher: 1.45 instead of 1, and wheels at -0.02 instead of 0.43.
  const Vec3 center{0, 0.45f, 0.05f};
  for (const Place& place : Places(9, cars)) {
    auto compound = std::make_unique<btCompoundShape>();
    EachPart([&](const Vec3& at, const Vec3& size) {
      shapes.push_back(std::make_unique<btBoxShape>(vector(size * 0.5f)));
      compound->addChildShape(btTransform(btQuaternion::getIdentity(), vector(at - center)), shapes.back().get());
    });
    // The inertia is that of the box given to SetInertiaBox in Ours: about x it is 1300 / 12 *
    // (1.2² + 4.2²) = 2067.
    btRigidBody* body =
        addBody(1300, compound.get(), btTransform(turned(place.Turn), vector(place.Position + Vec3::Up * 1.45f)),
                {2067, 2224, 468});
    shapes.push_back(std::move(compound));
    // Keeps the car from being put to sleep, when it would cost less than a car that drives.
    body->setActivationState(DISABLE_DEACTIVATION);
    rays.push_back(std::make_unique<btDefaultVehicleRaycaster>(&bullet));
    vehicles.push_back(std::make_unique<btRaycastVehicle>(tuning, body, rays.back().get()));
    btRaycastVehicle& vehicle = *vehicles.back();
    // Right, up and forward are the axes x, y and z.
    vehicle.setCoordinateSystem(0, 1, 2);
    for (int i = 0; i < 4; ++i) {
      btVector3 at(i % 2 ? 0.78f : -0.78f, -0.02f, (i < 2 ? 1.35f : -1.3f) - 0.05f);
      btWheelInfo& wheel = vehicle.addWheel(at, {0, -1, 0}, {-1, 0, 0}, 0.1f, 0.33f, tuning, i < 2);
      wheel.m_suspensionStiffness = 28;
      wheel.m_wheelsDampingCompression = wheel.m_wheelsDampingRelaxation = 3;
      wheel.m_frictionSlip = 1.2f;
      wheel.m_rollInfluence = 0.3f;
    }
    // From here on the world updates the vehicle within its own step, so the rays are part of the
    // measured time.
    bullet.addVehicle(&vehicle);
  }
  double time = 0;
  for (int step = 0; step < WarmUp + Steps; ++step) {
    double start = Microseconds();
    for (size_t i = 0; i < vehicles.size(); ++i)
      for (int w = 0; w < 2; ++w) {
        // The same swing of 8 degrees as in Ours, but in radians.
        vehicles[i]->setSteeringValue(std::sin(float(step) * 0.01f + float(i)) * 8 * DegToRad, w);
        // Bullet wants a force where Ours sets a torque: 1500 at a radius of 0.33 comes to 495,
        // close to the 500 there. Wheels 2 and 3 are the rear ones.
        vehicles[i]->applyEngineForce(1500, w + 2);
      }
    // With 0 substeps Bullet takes a single step of exactly StepTime; otherwise it would divide
    // the time into fixed steps of its own.
    bullet.stepSimulation(StepTime, 0);
    if (step >= WarmUp) time += Microseconds() - start;
  }
  // The world was declared before these lists and so outlives them. It must let go of its pointers
  // before the vehicles and bodies are destroyed.
  for (auto& vehicle : vehicles) bullet.removeVehicle(vehicle.get());
  for (auto& body : bodies) bullet.removeRigidBody(body.get());
  return time / Steps;
}

}  // namespace

int main() {
  fmt::print("{:>5} {:>15} {:>15} {:>7} {:>16}\n", "cars", "ours, us a car", "Bullet's", "ratio", "parked, us a car");
  for (int cars : {1, 10, 50, 100, 200}) {
    // Each call builds and drops a whole scene, so the three results don't depend on each other's
    // cars.
    double ours = Ours(cars, false), bullets = Bullets(cars), parked = Ours(cars, true);
    fmt::print("{:>5} {:>15.1f} {:>15.1f} {:>7.2f} {:>16.2f}\n", cars, ours / cars, bullets / cars, ours / bullets,
               parked / cars);
  }
  // The 232 fixed cars bring 2,320 more colliders, so the difference between the two figures is
  // what they cost ten moving cars.
  fmt::print("a step of 10 cars: {:.0f} us; among 232 that can't be pushed: {:.0f} us\n", Ours(10, false),
             Ours(10, false, 232));
}
