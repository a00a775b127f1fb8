/*
 * Declares the controller that keeps single and multi quests in two lists, and the tables of
 * listeners subscribed to one quest. An update reaches those listeners with the QuestUpdateResult
 * that an instance's PerformMessage makes; a creation or removal arrives with a
 * QuestLifecycleType. Tables and lookups go by the quest's id, so a system can subscribe before
 * its quest exists, and the subscription isn't tied to one instance. The instances keep a plain
 * pointer to the controller from Init on and use it to find their configs and each other, so it
 * must outlive their use.
 */
#pragma once
// The quest engine of a scene. It owns the quests that the player took, hands every message to them, tells what
// changed, pays rewards and keeps all of it in the save. Systems create quests under a source of their own and find
// them by it.
//
//   if (auto* quests = EntryPoint::Get<QuestController>()) quests->SendMessage({QuestMessageType::RepairCar, 1});
#include "app/entry_point.h"
#include "data/saved_document.h"
#include "quests/quest_instance.h"

namespace Kelto::QuestSystem {

enum class QuestLifecycleType : int32_t { Created, Removed };

// The panel that shows the reward of a finished quest. Payments and notices wait while it is shown.
struct ICompletionPanel {
  virtual ~ICompletionPanel() = default;
  virtual bool IsShown() const = 0;

