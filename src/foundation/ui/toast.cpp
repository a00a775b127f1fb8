/*
 * Queues short messages and shows them one at a time. A request becomes a ToastData and goes to
 * the singleton, which builds its canvas and view on first use, sorts the request into the queue
 * and starts a routine if none is running. The routine hands over the next request whenever the
 * view is idle; the view animates it under a cancel token and clears its active flag at the end,
 * which lets the next one in. Registered panels merely switch the canvas off while open, so the
 * queue moves on unseen.
 */
#include "foundation/ui/toast.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/loop/tween.h"
#include "engine/scene/content.h"
#include "engine/text/unicode.h"
#include "engine/ui/events.h"
#include "engine/ui/theme.h"
#include "foundation/ui/base_panel.h"
#include "foundation/utility.h"

namespace Vandor::Utility {

DESCRIBE(ToastCanvas) { FIELDS(m_Content); }
DESCRIBE(ToastPlace) {
  FIELD(Rank);
  d.Needs<engine::ui::RectTransform>();
}
DESCRIBE(ToastUi) { FIELDS(m_TitleText, m_AdditionalText, m_TargetColorHide); }
DESCRIBE(Toast) {}

using engine::Ease;

// ---- Requests ----

int32_t ToastData::GenerateId(std::string_view titleText, std::string_view additionalText, float duration,
                              const engine::Tracked* sender, const Condition& condition,
                              const Update& updateInfoAsync) {
  uint32_t hash = 17;
  // The shift binds tighter than the xor, so the upper half is folded into the lower: 0x100000002
  // gives 3, and the first step 17 * 31 + 3 = 530. Unsigned overflow simply wraps.
  auto add = [&](uint64_t value) { hash = hash * 31 + uint32_t(value ^ value >> 32); };
  add(titleText.empty() ? 0 : std::hash<std::string_view>()(titleText));
  add(additionalText.empty() ? 0 : std::hash<std::string_view>()(additionalText));
  add(std::hash<float>()(duration));
  add(std::hash<const void*>()(sender));
  // Functions can't be compared, so only their type counts. A lambda written in one place has one
  // type whatever it captures, so repeating a request from there gives the same id if the rest is
  // equal.
  add(condition ? condition.target_type().hash_code() : 0);
  add(updateInfoAsync ? updateInfoAsync.target_type().hash_code() : 0);
  return int32_t(hash);
}
ToastData::ToastData(std::string title, std::string additional, float seconds)
    : id(GenerateId(title, additional, seconds, nullptr, {}, {})),
      titleText(std::move(title)),
      additionalText(std::move(additional)),
      duration(seconds) {}
ToastData::ToastData(std::string title, std::string additional, engine::Tracked* owner, Condition until, Update update)
    : id(GenerateId(title, additional, 2, owner, until, update)),
      titleText(std::move(title)),
      additionalText(std::move(additional)),
      sender(owner),
      condition(std::move(until)),
      isCondition(true),
      updateInfoAsync(std::move(update)) {}
bool ToastData::IsConditionCompleted() const {
  if (!isCondition) return false;
  return !sender || !condition || condition();
}

// ---- The view ----

// Panels open and close below a toast, so it looks for its place as long as it is seen.
void ToastCanvas::OnLateUpdate() {
  // Between toasts the view is switched off, and the search through the world is saved.
  if (!m_Content->GetInChildren<ToastUi>(false)) return;
  std::vector<ToastPlace*> places = engine::world.FindAll<ToastPlace>();
  if (places.empty()) return;
  auto* place = std::ranges::max(places, {}, &ToastPlace::Rank)->Get<engine::ui::RectTransform>();
  auto* content = m_Content->Get<engine::ui::RectTransform>();
  // Both rectangles are laid out first, so that the boxes below are measured from current
  // positions.
  place->RebuildNow();
  content->RebuildNow();
  engine::ui::Box wanted = place->OnCanvas(), room = content->Parent()->OnCanvas();
  // Margins are distances from the parent's edges: a place from 300 to 900 in a parent from 0 to
  // 1200 gives 300 on the left and 300 on the right.
  content->SetMargin({wanted.Left - room.Left, wanted.Top - room.Top, room.Right - wanted.Right, 0});
}

void ToastUi::OnCreate() {
  // Kept because hiding a toast may tint the plate; Show puts this colour back before the next
  // one.
  if (auto* plate = Get<engine::ui::Plate>()) m_DefaultColor = plate->Face().Fill;
}
void ToastUi::UpdateTexts(const std::string& titleText, const std::string& additionalText) {
  m_TitleText->Show(titleText);
  m_AdditionalText->Show(additionalText);
  m_AdditionalText->Object().SetActive(!additionalText.empty());
}
void ToastUi::Display(const ToastData& data) {
  // A toast whose condition is already met, or whose sender is gone, isn't shown at all. The view
  // then stays idle, and the queue goes on in the next frame.
  if (data.isCondition && (!data.sender || !data.condition || data.condition())) return;
  engine::CancelToken token = _cts.Restart(LifeToken());
  m_ActiveToastId = data.id;
  // Set before the tasks start, so that the queue sees the view as busy and the check for
  // duplicates finds the new id at once.
  m_ToastIsActive = true;
  UpdateTexts(data.titleText, data.additionalText);
  Show(data, token).Detach();
  if (data.updateInfoAsync) FollowUpdates(data, token).Detach();
}

// Takes the data by value, since the caller's copy is gone long before the animation ends. A timed
// toast of 2 seconds takes about 0.1 + 2 + 0.25 = 2.35 seconds, because only the fades are awaited
// and the slides run beside them.
engine::Task<void> ToastUi::Show(ToastData data, engine::CancelToken token) {
  auto* area = Get<engine::ui::RectTransform>();
  auto* group = Get<engine::ui::CanvasGroup>();
  auto* plate = Get<engine::ui::Plate>();
  constexpr engine::Vec2 hidden{0, 100};
  auto slide = [area](engine::Vec2 offset) { area->SetOffset(offset); };
  auto fade = [group](float alpha) { group->SetAlpha(alpha); };
  slide(hidden);
  fade(0);
  if (plate) plate->SetFill(m_DefaultColor);
  co_await engine::NextFrame(token);

  Object().SetActive(true);
  engine::ui::events.OnSound("interface/toast"_inContent);
  engine::Tween(this).Then(0.2f, Ease::EaseOutQuad, hidden, engine::Vec2{}, slide).Play();
  engine::Task<void> appeared = engine::Tween(this).Then(0.1f, Ease::EaseInCubic, 0.f, 1.f, fade).Play();
  co_await appeared.With(token);
  if (data.isCondition)
    co_await engine::Until([&data] { return data.IsConditionCompleted(); }, token);
  else
    co_await engine::Delay(data.duration, engine::Clock::Real, token);

  engine::Tween(this).Then(0.25f, Ease::EaseOutQuad, engine::Vec2{}, hidden, slide).Play();
  if (plate && m_TargetColorHide)
    engine::Tween(this)
        .Then(0.05f, Ease::EaseInCirc,
              [this, plate](float part) { plate->SetFill(Mix(m_DefaultColor, m_TargetColorHide, part)); })
        .Play();
  engine::Task<void> gone = engine::Tween(this).Then(0.25f, Ease::EaseInCubic, 1.f, 0.f, fade).Play();
  co_await gone.With(token);
  Object().SetActive(false);
  m_ToastIsActive = false;
  // Ends FollowUpdates, which would otherwise go on asking for texts after the toast has gone.
  // Nothing is awaited after this, so Show itself isn't cut short.
  _cts.Cancel();
}
engine::Task<void> ToastUi::FollowUpdates(ToastData data, engine::CancelToken token) {
  // The sender is tested before each call, because the update function may use it.
  while (!token.Cancelled() && data.sender) {
    ToastUpdateInfo info = data.updateInfoAsync();
    if (info.needUpdate) UpdateTexts(info.titleText, info.additionalText);
    co_await engine::NextFrame(token);
  }
}

// ---- The service ----

void Toast::Show(std::string_view text, std::string_view additionalText, float duration, bool allowDuplicates) {
  if (engine::IsBlank(text)) return;
  // The id is made from the clamped duration, so requests for 90 and 100 seconds both become 60
  // and count as duplicates when their texts are equal.
  ToastData data(Drav::Utility::BrToN(std::string(text)), Drav::Utility::BrToN(std::string(additionalText)),
                 std::clamp(duration, 0.2f, 60.f));
  Instance().TryAddToQueue(std::move(data), allowDuplicates);
}
void Toast::Show(std::string_view text, std::string_view additionalText, engine::Tracked* sender,
                 ToastData::Condition condition, ToastData::Update updateInfoAsync, bool allowDuplicates) {
  if (engine::IsBlank(text)) return;
  ToastData data(Drav::Utility::BrToN(std::string(text)), Drav::Utility::BrToN(std::string(additionalText)), sender,
                 std::move(condition), std::move(updateInfoAsync));
  Instance().TryAddToQueue(std::move(data), allowDuplicates);
}

void Toast::Initialize() {
  // If building the view failed, the reference is still empty and the next request tries again.
  if (m_ToastUi) return;
  m_Canvas = engine::content.New<ToastCanvas>(&Object());
  if (!m_Canvas) return;
  m_ToastUi = engine::content.New<ToastUi>(&m_Canvas->Content());
  if (m_ToastUi) m_ToastUi->Object().SetActive(false);
  SetDontDestroyOnLoad();
}

void Toast::TryAddToQueue(ToastData data, bool allowDuplicates) {
  Initialize();
  if (!m_ToastUi) return;  // its template is missing, which was logged
  if (!allowDuplicates) {
    // The toast on show has usually left the queue already, so it is compared separately from the
    // waiting ones.
    if (m_ToastUi->ToastIsActive() && m_ToastUi->ActiveToastId() == data.id) return;
    for (const ToastData& waiting : m_ToastsQueue)
      if (waiting.id == data.id) return;
  }
  // Brief toasts come first, because a lasting one may stay until the player has reached a workshop.
  auto place = data.Lasts() ? m_ToastsQueue.end() : std::ranges::find_if(m_ToastsQueue, &ToastData::Lasts);
  // With a brief A and a lasting L waiting, a brief B gives A, B, L, while another lasting one
  // goes to the end. Within each kind the order of requests is kept.
  m_ToastsQueue.insert(place, std::move(data));
  // The routine ends once the queue is empty and the view idle, so a later request has to start it
  // again.
  if (!m_SteprunToast.Running()) m_SteprunToast = StartRoutine(RunQueue());
}

engine::Routine Toast::RunQueue() {
  UpdateCanvasState();
  while (m_ToastUi && (!m_ToastsQueue.empty() || m_ToastUi->ToastIsActive())) {
    // Panels report opening and closing themselves; this regular look also catches changes that
    // came without an event.
    if (engine::loop.Time.Frame % 60 == 0) UpdateCanvasState();
    if (!m_ToastUi->ToastIsActive() && !m_ToastsQueue.empty()) {
      ToastData next = m_ToastsQueue.front();
      // The lasting toast L stays at the front while it is seen, so front() has an element to
      // read. When a brief B is put before it, the added condition becomes true and L slides out;
      // B is shown and removed, and L comes back. Once its own condition is met, L is removed from
      // the queue. The id stays the same throughout, so duplicates are still recognised.
      if (next.Lasts() && !next.IsConditionCompleted())  // stays in the queue, and comes back after the brief ones
        next.condition = [this, isOver = next.condition] { return isOver() || !m_ToastsQueue.front().Lasts(); };
      else
        m_ToastsQueue.pop_front();
      m_ToastUi->Display(next);
    }
    co_await engine::NextFrame();
  }
}

// ---- Panels that hold toasts back ----

bool Toast::IsShown() const {
  auto* canvas = m_Canvas ? m_Canvas->ThisCanvas() : nullptr;
  return canvas && canvas->Enabled();
}
void Toast::UpdateCanvasState() {
  if (m_Canvas && m_Canvas->ThisCanvas()) m_Canvas->ThisCanvas()->SetEnabled(!IsAnyPanelBlockingToast());
}
bool Toast::IsAnyPanelBlockingToast() {
  // Panels destroyed without being unregistered are dropped first, since the loop below
  // dereferences each entry.
  std::erase_if(m_RegisteredBlockingPanels, [](auto& panel) { return !panel; });
  for (auto& panel : m_RegisteredBlockingPanels)
    if (panel->IsOpen()) return true;
  return false;
}
void Toast::RegisterBlockingPanel(Drav::UI::BasePanel* panel) {
  if (!panel) return;
  Toast& toast = Instance();
  auto& panels = toast.m_RegisteredBlockingPanels;
  // A second registration would add the handlers twice, while unregistering removes a single
  // entry.
  if (std::ranges::find(panels, panel) != panels.end()) return;
  panel->OnEnablePanel.Add(&toast, &Toast::UpdateCanvasState);
  panel->OnDisablePanel.Add(&toast, &Toast::UpdateCanvasState);
  panels.emplace_back(panel);
  // The panel may already be open, in which case no event would come to hide the toasts.
  toast.UpdateCanvasState();
}
void Toast::UnregisterBlockingPanel(Drav::UI::BasePanel* panel) {
  Toast* existing = SingletoneNulleble<Toast>::Instance();  // panels also close while the program ends
  if (!panel || !existing) return;
  Toast& toast = *existing;
  auto& panels = toast.m_RegisteredBlockingPanels;
  auto known = std::ranges::find(panels, panel);
  if (known == panels.end()) return;
  panel->OnEnablePanel.Remove(&toast, &Toast::UpdateCanvasState);
  panel->OnDisablePanel.Remove(&toast, &Toast::UpdateCanvasState);
  panels.erase(known);
  // Comes after the erase, so that a panel still open at this moment no longer hides the toasts.
  toast.UpdateCanvasState();
}

}  // namespace Vandor::Utility
