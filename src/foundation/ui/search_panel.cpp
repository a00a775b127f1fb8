/*
 * Sends out the text of the box when the button is clicked or the input submitted, first to the
 * callback from Setup, then to the OnSearch event.
 */
#include "foundation/ui/search_panel.h"

#include "engine/text/unicode.h"

namespace Drav::UI {

DESCRIBE(SearchPanel) {
  FIELD(m_TextTitle).Optional();
  FIELDS(m_InputField, m_ButtonSearch, OnSearch);
}

void SearchPanel::OnStart() {
  m_ButtonSearch->OnClick.Add(this, &SearchPanel::Search);
  m_InputField->OnSubmit.Add(this, [this](const std::string&) { Search(); });  // a cancelled edit submits nothing
}
void SearchPanel::Search() {
  std::string query = SearchQuery();
  engine::Ref<SearchPanel> self = this;
  if (m_OnSearch) m_OnSearch(query);
  // The callback may have destroyed the panel.
  if (self) OnSearch(query);
}
void SearchPanel::Setup(const std::string& title, std::function<void(const std::string&)> onSearch) {
  SetTitle(title);
  m_OnSearch = std::move(onSearch);
}
void SearchPanel::SetTitle(const std::string& title) {
  if (!m_TextTitle) return;
  m_TextTitle->Object().SetActive(!engine::IsBlank(title));
  m_TextTitle->Show(title);
}
// Drops text, callback and title, so the next use needs a new Setup; listeners of OnSearch stay.
void SearchPanel::Close() {
  BasePanel::Close();
  m_InputField->SetValue("");
  m_OnSearch = nullptr;
  SetTitle({});
}

}  // namespace Drav::UI
