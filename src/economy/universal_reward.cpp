#include "economy/universal_reward.h"

#include "data/player_data.h"
#include "data/saved_document.h"
#include "engine/text/localization.h"
#include "foundation/extensions.h"

namespace Drav::UI::Common::Rewards {

using engine::Translate;

DESCRIBE(BaseRewardData) {
  FIELD(Type).As("t");
  FIELD(TitleViewLocalizationKey).As("tVLK");
}
DESCRIBE(IntRewardData) {
  FIELD(Amount).As("a");
  FIELD(IsEarn).As("iE");
}
DESCRIBE(VehicleRewardData) { FIELD(VehicleID).As("vID"); }
DESCRIBE(TuningRewardData) {
  FIELD(VehicleID).As("vID");
  FIELD(TypeTuning).As("tT");
  FIELD(IndexTuning).As("iT");
}
DESCRIBE(NoAdsRewardData) {}
DESCRIBE(ShopItemRewardData) { FIELD(ShopItemID).As("vID"); }
DESCRIBE(RewardData) {
  FIELD(Reward).As("r");
  FIELD(NumericMultiplier).As("nM");
}
DESCRIBE(NumberPlateRewardData) {
  FIELD(VehicleID).As("vID");
  FIELD(PlateData).As("pD");
}
DESCRIBE(UniversalRewardPanel) {
  FIELDS(m_TextTitle, m_TextName, m_TextAmount, m_TextGlyph, m_TextFollowing, m_ImageIcon, m_Legendary, m_DefaultTitle);
  METHOD(Use);
}
DESCRIBE(UniversalRewardRestorer) { FIELD(_restoreDelay); }

// What waits, in the order of the saved document: the one on show stands last.
struct UniversalRewardSaveData {
  CLASS(UniversalRewardSaveData, void)
  std::vector<std::unique_ptr<BaseRewardData>> Items;
};
DESCRIBE(UniversalRewardSaveData) { FIELD(Items).As("i"); }

static UniversalRewardSaveData s_Waiting;
static bool s_OnShow = false;                         // the last one
static const Data::ISaveProvider* s_Store = nullptr;  // whose document is known
static const Data::SavedDocument<UniversalRewardSaveData> s_Saved(UniversalReward::SAVE_KEY, "Universal Reward Saves");

// ---- Kinds ----

bool BaseRewardData::Use() {
  if (IsUsed) return true;
  if (GivePlayerOnUse && !Credit()) return false;
  IsUsed = true;
  if (auto call = std::exchange(OnUsed, nullptr)) call();
  return true;
}

bool IntRewardData::Credit() {
  if (Amount > 0) (Type == RewardType::Crystals ? PlayerData::Crystals() : PlayerData::Money()).Add(Amount, IsEarn);
  return true;
}
RewardLook IntRewardData::Look() const {
  bool hard = Type == RewardType::Crystals;
  return {{hard ? "Hard" : "Soft", {}},
          Translate(hard ? "key_currency_name_hard" : "key_currency_name_soft"),
          IntExtensions::ToNumberString(Amount)};
}

static RewardLook LookOfVehicle(const std::string& id) {
  if (auto* config = Kelto::RewardSystem::RewardOfVehicle::FindConfig(id))
    return {Kelto::RewardSystem::RewardVehicle(config).GetIcon(RewardVisualContext::UniversalRewardViewer),
            Translate(config->Name),
            {}};
  return {};
}
bool VehicleRewardData::Credit() {
  if (!VehicleID.empty()) PlayerData::PurchaseVehicle(VehicleID);
  return true;
}
RewardLook VehicleRewardData::Look() const { return LookOfVehicle(VehicleID); }

bool TuningRewardData::Credit() {
  if (!VehicleID.empty()) PlayerData::SetTuningPurchasedElement(VehicleID, TypeTuning, IndexTuning, true);
  return true;
}
RewardLook TuningRewardData::Look() const {
  Kelto::RewardSystem::RewardTuning tuning(Kelto::RewardSystem::RewardOfVehicle::FindConfig(VehicleID), TypeTuning,
                                           IndexTuning);
  return {tuning.GetIcon(RewardVisualContext::UniversalRewardViewer),
          VehicleManagment::Tuning::TuningTypeExtensions::ToLocalizedString(TypeTuning), LookOfVehicle(VehicleID).Name};
}

RewardLook NoAdsRewardData::Look() const { return {{{}, "premium"}, Translate("reward_no_ads"), {}}; }

bool ShopItemRewardData::Credit() { return ShopItemID.empty() || (GiveOut && GiveOut(ShopItemID)); }
RewardLook ShopItemRewardData::Look() const { return LookOf ? LookOf(ShopItemID) : RewardLook(); }

bool RewardData::Credit() {
  if (!Reward.IsNull()) Reward.GiveOutReward(NumericMultiplier);
  return true;
}
UniversalRewardRarity RewardData::Rarity() const {
  return Reward.IsNull() ? UniversalRewardRarity::Common : Reward.GetRarity();
}
RewardLook RewardData::Look() const {
  if (Reward.IsNull()) return {};
  constexpr auto here = RewardVisualContext::UniversalRewardViewer;
  std::string amount = Reward.IsNumericReward()
                           ? IntExtensions::ToNumberString(Reward.GetMultipliedNumericValue(NumericMultiplier))
                           : Reward.GetTextDescription(here, NumericMultiplier);
  return {Reward.GetIcon(here), Reward.GetTextName(here), std::move(amount)};
}

bool NumberPlateRewardData::Credit() {
  if (VehicleID.empty() || PlateData.IsEmpty()) return true;
  return AddPlateToVehicle && AddPlateToVehicle(VehicleID, PlateData);
}
RewardLook NumberPlateRewardData::Look() const {
  return {{{}, "cards"}, PlateData.number + " " + PlateData.area, LookOfVehicle(VehicleID).Name};
}

// ---- Showing ----

template <class T>
std::unique_ptr<T> UniversalReward::New(RewardType type, bool addOnUse, std::function<void()> onUse) {
  auto data = std::make_unique<T>();
  data->Type = type;
  data->GivePlayerOnUse = addOnUse;
  data->OnUsed = std::move(onUse);
  return data;
}
void UniversalReward::ShowAddMoney(int amount, bool addOnUse, std::function<void()> onUse, bool isEarn) {
  if (amount <= 0) return;
  auto data = New<IntRewardData>(RewardType::Money, addOnUse, std::move(onUse));
  data->Amount = amount, data->IsEarn = isEarn;
  Enqueue(std::move(data));
}
void UniversalReward::ShowAddCrystals(int amount, bool addOnUse, std::function<void()> onUse, bool isEarn) {
  if (amount <= 0) return;
  auto data = New<IntRewardData>(RewardType::Crystals, addOnUse, std::move(onUse));
  data->Amount = amount, data->IsEarn = isEarn;
  Enqueue(std::move(data));
}
void UniversalReward::ShowUnlockVehicle(const VehicleCofiguraton* config, bool addOnUse, std::function<void()> onUse) {
  if (!config) return;
  auto data = New<VehicleRewardData>(RewardType::Vehicle, addOnUse, std::move(onUse));
  data->VehicleID = config->Id;
  Enqueue(std::move(data));
}
void UniversalReward::ShowUnlockTuning(const VehicleCofiguraton* config, TuningType tuningType, int index,
                                       bool addOnUse, std::function<void()> onUse) {
  if (!config || index < 0 || tuningType == TuningType::None) return;
  auto data = New<TuningRewardData>(RewardType::Tuning, addOnUse, std::move(onUse));
  data->VehicleID = config->Id, data->TypeTuning = tuningType, data->IndexTuning = index;
  Enqueue(std::move(data));
}
void UniversalReward::ShowUnlockNoAds(bool addOnUse, std::function<void()> onUse) {
  Enqueue(New<NoAdsRewardData>(RewardType::NoAds, addOnUse, std::move(onUse)));
}
void UniversalReward::ShowShopItem(const std::string& shopItemId, bool addOnUse, std::function<void()> onUse) {
  if (shopItemId.empty()) return;
  auto data = New<ShopItemRewardData>(RewardType::ShopItem, addOnUse, std::move(onUse));
  data->ShopItemID = shopItemId;
  Enqueue(std::move(data));
}
void UniversalReward::ShowReward(const Drav::Reward& reward, float numericMultiplier, std::function<void()> onUse,
                                 const std::string& titleViewLocalizationKey) {
  if (reward.IsNull()) return engine::LogError("Reward is Null!!! Cant show Reward!!!");
  auto data = New<RewardData>(RewardType::Reward, true, std::move(onUse));
  data->Reward = reward, data->NumericMultiplier = numericMultiplier;
  data->TitleViewLocalizationKey = titleViewLocalizationKey;
  Enqueue(std::move(data));
}
void UniversalReward::ShowRewardsPack(const RewardsPack& rewardsPack, float numericMultiplier,
                                      std::function<void()> onUse, const std::string& titleViewLocalizationKey) {
  if (rewardsPack.Rewards().empty()) return engine::LogError("Reward is Null!!! Cant show Rewards Pack!!!");
  for (const Drav::Reward& reward : rewardsPack.Rewards())
    if (!reward.IsNull()) ShowReward(reward, numericMultiplier, onUse, titleViewLocalizationKey);
}
void UniversalReward::ShowNumberPlate(const std::string& vehicleId, const NumberPlateData& plateData, bool addOnUse,
                                      std::function<void()> onUse, const std::string& titleViewLocalizationKey) {
  if (vehicleId.empty() || plateData.IsEmpty())
    return engine::LogError("VehicleID or PlateData is Null or Empty!!! Cant show Number Plate Reward!!!");
  auto data = New<NumberPlateRewardData>(RewardType::NumberPlate, addOnUse, std::move(onUse));
  data->VehicleID = vehicleId, data->PlateData = plateData;
  data->NeedSave = addOnUse;
  data->TitleViewLocalizationKey = titleViewLocalizationKey;
  Enqueue(std::move(data));
}

// ---- The queue ----

// Reads what an earlier run, or the player's other store, left behind, before anything is written over it.
void UniversalReward::KnowSaved() {
  if (!GameData::HasCurrent() || s_Store == &GameData::Current()) return;
  s_Store = &GameData::Current();
  std::unique_ptr<BaseRewardData> onShow;
  if (s_OnShow) onShow = std::move(s_Waiting.Items.back());
  s_Waiting.Items.clear();
  UniversalRewardSaveData saved;
  if (s_Saved.Load(saved)) s_Waiting = std::move(saved);
  std::erase(s_Waiting.Items, nullptr);
  if (onShow) s_Waiting.Items.push_back(std::move(onShow));
}
void UniversalReward::Save() { s_Saved.Save(s_Waiting); }

void UniversalReward::Enqueue(std::unique_ptr<BaseRewardData> data) {
  KnowSaved();
  s_Waiting.Items.insert(s_Waiting.Items.end() - (s_OnShow ? 1 : 0), std::move(data));
  Save();
  StartProcess();
}
void UniversalReward::TryRestoredDatasFromSave() {
  KnowSaved();
  if (!s_Waiting.Items.empty()) StartProcess();
}
void UniversalReward::StartProcess() {
  if (!std::exchange(m_ProccessIsActive, true)) Present().Detach();
}

UniversalRewardPanel* UniversalReward::Panel() {
  if (m_Panel) return m_Panel.get();
  engine::SceneObject* canvas = engine::content.New("Canvas_UniversalReward");
  m_Panel = canvas ? canvas->GetInChildren<UniversalRewardPanel>() : nullptr;
  if (m_Panel) canvas->Persist();
  return m_Panel.get();
}

engine::Task<void> UniversalReward::Present() {
  struct Process {  // however it ends, another one may begin
    ~Process() { m_ProccessIsActive = s_OnShow = false; }
  } process;
  while (!s_Waiting.Items.empty()) {
    UniversalRewardPanel* panel = Panel();
    if (!panel) co_return;  // nothing is lost: it stays saved
    std::rotate(s_Waiting.Items.begin(), s_Waiting.Items.begin() + 1, s_Waiting.Items.end());
    s_OnShow = true;
    Save();
    BaseRewardData* shown = s_Waiting.Items.back().get();
    panel->Show(*shown, s_Waiting.Items.size() - 1);
    panel->Open();
    co_await engine::Until([] { return !m_Panel || !m_Panel->IsBusy; });
    if (!m_Panel) co_return;
    bool taken = shown->Use();
    s_OnShow = false;
    if (!taken) {  // comes again in a scene that can give it
      m_Panel->Close();
      co_return;
    }
    s_Waiting.Items.pop_back();
    OnGiveOutReward();
    Save();
  }
  if (m_Panel) m_Panel->Close();
}

void UniversalReward::Forget() {
  if (m_Panel) engine::world.Destroy(&m_Panel->Object().Root());
  m_Panel = nullptr;
  s_Waiting.Items.clear();
  s_OnShow = m_ProccessIsActive = false;
  s_Store = nullptr;
}

// ---- The screen ----

void UniversalRewardPanel::Show(BaseRewardData& data, size_t following) {
  const std::string& key = data.TitleViewLocalizationKey;
  m_TextTitle->Show(!key.empty() && engine::localization.Has(key) ? Translate(key) : m_DefaultTitle.ToString());
  RewardLook look = data.Look();
  m_TextName->Show(look.Name);
  m_TextAmount->Show(look.Amount);
  m_TextAmount->Object().SetActive(!look.Amount.empty());
  bool picture = !look.Icon.Picture.empty();
  m_ImageIcon->Object().SetActive(picture);
  m_TextGlyph->Object().SetActive(!picture);
  if (look.Icon.Picture.starts_with("cars/")) look.Icon.Picture.replace(0, 4, "car photos");
  if (picture) m_ImageIcon->Show(look.Icon.Picture);
  m_TextGlyph->Show(look.Icon.Glyph.empty() ? "" : "<icon=" + look.Icon.Glyph + ">");
  m_TextGlyph->SetColor(look.Icon.Color);
  m_Legendary->SetActive(data.Rarity() == UniversalRewardRarity::Legendary);
  m_TextFollowing->Object().SetActive(following > 0);
  m_TextFollowing->ShowTerm("reward_following", following);
  IsBusy = true;
}
void UniversalRewardPanel::Use() { IsBusy = false; }

void UniversalRewardRestorer::OnStart() { Restore().Detach(); }
engine::Task<void> UniversalRewardRestorer::Restore() {
  co_await engine::Delay(double(_restoreDelay));
  UniversalReward::TryRestoredDatasFromSave();
}

}  // namespace Drav::UI::Common::Rewards
