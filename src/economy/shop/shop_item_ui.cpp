/*
 * Draws the card of one shop item and keeps it current while it is enabled. ShopItemUI::Display
 * stores the manager and the item, subscribes to the shop's events and calls UpdateUI, which fills
 * the texts, sets the button's state and passes the item to each ShopItemComponentUI among its
 * children. Those small views keep a reference to the item and draw one aspect of it. A click
 * travels from the button's own event to ShopItem::TryPurchase, and the result comes back as a
 * manager event that redraws the card. Countdown views also redraw themselves on the manager's
 * one-second event.
 */
#include "economy/shop/shop_item_ui.h"

#include "foundation/collections.h"
#include "records/prices.h"

namespace Kelto::ShopSystem {

using Utils::CollectionHelper;

DESCRIBE(ShopItemComponentUI) {}
DESCRIBE(ShopItemUIPurchaseButton) {
  // Templates must set _button, since the click handler and the state methods use it unchecked.
  // The icon and the cost are tested before each use, so a template may leave them out.
  FIELDS(_button, _blocks, _colorEnoughCurrency, _colorNotEnoughCurrency);
  FIELD(_iconCurrency).Optional();
  FIELD(_textCurrencyCost).Optional();
}
DESCRIBE(ShopItemCountdownUI) {
  FIELD(_blockRemainedTime).Optional();
  FIELD(_textRemainedTime).Optional();
}
DESCRIBE(ShopItemAvailibilityUI) {}
DESCRIBE(ShopItemPurchaseLimitationsUI) {
  FIELD(_blockPurchasesLeft).Optional();
  FIELD(_textPurchasesLeft).Optional();
}
DESCRIBE(ShopItemRewardsUI) { FIELDS(_rewardsParent, _overrideRewardContext, _overridedContext); }
DESCRIBE(ShopItemTagUI) { FIELDS(_panelTag, _textTag, _graphicsToRepaint); }
DESCRIBE(ShopItemPanelToggleUI) {
  FIELDS(_buttonTogglePanel, _defaultIsTitlePanel, _titlePanel, _additionalPanel, _colorIsTitle, _colorIsAdditional,
         _graphicsColored);
}
DESCRIBE(ShopItemDiscountUI) { FIELDS(m_TextDiscount); }
DESCRIBE(ShopItemUI) {
  FIELDS(_purchaseButton, _hidePurchaseButtonIfExceededLimits, _scenodesCanPurchase, _scenodesCantPurchase);
  FIELD(_textName).Optional();
  FIELD(_textDescription).Optional();
  FIELD(_textReward).Optional();
  FIELD(_icon).Optional();
  FIELD(_blockExceededLimits).Optional();
}

void ShopItemComponentUI::Display(ShopItem& shopItem) {
  _shopItem = &shopItem;
  Draw(shopItem);
}

// A plate takes its colour through SetFill, other graphics through SetColor, so one list can mix
// both kinds.
static void Repaint(const std::vector<engine::Ref<engine::ui::Graphic>>& graphics, engine::ui::Tint color) {
  CollectionHelper::ForEachSafe(graphics, [color](auto& graphic) {
    if (auto* plate = dynamic_cast<engine::ui::Plate*>(graphic.get()))
      plate->SetFill(color);
    else
      graphic->SetColor(color);
  });
}

void ShopItemUIPurchaseButton::OnCreate() {
  _button->OnClick.Add(this, [this] { OnClick(); });
}
// The block follows the payment type at each redraw. The currency fields are written only for a
// currency price, so for a free or advert item they keep their old content.
void ShopItemUIPurchaseButton::Draw(ShopItem& item) {
  SetActiveBlock(item.Payment().PaymentType());
  if (item.Payment().PaymentType() == ShopItemPaymentType::Currency) DisplayCurrency(item.Payment());
}
void ShopItemUIPurchaseButton::DisplayCurrency(const ShopItemPayment& payment) {
  if (_iconCurrency) _iconCurrency->Show(payment.GetCurrencyIcon());
  if (!_textCurrencyCost) return;
  _textCurrencyCost->Show(std::to_string(payment.CurrencyCost()));
  // The colour only tells whether the balance covers the cost. ShopItemUI::UpdateStates decides
  // separately whether the button can be pressed.
  _textCurrencyCost->SetColor(payment.CanPay() ? _colorEnoughCurrency : _colorNotEnoughCurrency);
}
void ShopItemCountdownUI::OnEnable() {
  _whileEnabled += ShopManager::OnTimePassed.Add(this, [this] {
    // The qualified call skips overrides of Draw, so a tick refreshes only the countdown and not,
    // for example, the number of purchases left. RemainedTime is still virtual. The item is null
    // until the first Display, hence the test.
    if (_shopItem) ShopItemCountdownUI::Draw(*_shopItem);
  });
}
void ShopItemCountdownUI::Draw(ShopItem& item) {
  if (!_blockRemainedTime) return;
  int64_t seconds = RemainedTime(item);
  // A negative time means that there is nothing to count and hides the block. Zero is still shown.
  _blockRemainedTime->SetActive(seconds >= 0);
  if (seconds >= 0 && _textRemainedTime) _textRemainedTime->Show(Utils::TimeFormatter::FormatTime(seconds));
}
void ShopItemPurchaseLimitationsUI::Draw(ShopItem& item) {
  const ShopItemPurchaseLimitations& limits = item.Limitations();
  if (_blockPurchasesLeft) _blockPurchasesLeft->SetActive(limits.HasPurchaseCounter());
  // Without a counter the block is hidden and the number isn't asked for. The countdown to the
  // reset is drawn below in either case.
  if (_textPurchasesLeft && limits.HasPurchaseCounter())
    _textPurchasesLeft->Show(std::to_string(limits.PurchasesLeft()));
  ShopItemCountdownUI::Draw(item);
}

void ShopItemRewardsUI::Draw(ShopItem& item) {
  auto& rewards = item.Reward().Rewards().RewardItems();
  // Reward views get a context only if the template overrides it. Otherwise they get nullopt,
  // which differs from passing a default context.
  auto context = _overrideRewardContext ? std::optional(_overridedContext) : std::nullopt;
  _rewardsParent->Fill<RewardSystem::RewardUI>(
      int(rewards.size()), [&](RewardSystem::RewardUI& view, int i) { view.Display(rewards[size_t(i)], 1, context); });
}

void ShopItemTagUI::Draw(ShopItem& item) {
  ShopItemTag tag = item.GetTag();
  _panelTag->SetActive(tag != ShopItemTag::None);
  // The text and colours of the previous tag may stay, because the panel that was just hidden gets
  // new ones before it is shown again.
  if (tag == ShopItemTag::None) return;
  _textTag->Show(ShopItemTagHelper::GetLocalizeTag(tag));
  Repaint(_graphicsToRepaint, ShopItemTagHelper::GetColorTag(tag));
}

void ShopItemPanelToggleUI::OnCreate() {
  // The title panel's own active flag is the only record of which side is up, so a click just
  // inverts it.
  _buttonTogglePanel->OnClick.Add(this, [this] { ShowPanel(!_titlePanel->ActiveSelf()); });
}
void ShopItemPanelToggleUI::ShowPanel(bool title) {
  _titlePanel->SetActive(title);
  _additionalPanel->SetActive(!title);
  Repaint(_graphicsColored, title ? _colorIsTitle : _colorIsAdditional);
}

// Compares the item's cost with the summed prices of its rewards, in the currency of the cost, and
// shows the saving as a percentage beside the struck-through sum.
void ShopItemDiscountUI::Draw(ShopItem& item) {
  RewardSystem::PriceContainer worth;
  for (const Reward& reward : item.Reward().Rewards().RewardItems())
    if (!reward.IsNull()) worth.Add(reward.GetPrice());
  const ShopItemPayment& payment = item.Payment();
  constexpr auto moneyPerCrystal = int64_t(Drav::GameConstants::EXCHANGE_RATE_MONEY_TO_CRYSTALS);
  // The sum is first taken in money. With a rate of 50, for example, 200 money and 4 crystals make
  // 200 + 4 * 50 = 400. Widening to 64 bits before the multiplication keeps large prices from
  // overflowing.
  int64_t usual = worth.soft + int64_t(worth.hard) * moneyPerCrystal;
  // For a cost in crystals the sum is turned back into crystals, or the two numbers couldn't be
  // compared. The division drops the remainder, so a small sum can become 0.
  if (payment.CurrencyType() == ShopCurrencyType::Hard) usual /= moneyPerCrystal;
  // A usual price of 200 and a cost of 150 give 100 - 15000 / 200 = 25 percent. The test for a
  // positive sum prevents a division by zero when no reward has a price.
  int64_t saved = usual > 0 ? 100 - int64_t(payment.CurrencyCost()) * 100 / usual : 0;
  // Savings under 10 percent stay hidden, and so do negative ones, where the item costs more than
  // its rewards.
  bool shown = payment.PaymentType() == ShopItemPaymentType::Currency && saved >= 10;
  m_TextDiscount->Object().SetActive(shown);
  if (shown)
    m_TextDiscount->Show(
        fmt::format("−{}%  {}", saved, Utils::TextHelper::MarkupStrikethroughText(std::to_string(usual))));
}

// May be called again with another item. Both references must be set before SubscribeEvents, which
// picks the currency to watch from the item.
void ShopItemUI::Display(ShopManager& shopManager, ShopItem& shopItem) {
  _shopManager = &shopManager;
  _displayedShopItem = &shopItem;
  TryInit();
  SubscribeEvents();
  UpdateUI();
}
void ShopItemUI::TryInit() {
  // The exchange returns the old flag, so only the first call goes on. A second click handler on a
  // reused card would start two purchases per click. The handler reads the displayed item at the
  // time of the click and so serves later items too.
  if (std::exchange(_inited, true)) return;
  _purchaseButton->OnClick.Add(this, [this] {
    if (!_displayedShopItem) return engine::LogError("Error Purchase From ShopItemUI!!! ShopItem is Null!!!");
    _displayedShopItem->TryPurchase();
  });
}
void ShopItemUI::SubscribeEvents() {
  // Both Display and OnEnable come here. Without clearing first, the handlers would pile up and
  // those of the previous item's currency would remain.
  _whileEnabled.Clear();
  if (!_shopManager || !Running()) return;
  _whileEnabled += _shopManager->OnAnyPurchase.Add(this, &ShopItemUI::UpdateUI);
  // The event is raised for whichever item changed, so cards of other items ignore it.
  _whileEnabled += _shopManager->OnForceUpdateShopItemUI.Add(this, [this](ShopItem& item) {
    if (&item == _displayedShopItem.get()) UpdateUI();
  });
  // A reward given out anywhere in the game can change the balance or whether this item's reward
  // still applies.
  _whileEnabled += Drav::UniversalReward::OnGiveOutReward.Add(this, &ShopItemUI::UpdateUI);
  if (!_displayedShopItem) return;
  // The balance also grows without a purchase or a reward, for example when the player exchanges crystals.
  if (auto* currency = _displayedShopItem->Payment().GetCurrency())
    _whileEnabled += currency->OnAdd.Add(this, [this](int) { UpdateUI(); });
}

void ShopItemUI::UpdateUI() {
  if (!_displayedShopItem) return engine::LogError("Error Update ShopItemUI!!! ShopItem is Null!!!");
  DisplayGeneral();
  UpdateStates();
  // The views are looked up at each redraw, so a template can add or drop them without the card
  // listing them.
  for (auto* view : Object().GetAllInChildren<ShopItemComponentUI>()) view->Display(*_displayedShopItem);
}
void ShopItemUI::DisplayGeneral() {
  if (_textName) _textName->Show(_displayedShopItem->Name());
  if (_textDescription) _textDescription->Show(_displayedShopItem->Description());
  if (_textReward) _textReward->Show(_displayedShopItem->TextReward());
  if (_icon) _icon->Show(_displayedShopItem->Icon());
}
void ShopItemUI::UpdateStates() {
  ShopItem& item = *_displayedShopItem;
  // Stock covers the reward and the purchase limit. Buying also needs a valid offer and enough
  // currency. An item within its limit that the player can't afford therefore keeps its button
  // visible but disabled, and the sold-out block stays hidden.
  bool inStock = item.Reward().CanApply() && !item.Limitations().GetLimitHasBeenExceeded();
  bool canPurchase = inStock && item.Availability().IsValid() && item.Payment().CanPay();
  // Without this flag the button's visibility is left as the template has it.
  if (_hidePurchaseButtonIfExceededLimits) _purchaseButton->SetActiveScenodeButton(inStock);
  if (_blockExceededLimits) _blockExceededLimits->SetActive(!inStock);
  _purchaseButton->SetEnable(canPurchase);
  CollectionHelper::SetActive(_scenodesCanPurchase, canPurchase);
  CollectionHelper::SetActive(_scenodesCantPurchase, !canPurchase);
}

}  // namespace Kelto::ShopSystem
