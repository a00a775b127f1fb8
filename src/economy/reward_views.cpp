/*
 * Draws rewards in two ways: RewardUI fills an icon and texts for a single Reward, and
 * UniversalRewardPanel is the screen for the one being taken. For a waiting reward the factory
 * picks a template by the class of its data, creates the view and calls Initialize, which casts
 * the data to the view's own kind and fills the widgets. The panel then holds that view and stays
 * busy until Use hands control back to UniversalReward. Views only borrow the data. Confetti
 * stands apart and works out each frame from the time alone.
 */
#include "economy/reward_views.h"

#include <cmath>

#include "engine/core/log.h"
#include "engine/text/localization.h"
#include "engine/ui/pictures.h"
#include "vehicle/vehicle_configuration.h"

namespace Kelto::RewardSystem {

DESCRIBE(RewardUI) {
  FIELD(_textName).Optional();
  FIELD(_textDescription).Optional();
  FIELD(_imageIcon).Optional();
  FIELDS(_defaultContext, _disableTextIfEmpty, _textColors);
}

void RewardUIHelper::UpdateText(engine::ui::Text* text, const std::string& strText, const RewardColor& textColor,
                                bool disableTextIfEmpty) {
  if (!text) return;
  bool shown = !disableTextIfEmpty || !strText.empty();
  text->Object().SetActive(shown);
  // A hidden text is emptied too, so old words don't come back if something else shows the object
  // again. Its colour stays as it was.
  if (!shown) return text->Show("");
  // This kind of gradient is written into the string as markup; the other kinds use the plain
  // words. The base colour is set for both.
  text->Show(textColor.type == RewardColorType::GradientTextTag
                 ? Utils::TextHelper::MarkupGradientText(strText, textColor.textTagGradient)
                 : strText);
  text->SetColor(textColor.color);
}
void RewardUIHelper::UpdateIcon(const Reward& reward, RewardVisualContext context, engine::ui::Image& icon) {
  RewardColor color = reward.GetColorIcon(context);
  icon.Show(reward.GetIcon(context));
  icon.SetColor(color.color);
  auto* iconGradient = icon.Get<engine::ui::GradientEffect>();
  if (!iconGradient) return;
  bool gradient = color.type == RewardColorType::Gradient;
  // Switched off for plain colours as well, since the same icon may have shown a reward with a
  // gradient before.
  iconGradient->SetEnabled(gradient);
  if (gradient) iconGradient->Set(color.gradient);
}

void RewardUI::Display(const Reward& reward, float numericMultiplier,
                       std::optional<RewardVisualContext> overridedContext) {
  // Returns before touching a widget, so what was displayed last remains.
  if (reward.IsNull()) {
    engine::LogError("Error Display Reward UI!!! Reward is Null!!!");
    return;
  }
  RewardVisualContext context = overridedContext.value_or(_defaultContext);
  auto show = [this](engine::ui::Text* text, const std::string& words, const RewardColor& color) {
    if (!text) return;
    // UpdateText may set the reward's colour, so the template's own is remembered first and put
    // back when _textColors is off.
    engine::ui::Tint own = text->Color();
    RewardUIHelper::UpdateText(text, words, color, _disableTextIfEmpty);
    if (!_textColors) text->SetColor(own);
  };
  show(_textName.get(), reward.GetTextName(context), reward.GetColorName(context));
  show(_textDescription.get(), reward.GetTextDescription(context, numericMultiplier),
       reward.GetColorDescription(context));
  if (_imageIcon) RewardUIHelper::UpdateIcon(reward, context, *_imageIcon);
}

}  // namespace Kelto::RewardSystem

