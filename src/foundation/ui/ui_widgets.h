#pragma once
// Small widgets of the game: linked buttons, masks with a hole, lists that bring a row to the middle, picture
// sequences, a label that grows dots, and numbers that count.
#include <map>
#include <string>
#include <vector>

#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/attributes.h"

namespace Drav::UI {

// Several buttons that act as one: a press on any of them is a press on this, and they are switched off together.
class CompositeButton : public engine::ui::Button {
  CLASS(CompositeButton, engine::ui::Button)
 public:
  const std::vector<engine::Ref<engine::ui::Button>>& LinkedButtons() const { return m_LinkedButtons; }
  void SetInteractable(bool interactable) override;
  void AddLinkedButton(engine::ui::Button* button);
  bool RemoveLinkedButton(engine::ui::Button* button);
  void ClearLinkedButtons();

 protected:
  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override { ClearLinkedButtons(); }

 private:
  void UpdateState();
  void HandleLinkedClick();
  void Follow(engine::ui::Button& button);
  std::vector<engine::Ref<engine::ui::Button>> m_LinkedButtons;
  std::map<engine::ui::Button*, bool> m_OriginalButtonStates;  // what each was set to when it was linked
  bool m_IsUpdatingState = false;
};

// Keeps the hole of an engine::ui::ImageInverseMask over an element, wherever that moves.
class InverseMaskConpensation : public engine::Component {
  CLASS(InverseMaskConpensation, engine::Component)
 public:
  void RestorePositon();
  void Show(const engine::ui::RectTransform& element);

 protected:
  void OnEnable() override;
  void OnParentChanged() override { RestorePositon(); }
  void OnLateUpdate() override { RestorePositon(); }

 private:
  engine::Ref<engine::ui::ImageInverseMask> m_Mask;
  engine::Ref<const engine::ui::RectTransform> m_MaskElement;
  engine::Rect m_MaskElementOffset{0, 0, 8, 8};  // moves the hole, and makes it larger
};

struct ScrollViewFocusFunctions {
  // The point counts from the lower left corner of the content.
  static void FocusAtPoint(engine::ui::ScrollView& scrollView, engine::Vec2 focusPoint);
  static engine::Vec2 CalculateFocusedScrollPosition(const engine::ui::ScrollView& scrollView, engine::Vec2 focusPoint);
};

class ScrollerVarticalLayoutGruop : public engine::Component {
  CLASS(ScrollerVarticalLayoutGruop, engine::Component)
 public:
  engine::Event<int> OnScrollEnter, OnScrollEnd;
  void CenterOnItem(int index, float time);  // counts from the last child
  void UpdateChildsData();

 private:
  struct IndexScrollItem {
    int value;
  };
  engine::Routine ScrollTo(float time, int index);
  engine::Ref<engine::ui::ScrollView> m_ScrollRect;
  engine::Ref<engine::ui::LayoutGroup> m_Layout;
  std::vector<IndexScrollItem> m_ChildsData;
  int m_ChildCountEnable = 0;
  engine::Ref<engine::ui::RectTransform> m_ChildReference;
  engine::RoutineHandle m_Steprun;
};

class ImageFrameAnimator : public engine::Component {
  CLASS(ImageFrameAnimator, engine::Component)
 public:
  void Play();
  void Stop();

 protected:
  void OnEnable() override;

 private:
  engine::Routine Run();
  engine::Ref<engine::ui::Image> m_Target;
  bool m_PlayOnEnable = true;
  std::vector<engine::ui::Picture> m_Sprites;
  float m_FrameRate = 0.1f;  // seconds a picture
  int m_CurrentFrame = 0;
  engine::RoutineHandle m_Steprun;
};

class LoadingTextAnimator : public engine::Component {
  CLASS(LoadingTextAnimator, engine::Component)
 public:
  void Play(bool force = false);
  void Stop();
  void SetLocalizationKey(std::string key);

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  engine::Routine Run();
  engine::Ref<engine::ui::Text> m_Target;
  std::string m_key_Localization = "key_loading";
  bool m_PlayOnEnable = true, m_IsRunning = false;
  float m_FrameRate = 0.5f;  // seconds a dot
  int m_CurrentIndex = 0;
  engine::RoutineHandle m_Steprun;
  engine::Connection m_LanguageChanged;
};

// Counts from one number to another. The owner runs the routine on one of its components.
class AnimatorNumber {
 public:
  int TargetNumber = 0, CurrentNumber = 0, PreviousNumber = 0;
  engine::Event<int> OnChangeNumber;
  engine::Routine Animation(engine::ui::Text* text, int currentNumber, int targetNumber, float duration,
                            std::string format);
  engine::Routine Animation(int currentNumber, int targetNumber, float duration);

 private:
  int Step(float t);
};

// Sizes the cells of a grid so that so many columns and rows fill a rectangle.
class FlexibleGrid : public engine::Component {
  CLASS(FlexibleGrid, engine::Component)
 public:
  void Set(int collums, int rows);
  void CalculateChildScale();

 protected:
  void OnCreate() override;
  void OnEnable() override { CalculateChildScale(); }
  void OnChildrenChanged() override { CalculateChildScale(); }

 private:
  engine::Ref<engine::ui::RectTransform> m_Target;
  engine::Ref<engine::ui::LayoutGroup> m_LayoutGroup;
  bool m_Height = true, m_Width = true;
  RangeValidationAttribute<int, 1> Collums = 4, Rows = 4;
};

}  // namespace Drav::UI
