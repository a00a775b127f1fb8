/*
 * Tells the chat whether the player has premium and which name colour he saved, and runs the
 * garage window where he picks that colour. In the window a click only changes the selection and
 * redraws; saving stores the index and then has the chat attributes rebuilt from it. Without
 * premium the same button leads to the shop. Small views elsewhere follow the privilege manager's
 * events to switch objects and show the time left.
 */
#include "economy/premium/premium_panel.h"

#include "economy/premium/client_attributes.h"
#include "economy/shop/shop_window.h"
#include "engine/text/localization.h"
#include "engine/ui/typeset.h"
#include "foundation/collections.h"
#include "garage/ui_garage_controller.h"
#include "social/chat/chat.h"
#include "social/chat/user_manager.h"
#include "social/chat_attributes.h"

namespace TesselChat::Attributes {

using Kelto::PrivilegeSystem::PrivilegeManager;
using Kelto::PrivilegeSystem::PrivilegePremiumHelper;

DESCRIBE(ClientAttributesController) {}

void ClientAttributesController::Initialize() {
  if (auto* privileges = Drav::EntryPoint::Get<PrivilegeManager>())
    privileges->OnPrivilegesChanged.Add(this, [this] { UpdateClientAttributes(true); });
  UpdateClientAttributes(true);
}
// The old values are copied first, so a call that alters nothing sends nothing. The colour index
// is written even without premium; the premium entry tells readers whether it counts.
void ClientAttributesController::UpdateClientAttributes(bool needSendToServer) {
  auto before = ClientAttributes;
  auto* privileges = Drav::EntryPoint::Get<PrivilegeManager>();
  bool premium = privileges && privileges->IsPrivilegeActive(Drav::PrivilegeType::Premium);
  ClientAttributes[ChatAttributesConsts::KEY_PREMIUM] = premium ? "True" : "False";
  ClientAttributes[ChatAttributesConsts::KEY_PREMIUM_NICKNAME_INDEX_COLOR] =
      std::to_string(PrivilegePremiumHelper::GetNicknameColorIndex());
  if (needSendToServer && ClientAttributes != before) SendAttributesToServer();
}
void ClientAttributesController::SendAttributesToServer() {
  std::string user = ChatClient::UserManager ? ChatClient::UserManager->GetUser().UserId : "";
  if (user.empty()) return;  // without the chat nobody else sees the name
  for (auto& [key, value] : ClientAttributes) ChatAttributesApi::SaveUserAttribute(user, key, value);
}

}  // namespace TesselChat::Attributes

