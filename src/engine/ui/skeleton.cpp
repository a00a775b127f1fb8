#include "engine/ui/skeleton.h"

#include <cmath>

#include "engine/ui/pictures.h"

namespace engine::ui {

DESCRIBE(SkeletonBone) { FIELDS(Name, Parent, Position, Scale, Turn); }
DESCRIBE(SkeletonSlot) { FIELDS(Name, Bone, Picture, Position, Size, Turn, Color); }
DESCRIBE(SkeletonTimeline) { FIELDS(Turn, X, Y, ScaleX, ScaleY); }
DESCRIBE(SkeletonEvent) { FIELDS(Time, Name); }
DESCRIBE(SkeletonAnimation) { FIELDS(Duration, Bones, Slots, Events); }
DESCRIBE(SkeletonData) { FIELDS(Bones, Slots, Animations); }
DESCRIBE(SkeletonGraphic) {
  FIELD(m_Skeleton).Optional();
  FIELDS(m_Animation, m_Loop, m_Size);
}

const SkeletonAnimation* SkeletonData::FindAnimation(const std::string& name) const {
  auto found = Animations.find(name);
  return found == Animations.end() ? nullptr : &found->second;
}

bool SkeletonGraphic::SetAnimation(const std::string& name, bool loop) {
  const SkeletonAnimation* animation = m_Skeleton ? m_Skeleton->FindAnimation(name) : nullptr;
  if (!animation) return false;
  m_Started = true;
  m_Name = name;
  m_Current = animation;
  m_Time = 0;
  m_Loop = loop;
  m_Plays = true;
  Repaint();
  return true;
}
void SkeletonGraphic::ClearTracks() {
  m_Plays = false;
  m_Name.clear();
}
float SkeletonGraphic::TrackDuration() const { return m_Current ? m_Current->Duration : 0; }
void SkeletonGraphic::ApplyAt(const std::string& name, float normalizedTime) {
  const SkeletonAnimation* animation = m_Skeleton ? m_Skeleton->FindAnimation(name) : nullptr;
  if (!animation) return;
  m_Started = true;
  ClearTracks();
  m_Current = animation;
  m_Time = Clamp01(normalizedTime) * animation->Duration;
  Repaint();
}
void SkeletonGraphic::SetSlotVisible(const std::string& slot, bool visible) {
  m_Hidden[slot] = !visible;
  Repaint();
}

void SkeletonGraphic::OnUpdate() {
  if (!m_Started && !m_Animation.empty()) SetAnimation(m_Animation, m_Loop);
  if (!m_Plays || !m_Current) return;
  float before = m_Time, duration = std::max(0.001f, m_Current->Duration);
  m_Time += loop.Time.Delta;
  std::vector<std::string> passed;
  for (const SkeletonEvent& event : m_Current->Events)
    if (event.Time >= before && event.Time < m_Time) passed.push_back(event.Name);
  bool ended = m_Time >= duration;
  if (ended) {
    m_Time = m_Loop ? std::fmod(m_Time, duration) : duration;
    m_Plays = m_Loop;
  }
  Repaint();
  Ref<SkeletonGraphic> self = this;
  for (const std::string& name : passed)
    if (self) OnEvent(name);
  if (self) OnUpdated();
  if (self && ended) OnComplete();
}

Placement SkeletonGraphic::PoseOf(size_t index) const {  // y up
  const SkeletonBone& bone = m_Skeleton->Bones[index];
  Vec2 position = bone.Position, scale = bone.Scale;
  float turn = bone.Turn;
  if (m_Current) {
    auto timeline = m_Current->Bones.find(bone.Name);
    if (timeline != m_Current->Bones.end()) {
      const SkeletonTimeline& t = timeline->second;
      position += {t.X(m_Time), t.Y(m_Time)};
      turn += t.Turn(m_Time);
      if (!t.ScaleX.Empty()) scale.x *= t.ScaleX(m_Time);
      if (!t.ScaleY.Empty()) scale.y *= t.ScaleY(m_Time);
    }
  }
  float sin = std::sin(turn * DegToRad), cos = std::cos(turn * DegToRad);
  Placement own{cos * scale.x, -sin * scale.y, sin * scale.x, cos * scale.y, position.x, position.y};
  for (size_t i = 0; i < index; ++i)
    if (m_Skeleton->Bones[i].Name == bone.Parent) return PoseOf(i) * own;
  return own;
}

void SkeletonGraphic::Paint(Painter& p, Vec2 size) {
  if (!m_Skeleton) return;
  const float s = p.Scale;
  for (const SkeletonSlot& slot : m_Skeleton->Slots) {
    auto hidden = m_Hidden.find(slot.Name);
    if (hidden != m_Hidden.end() && hidden->second) continue;
    ui::Picture picture = slot.Picture;
    float alpha = 1;
    if (m_Current)
      if (auto curve = m_Current->Slots.find(slot.Name); curve != m_Current->Slots.end())
        alpha = Clamp01(curve->second(m_Time));
    if (!picture || alpha <= 0) continue;

    Placement pose;
    for (size_t i = 0; i < m_Skeleton->Bones.size(); ++i)
      if (m_Skeleton->Bones[i].Name == slot.Bone) pose = PoseOf(i);
    float sin = std::sin(slot.Turn * DegToRad), cos = std::cos(slot.Turn * DegToRad);
    pose = pose * Placement{cos, -sin, sin, cos, slot.Position.x, slot.Position.y};
    Vec2 half = (slot.Size == Vec2{} ? SizeOf(picture) : slot.Size) / 2;
    size_t from = p.Out.size();
    PaintPicture(p, picture, {-half.x * s, -half.y * s, half.x * s, half.y * s},
                 Fade(m_Color ? Multiply(slot.Color, m_Color) : slot.Color, alpha));
    for (size_t i = from; i < p.Out.size(); ++i) {  // painted y down about its middle
      Vec2 point = pose * Vec2{p.Out[i].X / s, -p.Out[i].Y / s};
      p.Out[i].X = size.x / 2 + point.x * s;
      p.Out[i].Y = size.y / 2 - point.y * s;
    }
  }
}

}  // namespace engine::ui
