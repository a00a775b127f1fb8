/*
 * Draws an object once with a camera of its own and returns the result as a texture. The subject
 * hangs under the studio, far below the scene, and is moved to a layer that this camera alone is
 * set to draw here. Camera and subject are destroyed after the shot, while the film is kept for
 * the next one.
 */
#include "garage/photo_studio.h"

#include "engine/render/renderer.h"
#include "engine/ui/pictures.h"
#include "foundation/layers.h"

namespace Drav::Garage {

DESCRIBE(PhotoStudio) {}

// Children have layers of their own, so one left out would be missing from the picture.
static void MoveToStudio(engine::SceneObject& object) {
  object.Layer = Layers::Studio;
  for (engine::SceneObject* child : object.Children()) MoveToStudio(*child);
}

PhotoStudio& PhotoStudio::OfScene() {
  if (auto* studio = engine::world.FindFirst<PhotoStudio>()) return *studio;
  engine::SceneObject& object = engine::world.Create("photo studio");
  object.SetPosition({0, -200, 0});
  return object.Add<PhotoStudio>();
}

void PhotoStudio::OnDestroy() { engine::ui::ForgetMadePictures(); }

engine::SceneObject& PhotoStudio::NewSubject(float yaw) {
  engine::SceneObject& subject = engine::world.Create("subject", &Object());
  subject.SetLocalRotation(engine::Quat::Euler(0, yaw, 0));
  return subject;
}

engine::Shared<engine::Texture> PhotoStudio::Take(engine::SceneObject& subject, const Shot& shot) {
  const int width = int(shot.Size.x * 2), height = int(shot.Size.y * 2);
  // Shots of the same size share the film. A size of 100 by 50 needs 200 by 100 pixels.
  if (!m_Film || m_Film->Width() != width || m_Film->Height() != height)
    m_Film = engine::RenderTarget::Create(width, height, {.Samples = 4, .Depth = true});
  MoveToStudio(subject);
  engine::SceneObject& tripod = engine::world.Create("camera", &Object());
  tripod.SetLocalPosition(shot.Eye);
  tripod.SetLocalRotation(engine::Quat::Look(shot.Aim - shot.Eye));
  engine::Camera& camera = tripod.Add<engine::Camera>([&](engine::Camera& c) {
    c.FieldOfView = shot.FieldOfView;
    c.Clear = engine::ClearMode::Color;
    c.CullingMask = 1 << Layers::Studio;
    c.Shadows = false;
    c.Target = m_Film;
  });
  engine::renderer.Draw(camera, *m_Film);
  m_Film->Resolve();
  engine::world.Destroy(&tripod);
  engine::world.Destroy(&subject);

  // Each picture gets its own target, as the next shot draws over the film.
  auto print = engine::RenderTarget::Create(width, height, {.Mipmaps = true});
  engine::device.Copy(*m_Film, *print);
  print->Resolve();
  return print->Texture();
}

}  // namespace Drav::Garage
