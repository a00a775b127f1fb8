#include "foundation/ui/pagination_controller.h"

namespace Drav::UI {

DESCRIBE(PaginationController) {
  FIELDS(m_ButtonTemplate, m_ButtonContainer, m_ActiveColor, m_InactiveColor, m_MaxVisiblePages);
}

void PaginationController::Initialize() { m_ButtonTemplate->SetActive(false); }
void PaginationController::SetPagination(int currentPage, int totalPages) {
  if (currentPage == m_CurrentPage && totalPages == m_TotalPages) return;
  m_CurrentPage = currentPage;
  m_TotalPages = totalPages;
  Rebuild();
}

void PaginationController::FindVisiblePages() {
  int first = 0, count = m_TotalPages, half = m_MaxVisiblePages / 2;
  if (m_TotalPages > m_MaxVisiblePages) {
    count = m_MaxVisiblePages;
    if (m_CurrentPage > half) first = m_CurrentPage - half;
    if (m_CurrentPage >= m_TotalPages - half - 1) first = m_TotalPages - m_MaxVisiblePages;
    if (m_CurrentPage <= half) first = 0;
  }
  m_VisiblePages.clear();
  for (int i = 0; i < count; ++i) m_VisiblePages.push_back(first + i);
}

PaginationController::PageButton PaginationController::Take() {
  PageButton button;
  if (!m_PageButtonPool.empty()) {
    button = m_PageButtonPool.back();
    m_PageButtonPool.pop_back();
  } else {
    engine::SceneObject& object = engine::world.Instantiate(*m_ButtonTemplate, m_ButtonContainer.get());
    button = {object.Get<engine::ui::Button>(), object.GetInChildren<engine::ui::Text>(),
              object.Get<engine::ui::Plate>()};
  }
  button.Button->OnClick.Clear();
  button.Button->Object().SetActive(true);
  return button;
}

void PaginationController::Add(const std::string& text, bool current, int page) {
  PageButton button = Take();
  button.Text->Show(text);
  if (button.Background) button.Background->SetColor(current ? m_ActiveColor : m_InactiveColor);
  button.Button->SetSelected(current);
  button.Button->SetInteractable(!current);
  if (!current) button.Button->OnClick.Add(this, [this, page] { OnPageChanged(page); });
  button.Button->Object().SetSiblingIndex(int(m_ActiveButtons.size()));
  m_ActiveButtons.push_back(button);
}

void PaginationController::Rebuild() {
  for (PageButton& button : m_ActiveButtons) {
    if (!button.Button) continue;
    button.Button->OnClick.Clear();
    button.Button->Object().SetActive(false);
    m_PageButtonPool.push_back(button);
  }
  m_ActiveButtons.clear();
  m_VisiblePages.clear();
  if (m_TotalPages < 2) return;
  FindVisiblePages();
  Add("&lt;", false, (m_CurrentPage + m_TotalPages - 1) % m_TotalPages);
  for (int page : m_VisiblePages) Add(std::to_string(page + 1), page == m_CurrentPage, page);
  Add("&gt;", false, (m_CurrentPage + 1) % m_TotalPages);
}

}  // namespace Drav::UI
