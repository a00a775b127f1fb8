#include "economy/reward_views.h"

#include <cmath>

#include "engine/core/log.h"
#include "engine/text/localization.h"
#include "engine/ui/pictures.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::RewardSystem {

DESCRIBE(RewardUI) {
  FIELD(_imageIcon).Optional();
  FIELD(_textName).Optional();
  FIELD(_textDescription).Optional();
  FIELDS(_defaultContext, _disableTextIfEmpty, _textColors);
}

void RewardUIHelper::UpdateText(engine::ui::Text* text, const std::string& strText, const RewardColor& textColor,
                                bool disableTextIfEmpty) {
  if (!text) return;
  bool shown = !disableTextIfEmpty || !strText.empty();
  text->Object().SetActive(shown);
  if (!shown) return text->Show("");
  text->Show(textColor.type == RewardColorType::GradientTextTag
                 ? Utils::TextHelper::MarkupGradientText(strText, textColor.textTagGradient)
                 : strText);
  text->SetColor(textColor.color);
}
void RewardUIHelper::UpdateIcon(const Reward& reward, RewardVisualContext context, engine::ui::Image* icon,
                                engine::ui::GradientEffect* iconGradient) {
  if (!icon) return;
  RewardColor color = reward.GetColorIcon(context);
  icon->Show(reward.GetIcon(context));
  icon->SetColor(color.color);
  if (!iconGradient) return;
  bool gradient = color.type == RewardColorType::Gradient;
  iconGradient->SetEnabled(gradient);
  if (gradient) iconGradient->Set(color.gradient);
}

// 5 000, as everywhere else on the screen.
static std::string Grouped(const std::string& text) {
  auto number = engine::ParseInteger(text);
  return number && text.size() < 12 ? engine::ui::Amount(*number) : text;
}

void RewardUI::Display(const Reward& reward, float numericMultiplier,
                       std::optional<RewardVisualContext> overridedContext) {
  if (reward.IsNull()) {
    engine::LogError("Error Display Reward UI!!! Reward is Null!!!");
    return;
  }
  RewardVisualContext context = overridedContext.value_or(_defaultContext);
  auto show = [this](engine::ui::Text* text, const std::string& words, const RewardColor& color) {
    if (!text) return;
    engine::ui::Tint own = text->Color();
    RewardUIHelper::UpdateText(text, words, color, _disableTextIfEmpty);
    if (!_textColors) text->SetColor(own);
  };
  show(_textName.get(), reward.GetTextName(context), reward.GetColorName(context));
  show(_textDescription.get(), Grouped(reward.GetTextDescription(context, numericMultiplier)),
       reward.GetColorDescription(context));
  RewardUIHelper::UpdateIcon(reward, context, _imageIcon.get(),
                             _imageIcon ? _imageIcon->Get<engine::ui::GradientEffect>() : nullptr);
}

}  // namespace Kelto::RewardSystem

