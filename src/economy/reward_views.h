#pragma once
// The views of rewards: a widget for a single Reward anywhere, and the screen on which the player takes what he has
// won.
#include <vector>

#include "economy/universal_reward.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "foundation/ui/ui_animator.h"
#include "foundation/ui/view_states.h"
#include "vehicle/plates/number_plate_ui.h"

PLAIN_STATES(Kelto::RewardSystem::UniversalRewardRarity);

namespace Kelto::RewardSystem {

struct RewardUIHelper {
  static void UpdateText(engine::ui::Text* text, const std::string& strText, const RewardColor& textColor,
                         bool disableTextIfEmpty);
  // Gradients need a GradientEffect on the icon's object.
  static void UpdateIcon(const Reward& reward, RewardVisualContext context, engine::ui::Image& icon);
};

// Icon, name and description of a reward. Templates leave out what they don't show.
class RewardUI : public engine::Component {
  CLASS(RewardUI, engine::Component)
 public:
  void Display(const Reward& reward, float numericMultiplier = 1,
               std::optional<RewardVisualContext> overridedContext = {});

 private:
  engine::Ref<engine::ui::Image> _imageIcon;
  engine::Ref<engine::ui::Text> _textName, _textDescription;
  RewardVisualContext _defaultContext = RewardVisualContext::Default;
  bool _disableTextIfEmpty = true;
  bool _textColors = true;  // false: keeps the template's colours, for light backgrounds
};

}  // namespace Kelto::RewardSystem

namespace Drav::UI::Common::Rewards {

class BaseRewardView : public engine::Component {
  CLASS(BaseRewardView, engine::Component)
 public:
  BaseRewardData* Data = nullptr;  // set until the player takes it
  virtual void Initialize(BaseRewardData& data) { Data = &data; }

 protected:
  // Casts the data to the kind that this view shows. None for another kind, which is logged.
  template <class T> T* Expect(BaseRewardData& data) {
    Data = &data;
    T* expected = dynamic_cast<T*>(&data);
    if (!expected) ReportWrongKind(T::StaticType());
    return expected;
  }
  void ShowIcon(engine::ui::Picture icon, const engine::Color& color = {1, 1, 1, 1});  // hidden when there is none
  engine::Ref<engine::ui::Image> m_ImageIcon;

 private:
  void ReportWrongKind(const engine::TypeInfo& expected) const;
};

class IntRewardView : public BaseRewardView {
  CLASS(IntRewardView, BaseRewardView)
 public:
  void Initialize(BaseRewardData& data) override;

 private:
  engine::Ref<engine::ui::Text> m_TextAmount;
};
class VehicleRewardView : public BaseRewardView {
  CLASS(VehicleRewardView, BaseRewardView)
 public:
  void Initialize(BaseRewardData& data) override;
};
class TuningRewardView : public BaseRewardView {
  CLASS(TuningRewardView, BaseRewardView)
 public:
  void Initialize(BaseRewardData& data) override;

 private:
  engine::ui::Picture m_Circle, m_Beep, m_Suspension;
};
class NoAdsRewardView : public BaseRewardView {
  CLASS(NoAdsRewardView, BaseRewardView)
};
class ShopItemRewardView : public BaseRewardView {
  CLASS(ShopItemRewardView, BaseRewardView)
 public:
  void Initialize(BaseRewardData& data) override;

 private:
  engine::Ref<engine::ui::Text> m_TextName;
};
class RewardView : public BaseRewardView {
  CLASS(RewardView, BaseRewardView)
 public:
  void Initialize(BaseRewardData& data) override;

 private:
  engine::Ref<Kelto::RewardSystem::RewardUI> _rewardUI;
};
class NumberPlateRewardView : public BaseRewardView {
  CLASS(NumberPlateRewardView, BaseRewardView)
 public:
  void Initialize(BaseRewardData& data) override;

 private:
  engine::Ref<Kelto::NumberPlateSystem::NumberPlateUI> m_NumberPlateUI;
};

struct RewardViewFactory {
  static BaseRewardView* CreateRewardView(BaseRewardData& data, engine::SceneObject& parent);
  static void ReturnView(BaseRewardView* view);
};

class UniversalRewardRarityView : public Kelto::ViewState::ViewStateController<UniversalRewardRarity> {
  CLASS(UniversalRewardRarityView, engine::Component)
};

// The screen where the player takes his rewards with a button.
class UniversalRewardPanel : public BasePanel {
  CLASS(UniversalRewardPanel, BasePanel)
 public:
  bool IsBusy = false;  // until the player takes what is shown
  engine::Ref<engine::SceneObject> ContentRewardView;
  void Initialize(BaseRewardView* view, UniversalRewardRarity rarity, const std::string& overrideTitleKey);
  void ShowWaiting(int count);  // the number of rewards after this one
  void Use();

 private:
  engine::Ref<BaseRewardView> m_RewardView;
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextWaiting;
  UniversalString m_DefaultTitle;
  std::vector<engine::Ref<Scaler>> m_Animations;  // they restart with each reward
  engine::Ref<UniversalRewardRarityView> m_ViewController;
};

// Confetti that falls over a won reward.
class Confetti : public engine::ui::Graphic {
  CLASS(Confetti, engine::ui::Graphic)
 public:
  void Paint(engine::ui::Painter& painter, engine::Vec2 size) override;
  bool Hit(engine::Vec2) const override { return false; }

 private:
  void OnEnable() override;
  void OnUpdate() override { Repaint(); }
  int m_Count = 40;
  std::vector<engine::ui::Tint> m_Colors;
  double m_Start = 0;
};

}  // namespace Drav::UI::Common::Rewards
