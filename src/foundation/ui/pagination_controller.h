#pragma once
// Numbered pages with arrows.
#include <string>
#include <vector>

#include "engine/ui/widgets.h"

namespace Drav::UI {

// Reports the page that a player picked. The listener loads it and calls SetPagination.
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

}  // namespace Drav::UI
