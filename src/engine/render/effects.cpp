#include "engine/render/effects.h"

#include "engine/render/renderer.h"
#include "engine/render/textures.h"

namespace engine {

DESCRIBE(QuadSource) {}
DESCRIBE(ParticleSystem) {
  FIELDS(StartSize, StartLifetime, StartSpeed, StartColor, Rate, Burst, Duration, Loop, PlayOnStart, Local, Cone,
         Radius, SizeAtEnd, FadeIn, Gravity, Drag, VelocityOverLifetime, Wind, Spin, Stretch, Blend, Texture, Most);
}
DESCRIBE(TrailRenderer) {
  FIELDS(Time, Width, WidthAtEnd, Color, ColorAtEnd, PointDistance, Flat, Blend, Texture, Emitting);
}
DESCRIBE(LineRenderer) { FIELDS(Points, Width, Color, EndColor, Dash, OnTop); }
DESCRIBE(LightProjector) {
  FIELDS(Size, Height, Strength);
  d.Member("Material", &Self::m_MaterialName);
}
DESCRIBE(SpriteRenderer) { FIELDS(Texture, Part, Size, Pivot, Color, FlipX, FlipY, SortingOrder, FaceCamera, OnTop); }

static std::vector<QuadSource*>& RunningQuadSources() {
  static auto* sources = [] {
    auto* list = new std::vector<QuadSource*>;
    renderer.OnQuads.Add([list](const Camera& camera, QuadBatch& batch) {
      for (QuadSource* source : *list)
        if (camera.CullingMask >> (source->Object().Layer & 31) & 1 && !renderer.Hides(*source))
          source->Draw(camera, batch);
    });
    return list;
  }();
  return *sources;
}

void QuadSource::OnEnable() {
  auto& all = RunningQuadSources();
  m_At = uint32_t(all.size());
  all.push_back(this);
}

void QuadSource::OnDisable() {
  auto& all = RunningQuadSources();
  all[m_At] = all.back();
  all[m_At]->m_At = m_At;
  all.pop_back();
}

static engine::Blend ToBlend(ParticleBlend blend) { return blend == ParticleBlend::Glow ? Blend::Add : Blend::Alpha; }

template <class F> static void ForParticleChildren(SceneObject& object, F call) {
  for (SceneObject* child : object.Children()) {
    if (auto* system = child->Get<ParticleSystem>()) call(*system);
    ForParticleChildren(*child, call);
  }
}

void ParticleSystem::OnEnable() {
  QuadSource::OnEnable();
  if (PlayOnStart) Play(false);
}

void ParticleSystem::Play(bool withChildren) {
  if (!m_Playing) {
    m_Time = m_Owed = 0;
    if (Burst > 0) Emit(Burst);
  }
  m_Playing = true;
  if (withChildren) ForParticleChildren(Object(), [](ParticleSystem& child) { child.Play(false); });
}

void ParticleSystem::Stop(bool withChildren) {
  m_Playing = false;
  if (withChildren) ForParticleChildren(Object(), [](ParticleSystem& child) { child.Stop(false); });
}

void ParticleSystem::Clear(bool withChildren) {
  m_Particles.clear();
  if (withChildren) ForParticleChildren(Object(), [](ParticleSystem& child) { child.Clear(false); });
}

void ParticleSystem::Emit(int count) {
  for (int i = 0; i < count; ++i) EmitOne();
}

void ParticleSystem::EmitOne() {
  float lean = Cone * DegToRad * std::sqrt(m_Random.Value()), around = m_Random.Value() * Pi * 2;
  Vec3 out{std::cos(around), std::sin(around), 0}, way = out * std::sin(lean) + Vec3::Forward * std::cos(lean);
  Vec3 place = out * (Radius * std::sqrt(m_Random.Value()));
  Particle particle{place, way * StartSpeed, StartSize * m_Random.Range(0.8f, 1.2f),
                    StartLifetime * m_Random.Range(0.8f, 1.2f), StartColor};
  if (!Local) {
    particle.Position = Object().ToWorld(place);
    particle.Velocity = Object().Rotation() * particle.Velocity;
  }
  Emit(particle);
}

void ParticleSystem::Emit(const Particle& particle, int count) {
  for (int i = 0; i < count && particle.Lifetime > 0; ++i) {
    if (int(m_Particles.size()) >= Most) {  // the oldest makes room
      if (Most <= 0) return;
      m_Particles.erase(m_Particles.begin());
    }
    Living living{particle};
    living.Turn = m_Random.Range(0.f, 360.f);
    living.Turning = m_Random.Range(-Spin, Spin);
    m_Particles.push_back(living);
  }
}

void ParticleSystem::OnUpdate() {
  float step = loop.Time.Delta;
  float keep = std::exp(-Drag * step);
  for (Living& particle : m_Particles) {
    particle.Age += step;
    particle.Velocity = particle.Velocity * keep + Vec3{0, -Gravity * step, 0};
    Vec3 speed = particle.Velocity;
    if (VelocityOverLifetime) speed += Wind;
    particle.Position += speed * step;
    particle.Ground += particle.Velocity.y * step;  // on a hill, the car throws it along the slope
    particle.Turn += particle.Turning * step;
  }
  if (m_Playing) {
    m_Time += step;
    m_Owed += Rate * step;
    while (m_Owed >= 1) {  // after a long frame they fly in a row, not in a heap
      m_Owed -= 1;
      EmitOne();
      if (m_Particles.empty()) continue;
      Living& late = m_Particles.back();
      late.Age = m_Owed / Rate;
      late.Position += late.Velocity * late.Age;
    }
    if (m_Time >= Duration) {
      m_Time = 0;
      if (!Loop)
        m_Playing = false;
      else if (Burst > 0)
        Emit(Burst);
    }
  }
  std::erase_if(m_Particles, [](const Living& particle) { return particle.Age >= particle.Lifetime; });
}

void ParticleSystem::Draw(const Camera& camera, QuadBatch& batch) {
  if (m_Particles.empty()) return;
  Vec3 right = camera.Object().Right(), up = camera.Object().Up(), eye = camera.Object().Position();
  QuadBatch::Style style{FindTexture(Texture).get(), ToBlend(Blend), Blend == ParticleBlend::Soft};
  // Sorted in small parcels: clouds mix well enough with what is between them, and share draws.
  constexpr size_t parcel = 16;
  for (size_t i = 0; i < m_Particles.size(); ++i) {
    const Living& particle = m_Particles[i];
    Vec3 place = Local ? Object().ToWorld(particle.Position) : particle.Position;
    if (i % parcel == 0) batch.Begin(style, place);
    float age = particle.Age / particle.Lifetime;
    float size = particle.Size * LerpUnclamped(1, SizeAtEnd, 1 - (1 - age) * (1 - age)) / 2;
    float fade = age < FadeIn ? age / FadeIn : 1 - (age - FadeIn) / std::max(0.001f, 1 - FadeIn);
    uint32_t color = PackColor(WithAlpha(particle.Color, particle.Color.a * fade));
    Vec3 x, y;
    if (Stretch > 0) {
      Vec3 way = (Local ? Object().Rotation() * particle.Velocity : particle.Velocity) * (Stretch / 2);
      y = way + Normalized(way) * size;
      x = Normalized(Cross(way, place - eye)) * size;
    } else {
      // The ground would cut the picture off in a straight line, so the picture is pressed together above it. Only its
      // rim, which can hardly be seen, may sink in.
      float tall = 1;
      if (float reach = size * std::abs(up.y) * 0.85f, sunk = particle.Ground - place.y + reach; sunk > 0) {
        place.y += sunk / 2;
        tall = std::max(1 - sunk / (2 * reach), 0.2f);
      }
      float angle = particle.Turn * DegToRad, c = std::cos(angle) * size, s = std::sin(angle) * size;
      x = right * c + up * (s * tall);
      y = up * (c * tall) - right * s;
    }
    batch.Quad({place - x - y, {0, 1}, color}, {place - x + y, {0, 0}, color}, {place + x + y, {1, 0}, color},
               {place + x - y, {1, 1}, color});
  }
}

void TrailRenderer::OnLateUpdate() {
  double now = loop.Time.Game;
  std::erase_if(m_Points, [&](const Point& point) { return now - point.Born > Time; });
  if (!Emitting) {
    m_Broken = true;
    return;
  }
  Vec3 place = Object().Position();
  if (m_Broken || m_Points.empty() || Distance(m_Points.back().Position, place) >= PointDistance) {
    m_Points.push_back({place, Object().Up(), now, m_Broken || m_Points.empty()});
    m_Broken = false;
  }
}

void TrailRenderer::OnDisable() {
  QuadSource::OnDisable();
  m_Broken = true;
}

void TrailRenderer::Draw(const Camera& camera, QuadBatch& batch) {
  if (m_Points.size() + (Emitting ? 1 : 0) < 2) return;
  double now = loop.Time.Game;
  std::vector<Point> points = m_Points;
  if (Emitting) points.push_back({Object().Position(), Object().Up(), now, false});  // up to the object itself
  Vec3 eye = camera.Object().Position();
  // A long mark has no one distance. On the ground it lies behind all that floats, so it is drawn as if far away.
  const Vec3 place = Flat ? eye + camera.Object().Forward() * 1e4f : points[points.size() / 2].Position;
  batch.Begin({FindTexture(Texture).get(), ToBlend(Blend), Blend == ParticleBlend::Soft}, place);
  struct Edge {
    Vec3 Left, Right;
    uint32_t Color;
    float Way;
  };
  auto edge = [&](size_t i, float way) {
    const Point& point = points[i];
    float age = Clamp01(float(now - point.Born) / std::max(Time, 0.001f));
    Vec3 along = points[std::min(i + 1, points.size() - 1)].Position - points[i ? i - 1 : 0].Position;
    Vec3 across = Normalized(Cross(along, Flat ? -point.Up : point.Position - eye));
    across *= Lerp(Width, WidthAtEnd, age) / 2;
    return Edge{point.Position - across, point.Position + across, PackColor(Lerp(Color, ColorAtEnd, age)), way};
  };
  float way = 0;
  Edge last = edge(0, 0);
  for (size_t i = 1; i < points.size(); ++i) {
    way += Distance(points[i - 1].Position, points[i].Position);
    Edge next = edge(i, way);
    if (!points[i].Begins)
      batch.Quad({last.Left, {0, last.Way}, last.Color}, {next.Left, {0, next.Way}, next.Color},
                 {next.Right, {1, next.Way}, next.Color}, {last.Right, {1, last.Way}, last.Color});
    last = next;
  }
}

void LineRenderer::SetPosition(int index, const Vec3& point) {
  if (index < 0) return;
  if (size_t(index) >= Points.size()) Points.resize(size_t(index) + 1);
  Points[size_t(index)] = point;
}

void LineRenderer::Draw(const Camera& camera, QuadBatch& batch) {
  if (Points.size() < 2) return;
  Vec3 eye = camera.Object().Position();
  batch.Begin({.OnTop = OnTop}, Object().ToWorld(Points[0]));
  for (size_t i = 1; i < Points.size(); ++i) {
    Vec3 from = Object().ToWorld(Points[i - 1]), to = Object().ToWorld(Points[i]);
    float length = Distance(from, to), step = Dash > 0 ? Dash : length;
    if (length < 1e-4f) continue;
    Vec3 way = (to - from) * (1 / length), across = Normalized(Cross(way, from - eye)) * (Width / 2);
    float share = 1 / float(Points.size() - 1);
    for (float at = 0; at < length; at += step) {
      float end = std::min(length, at + (Dash > 0 ? Dash / 2 : length));
      auto color = [&](float t) { return PackColor(Lerp(Color, EndColor, (float(i - 1) + t / length) * share)); };
      Vec3 a = from + way * at, b = from + way * end;
      batch.Quad({a - across, {0, 0}, color(at)}, {b - across, {0, 1}, color(end)}, {b + across, {1, 1}, color(end)},
                 {a + across, {1, 0}, color(at)});
    }
  }
}

void LightProjector::OnCreate() {
  if (!m_Material)
    m_Material = m_MaterialName.empty() ? engine::Material::Create("projector") : FindMaterial(m_MaterialName);
}

void LightProjector::Draw(const Camera& camera, QuadBatch& batch) {
  const Vec4* color = m_Material ? m_Material->Properties().Find(Property::Color) : nullptr;
  engine::Color light =
      color ? engine::Color{color->x, color->y, color->z, color->w * Strength} : engine::Color{1, 1, 1, Strength};
  Vec3 middle = Object().ToWorld({0, Height, 0}), x = Object().Right() * (Size.x / 2),
       z = Object().Forward() * (Size.y / 2);
  // Bright ground takes the colour, dark ground shines in it.
  for (auto [blend, share] : {std::pair(Blend::Alpha, 1.f), {Blend::Add, 0.35f}}) {
    batch.Begin({FindTexture("pool").get(), blend}, middle);
    uint32_t packed = PackColor(WithAlpha(light, light.a * share));
    batch.Quad({middle - x - z, {0, 1}, packed}, {middle - x + z, {0, 0}, packed}, {middle + x + z, {1, 0}, packed},
               {middle + x - z, {1, 1}, packed});
  }
}

void SpriteRenderer::Corners(Vec3 (&corners)[4], const Quat& turn) const {
  Vec3 scale = Object().Scale(), place = Object().Position();
  float left = -Pivot.x * Size.x * scale.x, bottom = -Pivot.y * Size.y * scale.y;
  float right = left + Size.x * scale.x, top = bottom + Size.y * scale.y;
  corners[0] = place + turn * Vec3{left, bottom, 0};
  corners[1] = place + turn * Vec3{left, top, 0};
  corners[2] = place + turn * Vec3{right, top, 0};
  corners[3] = place + turn * Vec3{right, bottom, 0};
}

Bounds SpriteRenderer::Bounds() const {
  Vec3 corners[4];
  Corners(corners, Object().Rotation());
  engine::Bounds bounds;
  for (const Vec3& corner : corners) bounds.Add(corner);
  return bounds;
}

void SpriteRenderer::Draw(const Camera& camera, QuadBatch& batch) {
  Vec3 corners[4];
  Corners(corners, FaceCamera ? camera.Object().Rotation() : Object().Rotation());
  engine::Texture* picture = Picture ? Picture.get() : FindTexture(Texture).get();
  batch.Begin({picture, Blend::Alpha, false, Premultiplied, OnTop, SortingOrder}, Object().Position());
  float left = Part.x, right = Part.x + Part.width, top = Part.y, bottom = Part.y + Part.height;
  if (FlipX) std::swap(left, right);
  if (FlipY) std::swap(top, bottom);
  uint32_t color = PackColor(Color);
  batch.Quad({corners[0], {left, bottom}, color}, {corners[1], {left, top}, color}, {corners[2], {right, top}, color},
             {corners[3], {right, bottom}, color});
}

}  // namespace engine