namespace Drav::UI::Common::Rewards {

using Kelto::RewardSystem::RewardVehicle;

DESCRIBE(BaseRewardView) { FIELD(m_ImageIcon).Optional(); }
DESCRIBE(IntRewardView) { FIELDS(m_TextAmount); }
DESCRIBE(VehicleRewardView) {}
DESCRIBE(TuningRewardView) { FIELDS(m_Circle, m_Beep, m_Suspension); }
DESCRIBE(NoAdsRewardView) {}
DESCRIBE(ShopItemRewardView) { FIELDS(m_TextName); }
DESCRIBE(RewardView) { FIELDS(_rewardUI); }
DESCRIBE(NumberPlateRewardView) { FIELDS(m_NumberPlateUI); }
DESCRIBE(UniversalRewardRarityView) { DescribeStates(d); }
DESCRIBE(UniversalRewardPanel) {
  FIELDS(ContentRewardView, m_TextTitle, m_TextWaiting, m_DefaultTitle, m_Animations);
  FIELD(m_ViewController).Optional();
  METHOD(Use);
}
DESCRIBE(Confetti) { FIELDS(m_Count, m_Colors); }

void BaseRewardView::ReportWrongKind(const engine::TypeInfo& expected) const {
  engine::LogError("Tried to initialize {} with non-{}", Type().Name, expected.Name);
}
void BaseRewardView::ShowIcon(engine::ui::Picture icon, const engine::Color& color) {
  if (!m_ImageIcon) return;
  // Hides the whole object when there is no picture, so an empty image doesn't appear as a blank
  // box.
  m_ImageIcon->Object().SetActive(bool(icon));
  m_ImageIcon->Show(icon);
  m_ImageIcon->SetColor(color);
}

void IntRewardView::Initialize(BaseRewardData& data) {
  auto* money = Expect<IntRewardData>(data);
  if (!money) return;
  // The icon below depends on the data too, as this view serves both money and crystals.
  m_TextAmount->Show(engine::ui::Amount(money->Amount));
  ShowIcon(UniversalReward::ProvideIcon(data));
}
void VehicleRewardView::Initialize(BaseRewardData& data) {
  if (Expect<VehicleRewardData>(data)) ShowIcon(UniversalReward::ProvideIcon(data));
}
void TuningRewardView::Initialize(BaseRewardData& data) {
  using namespace Kelto::RewardSystem;
  auto* tuning = Expect<TuningRewardData>(data);
  if (!tuning) return;
  // The saved data holds only the vehicle's ID, while the colours and icon paths below are looked
  // up through its config.
  auto* config = RewardVehicle::FindConfig(tuning->VehicleID);
  switch (TuningType type = tuning->TypeTuning) {
    case TuningType::BodyColor:
    case TuningType::Tinting:
    case TuningType::Neon:
    // These kinds differ only in colour, so one circle is tinted with the colour of the chosen
    // index.
    case TuningType::SmokeColor: return ShowIcon(m_Circle, GetTuningColor(config, type, tuning->IndexTuning));
    case TuningType::Liveries:
    case TuningType::Disks:
    case TuningType::Spoiler:
      // These have a picture for each index, found by path. If none is found, ShowIcon hides the
      // image.
      return ShowIcon(engine::ui::FindPicture(GetTuningIconPath(config, type, tuning->IndexTuning)));
    case TuningType::Suspension: return ShowIcon(m_Suspension);
    case TuningType::Beep: return ShowIcon(m_Beep);
    // A plate has no icon here but isn't an error, so it skips the log and goes on to hide the
    // image.
    case TuningType::Plate: break;
    default: engine::LogError("Unsupported Tuning Type: {}!!!", NameOf(type));
  }
  ShowIcon({});
}
void ShopItemRewardView::Initialize(BaseRewardData& data) {
  auto* bought = Expect<ShopItemRewardData>(data);
  if (!bought) return;
  IPresentedItem* item = bought->Item();
  // Without a shop in the scene, or without the item in it, the name is blank and the icon hidden.
  m_TextName->Show(item ? item->PresentedName() : "");
  ShowIcon(item ? item->PresentedIcon() : engine::ui::Picture());
}
void RewardView::Initialize(BaseRewardData& data) {
  auto* won = Expect<RewardData>(data);
  if (won && !won->Reward.IsNull()) _rewardUI->Display(won->Reward, won->NumericMultiplier);
}
void NumberPlateRewardView::Initialize(BaseRewardData& data) {
  if (auto* plate = Expect<NumberPlateRewardData>(data)) m_NumberPlateUI->Display(plate->PlateData);
}

static std::string_view TemplateFor(const BaseRewardData& data) {
  // Matched by the exact class, so a new kind needs its own entry even if it derives from one
  // listed here. Otherwise it is logged and gets no view.
  static const std::pair<const std::type_info&, const char*> templates[] = {
      {typeid(IntRewardData), "UniversalRewardPanel/RewardViewInt"_inContent},
      {typeid(VehicleRewardData), "UniversalRewardPanel/VehicleRewardView"_inContent},
      {typeid(TuningRewardData), "UniversalRewardPanel/TuningRewardView"_inContent},
      {typeid(NoAdsRewardData), "UniversalRewardPanel/NoAdsRewardView"_inContent},
      {typeid(ShopItemRewardData), "UniversalRewardPanel/ShopItemRewardView"_inContent},
      {typeid(RewardData), "UniversalRewardPanel/RewardView"_inContent},
      {typeid(NumberPlateRewardData), "UniversalRewardPanel/NumberPlateRewardView"_inContent}};
  // Has to come before the table, where a won car would match the general RewardData entry.
  auto* won = dynamic_cast<const RewardData*>(&data);
  if (won && won->Reward.As<RewardVehicle>()) return "rewards/car won"_inContent;  // a won car needs a larger view
  for (auto& [type, address] : templates)
    if (type == typeid(data)) return address;
  engine::LogError("Not found resourcePath by type, {}", typeid(data).name());
  return {};
}
BaseRewardView* RewardViewFactory::CreateRewardView(BaseRewardData& data, engine::SceneObject& parent) {
  std::string_view address = TemplateFor(data);
  // The missing template was logged already. Callers have to expect null, and the panel's Use
  // works without a view.
  if (address.empty()) return nullptr;
  auto* view = engine::content.New<BaseRewardView>(address, &parent);
  // Null here means that the template could not give a BaseRewardView, so there is nothing to
  // fill.
  if (view)
    view->Initialize(data);
  else
    engine::LogError("Protoform for {} does not have RewardView component", engine::EnumText(data.Type));
  return view;
}
void RewardViewFactory::ReturnView(BaseRewardView* view) {
  // Destroys the whole object that was made from the template, not just the view component.
  if (view) engine::world.Destroy(&view->Object());
}

void UniversalRewardPanel::Initialize(BaseRewardView* view, UniversalRewardRarity rarity,
                                      const std::string& overrideTitleKey) {
  // The default title steps in twice: when no key is given, and when the key translates to
  // nothing.
  std::string title = overrideTitleKey.empty() ? "" : engine::Translate(overrideTitleKey);
  m_TextTitle->Show(title.empty() ? m_DefaultTitle.ToString() : title);
  m_RewardView = view;
  // From here on Use accepts one press. It is set again for each reward, because Use clears it.
  IsBusy = true;
  for (auto& animation : m_Animations) animation->Play();
  if (m_ViewController) m_ViewController->Apply(rarity);
  engine::ui::events.OnSound(rarity == UniversalRewardRarity::Legendary ? "interface/legendary"_inContent
                                                                        : "interface/reward"_inContent);
}
void UniversalRewardPanel::ShowWaiting(int count) {
  // With nothing left to wait for, the line is hidden and its old text left alone, so no "0" is
  // shown.
  m_TextWaiting->Object().SetActive(count > 0);
  if (count > 0) m_TextWaiting->ShowTerm("reward_following", count);
}
// Credits the reward through the queue, not through its view. So a reward without a view isn't lost.
void UniversalRewardPanel::Use() {
  // Clears the flag as it reads it, so a second press on the same reward does nothing. It is
  // cleared before TakeCurrent, so if that call leads to Initialize for the next reward, the new
  // true isn't overwritten.
  if (!std::exchange(IsBusy, false)) return;
  // The view lets go of the data before the queue takes the reward, so it isn't left pointing at
  // something the queue may drop.
  if (m_RewardView) m_RewardView->Data = nullptr;
  UniversalReward::TakeCurrent();
}

void Confetti::OnEnable() {
  m_Start = engine::loop.Time.Unscaled;
  Graphic::OnEnable();
}
void Confetti::Paint(engine::ui::Painter& painter, engine::Vec2 size) {
  // Also keeps the remainder by the number of colours below from dividing by zero.
  if (m_Colors.empty()) return;
  // Subtracts as double and only then narrows, so the motion stays smooth however long the program
  // has been running.
  float time = float(engine::loop.Time.Unscaled - m_Start) + 2;
  for (int i = 0; i < m_Count; ++i) {
    // The fraction of (i + 1) * step scatters the pieces without random numbers or stored
    // positions. For a step of 0.618, pieces 0 and 1 get 0.618 and 0.236, the same in every frame.
    auto part = [i](float step) { return float(std::fmod(float(i + 1) * step, 1.f)); };
    // Runs from 0 to 1 and starts over, at 0.05 to 0.1 a second, so a full fall takes 10 to 20
    // seconds. Piece 0 begins with time 2: 0.618 + 2 * 0.0685 = 0.755, which puts it at about 0.78
    // of the height.
    float fall = std::fmod(part(0.618f) + time * (0.05f + 0.05f * part(0.37f)), 1.f);
    float turn = time * (1 + 2 * part(0.71f)) + float(i), big = painter.Scale * (4 + 5 * part(0.53f));
    // Each piece sways around its own column. The height goes from -0.05 to 1.05 of the area, so
    // the jump back to the top happens beyond the edges.
    engine::Vec2 at{size.x * part(0.754f) + 12 * painter.Scale * std::sin(time + float(i)),
                    size.y * (fall * 1.1f - 0.05f)};
    // The corners lie on a circle around the piece at uneven angles, in radians, which makes a
    // lopsided scrap; the growing turn spins it.
    auto corner = [&](float angle) { return at + engine::Vec2{std::sin(turn + angle), std::cos(turn + angle)} * big; };
    painter.Triangle(corner(0), corner(1.9f), corner(3.9f), m_Colors[size_t(i) % m_Colors.size()]);
  }
}

}  // namespace Drav::UI::Common::Rewards