namespace Drav::UI::Common::Rewards {

DESCRIBE(BaseRewardView) { FIELD(m_ImageIcon).Optional(); }
DESCRIBE(IntRewardView) { FIELDS(m_TextAmount); }
DESCRIBE(VehicleRewardView) { FIELDS(m_TextName); }
DESCRIBE(TuningRewardView) { FIELDS(m_TextName); }
DESCRIBE(NoAdsRewardView) {}
DESCRIBE(ShopItemRewardView) { FIELDS(m_TextName); }
DESCRIBE(RewardView) { FIELDS(_rewardUI); }
DESCRIBE(NumberPlateRewardView) { FIELDS(m_NumberPlateUI); }
DESCRIBE(UniversalRewardPanel) {
  FIELDS(ContentRewardView, m_TextTitle, m_TextWaiting, m_DefaultTitle, m_Animations, m_ViewController);
  METHOD(Use);
}
DESCRIBE(Confetti) { FIELDS(m_Count, m_Colors); }

// ---- What was won ----

void BaseRewardView::ReportWrongKind(const engine::TypeInfo& expected) const {
  engine::LogError("Tried to initialize {} with non-{}", Type().Name, expected.Name);
}
void BaseRewardView::ShowIcon(engine::ui::Picture icon, const engine::Color& color) {
  if (!m_ImageIcon) return;
  m_ImageIcon->Object().SetActive(bool(icon));
  m_ImageIcon->Show(icon);
  m_ImageIcon->SetColor(color);
}

void IntRewardView::Initialize(BaseRewardData& data) {
  auto* money = Expect<IntRewardData>(data);
  if (!money) return;
  m_TextAmount->Show(engine::ui::Amount(money->Amount));
  ShowIcon(engine::ui::FindPicture(money->Type == RewardType::Crystals ? "Hard" : "Soft"));
}
void VehicleRewardView::Initialize(BaseRewardData& data) {
  auto* vehicle = Expect<VehicleRewardData>(data);
  if (!vehicle) return;
  auto* config = Kelto::RewardSystem::RewardOfVehicle::FindConfig(vehicle->VehicleID);
  m_TextName->Show(config ? engine::Translate(config->Name) : "");
  ShowIcon(Kelto::RewardSystem::RewardVehicle(config).GetIcon({}));
}
void TuningRewardView::Initialize(BaseRewardData& data) {
  auto* tuning = Expect<TuningRewardData>(data);
  if (!tuning) return;
  auto* config = Kelto::RewardSystem::RewardOfVehicle::FindConfig(tuning->VehicleID);
  auto look = Kelto::RewardSystem::LookOfTuning(config, tuning->TypeTuning, tuning->IndexTuning);
  m_TextName->Show(config ? engine::Translate(config->Name) : "");
  ShowIcon(look.Icon, look.Color);
}
void ShopItemRewardView::Initialize(BaseRewardData& data) {
  auto* bought = Expect<ShopItemRewardData>(data);
  if (!bought) return;
  IPresentedItem* item = bought->Item();
  m_TextName->Show(item ? item->PresentedName() : "");
  ShowIcon(item ? item->PresentedIcon() : engine::ui::Picture());
}
void RewardView::Initialize(BaseRewardData& data) {
  auto* reward = Expect<RewardData>(data);
  if (reward && !reward->Reward.IsNull()) _rewardUI->Display(reward->Reward, reward->NumericMultiplier);
}
void NumberPlateRewardView::Initialize(BaseRewardData& data) {
  if (auto* plate = Expect<NumberPlateRewardData>(data))
    m_NumberPlateUI->Show(plate->PlateData.number, plate->PlateData.area);
}

BaseRewardView* RewardViewFactory::CreateRewardView(BaseRewardData& data, engine::SceneObject& parent) {
  static constexpr const char* templates[] = {"rewards/amount", "rewards/amount", "rewards/car",    "rewards/tuning",
                                              "rewards/no_ads", "rewards/item",   "rewards/reward", "rewards/number"};
  if (size_t(data.Type) >= std::size(templates)) return nullptr;
  auto* reward = dynamic_cast<RewardData*>(&data);
  bool isCar = reward && reward->Reward.As<Kelto::RewardSystem::RewardVehicle>();
  auto* view = engine::content.New<BaseRewardView>(isCar ? "rewards/car won" : templates[size_t(data.Type)], &parent);
  if (view)
    view->Initialize(data);
  else
    engine::LogError("Protoform for {} does not have RewardView component", engine::EnumText(data.Type));
  return view;
}

// ---- The screen ----

void UniversalRewardPanel::Initialize(const BaseRewardData& data) {
  std::string title = data.TitleViewLocalizationKey.empty() ? "" : engine::Translate(data.TitleViewLocalizationKey);
  m_TextTitle->Show(title.empty() ? m_DefaultTitle.ToString() : title);
  IsBusy = true;
  for (auto& animation : m_Animations)
    if (animation) animation->Play();
  m_ViewController = data.Rarity();
}
void UniversalRewardPanel::ShowWaiting(int count) {
  m_TextWaiting->Object().SetActive(count > 0);
  if (count > 0) m_TextWaiting->ShowTerm("reward_following", count);
}
void UniversalRewardPanel::Use() {
  if (std::exchange(IsBusy, false)) UniversalReward::TakeCurrent();
}

// ---- Confetti ----

void Confetti::OnEnable() {
  m_Start = engine::loop.Time.Unscaled;
  Graphic::OnEnable();
}
void Confetti::Paint(engine::ui::Painter& painter, engine::Vec2 size) {
  if (m_Colors.empty()) return;
  float time = float(engine::loop.Time.Unscaled - m_Start) + 2;
  for (int i = 0; i < m_Count; ++i) {
    auto part = [i](float step) { return float(std::fmod(float(i + 1) * step, 1.f)); };
    float fall = std::fmod(part(0.618f) + time * (0.05f + 0.05f * part(0.37f)), 1.f);
    float turn = time * (1 + 2 * part(0.71f)) + float(i), big = painter.Scale * (4 + 5 * part(0.53f));
    engine::Vec2 at{size.x * part(0.754f) + 12 * painter.Scale * std::sin(time + float(i)),
                    size.y * (fall * 1.1f - 0.05f)};
    auto corner = [&](float angle) { return at + engine::Vec2{std::sin(turn + angle), std::cos(turn + angle)} * big; };
    painter.Triangle(corner(0), corner(1.9f), corner(3.9f), m_Colors[size_t(i) % m_Colors.size()]);
  }
}

}  // namespace Drav::UI::Common::Rewards
