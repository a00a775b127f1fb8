#pragma once
// Flat figures with bones, such as a number plate that opens. A skeleton is content: bones with their poses, slots that
// show a picture on a bone, and animations that turn, move, scale and switch them.
//
//   "ui/plate_skeleton": { "SkeletonData": null,
//     "bones": [ { "name": "root" }, { "name": "lid", "parent": "root", "position": [0, 20] } ],
//     "slots": [ { "name": "front", "bone": "lid", "picture": "plate/front" } ],
//     "animations": { "open": { "duration": 0.6, "bones": { "lid": { "turn": [[0, 0], [0.6, 110]] } } } } }
#include <map>
#include <string>
#include <vector>

#include "engine/scene/content.h"
#include "engine/ui/graphics.h"

namespace engine::ui {

struct SkeletonBone {
  CLASS(SkeletonBone, void)
 public:
  std::string Name, Parent;  // parents stand before their children
  Vec2 Position, Scale{1, 1};
  float Turn = 0;  // degrees, counter-clockwise
};
struct SkeletonSlot {
  CLASS(SkeletonSlot, void)
 public:
  std::string Name, Bone;
  ui::Picture Picture;
  Vec2 Position, Size;  // Size: of the picture when zero
  float Turn = 0;
  Tint Color = White;
};
struct SkeletonTimeline {  // of one bone; each curve is added to its pose, scales are multiplied
  CLASS(SkeletonTimeline, void)
 public:
  Curve Turn, X, Y, ScaleX, ScaleY;
};
struct SkeletonEvent {
  CLASS(SkeletonEvent, void)
 public:
  float Time = 0;
  std::string Name;
};
struct SkeletonAnimation {
  CLASS(SkeletonAnimation, void)
 public:
  float Duration = 1;
  std::map<std::string, SkeletonTimeline> Bones;
  std::map<std::string, Curve> Slots;  // how visible each is
  std::vector<SkeletonEvent> Events;
};

class SkeletonData : public Asset {
  CLASS(SkeletonData, Asset)
 public:
  std::vector<SkeletonBone> Bones;
  std::vector<SkeletonSlot> Slots;
  std::map<std::string, SkeletonAnimation> Animations;
  const SkeletonAnimation* FindAnimation(const std::string& name) const;
};

class SkeletonGraphic : public Graphic {
  CLASS(SkeletonGraphic, Graphic)
 public:
  Event<> OnUpdated;                  // after each new pose
  Event<const std::string&> OnEvent;  // of an animation, by its name
  Event<> OnComplete;

  bool SetAnimation(const std::string& name, bool loop = false);  // false: there is none
  void ClearTracks();
  const std::string& Playing() const { return m_Name; }
  float TrackTime() const { return m_Time; }
  float TrackDuration() const;
  // Poses the figure at a part of the animation, 0 to 1, without playing it.
  void ApplyAt(const std::string& name, float normalizedTime);
  void SetSlotVisible(const std::string& slot, bool visible);  // unknown names are skipped
  const SkeletonData* Data() const { return m_Skeleton.get(); }

  void Paint(Painter& painter, Vec2 size) override;
  Vec2 Wanted(float width) override { return m_Size; }
  bool Hit(Vec2 point) const override { return false; }

 protected:
  void OnUpdate() override;

 private:
  Placement PoseOf(size_t bone) const;
  Ref<SkeletonData> m_Skeleton;
  std::string m_Animation;  // played from the start
  bool m_Loop = false;
  Vec2 m_Size{100, 100};  // the room it asks for; its root stands in the middle
  std::string m_Name;
  const SkeletonAnimation* m_Current = nullptr;
  float m_Time = 0;
  bool m_Plays = false, m_Started = false;
  std::map<std::string, bool> m_Hidden;
};

}  // namespace engine::ui