  // The panel is looked up once, at the call, and the same one is then tested until it closes. A
  // scene without a panel counts as closed, so a waiter isn't held up there; a panel that appears
  // after the call isn't noticed by that wait.
  static auto Closed() {
    engine::Ref<ICompletionPanel> panel = engine::world.FindFirst<ICompletionPanel>();
    return engine::Until([panel] { return !panel || !panel->IsShown(); });
  }
};

// A reward that the player has claimed and not got yet. It is saved together with the claim, so that it can't get lost
// between them.
struct UnpaidReward {
  CLASS(UnpaidReward, void)
 public:
  QuestRewardType Type{};
  int32_t Amount = 0;
  bool AsUniversal = false;
};

// The listeners for single quests, by their ids. The last one to subscribe is called first; a subscription ends with
// its component.
template <class... A> class QuestSubscribers {
 public:
  // The same owner and method count once per quest: a second Add changes neither the number of
  // calls nor the place in the order. A null quest, an empty id or a null owner is ignored
  // silently.
  template <class C> void Add(const QuestConfig* quest, C* owner, void (C::*method)(A...)) {
    if (!quest || quest->UniqueID().empty() || !owner) return;
    auto& list = m_ByQuest[quest->UniqueID()];
    Key key = KeyOf(method);
    for (const Entry& entry : list)
      if (entry.Owner == owner && entry.Method == key) return;
    // The function holds the plain owner pointer, so it may run only after Owner has been tested;
    // Call does that right before each call.
    list.push_back({owner, key, [owner, method](A... arguments) { (owner->*method)(arguments...); }});
  }
  // Finds the entry by owner and method, so both must be the ones given to Add. The last entry
  // takes the map's key with it, so no empty list stays behind.
  template <class C> void Remove(const QuestConfig* quest, C* owner, void (C::*method)(A...)) {
    auto found = quest ? m_ByQuest.find(quest->UniqueID()) : m_ByQuest.end();
    if (found == m_ByQuest.end()) return;
    Key key = KeyOf(method);
    std::erase_if(found->second, [&](const Entry& entry) { return entry.Owner == owner && entry.Method == key; });
    if (found->second.empty()) m_ByQuest.erase(found);
  }
  // Entries of vanished owners are dropped here, since Add and Remove don't look for them. Because
  // the loop runs over a copy, a listener that subscribes during the call waits for the next one,
  // and one that is removed during it is still called this time.
  void Call(const std::string& questId, A... arguments) {
    auto found = m_ByQuest.find(questId);
    if (found == m_ByQuest.end()) return;
    std::erase_if(found->second, [](const Entry& entry) { return !entry.Owner; });
    std::vector<Entry> present = found->second;  // a copy: listeners may subscribe and unsubscribe
    if (present.empty()) m_ByQuest.erase(found);
    // The condition lowers i before the body runs, so with three entries it takes 2, 1, 0 and the
    // unsigned index doesn't wrap inside the loop. Owner is tested again because an earlier
    // listener may have destroyed the component of a later one.
    for (size_t i = present.size(); i-- > 0;)
      if (present[i].Owner) present[i].Function(arguments...);
  }

 private:
  using Key = std::array<unsigned char, 16>;
  struct Entry {
    engine::Ref<engine::Component> Owner;
    Key Method;
    std::function<void(A...)> Function;
  };
  // Method pointers of different classes have different types and can't be compared directly, so
  // their bytes serve as the key. The zero fill gives the unused tail a fixed value; without it
  // equal methods could yield different keys.
  template <class M> static Key KeyOf(M method) {
    Key key{};
    std::memcpy(key.data(), &method, std::min(sizeof method, sizeof key));
    return key;
  }
  std::map<std::string, std::vector<Entry>> m_ByQuest;
};

struct QuestUpdateEventStorage {
  QuestSubscribers<QuestInstance&, const QuestUpdateResult&> _updateSubscribers;
  QuestSubscribers<QuestInstance&, QuestLifecycleType> _lifecycleSubscribers;
};

class QuestController : public engine::Component, public Drav::IInitializable {
  CLASS(QuestController, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "QUESTS_SAVES";
  struct Data {
    CLASS(Data, void)
   public:
    std::vector<SavedQuest> singleQuests;
    std::vector<SavedMultiQuest> multiQuests;
    std::optional<std::vector<UnpaidReward>> unpaid;
  };

  engine::Event<> OnInitialized, OnEndSaving;
  engine::Event<QuestInstance&> OnQuestUpdate, OnQuestUpdateStatus, OnQuestUpdateValue;  // also of quests inside others
  engine::Event<QuestInstance&> OnCreateQuest, OnRemoveQuest;
  engine::Event<const std::set<QuestMessageType>&> OnUpdateUsedMessageTypes;

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  QuestAdditionalDataConfig* AdditionalData() const { return _additionalDataConfig.get(); }

  void SendMessage(const QuestMessage& message);  // dropped when no active quest listens to its type
  const std::set<QuestMessageType>& UsedMessageTypes() const { return _usedMessageTypes; }
  bool HasUsedMessageType(QuestMessageType type) const { return _usedMessageTypes.contains(type); }

  // These return none after a refusal, which is logged.
  std::shared_ptr<SingleQuestInstance> CreateQuest(SingleQuestConfig* config, const std::string& source, bool needSave);
  std::shared_ptr<MultiQuestInstance> CreateQuest(MultiQuestConfig* config, const std::string& source, bool needSave);
  bool CreateQuest(QuestConfig* config, const std::string& source, bool needSave);
  void RemoveSingleQuest(SingleQuestConfig* config, bool needSave);
  void RemoveMultiQuest(MultiQuestConfig* config, bool needSave);
  void RemoveQuest(QuestConfig* config, bool needSave);
  void RemoveAllQuestsBySource(const std::string& source);
  void EndQuest(QuestInstance& instance);  // claims its reward, removes it, and then tells the listeners

  QuestConfig* FindQuestConfig(const std::string& uniqueID) const;
  SingleQuestConfig* FindSingleQuestConfig(const std::string& uniqueID) const;
  MultiQuestConfig* FindMultiQuestConfig(const std::string& uniqueID) const;
  // The pointer doesn't own the quest. The lists hold it by shared_ptr, so don't keep the pointer
  // past a removal.
  SingleQuestInstance* FindSingleQuestInstance(const std::string& uniqueID) const;
  SingleQuestInstance* FindSingleQuestInstance(const QuestConfig* config) const {
    return config ? FindSingleQuestInstance(config->UniqueID()) : nullptr;
  }
  MultiQuestInstance* FindMultiQuestInstance(const std::string& uniqueID) const;
  MultiQuestInstance* FindMultiQuestInstance(const QuestConfig* config) const {
    return config ? FindMultiQuestInstance(config->UniqueID()) : nullptr;
  }
  // Searches the quests inside others, too, and then returns their owner.
  QuestInstance* FindAnyQuestInstance(const std::string& uniqueID, MultiQuestInstance** ownerMulti = nullptr) const;
  QuestInstance* FindAnyQuestInstance(const QuestConfig* config, MultiQuestInstance** ownerMulti = nullptr) const {
    return FindAnyQuestInstance(config ? config->UniqueID() : std::string(), ownerMulti);
  }
  // Shared pointers keep the found quests alive while the caller removes them from the lists.
  std::vector<std::shared_ptr<QuestInstance>> FindAllQuestsBySource(const std::string& source) const;
  QuestInstance* FindQuestWithHighestPriority(bool onlyActive, bool onlyVisibleInHUD) const;

  template <class C>
  void SubscribeQuestUpdate(const QuestConfig* quest, C* owner,
                            void (C::*method)(QuestInstance&, const QuestUpdateResult&)) {
    _questUpdateEventStorage._updateSubscribers.Add(quest, owner, method);
  }
  template <class C>
  void UnsubscribeQuestUpdate(const QuestConfig* quest, C* owner,
                              void (C::*method)(QuestInstance&, const QuestUpdateResult&)) {
    _questUpdateEventStorage._updateSubscribers.Remove(quest, owner, method);
  }
  template <class C>
  void SubscribeQuestLifecycle(const QuestConfig* quest, C* owner,
                               void (C::*method)(QuestInstance&, QuestLifecycleType)) {
    _questUpdateEventStorage._lifecycleSubscribers.Add(quest, owner, method);
  }
  template <class C>
  void UnsubscribeQuestLifecycle(const QuestConfig* quest, C* owner,
                                 void (C::*method)(QuestInstance&, QuestLifecycleType)) {
    _questUpdateEventStorage._lifecycleSubscribers.Remove(quest, owner, method);
  }

  // Takes configs of steps inside a multi quest as well, because the lookup searches those, too.
  bool CanClaimReward(const QuestConfig* config, bool* isClaimed = nullptr) const {
    return CanClaimReward(FindAnyQuestInstance(config), isClaimed);
  }
  bool CanClaimReward(const QuestInstance* instance, bool* isClaimed = nullptr) const;
  bool TryClaimReward(QuestInstance* instance, bool claimSubRewards, bool asUniversal = false);
  bool TryClaimReward(const QuestConfig* config, bool claimSubRewards) {
    return TryClaimReward(FindAnyQuestInstance(config), claimSubRewards);
  }
  bool TryAutoClaimRewardIfNeeded(QuestInstance* instance);

  void SaveData();
  void LoadData();

 protected:
  void OnDestroy() override { SaveWhatWaits(); }

 private:
  template <class List> void Deliver(List& quests, const QuestMessage& message);
  template <class Instance, class Config>
  std::shared_ptr<Instance> Create(std::vector<std::shared_ptr<Instance>>& quests, Config* config,
                                   const std::string& source, bool needSave, const char* kind);
  template <class Instance>
  void Remove(std::vector<std::shared_ptr<Instance>>& quests, const QuestConfig& config, bool needSave);
  template <class Instance> void InitLoaded(std::vector<std::shared_ptr<Instance>>& quests);
  void TrySendUpdateEvents(QuestInstance& instance, const QuestUpdateResult& result);
  void SendLifecycle(QuestInstance& instance, QuestLifecycleType type);
  void UpdateUsedMessageTypes();
  engine::Task<void> PayOnceShown();
  void SaveWhatWaits();

  engine::Ref<ListSingleQuestConfigs> _allSingleQuestConfigs;
  engine::Ref<ListMultiQuestConfigs> _allMultiQuestConfigs;
  engine::Ref<QuestAdditionalDataConfig> _additionalDataConfig;
  std::vector<std::shared_ptr<SingleQuestInstance>> _singleQuestsInstance;
  std::vector<std::shared_ptr<MultiQuestInstance>> _multiQuestsInstance;
  // Must be rebuilt when a quest or a step changes its status: instances add their type only while
  // active, and SendMessage drops types that aren't in use, so a stale set would starve a step
  // that has just opened.
  std::set<QuestMessageType> _usedMessageTypes;
  QuestUpdateEventStorage _questUpdateEventStorage;
  std::vector<UnpaidReward> _unpaid;
  Drav::Data::SavedDocument<Data> _document{SAVE_KEY, "Quest Saves"};
  // Goes with QuestInstance::_number, which this class reaches as a friend. SaveTo doesn't write
  // that number, so it holds for one run.
  uint64_t _lastNumber = 0;
  bool _needSave = false, _isInitialized = false;
};

}  // namespace Kelto::QuestSystem

namespace Drav {
using Kelto::QuestSystem::QuestController;
using Kelto::QuestSystem::QuestMessage;
using Kelto::QuestSystem::QuestMessageType;
}  // namespace Drav
