// Tells bodies and triggers which others begin and cease to touch them.
#include "engine/physics/physics_scene.h"

namespace engine {

void PhysicsScene::TellContacts() {
  struct Meeting {
    uint64_t Key, Order;
    const btPersistentManifold* Manifold;
    bool Swapped, Trigger;
  };
  std::vector<Meeting> meetings;
  for (int i = 0; i < Dispatcher.getNumManifolds(); ++i) {
    const btPersistentManifold* manifold = Dispatcher.getManifoldByIndexInternal(i);
    if (manifold->getNumContacts() == 0) continue;
    const btManifoldPoint& first = manifold->getContactPoint(0);
    Collider* a = ColliderAt(manifold->getBody0(), first.m_index0);
    Collider* b = ColliderAt(manifold->getBody1(), first.m_index1);
    if (!a || !b) continue;
    bool trigger = a->IsTrigger() || b->IsTrigger();
    bool touches = false;
    for (int p = 0; p < manifold->getNumContacts(); ++p) {
      const btManifoldPoint& point = manifold->getContactPoint(p);
      touches |= point.getDistance() <= 0 || (!trigger && point.getAppliedImpulse() > 0);
    }
    uint32_t idA = trigger || !a->m_Body ? a->m_Id : a->m_Body->m_Id;
    uint32_t idB = trigger || !b->m_Body ? b->m_Id : b->m_Body->m_Id;
    bool swapped = trigger ? b->IsTrigger() : idB < idA;
    if (swapped) std::swap(idA, idB);
    uint64_t key = uint64_t(idA) << 32 | idB;
    // A resting solid hovers a hair above the ground now and then; that isn't a new contact each time.
    if (!touches) {
      auto known =
          std::lower_bound(Touching.begin(), Touching.end(), key, [](auto& t, uint64_t k) { return t.Key < k; });
      if (trigger || known == Touching.end() || known->Key != key) continue;
    }
    meetings.push_back({key, uint64_t(a->m_Id + b->m_Id), manifold, swapped, trigger});
  }
  std::sort(meetings.begin(), meetings.end(),
            [](auto& a, auto& b) { return a.Key != b.Key ? a.Key < b.Key : a.Order < b.Order; });

  // Everything is written down before anybody is told, because handlers may change the world.
  struct Story {
    Touch Pair;
    bool New, NewBody;
    size_t First, Count;
  };
  std::vector<Story> stories;
  std::vector<ContactPoint> points;  // seen by A
  std::vector<Touch> before = std::exchange(Touching, {});
  size_t old = 0;
  std::vector<Touch> ended;
  auto hears = [](const Collider& collider, bool isNew) {
    return (isNew && !collider.OnCollisionEnter.Empty()) ||
           (collider.m_Body && collider.m_Body->HearsCollisions(isNew));
  };
  for (size_t i = 0; i < meetings.size();) {
    const Meeting& meeting = meetings[i];
    const btManifoldPoint& first = meeting.Manifold->getContactPoint(0);
    Collider* a = ColliderAt(meeting.Manifold->getBody0(), first.m_index0);
    Collider* b = ColliderAt(meeting.Manifold->getBody1(), first.m_index1);
    if (meeting.Swapped) std::swap(a, b);
    while (old < before.size() && before[old].Key < meeting.Key) ended.push_back(before[old++]);
    const Touch* known = old < before.size() && before[old].Key == meeting.Key ? &before[old++] : nullptr;
    const bool isNew = !known || known->Again;
    RigidBody* inside = meeting.Trigger ? b->m_Body : nullptr;
    const bool isNewBody = isNew || known->Body != inside;
    if (known && isNewBody) ended.push_back(*known);
    if (isNewBody && !isNew) ended.back().B = nullptr;  // only its body changed, so the trigger still has it
    Story story{{meeting.Key, a, b, meeting.Trigger, inside}, isNew, isNewBody, points.size(), 0};
    const bool heard = !meeting.Trigger && (hears(*a, isNew) || hears(*b, isNew));
    for (; i < meetings.size() && meetings[i].Key == meeting.Key; ++i) {
      if (!heard) continue;
      const btPersistentManifold& manifold = *meetings[i].Manifold;
      for (int p = 0; p < manifold.getNumContacts(); ++p) {
        const btManifoldPoint& point = manifold.getContactPoint(p);
        Vec3 normal = FromBullet(point.m_normalWorldOnB);  // toward the first object
        Collider* own = ColliderAt(manifold.getBody0(), point.m_index0);
        Collider* other = ColliderAt(manifold.getBody1(), point.m_index1);
        if (meetings[i].Swapped) {
          std::swap(own, other);
          normal = -normal;
        }
        points.push_back({FromBullet(point.getPositionWorldOnB()), normal, point.getAppliedImpulse(), own, other});
      }
    }
    story.Count = points.size() - story.First;
    // Listeners judge the whole collision by its first point, so that is the strongest one.
    if (story.Count > 0) {
      const auto own = std::span(points).subspan(story.First);
      std::swap(own.front(), *std::ranges::max_element(own, {}, &ContactPoint::Impulse));
    }
    Touching.push_back(story.Pair);
    stories.push_back(story);
  }
  ended.insert(ended.end(), before.begin() + ptrdiff_t(old), before.end());

  for (const Touch& touch : ended) {
    if (touch.Trigger) {
      if (touch.A && touch.B) touch.A->OnTriggerExit(*touch.B);
      if (touch.A && touch.Body) touch.Body->OnTriggerExit(*touch.A);
    } else {
      if (touch.A && touch.B && touch.A->m_Body) touch.A->m_Body->OnCollisionExit(*touch.B);
      if (touch.A && touch.B && touch.B->m_Body) touch.B->m_Body->OnCollisionExit(*touch.A);
      if (touch.A && touch.B) touch.A->OnCollisionExit({touch.B.get(), touch.B->m_Body});
      if (touch.A && touch.B) touch.B->OnCollisionExit({touch.A.get(), touch.A->m_Body});
    }
  }
  for (const Story& story : stories) {
    const Touch& touch = story.Pair;
    if (touch.Trigger) {
      if (story.New && touch.A && touch.B) touch.A->OnTriggerEnter(*touch.B);
      if (story.NewBody && touch.A && touch.Body) touch.Body->OnTriggerEnter(*touch.A);
    } else if (story.Count > 0) {
      auto contacts = std::span(points).subspan(story.First, story.Count);
      TellCollision(touch.A, touch.B, contacts, story.New);
      for (ContactPoint& point : contacts) {
        point.Normal = -point.Normal;
        std::swap(point.Own, point.Other);
      }
      TellCollision(touch.B, touch.A, contacts, story.New);
    }
  }
}

void PhysicsScene::TellCollision(const Ref<Collider>& own, const Ref<Collider>& other,
                                 std::span<const ContactPoint> contacts, bool isNew) {
  if (!own || !other) return;
  Ref<RigidBody> body = own->m_Body;
  auto speedAt = [&](const RigidBody* moving) {
    if (!moving) return Vec3{};
    return moving->m_SpeedBefore + Cross(moving->m_SpinBefore, contacts[0].Point - moving->WorldCenterOfMass());
  };
  Collision collision{other.get(), other->m_Body, speedAt(other->m_Body) - speedAt(body.get()), {}, contacts};
  for (const ContactPoint& point : contacts) collision.Impulse += point.Normal * point.Impulse;
  if (isNew) own->OnCollisionEnter(collision);
  if (!body || !own || !other) return;
  if (isNew)
    body->OnCollisionEnter(collision);
  else
    body->OnCollisionStay(collision);
}

}  // namespace engine
