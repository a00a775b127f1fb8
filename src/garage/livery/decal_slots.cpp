#include "garage/livery/decal_slots.h"

#include "engine/ui/theme.h"
#include "records/decal_data_utility.h"

namespace Kelto::LiveryCreatorSystem {

DESCRIBE(DecalImageUI) { FIELDS(_image, _loading); }
DESCRIBE(DecalFrame) {}
DESCRIBE(PainterSlotUIBase) {
  FIELD(_imageDecal);
  d.Needs<ui::Button>();
}
DESCRIBE(PainterDecalShopSlotUI) { FIELDS(_textInfo, _stringReceive); }
DESCRIBE(PainterDecalLayerSlotUI) {}
DESCRIBE(DecalSelectorUI) {
  FIELDS(_canvas, _slotsParent);
  METHOD(Cancel);
}
DESCRIBE(DecalSelectorSlotUI) {
  FIELD(_imageDecal);
  METHOD(Choose);
}
DESCRIBE(EditorLiveryPainterSlotUI) {
  FIELDS(_imageDecal, _buttonAdd, _buttonSelect, _buttonDelete, _buttonChange);
  FIELD(_blockEmpty).Optional();
  FIELD(_blockNotEmpty).Optional();
  FIELD(_blockSelected).Optional();
  FIELD(_blockNotSelected).Optional();
}

static LiveryPainterManager& SceneManager() { return *Drav::EntryPoint::Get<LiveryPainterManager>(); }

void DecalImageUI::DisplayDecal(const LiveryDecalConfig* config, const engine::Color& color) {
  _image->SetColor(color);
  if (config && config == _decalDisplayed) return;
  _decalDisplayed = config;
  _image->Show(ui::Picture());
  _loading->SetActive(config);
  if (!config) return _load.Cancel();
  _load.Start(SceneManager().LoadSpriteAsync(config), [this](const DecalSprite& sprite) {
    _image->Show(sprite.Picture);
    _loading->SetActive(false);
  });
}

void DecalFrame::Paint(ui::Painter& painter, engine::Vec2 size) {
  const float unit = painter.Scale, radius = 12 * unit;
  const ui::Box box{0, 0, size.x, size.y};
  painter.Ring(box, radius, 4 * unit, ui::theme.Color("thinVeil"));
  painter.Ring(box.Grown(-unit), radius - unit, 2 * unit, ui::White);
}

void PainterSlotUIBase::OnCreate() { Get<ui::Button>()->OnClick.Add(this, &PainterSlotUIBase::OnClickButton); }

void PainterSlotUIBase::OnClickButton() {
  if (!_isSelected) OnClick(*this);
}

void PainterSlotUIBase::IsSelected(bool selected) {
  _isSelected = selected;
  Get<ui::Button>()->SetSelected(selected);
}

void PainterDecalShopSlotUI::Display(int index, const LiveryDecalConfig& config) {
  _index = index;
  _currentConfig = &config;
  const char* currency = config.PurchaseType() == DecalPurchaseType::CurrencyHard ? "Hard" : "Soft";
  _textInfo->Object().SetActive(!SceneManager().AvailableChecker().IsDecalAvailable(&config));
  _textInfo->Show(config.ForCurrency()
                      ? Drav::TextLocalizePresets::GetCurrencyValueTextWithoutSpace(config.Price(), currency)
                      : _stringReceive.ToString());
  _imageDecal->DisplayDecal(&config);
}

void PainterDecalLayerSlotUI::Display(int index, const DecalData& decal) {
  const LiveryDecalConfig* config = SceneManager().TryGetDecalConfig(decal.decalID);
  if (!config) engine::LogError("Decal not Found!!! ID: {}", decal.decalID);
  _index = index;  // always set, because the row may have shown another decal before, which a click must not select
  _decal = decal;
  _imageDecal->DisplayDecal(config);
}

void DecalSelectorUI::Show() {
  _canvas->SetActive(true);
  DisplaySlots();
}

void DecalSelectorUI::DisplaySlots() {
  std::vector<const LiveryDecalConfig*> configs;
  SceneManager().DecalConfigs().ForEach([&](const LiveryDecalConfig& config) { configs.push_back(&config); });
  _slotsParent->Fill<DecalSelectorSlotUI>(int(configs.size()), [this, configs](DecalSelectorSlotUI& slot, int index) {
    slot.Display(*this, *configs[size_t(index)]);
  });
}

void DecalSelectorUI::TrySelectDecal(const LiveryDecalConfig* config) {
  if (config) OnSelectConfig(config);
}

void DecalSelectorUI::Cancel() {
  OnSelectConfig(nullptr);
  Hide();
}

void DecalSelectorSlotUI::Display(DecalSelectorUI& selector, const LiveryDecalConfig& config) {
  _selector = selector;
  _config = &config;
  _imageDecal->DisplayDecal(&config);
}

void DecalSelectorSlotUI::Choose() { _selector->TrySelectDecal(_config); }

void EditorLiveryPainterSlotUI::OnCreate() {
  _buttonAdd->OnClick.Add(this, [this] { OnAddClick(*this); });
  _buttonSelect->OnClick.Add(this, [this] { OnSelectClick(*this); });
  _buttonDelete->OnClick.Add(this, [this] { OnDeleteClick(*this); });
  _buttonChange->OnClick.Add(this, [this] { OnChangeClick(*this); });
}

void EditorLiveryPainterSlotUI::Display(int index, const DecalData& decal) {
  _index = index;
  _decal = decal;
  _isEmpty = false;
  Display();
}

void EditorLiveryPainterSlotUI::DisplayAsEmpty() {
  _index = -1;
  _decal = {};
  _isEmpty = true;
  Display();
}

void EditorLiveryPainterSlotUI::Display() {
  if (_blockEmpty) _blockEmpty->SetActive(_isEmpty);
  if (_blockNotEmpty) _blockNotEmpty->SetActive(!_isEmpty);
  _imageDecal->DisplayDecal(_isEmpty ? nullptr : SceneManager().TryGetDecalConfig(_decal.decalID),
                            DecalDataUtility::GetColor(_decal));
  _buttonAdd->SetInteractable(_isEmpty);
  for (auto& button : {_buttonSelect, _buttonDelete, _buttonChange}) button->SetInteractable(!_isEmpty);
}

void EditorLiveryPainterSlotUI::Select(bool isSelected) {
  _isSelected = isSelected;
  if (_blockSelected) _blockSelected->SetActive(isSelected);
  if (_blockNotSelected) _blockNotSelected->SetActive(!isSelected);
}

}  // namespace Kelto::LiveryCreatorSystem
