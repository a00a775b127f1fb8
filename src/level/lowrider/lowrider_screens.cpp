#include "level/lowrider/lowrider_screens.h"

namespace Drav::Gameplay::LowriderGame::UI {

DESCRIBE(LowriderUIItem) { FIELDS(m_Image, m_Plate); }
DESCRIBE(ViewportPanel) {
  FIELDS(Viewport, Target, TargetImage, Content, m_TextScore, m_TextMultuplier, m_TextComment, m_TextPositiveScore);
  FIELDS(m_SliderProgressBarFireMultiplier, m_ButtonLowriderGameEnd, m_ButtonLowriderGameTutorialOpen);
  FIELDS(m_ButtonLowriderGameTutorialClose, m_PanelTutorial, m_PanelTextPositiveScore, m_PanelTextNegativeScore);
}
DESCRIBE(MobileInputPanel) { FIELDS(ButtonUp, ButtonDown, ButtonLeft, ButtonRight); }
DESCRIBE(LowriderUiManager) { FIELDS(ViewportPanel); }

// ---- Arrows ----

void LowriderUIItem::SetType(TypeItem type) {
  struct Look {
    const char* Icon;
    uint32_t Color;  // 0xAABBGGRR
    float Turn;
  };
  constexpr Look looks[] = {{"", 0, 0},
                            {"<icon=up>", 0xFF4A8014u, 0},
                            {"<icon=down>", 0xFF2B3AD9u, 0},
                            {"<icon=left>", 0xFFC45624u, 0},
                            {"<icon=right>", 0xFF0097E0u, 0},
                            {"<icon=up>", 0xFF4A8014u, 45},
                            {"<icon=up>", 0xFF4A8014u, -45},
                            {"<icon=down>", 0xFF2B3AD9u, -45},
                            {"<icon=down>", 0xFF2B3AD9u, 45}};
  const Look& look = looks[size_t(type)];
  m_Animation.Stop();
  m_Image->Show(look.Icon);
  m_Image->Get<engine::ui::RectTransform>()->SetTurn(look.Turn);
  m_Plate->SetFill(engine::ui::Tint(look.Color));
  Get<engine::ui::RectTransform>()->SetScale(1);
  Get<engine::ui::CanvasGroup>()->SetAlpha(1);
}
void LowriderUIItem::Place(engine::Vec2 position, float size) {
  Get<engine::ui::RectTransform>()->SetAnchors({{0, 0}, {0, 0}, {0.5f, 0.5f}, position, {size, size}});
}
void LowriderUIItem::Fade(float scale, std::function<void()> onEnd) {
  auto* group = Get<engine::ui::CanvasGroup>();
  auto* rect = Get<engine::ui::RectTransform>();
  m_Animation = engine::Tween(this).Then(0.25f, engine::Ease::EaseOutQuad, 0.f, 1.f, [=](float t) {
    group->SetAlpha(1 - t);
    rect->SetScale(1 + (scale - 1) * t);
  });
  if (onEnd) m_Animation.Call(std::move(onEnd));
  m_Animation.Play();
}

// ---- The track and what stands around it ----

void ViewportPanel::OnStart() {
  m_ButtonLowriderGameTutorialOpen->OnClick.Add(this, [this] { OpenTutorial(true); });
  m_ButtonLowriderGameTutorialClose->OnClick.Add(this, [this] { OpenTutorial(false); });
  OpenTutorial(false);
}
void ViewportPanel::OpenTutorial(bool isOpen) {
  m_PanelTutorial->SetActive(isOpen);
  isOpen ? OnOpenTutorial() : OnCloseTutorial();
}
void ViewportPanel::Pop(engine::Component& part, engine::Tween& tween) {
  if (tween.Playing()) return;
  auto grow = [rect = part.Get<engine::ui::RectTransform>()](float scale) { rect->SetScale(scale); };
  tween = engine::Tween(&part)
              .Then(0.115f, engine::Ease::EaseInCubic, 1.f, 1.25f, grow)
              .Then(0.09f, engine::Ease::EaseOutCubic, 1.25f, 1.f, grow);
  tween.Play();
}
void ViewportPanel::ShowAddedScore(int score, bool animate) {
  m_PanelTextPositiveScore->SetActive(score > 0);
  m_PanelTextNegativeScore->SetActive(score < 1);
  m_TextPositiveScore->Show("+" + std::to_string(score));
  if (animate) Pop(*m_TextPositiveScore, m_ScorePop);
}
void ViewportPanel::SetProgressBar(float value) {
  m_SliderProgressBarFireMultiplier->Object().SetActive(value > 0);
  m_SliderProgressBarFireMultiplier->Set(value);
}
void ViewportPanel::ShowRandomComment(const std::string& comment, engine::ui::Tint color) {
  m_TextComment->Object().SetActive(true);
  m_TextComment->Show(comment);
  m_TextComment->SetColor(color);
}
void ViewportPanel::ClearComment() {
  m_TextComment->Show("");
  m_TextComment->Object().SetActive(false);
}
void ViewportPanel::AddListenerButtonExit(std::function<void()> listener) {
  m_ButtonLowriderGameEnd->OnClick.Add(this, std::move(listener));
}

}  // namespace Drav::Gameplay::LowriderGame::UI
