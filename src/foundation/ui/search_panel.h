/*
 * Offers two ways to hear of a search: one callback, which Setup replaces and Close drops, and an
 * event whose listeners outlast a Close.
 */
#pragma once
// A box to search with.
#include <string>

#include "engine/ui/input_field.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::UI {

class SearchPanel : public BasePanel {
  CLASS(SearchPanel, BasePanel)
 public:
  BoundEvent<const std::string&> OnSearch;
  std::string SearchQuery() const { return m_InputField->Value(); }
  void Search();
  void Setup(const std::string& title, std::function<void(const std::string&)> onSearch);
  // A blank title hides the label, and without a label this does nothing.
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
