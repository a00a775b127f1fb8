#pragma once
// A free gift of money that comes back after a while. The panel stands in the clans' window, and updates its marks also
// while that is closed.
#include "app/entry_point.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::UI {

class GiftPanel : public BasePanel, public IInitializable {
  CLASS(GiftPanel, BasePanel)
 public:
  engine::Event<bool> OnChangeState;  // true: the gift can be taken
  void Initialize() override;         // only the first call counts
  bool IsInitialized() const override { return true; }
  void Claim();
  bool CanClaim() const { return m_NeedClaim; }
  int64_t SecondsLeft() const;
  void AddBadge(engine::SceneObject* badge);  // shown while the gift can be taken
  void AddBadge(const std::vector<engine::SceneObject*>& badges);

 protected:
  void OnCreate() override { Initialize(); }

 private:
  engine::Task<void> Watch();
  void Check();

  std::string m_Id = "gift", m_SaveKey;
  int32_t m_RewardValue = 500, m_CooldownInSceconds = 5;
  std::vector<engine::Ref<engine::SceneObject>> m_BadgePaths;
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::ui::Text> m_TextTimer, m_TextReward;
  engine::Ref<engine::SceneObject> m_ImageGlow, m_ContentCanClaim, m_ContentClaimed;
  bool m_NeedClaim = false, m_FirstCheck = true;
};

}  // namespace Drav::UI
