/*
 * Builds a bar of pooled tab buttons, one for each visible category, and opens the page of the
 * chosen one. Initialize stores the categories and calls Rebuild, which fills the bar and ends in
 * SelectCategory; a click arrives there too. Selection then runs through the button to its page,
 * which opens or closes itself. Two kinds of index are in use: one among all categories, and one
 * among the visible tabs.
 */
#include "foundation/ui/category_panel.h"

#include "engine/core/log.h"
#include "foundation/object_pool_system.h"

namespace Drav::UI {

DESCRIBE(BaseCategoryPanel) {}
DESCRIBE(CategoryButton) {
  FIELDS(m_Button, m_Text);
  FIELD(m_Notification).Optional();
  FIELD(m_Image).Optional();
}
DESCRIBE(CategoryPanel) { FIELDS(m_TemplateProtoformCategoryButton, m_Content); }

// ---- Pages ----

void BaseCategoryPanel::OnCategorySelected() {
  if (m_IsSelected) return;
  m_IsSelected = true;
  // The token is renewed before the page opens, so that work begun by its listeners or by
  // OnSelected can use it.
  m_ActiveCts.Restart(LifeToken());
  Open();
  OnSelected();
}
void BaseCategoryPanel::OnCategoryDeselected() {
  if (!m_IsSelected) return;
  m_IsSelected = false;
  // Runs while the token is still active and the page still open, the reverse of the order at
  // selection.
  OnDeselected();
  m_ActiveCts.Cancel();
  Close();
}

// ---- Tabs ----

void CategoryButton::OnStart() {
  // Added once, while the pool hands the button out again with other callbacks, so the current one
  // is looked up at the click.
  m_Button->OnClick.Add(this, [this] {
    if (m_OnClick) m_OnClick(Index);
  });
}
void CategoryButton::Initialize(int index, ICategoryPanel* panel, std::function<void(int)> onClick) {
  Index = index;
  m_Panel = panel;
  // m_Panel alone cannot tell whether the page still exists; this reference can. A page must be a
  // component to be told of its deselection.
  m_PanelAlive = dynamic_cast<engine::Component*>(panel);
  m_Text->Show(panel->CategoryName());
  if (m_Image) {
    m_Image->Show(panel->CategoryIcon());
    m_Image->Object().SetActive(bool(panel->CategoryIcon()));
  }
  m_OnClick = std::move(onClick);
  UpdateView();
}
void CategoryButton::UpdateView() {
  m_Button->SetSelected(IsSelected);
  m_Button->SetInteractable(!IsSelected);
}
void CategoryButton::Select() {
  IsSelected = true;
  UpdateView();
  if (m_Panel) m_Panel->OnCategorySelected();
}
void CategoryButton::Deselect() {
  IsSelected = false;
  UpdateView();
  if (m_Panel && m_PanelAlive) m_Panel->OnCategoryDeselected();
}
void CategoryButton::Release() {
  Index = -1;
  IsSelected = false;
  m_Panel = nullptr;
  m_PanelAlive = nullptr;
  m_OnClick = nullptr;
  m_Text->Show("");
  if (m_Image) m_Image->Show(engine::ui::Picture());
  UpdateView();
}

// ---- The bar ----

void CategoryPanel::Initialize(std::vector<ICategoryPanel*> categories, int selectedIndex) {
  m_CachedCategoryPanels = std::move(categories);
  m_CachedSelectedIndex = selectedIndex;
  Rebuild(selectedIndex);
}

void CategoryPanel::ReleaseButtons() {
  // The page is closed first, while the button still knows it; Release forgets the page.
  if (m_SelectedCategoryButton) m_SelectedCategoryButton->Deselect();
  m_SelectedCategoryButton = nullptr;
  for (auto& button : m_ActiveCategoryButtons) {
    if (!button) continue;
    button->Release();
    ObjectPoolSystem::Disable(button.get());
  }
  m_ActiveCategoryButtons.clear();
  m_SelectedIndex = -1;
}
void CategoryPanel::Release() {
  ReleaseButtons();
  m_CachedCategoryPanels.clear();
  m_CachedSelectedIndex = -1;
}

void CategoryPanel::Rebuild(int selectedIndex) {
  if (m_CachedCategoryPanels.empty()) return engine::LogError("Categories is null or list is empty");
  const auto& all = m_CachedCategoryPanels;
  if (selectedIndex == -1) selectedIndex = m_CachedSelectedIndex;
  // The wanted index counts hidden categories too. With A, a hidden B and C, index 2 selects tab
  // 1, which is C. Index 1 is hidden, so the first visible tab, 0, is taken instead.
  bool fits = selectedIndex >= 0 && selectedIndex < int(all.size()) && all[size_t(selectedIndex)]->Visible();
  int wanted = fits ? selectedIndex : -1;

  // Also sets the selected index to -1, without which SelectCategory could take the new tab for
  // the old one and return early.
  ReleaseButtons();
  int shown = 0, tab = -1;
  for (size_t i = 0; i < all.size(); ++i) {
    if (!all[i]->Visible()) continue;
    if (int(i) == wanted || (wanted < 0 && tab < 0)) tab = shown;
    engine::SceneObject& object = ObjectPoolSystem::Instantiate(*m_TemplateProtoformCategoryButton, m_Content.get());
    object.SetSiblingIndex(shown);
    auto* button = object.Get<CategoryButton>();
    button->Initialize(shown, all[i], [this](int index) { SelectCategory(index); });
    m_ActiveCategoryButtons.emplace_back(button);
    ++shown;
  }
  SelectCategory(tab);
}

void CategoryPanel::SelectCategory(int index) {
  if (m_ActiveCategoryButtons.empty() || index == m_SelectedIndex) return;
  if (m_SelectedCategoryButton) m_SelectedCategoryButton->Deselect();
  m_SelectedCategoryButton = nullptr;
  // Updated before the events, so listeners that ask for the index get the new one. With -1 the
  // old page closes and neither event is sent.
  int previous = std::exchange(m_SelectedIndex, index);
  if (index < 0 || index >= int(m_ActiveCategoryButtons.size())) return;
  // At this point the old page is closed and the new one not yet open.
  OnCategoryPreSelected(previous, index);
  m_SelectedCategoryButton = m_ActiveCategoryButtons[size_t(index)];
  m_SelectedCategoryButton->Select();
  OnCategorySelected(previous, index);
}
// Gives null for a hidden category, since it has no tab.
CategoryButton* CategoryPanel::GetCategoryButtonBy(const ICategoryPanel* categoryPanel) const {
  for (auto& button : m_ActiveCategoryButtons)
    if (button && button->CategoryPanel() == categoryPanel) return button.get();
  return nullptr;
}

}  // namespace Drav::UI
