#pragma once
// A bar of tabs whose pages are panels: the page of the chosen tab is open, the others are closed.
#include <string>
#include <vector>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::UI {

class ICategoryPanel {
 public:
  virtual ~ICategoryPanel() = default;
  virtual std::string CategoryName() const = 0;
  virtual engine::ui::Picture CategoryIcon() const = 0;
  virtual bool IsSelected() const = 0;
  virtual bool Visible() const = 0;
  virtual void OnCategorySelected() = 0;
  virtual void OnCategoryDeselected() = 0;
};

class BaseCategoryPanel : public BasePanel, public ICategoryPanel {
  CLASS(BaseCategoryPanel, BasePanel)
 public:
  bool IsSelected() const override { return m_IsSelected; }
  bool Visible() const override { return CanBeVisible(); }
  void OnCategorySelected() override;
  void OnCategoryDeselected() override;
  engine::ui::Picture CategoryIcon() const override { return {}; }
  // Work of the page ends when another tab is chosen.
  engine::CancelToken ActivePanelToken() { return m_ActiveCts.Active() ? m_ActiveCts.Token() : engine::CancelToken(); }

 protected:
  void OnDestroy() override { OnCategoryDeselected(); }
  virtual void OnSelected() {}
  virtual void OnDeselected() {}
  virtual bool CanBeVisible() const = 0;

 private:
  bool m_IsSelected = false;
  engine::CancelSource m_ActiveCts;
};

class CategoryButton : public engine::Component {
  CLASS(CategoryButton, engine::Component)
 public:
  int Index = -1;  // -1 while it is free
  bool IsSelected = false;
  engine::SceneObject* Badge() const { return m_Notification.get(); }
  ICategoryPanel* CategoryPanel() const { return m_Panel; }

  void Initialize(int index, ICategoryPanel* panel, std::function<void(int)> onClick);
  void Select();
  void Deselect();
  void Release();

 protected:
  void OnStart() override;

 private:
  void UpdateView();
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::SceneObject> m_Notification;
  engine::Ref<engine::ui::Image> m_Image;
  engine::Ref<engine::ui::Text> m_Text;
  ICategoryPanel* m_Panel = nullptr;
  engine::Ref<engine::Component> m_PanelAlive;
  std::function<void(int)> m_OnClick;
};

class CategoryPanel : public BasePanel {
  CLASS(CategoryPanel, BasePanel)
 public:
  engine::Event<int, int> OnCategoryPreSelected, OnCategorySelected;  // the index before, and the new one
  int SelectedIndex() const { return m_SelectedIndex; }               // among the visible tabs

  void Initialize(std::vector<ICategoryPanel*> categories, int selectedIndex = 0);
  void Rebuild(int selectedIndex = -1);  // an index in all categories, hidden ones too; -1: as in Initialize
  void SelectCategory(int index);        // counts visible tabs; -1 leaves none selected
  CategoryButton* GetCategoryButtonBy(const ICategoryPanel* categoryPanel) const;
  void Release();

 protected:
  void OnDestroy() override { Release(); }

 private:
  void ReleaseButtons();
  engine::Ref<engine::SceneObject> m_TemplateProtoformCategoryButton, m_Content;
  int m_SelectedIndex = -1, m_CachedSelectedIndex = -1;
  std::vector<engine::Ref<CategoryButton>> m_ActiveCategoryButtons;
  engine::Ref<CategoryButton> m_SelectedCategoryButton;
  std::vector<ICategoryPanel*> m_CachedCategoryPanels;
};

}  // namespace Drav::UI
