#include "economy/shop/shop_views.h"

#include <algorithm>

#include "data/player_data.h"
#include "engine/text/localization.h"
#include "foundation/clock.h"
#include "foundation/ui/toast.h"

namespace Kelto::ShopSystem {

using Drav::UniversalReward;

DESCRIBE(ShopItemUI) {
  FIELDS(_purchaseButton, _overrideRewardContext, _overridedContext);
  FIELD(_textName).Optional();
  FIELD(_textDescription).Optional();
  FIELD(_textReward).Optional();
  FIELD(_textTag).Optional();
  FIELD(_textPurchasesLeft).Optional();
  FIELD(_textRemainedTime).Optional();
  FIELD(_textWorth).Optional();
  FIELD(_icon).Optional();
  FIELD(_panelTag).Optional();
  FIELD(_blockPurchasesLeft).Optional();
  FIELD(_blockRemainedTime).Optional();
  FIELD(_rewards).Optional();
}
DESCRIBE(ShopItemGroupUI) {
  FIELDS(_parentShopItems, m_TextName);
  FIELD(_panelLackShopItems).Optional();
  FIELD(m_Renewal).Optional();
  FIELD(m_TextRenewal).Optional();
}
DESCRIBE(ShopNotificationCanPurchase) { FIELDS(_notification, _shopItems); }

static std::string TimeText(int64_t seconds) { return Utils::TimeFormatter::FormatTime(seconds); }

// ---- Items ----

void ShopItemUI::Display(ShopManager& shopManager, ShopItem& shopItem) {
  _shopManager = &shopManager;
  _displayedShopItem = &shopItem;
  if (!std::exchange(_inited, true)) {
    _purchaseButton->OnClick.Add(this, [this] {
      if (_displayedShopItem) _displayedShopItem->TryPurchase();
    });
    _purchaseButton->OnRefused.Add(this, &ShopItemUI::Refused);
  }
  if (Running()) OnEnable();
}
void ShopItemUI::OnEnable() {
  if (!_shopManager || !_displayedShopItem) return;
  m_WhileEnabled.Clear();
  m_WhileEnabled += _shopManager->OnAnyPurchase.Add(this, &ShopItemUI::UpdateUI);
  m_WhileEnabled += _shopManager->OnForceUpdateShopItemUI.Add(this, [this](ShopItem& item) {
    if (&item == _displayedShopItem.get()) UpdateUI();
  });
  m_WhileEnabled += UniversalReward::OnGiveOutReward.Add(this, &ShopItemUI::UpdateUI);
  m_WhileEnabled += ShopManager::OnTimePassed.Add(this, &ShopItemUI::ShowTimes);
  UpdateUI();
}

static void ShowText(engine::ui::Text* text, const std::string& words) {
  if (!text) return;
  text->Object().SetActive(!words.empty());
  text->Show(words);
}
static void SetShown(engine::SceneObject* part, bool shown) {
  if (part) part->SetActive(shown);
}

void ShopItemUI::UpdateUI() {
  ShopItem* item = _displayedShopItem.get();
  if (!item) {
    engine::LogError("Error Update ShopItemUI!!! ShopItem is Null!!!");
    return;
  }
  ShowText(_textName.get(), item->Name());
  ShowText(_textDescription.get(), item->Description());
  ShowText(_textReward.get(), item->TextReward());
  if (_icon) _icon->Show(item->Icon());
  SetShown(_panelTag.get(), item->GetTag() != ShopItemTag::None);
  if (_textTag) _textTag->Show(ShopItemTagHelper::GetLocalizeTag(item->GetTag()));
  if (auto* plate = _panelTag ? _panelTag->Get<engine::ui::Plate>() : nullptr;
      plate && item->GetTag() != ShopItemTag::None)
    plate->SetFill(engine::ui::Tint(ShopItemTagHelper::GetColorTag(item->GetTag())));
  if (_rewards) {
    auto& rewards = item->Reward().Rewards();
    auto context = _overrideRewardContext ? std::optional(_overridedContext) : std::nullopt;
    _rewards->Fill<RewardSystem::RewardUI>(int(rewards.size()), [&](RewardSystem::RewardUI& view, int i) {
      view.Display(rewards[size_t(i)], 1, context);
    });
  }
  ShowWorth();
  ShowLimits();
  ShowPrice(item->CanBeBought());
  ShowTimes();
}

void ShopItemUI::ShowPrice(bool canPurchase) {
  ShopItemPayment& payment = _displayedShopItem->Payment();
  bool enough = payment.CanPay();
  _purchaseButton->SetInteractable(canPurchase && enough);
  if (!canPurchase) {
    bool bought =
        _displayedShopItem->Limitations().GetLimitHasBeenExceeded() || !_displayedShopItem->Reward().CanApply();
    return _purchaseButton->SetText(engine::Translate(bought ? "shop_bought" : "shop_over"));
  }
  switch (payment.PaymentType()) {
    case ShopItemPaymentType::Free: return _purchaseButton->SetTerm("shop_free");
    case ShopItemPaymentType::RewardAD:
      return _purchaseButton->SetText("<icon=watch>  " + engine::Translate("shop_free"));
    case ShopItemPaymentType::Currency: break;
  }
  bool soft = payment.CurrencyType() == ShopCurrencyType::Soft;
  std::string mark = soft ? "Soft" : "Hard";
  std::string cost = engine::ui::Amount(payment.CurrencyCost());
  if (!enough) cost = Utils::TextHelper::MarkupColorText(cost, engine::Color{0.85f, 0.2f, 0.14f, 1});
  _purchaseButton->SetText(Utils::TextHelper::GetSpriteText(mark) + " " + cost);
}
// What its parts cost by themselves, where that is clearly more.
void ShopItemUI::ShowWorth() {
  if (!_textWorth) return;
  constexpr int moneyPerCrystal = 100;
  RewardSystem::PriceContainer worth;
  for (const Reward& reward : _displayedShopItem->Reward().Rewards())
    if (!reward.IsNull()) worth.Add(reward.GetPrice());
  auto& payment = _displayedShopItem->Payment();
  bool soft = payment.CurrencyType() == ShopCurrencyType::Soft;
  int usual = soft ? worth.soft + worth.hard * moneyPerCrystal : worth.hard + worth.soft / moneyPerCrystal;
  int saved = usual > 0 ? 100 - int(100.0 * payment.CurrencyCost() / usual) : 0;
  bool shown = payment.PaymentType() == ShopItemPaymentType::Currency && saved >= 10;
  _textWorth->Object().SetActive(shown);
  if (shown)
    _textWorth->Show(
        fmt::format("−{}%  {}", saved, Utils::TextHelper::MarkupStrikethroughText(engine::ui::Amount(usual))));
}
void ShopItemUI::Refused() {
  ShopItem* item = _displayedShopItem.get();
  if (!item || !item->CanBeBought() || item->Payment().CanPay()) return;
  bool soft = item->Payment().CurrencyType() == ShopCurrencyType::Soft;
  Drav::Toast::Show(engine::Translate(soft ? "shop_no_money" : "shop_no_crystals"));
}

void ShopItemUI::ShowLimits() {
  auto& limits = _displayedShopItem->Limitations();
  bool counts = limits.HasPurchaseCounter() && limits.MaxPurchases() > 1 && limits.PurchasesLeft() > 0;
  SetShown(_blockPurchasesLeft.get(), counts);
  if (_textPurchasesLeft && counts) _textPurchasesLeft->ShowTerm("shop_left", limits.PurchasesLeft());
}
// How long the offer lasts, or when there is more of it.
void ShopItemUI::ShowTimes() {
  if (!_displayedShopItem || !_blockRemainedTime || !_textRemainedTime) return;
  int64_t seconds = _displayedShopItem->Limitations().RemainedTimeToReset();
  if (seconds < 0) seconds = _displayedShopItem->Availability().RemainedTime();
  _blockRemainedTime->SetActive(seconds >= 0);
  if (seconds >= 0) _textRemainedTime->Show("<icon=clock>  " + TimeText(seconds));
}

// ---- Groups ----

bool ShopItemGroupUI::Display(ShopManager& shopManager, ShopItemGroup& group) {
  _shopManager = &shopManager;
  _displayedGroup = &group;
  Display();
  if (Running()) OnEnable();
  return !_displayedShopItemsUI.empty();
}
void ShopItemGroupUI::OnEnable() {
  if (!_shopManager || !_displayedGroup) return;
  m_WhileEnabled.Clear();
  m_WhileEnabled += _shopManager->OnAnyPurchase.Add(this, [this] { Display(); });
  m_WhileEnabled += _shopManager->OnForceUpdateShopItemUI.Add(this, [this](ShopItem&) { Display(); });
  m_WhileEnabled += ShopManager::OnTimePassed.Add(this, &ShopItemGroupUI::FollowTime);
}

void ShopItemGroupUI::Display() {
  auto items = _displayedGroup->GetAvailableShopItems();
  bool same = std::ranges::equal(items, _displayedShopItemsUI,
                                 [](ShopItem* item, auto& view) { return view && view->DisplayedShopItem() == item; });
  m_TextName->Show(_displayedGroup->Name());
  if (!same) {  // cards that stay redraw themselves
    HideAllShopItemsUI();
    for (ShopItem* item : items)
      if (auto* view = engine::content.New<ShopItemUI>(item->View(), _parentShopItems.get())) {
        view->Display(*_shopManager, *item);
        _displayedShopItemsUI.push_back(view);
      } else {
        engine::LogError("Error Display Shop Item Group UI!!! Protoform ShopItemUI is Null!!!");
      }
  }
  SetShown(_panelLackShopItems.get(), _displayedShopItemsUI.empty());
  FollowTime();
  OnDisplay(!_displayedShopItemsUI.empty());
}
void ShopItemGroupUI::HideAllShopItemsUI() {
  for (auto& view : std::exchange(_displayedShopItemsUI, {}))
    if (view) engine::world.Destroy(&view->Object());
}
bool ShopItemGroupUI::AnyItemCanPurchase() const {
  return std::ranges::any_of(_displayedShopItemsUI,
                             [](auto& view) { return view && view->DisplayedShopItem()->CanBeBought(); });
}
void ShopItemGroupUI::FollowTime() {
  if (!_displayedGroup || !_shopManager) return;
  int64_t renewal = _displayedGroup->RenewalTime(), now = _shopManager->CurrentUnixTime();
  SetShown(m_Renewal.get(), renewal > now);
  if (m_TextRenewal && renewal > now) m_TextRenewal->Show("<icon=clock>  " + TimeText(renewal - now));
  bool over = std::ranges::any_of(_displayedShopItemsUI, [](auto& view) {
    return view && view->DisplayedShopItem()->Availability().HasDuration() && !view->DisplayedShopItem()->CanDisplay();
  });
  if (over || (renewal > 0 && renewal < now)) Display();
}

// ---- Marks ----

void ShopNotificationCanPurchase::OverrideShopItems(std::vector<ShopItem*> items) {
  _shopItems.assign(items.begin(), items.end());
  UpdateNotification();
}
void ShopNotificationCanPurchase::OverrideShopItems(ShopItemGroup* group) {
  OverrideShopItems(group ? group->GetAvailableShopItems() : std::vector<ShopItem*>());
}
engine::Task<void> ShopNotificationCanPurchase::Begin() {
  _notification->SetActive(false);
  engine::CancelToken token = LifeToken();
  co_await Drav::Ready<ShopManager>(token);
  auto* shop = engine::world.FindFirst<ShopManager>();
  shop->OnAnyPurchase.Add(this, &ShopNotificationCanPurchase::UpdateNotification);
  shop->OnForceUpdateUI.Add(this, &ShopNotificationCanPurchase::UpdateNotification);
  UpdateNotification();
}
void ShopNotificationCanPurchase::UpdateNotification() {
  if (!Drav::IsReady<ShopManager>()) return;
  _notification->SetActive(std::ranges::any_of(_shopItems, [](auto& item) {
    return item && item->NeedNotificationCanPurchase() && item->Payment().CanPay() && item->CanBeBought();
  }));
}

}  // namespace Kelto::ShopSystem
