#pragma once
// A short banner of progress and a notice of completion, for code that runs a quest outside the quest engine.
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Gameplay::Quests::Ui {

using Drav::UI::BasePanel;

class CompletedPanel : public BasePanel {
  CLASS(CompletedPanel, BasePanel)
 public:
  using BasePanel::Open;
  void Open(const std::string& title, const std::string& hint, std::function<void()> onClosed);
  void Close() override;

 protected:
  void OnStart() override { m_ButtonClose->OnClick.Add(this, &CompletedPanel::Close); }

 private:
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextHint;
  engine::Ref<engine::ui::Button> m_ButtonClose;
  std::function<void()> m_OnClosed;
};

class QuestMiniPanel : public BasePanel {
  CLASS(QuestMiniPanel, BasePanel)
 public:
  void OpenWith(const std::string& title, const std::string& textProgress, float progress, float showTime);

 private:
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextProgress;
  engine::Ref<engine::ui::Progress> m_ProgressBar;
  engine::Tween m_Run;
};

class QuestPanel : public BasePanel {  // holds both
  CLASS(QuestPanel, BasePanel)
 public:
  engine::Ref<QuestMiniPanel> MiniPanel;
  engine::Ref<Ui::CompletedPanel> CompletedPanel;
  void Close() override;
};

}  // namespace Drav::Gameplay::Quests::Ui
