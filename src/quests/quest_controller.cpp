/*
 * Runs the player's quests: restores them from the save, passes messages to them, tells listeners
 * what changed, and pays rewards. A message goes from SendMessage through Deliver to the quests,
 * whose results lead to automatic claims, events and the end of quests that finish on completion.
 * A claim puts the reward into _unpaid, which is saved with the quests, and PayOnceShown pays it
 * in a later frame. Both lists stay sorted by _number, and UpdateUsedMessageTypes must follow
 * changes of lists or status, since SendMessage drops types outside that set.
 */
#include "quests/quest_controller.h"

#include <algorithm>

#include "data/player_data.h"
#include "economy/universal_reward.h"

namespace Kelto::QuestSystem {

using engine::LogError;

DESCRIBE(QuestController) {
  FIELD(_allSingleQuestConfigs).Optional();
  FIELD(_allMultiQuestConfigs).Optional();
  FIELD(_additionalDataConfig).Optional();
  d.Order(-20);  // the other quest managers wait for it
}
// The short names are the keys in the save, so a changed name no longer finds what players have
// stored under the old one.
DESCRIBE_AS(QuestController::Data, "QuestSaves") {
  FIELD(singleQuests).As("sQ");
  FIELD(multiQuests).As("mQ");
  FIELD(unpaid).As("uR");
}
DESCRIBE(UnpaidReward) {
  FIELD(Type).As("t");
  FIELD(Amount).As("a");
  FIELD(AsUniversal).As("u");
}

void QuestController::Initialize() {
  _isInitialized = true;
  // The lists are filled before LoadData, because the lookups of configs by id search them and
  // loaded quests get this controller in Init.
  if (_allSingleQuestConfigs) _allSingleQuestConfigs->FillIfEmpty();
  if (_allMultiQuestConfigs) _allMultiQuestConfigs->FillIfEmpty();
  LoadData();
  Drav::GameData::OnFlush.Add(this, &QuestController::SaveWhatWaits);
  OnInitialized();
}

template <class Instance> void QuestController::InitLoaded(std::vector<std::shared_ptr<Instance>>& quests) {
  std::erase_if(quests, [this](const auto& quest) {
    if (quest->Init(*this)) return false;
    LogError("Error Init Quest!!! ID: {}", quest->UniqueID());
    return true;
  });
  // Numbers are given in list order, so the list is sorted as Deliver's binary search needs it.
  // With _lastNumber at 4, two remaining quests get 5 and 6. Create keeps the order by appending
  // with the next number.
  for (const auto& quest : quests) quest->_number = ++_lastNumber;
}

void QuestController::LoadData() {
  Data data;
  // If nothing can be loaded, the quests and the unpaid rewards stay as they are.
  if (!_document.Load(data)) return;
  _singleQuestsInstance.clear();
  _multiQuestsInstance.clear();
  for (const SavedQuest& quest : data.singleQuests)
    _singleQuestsInstance.push_back(std::make_shared<SingleQuestInstance>(quest));
  for (const SavedMultiQuest& quest : data.multiQuests)
    _multiQuestsInstance.push_back(std::make_shared<MultiQuestInstance>(quest));
  // These rewards were claimed, but the scene or the program ended before they were paid.
  _unpaid = data.unpaid.value_or(std::vector<UnpaidReward>());
  // Payment waits at least until the next frame, so the quests below are ready before the money
  // can advance them. _unpaid has to be set before the SaveData below, or that save would drop the
  // debts.
  PayOnceShown().Detach();
  InitLoaded(_singleQuestsInstance);
  InitLoaded(_multiQuestsInstance);
  SaveData();  // drops quests from the save that content no longer has

  // Listeners are told about loaded quests as if both value and status had just changed, so they
  // can show the present state without a loading case of their own.
  const QuestUpdateResult everything{.hasValueChange = true, .hasStatusChange = true};
  // The loops run over copies, because a handler may create or remove quests and so change the
  // lists. The copied pointers also keep removed quests alive until their turn.
  for (const auto& quest : std::vector(_singleQuestsInstance)) TrySendUpdateEvents(*quest, everything);
  for (const auto& quest : std::vector(_multiQuestsInstance)) {
    TrySendUpdateEvents(*quest, everything);
    for (const auto& part : quest->SingleQuests()) TrySendUpdateEvents(*part, everything);
  }
  // Still needed when no quest was loaded, because the loops above then send no events that would
  // refresh the set.
  UpdateUsedMessageTypes();
}

// Saves the quests into memory; the store writes the file soon after. It isn't written here, because a payment may be
// under way. The file would then hold the money, but not yet that it was paid, and the player would get it twice.
void QuestController::SaveData() {
  Data data;
  for (const auto& quest : _singleQuestsInstance)
    if (!quest->IsNull()) data.singleQuests.push_back(quest->Save());
  for (const auto& quest : _multiQuestsInstance)
    if (!quest->IsNull()) data.multiQuests.push_back(quest->Save());
  if (!_unpaid.empty()) data.unpaid = _unpaid;
  // A failed save leaves _needSave as it was, so a change that was waiting is tried again at the
  // next flush.
  if (_document.Save(data)) _needSave = false;
  OnEndSaving();
}

// Catches changes that weren't saved at once: new counts without a new status, and quests created
// or removed with needSave off. Ten counted steps between two flushes thus cost one save instead
// of ten.
void QuestController::SaveWhatWaits() {
  if (_needSave) SaveData();
}

void QuestController::SendMessage(const QuestMessage& message) {
  // Most of the work is avoided here: a type that no quest listens for never reaches the lists.
  if (message.type == QuestMessageType::None || !HasUsedMessageType(message.type)) return;
  QuestMessage copy = message;  // a copy, because the sender may be destroyed before the last quest has the message
  Deliver(_singleQuestsInstance, copy);
  Deliver(_multiQuestsInstance, copy);
}

// Delivers a message to all quests. Handlers may create and remove quests meanwhile. The quests' numbers rise along the
// list, so the loop always finds the next one.
template <class List> void QuestController::Deliver(List& quests, const QuestMessage& message) {
  bool statusChanged = false;
  auto after = [&](uint64_t number) {
    return std::ranges::upper_bound(quests, number, {}, [](const auto& quest) { return quest->_number; });
  };
  uint64_t last = 0;
  // The place is searched anew in each round, as handlers may invalidate iterators. With quests 3,
  // 5 and 8, if handling 3 removes 5, the search after 3 finds 8. A quest created meanwhile has a
  // higher number, so if it joins this list it gets this message too.
  for (auto next = after(last); next != quests.end(); next = after(last)) {
    // The copied pointer keeps the quest alive if a handler removes it from the list.
    auto quest = *next;
    last = quest->_number;
    QuestUpdateResult result = quest->PerformMessage(message);
    if (result.hasValueChange || result.hasStatusChange) {
      // Claiming comes before the events below, so listeners to this change already see an
      // automatic reward as claimed.
      TryAutoClaimRewardIfNeeded(quest.get());
      _needSave = true;
      statusChanged |= result.hasStatusChange;
    }
    TrySendUpdateEvents(*quest, result);
    // Checked even if this message changed nothing, so a quest that was already completed ends
    // here too. It comes after the events, so listeners hear of the completion before the removal.
    if (quest->EndsWhenCompleted && quest->IsCompleted()) EndQuest(*quest);
  }
  // One save covers the status changes of the whole list. Changed values alone wait for
  // SaveWhatWaits.
  if (statusChanged) SaveData();
}

// Calls listeners from the special to the general: status, value, any update, then those
// subscribed to this quest's id. Changed parts of a multi quest follow by recursion, even if the
// whole has no change of its own.
void QuestController::TrySendUpdateEvents(QuestInstance& instance, const QuestUpdateResult& result) {
  // Handlers may remove the quest, and this pointer keeps it valid until the last call.
  auto alive = instance.shared_from_this();
  if (result.hasStatusChange) {
    OnQuestUpdateStatus(instance);
    UpdateUsedMessageTypes();
  }
  if (result.hasStatusChange || result.hasValueChange) {
    if (result.hasValueChange) OnQuestUpdateValue(instance);
    OnQuestUpdate(instance);
    _questUpdateEventStorage._updateSubscribers.Call(instance.UniqueID(), instance, result);
  }
  for (const QuestSubResult& part : result.subResults) TrySendUpdateEvents(*part.Instance, part.Result);
}

void QuestController::UpdateUsedMessageTypes() {
  std::set<QuestMessageType> used;
  for (const auto& quest : _singleQuestsInstance) quest->AddSupportedMessageTypes(used);
  for (const auto& quest : _multiQuestsInstance) quest->AddSupportedMessageTypes(used);
  // The set is built afresh each time, but listeners are told only if it differs from the last
  // one.
  if (used == _usedMessageTypes) return;
  _usedMessageTypes = std::move(used);
  OnUpdateUsedMessageTypes(_usedMessageTypes);
}

void QuestController::SendLifecycle(QuestInstance& instance, QuestLifecycleType type) {
  _questUpdateEventStorage._lifecycleSubscribers.Call(instance.UniqueID(), instance, type);
  // Parts of a multi quest aren't in the controller's lists, so subscribers to their ids learn of
  // creation and removal through the owner.
  if (auto* multi = dynamic_cast<MultiQuestInstance*>(&instance))
    for (const auto& part : multi->SingleQuests())
      _questUpdateEventStorage._lifecycleSubscribers.Call(part->UniqueID(), *part, type);
}

template <class Instance, class Config>
std::shared_ptr<Instance> QuestController::Create(std::vector<std::shared_ptr<Instance>>& quests, Config* config,
                                                  const std::string& source, bool needSave, const char* kind) {
  // An id can be present once per list. A second request is refused and the running quest keeps
  // its progress.
  for (const auto& known : quests) {
    if (known->UniqueID() != config->UniqueID()) continue;
    LogError("Error Create {} Quest!!! Quest Already Created!!! ID: {}", kind, config->UniqueID());
    return nullptr;
  }
  auto quest = std::make_shared<Instance>(*config, source, true);
  if (!quest->Init(*this)) {
    LogError("Error Create {} Quest!!! Failed Inited!!! ID: {}", kind, config->UniqueID());
    return nullptr;
  }
  // The quest joins the list before the events, so handlers can already find it by id.
  quest->_number = ++_lastNumber;
  quests.push_back(quest);
  // Set even if the caller wants no save now, so the quest is written at the next flush at the
  // latest.
  _needSave = true;
  OnCreateQuest(*quest);
  SendLifecycle(*quest, QuestLifecycleType::Created);
  UpdateUsedMessageTypes();
  if (needSave) SaveData();
  return quest;
}

std::shared_ptr<SingleQuestInstance> QuestController::CreateQuest(SingleQuestConfig* config, const std::string& source,
                                                                  bool needSave) {
  if (!config) {
    LogError("Error Create Single Quest!!! Config is Null!!!");
    return nullptr;
  }
  // A part makes progress inside its owner's instance, so it can't also run as a quest of its own.
  if (config->IsPartOfMulti()) {
    LogError("Error Create Single Quest!!! Quest is Part Of Multi!!! ID: {}", config->UniqueID());
    return nullptr;
  }
  return Create(_singleQuestsInstance, config, source, needSave, "Single");
}
std::shared_ptr<MultiQuestInstance> QuestController::CreateQuest(MultiQuestConfig* config, const std::string& source,
                                                                 bool needSave) {
  if (!config) {
    LogError("Error Create Multi Quest!!! Config is Null!!!");
    return nullptr;
  }
  return Create(_multiQuestsInstance, config, source, needSave, "Multi");
}
bool QuestController::CreateQuest(QuestConfig* config, const std::string& source, bool needSave) {
  if (!config) {
    LogError("Error Create Quest!!! Config is Null!!!");
    return false;
  }
  switch (config->Type()) {
    case QuestType::Single: return CreateQuest(dynamic_cast<SingleQuestConfig*>(config), source, needSave) != nullptr;
    case QuestType::Multi: return CreateQuest(dynamic_cast<MultiQuestConfig*>(config), source, needSave) != nullptr;
  }
  return false;
}

template <class Instance>
void QuestController::Remove(std::vector<std::shared_ptr<Instance>>& quests, const QuestConfig& config, bool needSave) {
  auto found = std::ranges::find_if(quests, [&](const auto& quest) { return quest->UniqueID() == config.UniqueID(); });
  if (found == quests.end()) return;
  // The list may hold the last pointer to the quest. This copy keeps it alive for the handlers
  // below, which no longer find it in the list.
  auto quest = *found;
  quests.erase(found);
  _needSave = true;
  OnRemoveQuest(*quest);
  SendLifecycle(*quest, QuestLifecycleType::Removed);
  UpdateUsedMessageTypes();
  if (needSave) SaveData();
}

void QuestController::RemoveSingleQuest(SingleQuestConfig* config, bool needSave) {
  if (!config) return LogError("Error Remove Single Quest!!! Config is Null!!!");
  if (config->IsPartOfMulti())
    return LogError("Error Remove Single Quest!!! Quest Is Part Of Multi!!! ID: {}", config->UniqueID());
  Remove(_singleQuestsInstance, *config, needSave);
}
void QuestController::RemoveMultiQuest(MultiQuestConfig* config, bool needSave) {
  if (!config) return LogError("Error Remove Multi Quest!!! Config is Null!!!");
  Remove(_multiQuestsInstance, *config, needSave);
}
void QuestController::RemoveQuest(QuestConfig* config, bool needSave) {
  if (!config) return LogError("Error Remove Quest!!! Config is Null!!!");
  switch (config->Type()) {
    case QuestType::Single: return RemoveSingleQuest(dynamic_cast<SingleQuestConfig*>(config), needSave);
    case QuestType::Multi: return RemoveMultiQuest(dynamic_cast<MultiQuestConfig*>(config), needSave);
  }
}
// Claims before removing, because the reward is read from the instance. The debt then lies in
// _unpaid and no longer depends on the quest.
void QuestController::EndQuest(QuestInstance& instance) {
  auto alive = instance.shared_from_this();
  TryClaimReward(&instance, true);
  RemoveQuest(instance.Config(), true);
}
void QuestController::RemoveAllQuestsBySource(const std::string& source) {
  // Works on the separate vector that the search returns, since RemoveQuest changes the lists. An
  // empty source finds nothing, so it removes nothing.
  for (const auto& quest : FindAllQuestsBySource(source)) RemoveQuest(quest->Config(), true);
}

SingleQuestConfig* QuestController::FindSingleQuestConfig(const std::string& uniqueID) const {
  return uniqueID.empty() || !_allSingleQuestConfigs ? nullptr : _allSingleQuestConfigs->Find(uniqueID);
}
MultiQuestConfig* QuestController::FindMultiQuestConfig(const std::string& uniqueID) const {
  return uniqueID.empty() || !_allMultiQuestConfigs ? nullptr : _allMultiQuestConfigs->Find(uniqueID);
}
QuestConfig* QuestController::FindQuestConfig(const std::string& uniqueID) const {
  if (QuestConfig* single = FindSingleQuestConfig(uniqueID)) return single;
  return FindMultiQuestConfig(uniqueID);
}

template <class Instance>
static Instance* FindById(const std::vector<std::shared_ptr<Instance>>& quests, const std::string& uniqueID) {
  if (!uniqueID.empty())
    for (const auto& quest : quests)
      if (quest->UniqueID() == uniqueID) return quest.get();
  return nullptr;
}
SingleQuestInstance* QuestController::FindSingleQuestInstance(const std::string& uniqueID) const {
  return FindById(_singleQuestsInstance, uniqueID);
}
MultiQuestInstance* QuestController::FindMultiQuestInstance(const std::string& uniqueID) const {
  return FindById(_multiQuestsInstance, uniqueID);
}
// Whole quests are preferred to parts with the same id. ownerMulti is set only if the result is a
// part, and is null otherwise. The pointers don't own the quests, so they mustn't be kept beyond a
// removal.
QuestInstance* QuestController::FindAnyQuestInstance(const std::string& uniqueID,
                                                     MultiQuestInstance** ownerMulti) const {
  if (ownerMulti) *ownerMulti = nullptr;
  if (QuestInstance* single = FindSingleQuestInstance(uniqueID)) return single;
  if (QuestInstance* multi = FindMultiQuestInstance(uniqueID)) return multi;
  for (const auto& multi : _multiQuestsInstance) {
    SingleQuestInstance* part = FindById(multi->SingleQuests(), uniqueID);
    if (!part) continue;
    if (ownerMulti) *ownerMulti = multi.get();
    return part;
  }
  return nullptr;
}

std::vector<std::shared_ptr<QuestInstance>> QuestController::FindAllQuestsBySource(const std::string& source) const {
  std::vector<std::shared_ptr<QuestInstance>> found;
  if (source.empty()) return found;
  for (const auto& quest : _singleQuestsInstance)
    if (quest->Source() == source) found.push_back(quest);
  for (const auto& quest : _multiQuestsInstance)
    if (quest->Source() == source) found.push_back(quest);
  return found;
}

QuestInstance* QuestController::FindQuestWithHighestPriority(bool onlyActive, bool onlyVisibleInHUD) const {
  QuestInstance* best = nullptr;
  auto consider = [&](QuestInstance& quest) {
    const QuestConfig* config = quest.Config();
    // Quests without a config are left out here, so best can be asked for its priority below.
    if (!config || (onlyActive && quest.Status() != QuestStatus::Active)) return;
    if (onlyVisibleInHUD && !config->IsVisibleInHUD()) return;
    if (!best || config->Priority() > best->Config()->Priority()) best = &quest;
  };
  // The first of equal quests wins, and one with steps wins against a single one.
  for (const auto& quest : _multiQuestsInstance) consider(*quest);
  for (const auto& quest : _singleQuestsInstance) consider(*quest);
  return best;
}

bool QuestController::CanClaimReward(const QuestInstance* instance, bool* isClaimed) const {
  if (isClaimed) *isClaimed = instance && instance->IsRewardClaimed();
  return instance && instance->CanClaimReward();
}

// A multi quest that claims automatically takes the rewards of its parts along. The loop then
// gives parts with their own automatic claim a chance, even while the whole isn't finished.
bool QuestController::TryAutoClaimRewardIfNeeded(QuestInstance* instance) {
  if (!instance) return false;
  bool claimed = false;
  if (instance->CanClaimReward() && instance->Config()->AutoClaimReward()) claimed = TryClaimReward(instance, true);
  if (auto* multi = dynamic_cast<MultiQuestInstance*>(instance))
    for (const auto& part : multi->SingleQuests()) claimed |= TryAutoClaimRewardIfNeeded(part.get());
  return claimed;
}

// Parts are claimed before the whole, and also when the whole can't be claimed yet. Two parts of
// 100 and a whole of 500 are listed as 100, 100, 500. The result speaks of the whole only: it is
// false if just a part was claimed.
bool QuestController::TryClaimReward(QuestInstance* instance, bool claimSubRewards, bool asUniversal) {
  if (!instance) return false;
  auto alive = instance->shared_from_this();
  if (auto* multi = dynamic_cast<MultiQuestInstance*>(instance); multi && claimSubRewards)
    for (const auto& part : multi->SingleQuests()) TryClaimReward(part.get(), true, asUniversal);
  if (!instance->CanClaimReward()) return false;
  instance->MarkRewardClaimed();
  // The amount is fixed at the claim, with the privileges of that moment. The mark and the debt
  // are both set before listeners run, so a save made by a handler holds them together.
  if (const QuestConfig* config = instance->Config())
    _unpaid.push_back({config->RewardType(), config->GetFinalReward(), asUniversal || config->ClaimAsUniversal()});
  TrySendUpdateEvents(*instance, {.hasStatusChange = true});
  PayOnceShown().Detach();
  // Stores the debt before it is paid, so that LoadData can resume the payment if the program ends
  // first.
  SaveData();
  return true;
}

static void Pay(const UnpaidReward& reward) {
  if (reward.AsUniversal && reward.Type == QuestRewardType::Soft)
    Drav::UniversalReward::ShowAddMoney(reward.Amount);
  else if (reward.AsUniversal)
    Drav::UniversalReward::ShowAddCrystals(reward.Amount);
  else if (reward.Type == QuestRewardType::Soft)
    Drav::PlayerData::Money().Add(reward.Amount, true);
  else if (reward.Type == QuestRewardType::Hard)
    Drav::PlayerData::Crystals().Add(reward.Amount, true);
  else
    LogError("Hasnt Reward");
}

engine::Task<void> QuestController::PayOnceShown() {
  // By the next frame the claim that started this round has finished its events and its save. Each
  // claim starts a round: of two claims in one frame, the first round can pay both rewards, and
  // the second then finds none due.
  co_await engine::NextFrame();
  co_await ICompletionPanel::Closed();
  // The paid money may finish more quests, which save everything. So the reward leaves the list of unpaid ones before
  // it is paid. Rewards of those quests wait for the next round.
  for (size_t due = _unpaid.size(); due > 0 && !_unpaid.empty(); --due) {
    // Copied, because the erase below destroys the entry.
    const UnpaidReward reward = _unpaid.front();
    _unpaid.erase(_unpaid.begin());
    Pay(reward);
    SaveData();
    // SaveData has already put the shortened list into memory, so the file gets the money and the
    // settled debt together.
    if (due == 1) Drav::GameData::Current().ForceSave();  // no other payment is running now
  }
}

}  // namespace Kelto::QuestSystem
