#include "level/events/event_things.h"

#include "engine/core/random.h"
#include "quests/map/map_quest_points.h"
#include "vehicle_sim/car_controller.h"

namespace Drav::Multiplayer::Client::GameEvents {

using engine::Vec3;

DESCRIBE(EventPlaces) { FIELDS(Targets, Packages, Cargo); }
DESCRIBE(EventTrigger) { FIELDS(m_TextTitle, m_TextDesc, m_Icon, m_AreaEffect); }
DESCRIBE(TargetSmashEventObstacle) { FIELDS(m_LifeTimeSeconds, m_Static, m_Dynamic, m_Variants); }

const EventPlaces& EventPlaces::Get() {
  static const EventPlaces none;
  const auto* places = engine::content.Find<EventPlaces>(Const::RESOURCE_NAME_PLACES);
  return places ? *places : none;
}

static LevelManager* Level() { return EntryPoint::Get<LevelManager>(); }
static bool IsPlayers(const engine::Collider& collider) { return Level() && Level()->IsPlayerVehicle(&collider); }

template <class T> static T* New(std::string_view address, const engine::Pose& pose) {
  T* thing = engine::content.New<T>(address);
  if (!thing) return nullptr;  // logged
  thing->Object().SetPosition(pose.Position);
  thing->Object().SetRotation(pose.Rotation);
  Kelto::QuestSystem::PutOnGround(thing->Object());
  return thing;
}

// ---- Places to drive into ----

Placed<EventTrigger> EventTrigger::Create(const Vec3& position, const engine::Color& color, const std::string& title) {
  auto* trigger = New<EventTrigger>(Const::RESOURCE_NAME_EVENT_TRIGGER, {position, {}});
  if (!trigger) return {};
  trigger->m_AreaEffect->SetColor(color);
  trigger->m_TextTitle->ShowPlain(title);
  return Placed<EventTrigger>(trigger);
}
void EventTrigger::OnCreate() {
  if (auto* collider = Get<engine::Collider>()) collider->OnTriggerEnter.Add(this, &EventTrigger::TriggerEnter);
}
void EventTrigger::SetTextDesc(const std::string& text) {
  m_TextDesc->Object().SetActive(true);
  m_TextDesc->ShowPlain(text);
}
void EventTrigger::SetIcon(engine::ui::Picture icon, const engine::Color& color) {
  m_Icon->Object().SetActive(true);
  m_Icon->Show(icon);
  m_Icon->SetColor(engine::ui::Tint(color));
}
void EventTrigger::Initialize(std::function<void()> onEnter, std::function<bool()> isValid) {
  m_OnEnter = std::move(onEnter);
  m_IsValid = std::move(isValid);
}
void EventTrigger::TriggerEnter(engine::Collider& other) {
  if (!m_OnEnter || !IsPlayers(other) || (m_IsValid && !m_IsValid())) return;
  std::exchange(m_OnEnter, {})();  // which may remove this
}

// ---- Maps and pointers ----

EventMinimapAgent::EventMinimapAgent(const Vec3& position, Look look)
    : m_Position(position), m_Id(fmt::format("event {}", static_cast<const void*>(this))), m_Look(std::move(look)) {
  auto* map = MinimapControler::Instance();
  if (!map) return;
  if (!m_Look.Icon) m_Look.Icon = map->CirclePlayerIcon;
  map->Register(*this, false);
}
EventMinimapAgent::~EventMinimapAgent() {
  if (auto* map = MinimapControler::Instance()) map->Unregister(*this, false);
}

using ScreenSpaceTargetIndicator::PointerManager;
EventPointer::EventPointer(Drav::VehicleManagment::Vehicle& vehicle) : m_Vehicle(vehicle) {
  if (auto* pointers = PointerManager::Instance()) pointers->AddToList(this);
}
EventPointer::~EventPointer() {
  if (auto* pointers = PointerManager::Instance()) pointers->RemoveFromList(this);
}
Vec3 EventPointer::Position() const {
  if (!m_Vehicle) return {};
  return m_Vehicle->Object().Position() + Vec3::Up * (m_Vehicle->CarController->Height / 2);
}

// ---- Advert boards ----

Placed<TargetSmashEventObstacle> TargetSmashEventObstacle::Create(const engine::Pose& pose, int variant) {
  auto* board = New<TargetSmashEventObstacle>(Const::RESOURCE_NAME_TARGET_SMASH_EVENT_OBSTACLE, pose);
  if (!board) return {};
  for (size_t i = 0; i < board->m_Variants.size(); ++i) board->m_Variants[i]->SetActive(int(i) == variant);
  return Placed<TargetSmashEventObstacle>(board);
}
void TargetSmashEventObstacle::OnCreate() {
  m_Dynamic->SetActive(false);
  if (auto* collider = Get<engine::Collider>())
    collider->OnTriggerEnter.Add(this, [this](engine::Collider& other) {
      if (IsDynamic || !IsPlayers(other)) return;
      ToDynamicView();
      if (OnHit) OnHit();
    });
}
void TargetSmashEventObstacle::ToDynamicView() {
  if (std::exchange(IsDynamic, true)) return;
  m_Static->SetActive(false);
  m_Dynamic->SetActive(true);
  Vec3 push = Object().Forward() * 6;  // somebody else's car is already gone
  if (auto* level = Level(); level && level->SelectedVehicle)
    if (Distance(level->SelectedVehicle->Object().Position(), Object().Position()) < 12)
      push = level->SelectedVehicle->CarController->RB->Velocity() * 1.1f;
  auto any = [](float most) { return engine::random.Range(-most, most); };
  for (engine::SceneObject* piece : m_Dynamic->Children())
    m_Pieces.push_back(
        {piece, push + Vec3{any(3), engine::random.Range(3.f, 7.f), any(3)}, {any(400), any(200), any(400)}});
}
void TargetSmashEventObstacle::OnUpdate() {
  if (m_Pieces.empty()) return;
  float seconds = engine::loop.Time.Delta, ground = Object().Position().y + 0.1f;
  for (Piece& piece : m_Pieces) {
    if (!piece.Object) continue;
    piece.Velocity.y -= 9.81f * seconds;
    Vec3 at = piece.Object->Position() + piece.Velocity * seconds;
    if (at.y < ground) {
      at.y = ground;
      piece.Velocity = {piece.Velocity.x * 0.6f, -piece.Velocity.y * 0.3f, piece.Velocity.z * 0.6f};
      piece.Spin = piece.Spin * 0.5f;
    }
    piece.Object->SetPosition(at);
    piece.Object->SetRotation(piece.Object->Rotation() * engine::Quat::Euler(piece.Spin * seconds));
  }
  if ((m_LifeTimeSeconds -= seconds) > 0) return;
  m_Pieces.clear();
  m_Dynamic->SetActive(false);
}

}  // namespace Drav::Multiplayer::Client::GameEvents
