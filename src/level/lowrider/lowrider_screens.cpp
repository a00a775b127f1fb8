#include "level/lowrider/lowrider_screens.h"

#include <stdexcept>

namespace Drav::Gameplay::LowriderGame::UI {

DESCRIBE_AS(LowriderUIItem::ViewData, "LowriderViewData") { FIELDS(icon, color, rotationZ); }
DESCRIBE_AS(LowriderUIItem::ViewSettings, "LowriderViewSettings") {
  FIELDS(left, right, up, down, upLeft, upRight, downLeft, downRight);
}
DESCRIBE(LowriderUIItem) { FIELDS(m_Image, m_WinAnimator, m_FailAnimator, m_Settings); }
DESCRIBE(ViewportPanel) {
  FIELDS(Viewport, Target, TargetImage, Content, m_TextScore, m_TextMultuplier, m_TextComment, m_TextPositiveScore);
  FIELD(m_SliderProgressBarFireMultiplier).Optional();
  FIELDS(m_ButtonLowriderGameEnd, m_ButtonLowriderGameTutorialOpen);
  FIELDS(m_ButtonLowriderGameTutorialClose, m_PanelTutorial, m_PanelTextPositiveScore, m_PanelTextNegativeScore);
  FIELDS(m_PanelComment, m_RectAddedScore, m_MultipluerAnimation);
}
DESCRIBE(MobileInputPanel) { FIELDS(ButtonUp, ButtonDown, ButtonLeft, ButtonRight); }
DESCRIBE(LowriderUiManager) { FIELDS(ViewportPanel); }

void LowriderUIItem::SetType(TypeItem type) {
  if (type == TypeItem::None || type > TypeItem::DownRight) throw std::out_of_range("type: no arrow looks like it");
  const ViewSettings& all = m_Settings;
  const ViewData* byType[] = {&all.up,     &all.down,    &all.left,     &all.right,
                              &all.upLeft, &all.upRight, &all.downLeft, &all.downRight};
  const ViewData& view = *byType[size_t(type) - 1];
  m_Image->Show(view.icon);
  m_Image->SetColor(view.color);
  m_Image->Get<engine::ui::RectTransform>()->SetTurn(view.rotationZ);
}

void LowriderUIItem::SetSize(engine::Vec2 size) { Get<engine::ui::RectTransform>()->SetSizeDelta(size); }

void LowriderUIItem::SetAnchoredPosition(engine::Vec2 position) {
  auto* rect = Get<engine::ui::RectTransform>();
  rect->SetAnchors({{0, 0}, {0, 0}, {0.5f, 0}, position, rect->Anchors().Size});
}

void ViewportPanel::OnStart() {
  m_ButtonLowriderGameTutorialOpen->OnClick.Add(this, [this] { OpenTutorial(true); });
  m_ButtonLowriderGameTutorialClose->OnClick.Add(this, [this] { OpenTutorial(false); });
  OpenTutorial(false);
}
void ViewportPanel::OpenTutorial(bool isOpen) {
  m_PanelTutorial->SetActive(isOpen);
  if (isOpen)
    OnOpenTutorial();
  else
    OnCloseTutorial();
}

void ViewportPanel::ShowAddedScore(int score, bool animate) {
  m_PanelTextPositiveScore->SetActive(score > 0);
  m_PanelTextNegativeScore->SetActive(score < 1);
  m_TextPositiveScore->Show("+" + std::to_string(score));
  if (!animate || m_ScorePop.Playing()) return;
  auto grow = [this](float scale) { m_RectAddedScore->SetScale(scale); };
  m_ScorePop = engine::Tween(this);
  m_ScorePop.Then(0.115f, engine::Ease::EaseInCubic, 1.f, 1.25f, grow)
      .Then(0.09f, engine::Ease::EaseOutCubic, 1.25f, 1.f, grow)
      .Play();
}
void ViewportPanel::SetProgressBar(float value) {
  if (!m_SliderProgressBarFireMultiplier) return;
  m_SliderProgressBarFireMultiplier->Object().SetActive(value > 0);
  m_SliderProgressBarFireMultiplier->Set(value);
}
void ViewportPanel::ShowRandomComment(const std::string& comment, engine::ui::Tint color) {
  m_PanelComment->SetActive(true);
  m_TextComment->Show(comment);
  m_TextComment->SetColor(color);
}
void ViewportPanel::ClearComment() {
  m_TextComment->Show("");
  m_PanelComment->SetActive(false);
}
void ViewportPanel::AddListenerButtonExit(std::function<void()> listener) {
  m_ButtonLowriderGameEnd->OnClick.Add(this, std::move(listener));
}

}  // namespace Drav::Gameplay::LowriderGame::UI
