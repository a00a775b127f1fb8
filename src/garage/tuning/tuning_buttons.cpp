/*
 * Shows the choices of the tuning shop as buttons and passes clicks on to TuningManager. A clicked
 * button marks itself as selected first and then tells the manager, which also supplies the cost
 * text and frame colour. Init therefore has to come before the other calls. The derived buttons
 * run the base Init and add their own colour, picture or text.
 */
#include "garage/tuning/tuning_buttons.h"

#include "engine/ui/pictures.h"
#include "garage/tuning/tuning_manager.h"
#include "social/clans/clan_manager.h"

namespace Drav::VehicleManagment::Tuning::UI {

DESCRIBE(TuningMenuButton) { FIELDS(m_Icon, m_TextDesc); }
DESCRIBE(TuningTypeButton) {
  FIELDS(m_Text, m_BackgroundColorEnabled, m_BackgroundColorDisabled, m_TextColorEnabled, m_TextColorDisabled);
  METHOD(Click);
}
DESCRIBE(TuningSetButtonBase) {
  FIELDS(m_Button, m_Background, m_InstalledPanel, m_MaskImage, m_CostText, m_UserIndexText);
}
DESCRIBE(TuningSetColorButton) {}
DESCRIBE(TuningSetIconButton) { FIELDS(m_Icon); }
DESCRIBE(TuningSetNoneButton) { FIELDS(m_NoneBackgroundColor); }
DESCRIBE(TuningSuspensionButton) { FIELDS(m_DescText); }

void TuningMenuButton::Initialize(Tuning::TuningType type) {
  Type = type;
  m_Icon->ShowWords(TuningTypeExtensions::ToIconAsync(type));
  m_TextDesc->Show(TuningTypeExtensions::ToLocalizedString(type));
}

void TuningTypeButton::Init(TuningManager& manager, Tuning::TuningType type) {
  m_Manager = manager;
  Type = type;
  m_Text->Show(TuningTypeExtensions::ToLocalizedString(type));
  Deselect();
}

void TuningTypeButton::Show(bool selected) {
  IsSelected = selected;
  Get<engine::ui::Button>()->SetInteractable(!selected);
  Get<engine::ui::Plate>()->SetFill(selected ? m_BackgroundColorEnabled : m_BackgroundColorDisabled);
  m_Text->SetColor(selected ? m_TextColorEnabled : m_TextColorDisabled);
}

void TuningTypeButton::Click() {
  if (IsSelected) return;
  Select();
  m_Manager->SelectTypeButton(*this);
  m_Manager->SelectType(Type);
}

// Stores the manager and the data first, because the calls below hand this button to the manager,
// which can then ask for its price or type.
void TuningSetButtonBase::Init(TuningManager& manager, const ButtonData& data) {
  m_Manager = manager;
  m_Data = data;
  // A reused button would otherwise keep its old handlers, and one click would run Click twice.
  m_Clicks.Clear();
  m_Clicks += m_Button->OnClick.Add(this, &TuningSetButtonBase::Click);
  m_UserIndexText->Object().SetActive(data.ShowUserIndex);
  if (data.ShowUserIndex) m_UserIndexText->Show(manager.GetUserIndex(*this));
  m_MaskImage->SetActive(data.UseMaskImage);
  Deselect();
  Remove();
}

// An empty function is ignored. The callback does not pass the check in Click, so it also runs
// when the button is already selected.
void TuningSetButtonBase::AddCallback(std::function<void(TuningSetButtonBase&)> callback) {
  if (callback) m_Clicks += m_Button->OnClick.Add(this, [this, callback] { callback(*this); });
}

// For elements unlocked by clan level the stored flag is ignored and the clan asked each time, so
// MarkAsPurchased does not change the answer. Without a ClanManager the result is false.
bool TuningSetButtonBase::IsPurchased() const {
  if (UnlockType() != TuningUnlockType::ClanLevel) return m_Data.IsPurchased;
  auto* clans = Clans::ClanManager::Instance();
  return clans && clans->MyClanHasLevel(ClanLevelRequirement());
}

void TuningSetButtonBase::Click() {
  if (IsSelected) return;
  Select();
  Choose(*m_Manager);
}
void TuningSetButtonBase::Choose(TuningManager& manager) { manager.SelectSetButton(*this); }

void TuningSetButtonBase::ShowSelected(bool selected) {
  IsSelected = selected;
  m_Button->SetSelected(selected);
  ShowFrame();
}
// Only a selected button asks the manager for a colour; the others get an empty tint. Refresh
// calls this again, as the colour may depend on the state that has just changed.
void TuningSetButtonBase::ShowFrame() {
  m_Button->SetFrame(IsSelected ? engine::ui::Tint(m_Manager->GetFrameColor(*this)) : engine::ui::Tint());
}

void TuningSetButtonBase::ShowInstalled(bool installed) {
  // Set before Refresh, so the manager sees the new state when it writes the text.
  IsInstalled = installed;
  m_InstalledPanel->SetActive(installed);
  Refresh();
}

void TuningSetButtonBase::MarkAsPurchased() {
  m_Data.IsPurchased = true;
  Refresh();
}

void TuningSetButtonBase::Refresh() {
  m_CostText->Show(m_Manager->GetDescButton(*this));
  ShowFrame();
}

void TuningSetColorButton::Init(TuningManager& manager, const ButtonData& data, const engine::Color& color) {
  TuningSetButtonBase::Init(manager, data);
  // Full opacity keeps a translucent colour, such as one for windows, readable on the button.
  m_Background->SetFill(WithAlpha(color, 1));
}

void TuningSetIconButton::Init(TuningManager& manager, const ButtonData& data) {
  TuningSetButtonBase::Init(manager, data);
  const engine::ui::Picture picture = engine::ui::FindPicture(data.IconPath);
  // Hiding the image also keeps a reused button from showing its former picture.
  m_Icon->Object().SetActive(bool(picture));
  if (picture) m_Icon->Show(picture);
}

void TuningSetNoneButton::Init(TuningManager& manager, const ButtonData& data) {
  TuningSetIconButton::Init(manager, data);
  m_Background->SetFill(m_NoneBackgroundColor);
}

void TuningSuspensionButton::Init(TuningManager& manager, const ButtonData& data, TuningConstants::ESuspensionType type,
                                  const std::string& text) {
  // Set before the base Init, which already passes this button to the manager.
  Type = type;
  m_DescText->Show(text);
  TuningSetIconButton::Init(manager, data);
}
void TuningSuspensionButton::Choose(TuningManager& manager) { manager.SelectSuspensionButton(*this, true); }

}  // namespace Drav::VehicleManagment::Tuning::UI
