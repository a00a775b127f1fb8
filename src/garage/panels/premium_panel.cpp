#include "garage/panels/premium_panel.h"

#include "data/player_data.h"
#include "engine/ui/typeset.h"
#include "foundation/collections.h"
#include "foundation/time_formatter.h"
#include "garage/ui_garage_controller.h"
#include "social/clans/client_attributes.h"

namespace Kelto::PrivilegeSystem {

using Drav::EntryPoint;
using Drav::Garage::UI::UiGarageController;
using Nickname::NicknameManager;
using TesselChat::Attributes::ClientAttributesController;

DESCRIBE(PrivilegePremiumColorOptionUI) {
  FIELDS(_button, _imageColorPreview, _defaultColorPreview, _defaultColorObject, _chosen);
}
DESCRIBE(PrivilegePremiumBenefitUI) { FIELDS(_text); }
DESCRIBE_AS(PrivilegePremiumBenefitsUI::Benefit, "PremiumBenefit") { FIELDS(benefitString); }
DESCRIBE(PrivilegePremiumBenefitsUI) { FIELDS(_benefits, _parentBenefitUI); }
DESCRIBE(PrivilegePremiumLockedPopupUI) {
  FIELDS(_popup, _text, _textString);
  METHOD(Hide);
}
DESCRIBE(PrivilegePremiumControllerUI) {
  FIELDS(_textNickname, _needDefaultColorOption, _parentColorOptions, _autoSaveAfterClose, _buttonSave, _benefitsUI,
         _lockedPopupUI);
  METHOD(TrySave);
}
DESCRIBE(PrivilegeReactorUI) {
  FIELDS(_type, _objectsIfGranted, _objectsIfNotGranted, _stringTimer, _textTimer);
  FIELD(_timer).Optional();
}
DESCRIBE(PrivilegePremiumOpenButtonUI) { FIELDS(_buttonOpen); }

static bool HasPremium() {
  auto* manager = EntryPoint::Get<PrivilegeManager>();
  return manager && manager->IsPrivilegeActive(PrivilegeType::Premium);
}

void PrivilegePremiumColorOptionUI::Display(int indexColor, const engine::Color& color,
                                            std::function<void(int)> callback) {
  if (!_callback) _button->OnClick.Add(this, [this] { _callback(_indexColor); });
  _indexColor = indexColor;
  _callback = std::move(callback);
  _imageColorPreview->SetFill(indexColor < 0 ? _defaultColorPreview : engine::ui::Tint(color));
  _defaultColorObject->SetActive(indexColor < 0);
}
void PrivilegePremiumColorOptionUI::SetSelected(bool selected) {
  _button->SetInteractable(!selected);
  _chosen->SetActive(selected);
}

void PrivilegePremiumBenefitsUI::DisplayBenefints() {
  if (_benefits.empty()) return engine::LogError("Error Create Premium Benefits UI!!! Benefits is Null or Emptry!!!");
  _parentBenefitUI->Fill<PrivilegePremiumBenefitUI>(
      int(_benefits.size()),
      [this](PrivilegePremiumBenefitUI& line, int i) { line.Display(_benefits[size_t(i)].benefitString.ToString()); });
}

void PrivilegePremiumLockedPopupUI::OnCreate() {
  const engine::Ref manager = EntryPoint::Get<PrivilegeManager>();
  manager->OnActivatePrivilege.Add(this, [this](PrivilegeType type) {
    if (type == PrivilegeType::Premium) Hide();
  });
}
void PrivilegePremiumLockedPopupUI::Show() {
  _popup->SetActive(true);
  _text->Show(_textString.ToString());
}

Drav::UI::BasePanel& PrivilegePremiumControllerUI::Open() {
  if (IsOpen()) return *this;
  _lockedPopupUI->Hide();
  UpdateSelectedIndexColor();
  if (_parentColorOptions->All().empty()) CreateColorOptions();
  ShowSelection();
  _benefitsUI->DisplayBenefints();
  return BasePanel::Open();
}
void PrivilegePremiumControllerUI::Close() {
  if (!IsOpen()) return;
  if (_autoSaveAfterClose) TrySave();
  _lockedPopupUI->Hide();
  BasePanel::Close();
}
void PrivilegePremiumControllerUI::CreateColorOptions() {
  auto* manager = EntryPoint::Get<PrivilegeManager>();
  auto* config = manager ? manager->TryGetConfig<PremiumPrivilegeConfig>(PrivilegeType::Premium) : nullptr;
  if (!config) engine::LogError("Error Init Premium Controller UI!!! Config not found!!!");
  int first = _needDefaultColorOption ? -1 : 0, end = config ? int(config->AvailableNicknameColors().size()) : 0;
  _parentColorOptions->Fill<PrivilegePremiumColorOptionUI>(
      end - first, [&](PrivilegePremiumColorOptionUI& option, int i) {
        option.Display(first + i, PrivilegePremiumHelper::GetColorTextPremium(first + i),
                       [this](int index) { OnColorOptionSelected(index); });
      });
}

void PrivilegePremiumControllerUI::OnColorOptionSelected(int index) {
  SetSelectedIndexColor(index);
  ShowSelection();
}
void PrivilegePremiumControllerUI::SetSelectedIndexColor(int index) {
  _selectedIndexColor = index;
  _buttonSave->SetInteractable(HasChanges());
}
void PrivilegePremiumControllerUI::UpdateSelectedIndexColor() {
  SetSelectedIndexColor(std::max(0, PrivilegePremiumHelper::GetNicknameColorIndex()));
}
bool PrivilegePremiumControllerUI::HasChanges() const {
  return PrivilegePremiumHelper::GetNicknameColorIndex() != _selectedIndexColor || !HasPremium();
}
void PrivilegePremiumControllerUI::ShowSelection() {
  using Utils::TextHelper;
  std::string name = NicknameManager::GetClientNickname();
  if (name.empty()) name = Drav::PlayerData::GetNickName();  // the chat doesn't answer
  engine::Color color = PrivilegePremiumHelper::GetColorTextPremium(_selectedIndexColor);
  _textNickname->Show(TextHelper::GetSpriteText("Premium") + " " +
                      TextHelper::MarkupColorText(engine::ui::Escaped(name), color));
  for (auto& row : _parentColorOptions->All())
    if (auto* option = row->Get<PrivilegePremiumColorOptionUI>())
      option->SetSelected(option->IndexColor() == _selectedIndexColor);
}

bool PrivilegePremiumControllerUI::CanSave(bool ifFalseShowPopup) {
  if (HasPremium()) return true;
  if (ifFalseShowPopup) _lockedPopupUI->Show();
  return false;
}
void PrivilegePremiumControllerUI::TrySave() {
  if (!CanSave(true)) return;
  if (HasChanges()) {
    PrivilegePremiumHelper::SaveNicknameColorIndex(_selectedIndexColor);
    if (auto* attributes = EntryPoint::Get<ClientAttributesController>()) attributes->UpdateClientAttributes(true);
  }
  _buttonSave->SetInteractable(false);
}

void PrivilegeReactorUI::OnEnable() {
  if ((_manager = engine::world.FindFirst<PrivilegeManager>())) {
    _whileEnabled += PrivilegeManager::OnPrivilegesChanged.Add(this, &PrivilegeReactorUI::UpdateObjects);
    _whileEnabled += _manager->OnTimePassed.Add(this, &PrivilegeReactorUI::UpdateTimer);
  }
  UpdateObjects();
}
void PrivilegeReactorUI::UpdateObjects() {
  bool active = _manager && _manager->IsPrivilegeActive(_type);
  Utils::CollectionHelper::SetActive(_objectsIfGranted, active);
  Utils::CollectionHelper::SetActive(_objectsIfNotGranted, !active);
  if (_timer) _timer->SetActive(active);
  UpdateTimer();
}
void PrivilegeReactorUI::UpdateTimer() {
  if (!_manager || !_timer || !_timer->ActiveSelf()) return;
  int64_t seconds = _manager->GetRemainedTime(_type);
  engine::FormatValue time = Utils::TimeFormatter::FormatTime(seconds);
  _textTimer->Show(seconds < 1 ? "" : _stringTimer.FormatWithArgs({&time, 1}));
}

void PrivilegePremiumOpenButtonUI::OnStart() {
  _buttonOpen->OnClick.Add(this, [] {
    const engine::Ref garage = EntryPoint::Get<UiGarageController>();
    garage->PremiumControllerUI->Open();
  });
}

}  // namespace Kelto::PrivilegeSystem
