#pragma once
// Short messages at the top of the screen, one after another.
//
//   Toast::Show(Translate("key_no_fuel"));
//   Toast::Show(Translate("key_reconnecting"), this, [this] { return m_Connected; });   // stays until that is true
#include <deque>
#include <functional>
#include <string>

#include "engine/ui/canvas.h"
#include "engine/ui/graphics.h"
#include "foundation/singletons.h"

namespace Drav::UI {
class BasePanel;
}

namespace Vandor::Utility {

struct ToastUpdateInfo {
  bool needUpdate = false;
  std::string titleText, additionalText;
};

struct ToastData {
  using Condition = std::function<bool()>;
  using Update = std::function<ToastUpdateInfo()>;

  int32_t id = 0;  // equal for equal requests
  std::string titleText, additionalText;
  float duration = 2;  // seconds that a timed toast stays
  engine::Ref<engine::Tracked> sender;
  Condition condition;
  bool isCondition = false;
  Update updateInfoAsync;  // asked in each frame while the toast is seen

  ToastData() = default;
  ToastData(std::string title, std::string additional, float seconds);
  ToastData(std::string title, std::string additional, engine::Tracked* owner, Condition until, Update update = {});
  bool IsConditionCompleted() const;                              // a sender that is gone ends its toast
  bool Lasts() const { return isCondition && !updateInfoAsync; }  // a countdown is over soon
  static int32_t GenerateId(std::string_view titleText, std::string_view additionalText, float duration,
                            const engine::Tracked* sender, const Condition& condition, const Update& updateInfoAsync);
};

class ToastCanvas : public engine::Component {
  CLASS(ToastCanvas, engine::Component)
 public:
  engine::ui::Canvas* ThisCanvas() const { return Get<engine::ui::Canvas>(); }
  engine::SceneObject& Content() const { return *m_Content; }

 private:
  void OnLateUpdate() override;
  engine::Ref<engine::SceneObject> m_Content;
};

// A crowded screen knows where it has room for toasts: they hang from the top of this rectangle, and keep to its width.
class ToastPlace : public engine::Component {
  CLASS(ToastPlace, engine::Component)
 public:
  int Rank = 0;  // of the active places, the highest counts
};

class ToastUi : public engine::Component {
  CLASS(ToastUi, engine::Component)
 public:
  void Display(const ToastData& data);
  void UpdateTexts(const std::string& titleText, const std::string& additionalText);
  int ActiveToastId() const { return m_ActiveToastId; }
  bool ToastIsActive() const { return m_ToastIsActive; }

 private:
  void OnCreate() override;
  engine::Task<void> Show(ToastData data, engine::CancelToken token);
  engine::Task<void> FollowUpdates(ToastData data, engine::CancelToken token);

  engine::Ref<engine::ui::Text> m_TitleText, m_AdditionalText;
  engine::ui::Tint m_TargetColorHide;
  engine::ui::Tint m_DefaultColor;
  engine::CancelSource _cts;
  int m_ActiveToastId = 0;
  bool m_ToastIsActive = false;
};

class Toast : public Drav::SingletoneBase<Toast> {
  CLASS(Toast, engine::Component)
 public:
  static void Show(std::string_view text, float duration = 2, bool allowDuplicates = false) {
    Show(text, std::string_view(), duration, allowDuplicates);
  }
  static void Show(std::string_view text, std::string_view additionalText, float duration = 2,
                   bool allowDuplicates = false);
  static void Show(std::string_view text, engine::Tracked* sender, ToastData::Condition condition,
                   ToastData::Update updateInfoAsync = {}, bool allowDuplicates = false) {
    Show(text, {}, sender, std::move(condition), std::move(updateInfoAsync), allowDuplicates);
  }
  static void Show(std::string_view text, std::string_view additionalText, engine::Tracked* sender,
                   ToastData::Condition condition, ToastData::Update updateInfoAsync = {},
                   bool allowDuplicates = false);

  // While one of these is open, toasts go on unseen.
  static void RegisterBlockingPanel(Drav::UI::BasePanel* panel);
  static void UnregisterBlockingPanel(Drav::UI::BasePanel* panel);

  size_t QueueLength() const { return m_ToastsQueue.size(); }
  ToastUi* View() const { return m_ToastUi.get(); }
  bool IsShown() const;  // the layer isn't hidden by a panel

 private:
  void Initialize();
  void TryAddToQueue(ToastData data, bool allowDuplicates);
  engine::Routine RunQueue();
  void UpdateCanvasState();
  bool IsAnyPanelBlockingToast();

  std::deque<ToastData> m_ToastsQueue;
  engine::Ref<ToastCanvas> m_Canvas;
  engine::Ref<ToastUi> m_ToastUi;
  engine::RoutineHandle m_SteprunToast;
  std::vector<engine::Ref<Drav::UI::BasePanel>> m_RegisteredBlockingPanels;
};

}  // namespace Vandor::Utility

namespace Drav {
using Vandor::Utility::Toast;
}