namespace Kelto::PrivilegeSystem {

using Drav::EntryPoint;
using Drav::Garage::UI::UiGarageController;
using Nickname::NicknameManager;
using TesselChat::Attributes::ClientAttributesController;

DESCRIBE(PrivilegePremiumColorOptionUI) { FIELDS(_button, _imageColorPreview, m_Chosen); }
DESCRIBE(PrivilegePremiumControllerUI) {
  FIELDS(_textNickname, _parentColorOptions, _buttonSave);
  METHOD(TrySave);
  METHOD(GoToShop);
}
DESCRIBE(PrivilegeReactorUI) {
  FIELDS(_type);
  FIELD(_objectIfGranted).Optional();
  FIELD(_objectIfNotGranted).Optional();
  FIELD(_textTimer).Optional();
}
DESCRIBE(PrivilegePremiumOpenButtonUI) { FIELDS(_buttonOpen); }

static bool HasPremium() {
  auto* manager = EntryPoint::Get<PrivilegeManager>();
  return manager && manager->IsPrivilegeActive(PrivilegeType::Premium);
}

// ---- The window ----

void PrivilegePremiumColorOptionUI::Display(int indexColor, const engine::Color& color,
                                            std::function<void(int)> callback) {
  // Subscribes only on the first Display, while _callback is still empty, so filling the rows
  // again doesn't make one click count twice. The handler reads both members at the click, so it
  // uses the latest values. The callback passed in must not be empty.
  if (!_callback) _button->OnClick.Add(this, [this] { _callback(_indexColor); });
  _indexColor = indexColor;
  _callback = std::move(callback);
  _imageColorPreview->SetFill(engine::ui::Tint(color));
}
void PrivilegePremiumColorOptionUI::SetSelected(bool selected) { m_Chosen->SetActive(selected); }

Drav::UI::BasePanel& PrivilegePremiumControllerUI::Open() {
  // Opening an open window keeps the selection that hasn't been saved yet.
  if (IsOpen()) return *this;
  BasePanel::Open();
  _selectedIndexColor = std::max(0, PrivilegePremiumHelper::GetNicknameColorIndex());
  auto* manager = EntryPoint::Get<PrivilegeManager>();
  auto* config = manager ? manager->TryGetConfig<PremiumPrivilegeConfig>(PrivilegeType::Premium) : nullptr;
  if (!config) engine::LogError("Error Init Premium Controller UI!!! Config not found!!!");
  int colors = config ? int(config->AvailableNicknameColors().size()) : 0;
  // One row more than there are colours: row 0 has index -1, which is drawn white. Three colours
  // give four rows with the indices -1, 0, 1 and 2; without a configuration only the white row
  // remains.
  _parentColorOptions->Fill<PrivilegePremiumColorOptionUI>(
      colors + 1, [&](PrivilegePremiumColorOptionUI& option, int i) {
        option.Display(i - 1, PrivilegePremiumHelper::GetColorTextPremium(i - 1),
                       [this](int index) { OnColorOptionSelected(index); });
      });
  Refresh();
  return *this;
}
void PrivilegePremiumControllerUI::OnColorOptionSelected(int index) {
  _selectedIndexColor = index;
  Refresh();
}
// Without premium this is true whatever is selected, so the button stays usable as the way to the
// shop.
bool PrivilegePremiumControllerUI::HasChanges() const {
  return PrivilegePremiumHelper::GetNicknameColorIndex() != _selectedIndexColor || !HasPremium();
}
void PrivilegePremiumControllerUI::Refresh() {
  using Utils::TextHelper;
  // The name is escaped before the colour markup goes round it, so that characters in a nickname
  // aren't taken for markup. The colour is that of the selection, saved or not.
  std::string name = engine::ui::Escaped(NicknameManager::GetClientNickname());
  _textNickname->Show(
      TextHelper::GetSpriteText("Premium") + " " +
      TextHelper::MarkupColorText(name, PrivilegePremiumHelper::GetColorTextPremium(_selectedIndexColor)));
  for (auto& row : _parentColorOptions->All())
    if (auto* option = row->Get<PrivilegePremiumColorOptionUI>())
      option->SetSelected(option->IndexColor() == _selectedIndexColor);
  _buttonSave->SetInteractable(HasChanges());
  _buttonSave->SetTerm(HasPremium() ? "premium_save" : "premium_get");
}
// Premium is checked again at the click, since it may have run out while the window was open. The
// index must be saved before the attributes are updated, because they read it from the save;
// Refresh comes last and finds no changes, which disables the button.
void PrivilegePremiumControllerUI::TrySave() {
  if (!HasPremium()) return GoToShop();
  PrivilegePremiumHelper::SaveNicknameColorIndex(_selectedIndexColor);
  if (auto* attributes = EntryPoint::Get<ClientAttributesController>()) attributes->UpdateClientAttributes(true);
  Refresh();
}
void PrivilegePremiumControllerUI::GoToShop() {
  auto* window = engine::world.FindFirst<ShopSystem::ShopMainUIController>();
  auto* shop = engine::world.FindFirst<ShopSystem::ShopManager>();
  // Checked before Close, so that this window stays open when there is nowhere to go.
  if (!window || !shop) return;
  Close();
  window->Open();
  window->SelectShopItemGroup(shop->FindShopItemGroupByID("premium"), false);
}

// ---- Views of a privilege ----

void PrivilegeReactorUI::OnEnable() {
  // Clearing first keeps a repeated enable from subscribing twice.
  m_WhileEnabled.Clear();
  if (auto* manager = EntryPoint::Get<PrivilegeManager>()) {
    m_WhileEnabled += manager->OnPrivilegesChanged.Add(this, &PrivilegeReactorUI::UpdateObjects);
    m_WhileEnabled += manager->OnTimePassed.Add(this, &PrivilegeReactorUI::UpdateTimer);
  }
  // Changes made while this was disabled went unheard, so the state is read at once.
  UpdateObjects();
}
void PrivilegeReactorUI::UpdateObjects() {
  auto* manager = EntryPoint::Get<PrivilegeManager>();
  bool active = manager && manager->IsPrivilegeActive(_type);
  if (_objectIfGranted) _objectIfGranted->SetActive(active);
  if (_objectIfNotGranted) _objectIfNotGranted->SetActive(!active);
  UpdateTimer();
}
// An inactive privilege gives -1 and a permanent one 0; both leave the text empty.
void PrivilegeReactorUI::UpdateTimer() {
  auto* manager = EntryPoint::Get<PrivilegeManager>();
  int64_t seconds = manager ? manager->GetRemainedTime(_type) : 0;
  if (_textTimer) _textTimer->Show(seconds < 1 ? "" : Utils::TimeFormatter::FormatTime(seconds));
}

void PrivilegePremiumOpenButtonUI::OnStart() {
  // The window is looked up at the click, so it needn't exist when the button starts.
  _buttonOpen->OnClick.Add(this, [] {
    auto* garage = EntryPoint::Get<UiGarageController>();
    if (garage && garage->PremiumControllerUI) garage->PremiumControllerUI->Open();
  });
}

}  // namespace Kelto::PrivilegeSystem
