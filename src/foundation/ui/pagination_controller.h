#pragma once
// Numbered pages with arrows, and a box to search with.
#include <string>
#include <vector>

#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::UI {

// Reports the page that a player picked; whoever listens loads it and calls SetPagination.
class PaginationController : public engine::Component {
  CLASS(PaginationController, engine::Component)
 public:
  engine::Event<int> OnPageChanged;  // pages count from 0
  void Initialize();
  void SetPagination(int currentPage, int totalPages);
  const std::vector<int>& VisiblePages() const { return m_VisiblePages; }

 private:
  struct PageButton {
    engine::Ref<engine::ui::Button> Button;
    engine::Ref<engine::ui::Text> Text;
    engine::Ref<engine::ui::Plate> Background;
  };
  void Rebuild();
  void FindVisiblePages();
  void Add(const std::string& text, bool current, int page);
  PageButton Take();

  engine::Ref<engine::SceneObject> m_ButtonTemplate, m_ButtonContainer;
  engine::ui::Tint m_ActiveColor{0xFFFFFFFF}, m_InactiveColor{0xFFFFFFFF};
  int m_MaxVisiblePages = 10;
  std::vector<int> m_VisiblePages;
  std::vector<PageButton> m_ActiveButtons, m_PageButtonPool;
  int m_CurrentPage = 0, m_TotalPages = 0;
};

class SearchPanel : public BasePanel {
  CLASS(SearchPanel, BasePanel)
 public:
  BoundEvent<const std::string&> OnSearch;
  std::string SearchQuery() const { return m_InputField->Value(); }
  void Search();
  void Setup(const std::string& title, std::function<void(const std::string&)> onSearch);
  void SetTitle(const std::string& title);
  void Close() override;

 protected:
  void OnStart() override;

 private:
  engine::Ref<engine::ui::Text> m_TextTitle;
  engine::Ref<engine::ui::InputField> m_InputField;
  engine::Ref<engine::ui::Button> m_ButtonSearch;
  std::function<void(const std::string&)> m_OnSearch;
};

}  // namespace Drav::UI
