#pragma once
// The panels for upgrades. UpgradeManager fills them and decides everything.
#include <functional>

#include "data/upgrade_config.h"
#include "engine/scene/states.h"
#include "engine/ui/ornaments.h"
#include "engine/ui/scroll.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"

namespace Drav::Garage::Upgrade {

struct UpgradeTypeExtensions {  // both throw std::out_of_range for an unknown type
  static std::string GetLocalizedName(UpgradeType type);
  static const char* GetIconUpgrade(UpgradeType type);
};

namespace UI {

enum class UpgradeContent : uint8_t { Normal, Max };
ENUM(UpgradeContent, Normal, Max)

class UpgradeButtonPanel : public Drav::UI::BasePanel {  // one kind of upgrade
  CLASS(UpgradeButtonPanel, BasePanel)
 public:
  UpgradeType Type{};
  bool IsSelected = false;

  void Show(const Data::UpgradeConfig& config, int level);  // level: from 0
  void Select(const engine::Color& frameColor);
  void Deselect();
  void AddButtonListener(std::function<void(UpgradeButtonPanel&)> callback);

 private:
  engine::Ref<engine::ui::Button> m_ButtonUpgrade;
  engine::Ref<engine::ui::Text> m_TextIcon, m_TextTitle, m_TextCurrentValue, m_TextNextValue, m_TextMaxValue;
  engine::Ref<engine::ui::Stones> m_Level;
  engine::States<UpgradeContent> m_Shows;
};

class UpgradePanel : public Drav::UI::BasePanel {
  CLASS(UpgradePanel, BasePanel)
 public:
  engine::Ref<engine::ui::Rows> Content;
  engine::Ref<engine::ui::Button> ButtonUse;
  engine::Event<> OnExit;
  void Exit() { OnExit(); }
};

// Offers to end the wait for a step at once, for crystals or an advert. No step takes time at present, so nothing opens
// it.
class SkipPanel : public Drav::UI::BasePanel {
  CLASS(SkipPanel, BasePanel)
 public:
  using Callback = std::function<void()>;
  SkipPanel& SetTextUpgrade(const std::string& text) { return Write(*m_TextUpgrade, text); }
  SkipPanel& SetTextUpgradeDescription(const std::string& text) { return Write(*m_TextUpgradeName, text); }
  SkipPanel& SetTextCurrentNextLevel(const std::string& text) { return Write(*m_TextCurrentNextLevel, text); }
  SkipPanel& SetTextCurrentValue(const std::string& text) { return Write(*m_TextCurrentValue, text); }
  SkipPanel& SetTextNextValue(const std::string& text) { return Write(*m_TextNextValue, text); }
  SkipPanel& SetTextTimer(const std::string& text) { return Write(*m_TextTimer, text); }
  SkipPanel& SetTextButtonSkipAD(const std::string& text) { return Write(*m_ButtonSkipForAd->Label(), text); }
  SkipPanel& SetTextButtonSkipGems(const std::string& text) { return Write(*m_ButtonSkipForGems->Label(), text); }
  SkipPanel& SetIconUpgrade(const std::string& icon);
  SkipPanel& SetIconUpgradeEnabled(bool value);

  SkipPanel& AddListenerSkipGems(Callback callback) { return Listen(*m_ButtonSkipForGems, std::move(callback)); }
  SkipPanel& AddListenerSkipAd(Callback callback) { return Listen(*m_ButtonSkipForAd, std::move(callback)); }
  SkipPanel& AddListenerExit(Callback callback) { return Listen(*m_ButtonExit, std::move(callback)); }
  void RemoveListenersSkipGems() { m_ButtonSkipForGems->OnClick.RemoveAll(this); }
  void RemoveListenersSkipAd() { m_ButtonSkipForAd->OnClick.RemoveAll(this); }
  void RemoveListenersExit() { m_ButtonExit->OnClick.RemoveAll(this); }
  void Release();

 private:
  SkipPanel& Write(engine::ui::Text& label, const std::string& text);
  SkipPanel& Listen(engine::ui::Button& button, Callback callback);
  engine::Ref<engine::ui::Text> m_ImageIconUpgrade, m_TextUpgrade, m_TextUpgradeName, m_TextCurrentNextLevel,
      m_TextCurrentValue, m_TextNextValue, m_TextTimer;
  engine::Ref<engine::ui::Button> m_ButtonSkipForGems, m_ButtonSkipForAd, m_ButtonExit;
};

// A dialog for a player who can't pay the next step. Nothing opens it at present, because a toast tells him.
class NonUpgradePanel : public engine::Component {
  CLASS(NonUpgradePanel, engine::Component)
 public:
  engine::Ref<engine::ui::Text> m_TextTitle, m_TextMoney;
  engine::Ref<engine::ui::Image> m_ImageIconMoney;
  engine::Ref<engine::ui::Button> m_ButtonShop, m_ButtonBuyGems, m_ButtonExit;
};

}  // namespace UI
}  // namespace Drav::Garage::Upgrade
