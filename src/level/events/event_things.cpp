/*
 * Implements the ring, the map icon and the screen pointer of events, all made to be used again. A
 * ring goes through Take, Initialize and GiveBack, and its callback runs only while it is
 * initialized and unused. Icons and pointers enter a shared list with Show and leave it with Hide;
 * Release also restores their defaults.
 */
#include "level/events/event_things.h"

#include "foundation/object_pool_system.h"
#include "foundation/utility.h"
#include "net/wire/property_container.h"

namespace Drav::Multiplayer::Client::GameEvents {

using Drav::Gameplay::Minimap::MinimapControler;
using ScreenSpaceTargetIndicator::PointerManager;

DESCRIBE(EventTrigger) {
  FIELDS(m_ColliderEvents, m_Ring, m_TextTitle, m_TextDesc, m_TextTitleContent, m_TextDescContent, m_SpriteFloor);
  FIELD(m_AreaEffect).Optional();
}

EventTrigger& EventTrigger::Take(const EventTrigger& protoform, engine::SceneObject& parent,
                                 const engine::Vec3& position) {
  return ObjectPoolSystem::Instantiate(protoform, &parent).SetPosition(position);
}
// The reset drops the callbacks, so a ring in the pool doesn't hold on to what they captured. The
// caller's reference is empty afterwards.
void EventTrigger::GiveBack(engine::Ref<EventTrigger>& trigger) {
  if (trigger) trigger->ResetTrigger();
  ObjectPoolSystem::Disable(std::exchange(trigger, nullptr).get());
}

// Connected once per object, not per use, so TriggerEnter has to check whether the ring is in use.
void EventTrigger::OnCreate() { m_ColliderEvents->OnTriggerEnterEvent.Add(this, &EventTrigger::TriggerEnter); }

// Clears the sprite and the texts, so set those afterwards. It doesn't clear m_Used: a ring that
// has fired needs ResetTrigger before it can fire again.
EventTrigger& EventTrigger::Initialize(std::function<void(EventTrigger&)> onEnter, Validator isValid) {
  m_OnEnter = std::move(onEnter);
  m_IsValid = std::move(isValid);
  m_Initialized = true;
  return SetFloorSprite({}).SetTextTitle({}).SetTextDesc({}).SetIgnoreContacts(false);
}
void EventTrigger::ResetTrigger() {
  Initialize();
  // Must follow Initialize, which sets m_Initialized to true.
  m_Initialized = m_Used = false;
}

void EventTrigger::TriggerEnter(engine::Collider& other) {
  if (!m_Initialized || m_Used || (m_IsValid && !m_IsValid(other))) return;
  // Set before the callback, so that a reset inside the callback isn't overwritten and a second
  // contact during it is ignored.
  m_Used = true;
  if (auto onEnter = m_OnEnter) onEnter(*this);  // a copy, since it may reset the trigger
}

// Colours the floor icon too, so call SetColorFloorIcon afterwards if the icon needs a colour of
// its own. The description keeps its colour.
EventTrigger& EventTrigger::SetColor(const engine::Color& color) {
  m_Ring->SetColor(color);
  if (m_AreaEffect) m_AreaEffect->SetColor(color);
  m_TextTitle->SetColor(color);
  return SetColorFloorIcon(color);
}
EventTrigger& EventTrigger::SetColorFloorIcon(const engine::Color& color) {
  m_SpriteFloor->SetColor(color);
  return *this;
}
EventTrigger& EventTrigger::SetFloorSprite(engine::ui::Picture sprite) {
  m_SpriteFloor->Show(sprite);
  m_SpriteFloor->Object().SetActive(bool(sprite));
  return *this;
}
EventTrigger& EventTrigger::SetTextTitle(const std::string& text) {
  m_TextTitle->ShowPlain(text);
  m_TextTitleContent->SetActive(!Hashtables::Extensions::IsBlank(text));
  return *this;
}
EventTrigger& EventTrigger::SetTextDesc(const std::string& text) {
  m_TextDesc->ShowPlain(text);
  m_TextDescContent->SetActive(!Hashtables::Extensions::IsBlank(text));
  return *this;
}
EventTrigger& EventTrigger::SetIgnoreContacts(bool ignoreContacts) {
  m_ColliderEvents->SetIgnoreContacts(ignoreContacts);
  return *this;
}
EventTrigger& EventTrigger::SetPosition(const engine::Vec3& position) {
  Object().SetPosition(position);
  return *this;
}

EventMinimapAgent& EventMinimapAgent::Show() {
  // A second Show changes nothing, so the icon is registered once.
  if (std::exchange(m_IsVisible, true)) return *this;
  // The identifier must exist before the map gets the icon. It survives Hide, so the next Show
  // uses it again.
  if (m_UniqueIdentifier.empty()) m_UniqueIdentifier = Utility::GenerateGUID();
  engine::Ref(MinimapControler::Instance())->Register(*this, false);
  return *this;
}
void EventMinimapAgent::Hide() {
  if (!std::exchange(m_IsVisible, false)) return;
  // The map may be gone already when the level ends.
  if (auto* map = MinimapControler::Instance()) map->Unregister(*this, false);
}
void EventMinimapAgent::Release() {
  // Has to come before the reset, which clears m_IsVisible: Hide would then return early and leave
  // the icon on the map.
  Hide();
  *this = {};
  // Set last, because the reset has just put it back to false.
  IsReleased = true;
}

// Independent of SetVisible: a pointer can be in the list while IsVisible returns false.
void EventPointer::Show() { engine::Ref(PointerManager::Instance())->AddToList(this); }
void EventPointer::Hide() {
  if (auto* pointers = PointerManager::Instance()) pointers->RemoveFromList(this);
}
void EventPointer::Release() {
  Hide();
  *this = {};
  IsReleased = true;
}

}  // namespace Drav::Multiplayer::Client::GameEvents
