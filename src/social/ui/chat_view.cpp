#include "social/ui/chat_view.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "app/panels/dialog_message.h"
#include "engine/text/format.h"
#include "engine/text/localization.h"
#include "records/clan_rules.h"
#include "social/chat/service_modules.h"
#include "social/clans/nickname_manager.h"

namespace TesselChat::UI {

DESCRIBE(ChatView) {}
DESCRIBE(ToastController) { FIELDS(container, title, fadeDuration, toastDuration); }
DESCRIBE(ConnectionController) { FIELD(connectionDialog); }

std::string FailureText(const std::exception& error) {
  if (dynamic_cast<const ChatUnreachable*>(&error)) return engine::Translate("chat_offline");
  static constexpr std::pair<std::string_view, const char*> known[] = {
      // the server's words for its refusals
      {"OBSCENT", "chat_system_obscent"},        {"FLOOD", "chat_system_flood"},
      {"REPORT_LIMIT", "chat_report_later"},     {"TOO_MANY_FRIENDS", "chat_too_many_friends"},
      {"NOT_A_FRIEND", "chat_not_a_friend"},     {"USER_AWAY", "chat_friend_away"},
      {"USER_NOT_FOUND", "chat_user_not_found"}, {"CANT_ADD_YOURSELF", "chat_add_friend_error_yourself"}};
  for (auto [word, term] : known)
    if (error.what() == word) return engine::Translate(term);
  engine::LogWarning("The chat refused something: {}", error.what());
  return engine::Translate("key_error_occurred_try_again");
}

std::string TextOfRefusedName(const ChatException& refusal) {
  using engine::Translate;
  switch (refusal.Reason) {
    case Reason::OBSCENT: return Translate("chat_username_obscent");
    case Reason::INVALID_SYMBOLS:
      return fmt::format("{} {}", Translate("chat_username_invalid_symbols_prefix"), fmt::join(refusal.Extra, ", "));
    case Reason::FORBIDDEN_WORD: return Translate("chat_username_forbidden_world");
    case Reason::TOO_LONG: {
      constexpr int longest = Drav::GameConstants::CLAN_MAX_LENGTH_NAME;  // the longest that the chat server accepts
      return engine::FormatText(Translate("chat_username_too_long"), longest);
    }
    case Reason::TOO_SHORT: return Translate("chat_username_too_short");
    case Reason::OTHER: return Translate("chat_username_invalid");
    default: return FailureText(refusal);
  }
}

void ShowToast(const std::string& text) {
  if (auto* utilities = ChatClient::TryGetModule<UtilsModule>()) utilities->ShowToast(text);
}

engine::Task<void> TellFailure(engine::Task<void> request) { return TellOutcome(std::move(request), ""); }

engine::Task<void> TellOutcome(engine::Task<void> request, std::string done) {
  try {
    co_await request;
    if (!done.empty()) ShowToast(done);
  } catch (const std::exception& error) {
    ShowToast(FailureText(error));
  }
}

std::string TextAbout(const char* term, const std::string& playerName) {
  return engine::FormatText(engine::Translate(term), playerName);
}

void AskAbout(const char* term, const std::string& playerName, std::function<void()> action) {
  using Drav::DialogMessage;
  DialogMessage::ShowAsync(TextAbout(term, engine::ui::Escaped(playerName)),
                           {DialogMessage::CreateCancelAction({}, Drav::DialogSystem::Style::Negative),
                            DialogMessage::CreateYesAction(std::move(action))})
      .Detach();
}

bool IsFriend(const std::string& extId) {
  auto* friends = ChatClient::TryGetModule<FriendsModule>();
  return friends && friends->IsFriend(extId);
}
bool IsIgnored(const std::string& extId) {
  auto* ignored = ChatClient::TryGetModule<BlacklistModule>();
  return ignored && ignored->IsIgnored(extId);
}

std::string DecoratedName(const std::string& extId, const std::string& name,
                          const std::map<std::string, std::string>& attributes) {
  return Kelto::Nickname::NicknameManager::GetModifiedNickname(extId, engine::ui::Escaped(name), &attributes, true);
}

// ---- A menu ----

void PlayerMenu::AddText(std::string title, Action action, bool isActive) {
  auto run = [owner = engine::Ref(&m_Owner), action = std::move(action)] {
    if (owner) action();
  };
  m_Actions.push_back(Drav::UI::PopupController::PopupButton::Neutral(std::move(title), run, isActive));
}
void PlayerMenu::Add(const char* term, Action action) { AddText(engine::Translate(term), std::move(action)); }
void PlayerMenu::AddNegative(const char* term, Action action) {
  Add(term, std::move(action));
  m_Actions.back().What = Drav::UI::PopupController::PopupButton::Kind::Negative;
}
void PlayerMenu::AddIgnoring(const std::string& extId, Action ignore, Action listenAgain) {
  if (IsIgnored(extId))
    Add("chat_not_ignore", std::move(listenAgain));
  else
    Add("chat_ignore", std::move(ignore));
}

Drav::UI::PopupController* PlayerMenu::Show(const engine::SceneObject& target, Action onClose) const {
  auto* popup = Drav::UI::PopupController::Open(*target.Get<engine::ui::RectTransform>(), m_Actions);
  if (popup && onClose) popup->OnClose.Add(&m_Owner, std::move(onClose));
  return popup;
}

// ---- Views ----

void ChatView::OnCreate() {
  ChatClient::OnInitialized.Add(this, [this] {
    m_Listening.Clear();
    OnChatInitialized();
  });
}

void ToastController::OnCreate() {
  container->SetAlpha(0);
  ChatView::OnCreate();
}

void ToastController::OnChatInitialized() {
  if (auto* utilities = NeedModule<UtilsModule>())
    m_Listening += utilities->OnMessage.Add(this, &ToastController::Show);
}

void ToastController::Show(const std::string& message) {
  if (ChatClient::GetModule<UtilsModule>().CustomMessageHandlerEnabled) return;
  title->ShowPlain(message);
  container->Object().SetActive(true);
  ShowForAWhile(m_Showing.Restart()).Detach();
}

engine::Task<void> ToastController::Fade(float from, float to, engine::CancelToken showing) {
  for (float elapsed = 0; elapsed < fadeDuration; co_await engine::NextFrame(showing)) {
    elapsed += engine::loop.Time.UnscaledDelta;
    container->SetAlpha(std::lerp(from, to, std::min(elapsed / fadeDuration, 1.f)));
  }
  container->SetAlpha(to);
}

engine::Task<void> ToastController::ShowForAWhile(engine::CancelToken showing) {
  co_await Fade(0, 1, showing);
  co_await engine::Delay(toastDuration - fadeDuration, engine::Clock::Unscaled, showing);
  co_await Fade(1, 0, showing);
  container->Object().SetActive(false);
}

void ConnectionController::OnChatInitialized() {
  auto* utilities = NeedModule<UtilsModule>();
  if (!utilities) return;
  connectionDialog->SetActive(!utilities->IsConnected());
  m_Listening += utilities->OnConnectionStateChanged.Add(
      this, [this](bool connected) { connectionDialog->SetActive(!connected); });
}

}  // namespace TesselChat::UI
