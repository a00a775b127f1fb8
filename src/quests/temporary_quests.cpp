#include "quests/temporary_quests.h"

#include "foundation/clock.h"

namespace Kelto::QuestSystem {

using engine::LogInfo;

DESCRIBE(TemporaryQuestsConfig) { FIELDS(_uniqueID, _multiQuest, _autoTimeInterval); }
DESCRIBE(ListTemporaryQuestsConfigs) { FIELD(_objects); }
DESCRIBE(TemporaryQuestController) { FIELD(_allTemporaryQuestsConfings); }
DESCRIBE_AS(TemporaryQuestController::TemporaryQuestsData, "TemporaryQuestsData") {
  FIELD(uniqueID).As("id");
  FIELD(createdTime).As("cT");
}
DESCRIBE_AS(TemporaryQuestController::Data, "TemporaryQuestSaves") { FIELD(datas).As("ds"); }

void TemporaryQuestController::Initialize() {
  _isInitialized = false;
  InitializeAsync().Detach();
}

engine::Task<void> TemporaryQuestController::InitializeAsync() {
  _controller = co_await Drav::Ready<QuestController>();
  // Waits in real time, because scenes wait for this also while the game is paused.
  co_await engine::Delay(0.1, engine::Clock::Real);
  _allTemporaryQuestsConfings->FillIfEmpty();
  _isInitialized = true;
  LoadData();
  OnInitialized();
  co_await engine::Delay(0.1);
  TryCreateTemporaryQuests();
}

static std::string SavedText() {
  return Drav::GameData::HasCurrent() ? Drav::GameData::Current().GetString(TemporaryQuestController::SAVE_KEY, "")
                                      : "";
}
void TemporaryQuestController::LoadData() {
  LogInfo("[TemporaryQuestController] Load: {}", SavedText());
  Data data;
  if (!_document.Load(data)) return;
  _temporaryQuestsDatas = std::move(data.datas);
  CheckValidTemporaryQuestsDatas();
  UpdateTimeDatas();
}
void TemporaryQuestController::SaveData() {
  if (!_isInitialized) return engine::LogError("Error Save - Temporary Quests Saves!!! Is not Inited!!!");
  if (_document.Save({_temporaryQuestsDatas})) LogInfo("[TemporaryQuestController] Save: {}", SavedText());
}

TemporaryQuestsConfig* TemporaryQuestController::FindConfig(const std::string& uniqueID) const {
  return uniqueID.empty() ? nullptr : _allTemporaryQuestsConfings->Find(uniqueID);
}
const TemporaryQuestController::TemporaryQuestsData* TemporaryQuestController::FindTemporaryData(
    const std::string& uniqueID) const {
  if (!uniqueID.empty())
    for (const TemporaryQuestsData& data : _temporaryQuestsDatas)
      if (data.uniqueID == uniqueID) return &data;
  return nullptr;
}
int64_t TemporaryQuestController::GetQuestRemainedTime(const std::string& uniqueID) const {
  const TemporaryQuestsData* data = FindTemporaryData(uniqueID);
  return data ? data->remainedTime : 0;
}

bool TemporaryQuestController::CheckValidTemporaryQuestsData(const TemporaryQuestsData& data) {
  TemporaryQuestsConfig* config = FindConfig(data.uniqueID);
  int64_t end = config ? config->AutoInterval().GetTimeNextPoint(data.createdTime) : 0;
  int64_t now = Drav::ServerClock::Timestamp();
  // The clock may have been ahead when the set began. That doesn't matter as long as the set's period is the present
  // one.
  bool inTime =
      end != 0 && now < end &&
      (data.createdTime < now + Drav::ServerClock::Tolerance || config->AutoInterval().GetTimeNextPoint(now) == end);
  LogInfo(
      "[TemporaryQuestController] CheckValidTemporaryQuestsData: {} - Valid: {}; CurrentTime: {}; "
      "EndTime: {}; Created Time: {}",
      data.uniqueID, inTime ? "True" : "False", now, end, data.createdTime);
  if (inTime && !_controller->FindAllQuestsBySource(data.uniqueID).empty()) return true;
  RemoveTemporaryQuests(data.uniqueID);
  OnRemoveTemporaryQuests();
  return false;
}
bool TemporaryQuestController::CheckValidTemporaryQuestsDatas() {
  size_t before = _temporaryQuestsDatas.size();
  for (size_t i = before; i-- > 0;) {
    TemporaryQuestsData data = _temporaryQuestsDatas[i];
    if (!CheckValidTemporaryQuestsData(data)) _temporaryQuestsDatas.erase(_temporaryQuestsDatas.begin() + long(i));
  }
  if (_temporaryQuestsDatas.size() == before) return false;
  SaveData();
  return true;
}

void TemporaryQuestController::TryCreateTemporaryQuests() {
  CheckValidTemporaryQuestsDatas();
  bool created = false;
  _allTemporaryQuestsConfings->ForEach(
      [&](TemporaryQuestsConfig& config) { created |= TryCreateTemporaryQuest(&config, false); });
  if (created) SaveData();
}

bool TemporaryQuestController::TryCreateTemporaryQuest(TemporaryQuestsConfig* config, bool needSave) {
  if (!config || FindTemporaryData(config)) return false;
  int64_t now = Drav::ServerClock::Timestamp();
  int64_t end = config->AutoInterval().GetTimeNextPoint(now);
  if (end <= 0) return false;
  RemoveTemporaryQuests(config->UniqueID());
  _controller->CreateQuest(config->MultiQuest(), config->UniqueID(), true);
  _temporaryQuestsDatas.push_back({config->UniqueID(), now, end - now});
  OnCreateTemporaryQuests();
  if (needSave) SaveData();
  return true;
}

void TemporaryQuestController::RemoveTemporaryQuests(const std::string& uniqueID) {
  // The player takes these rewards on a screen, because the quests that they are for disappear.
  for (const auto& quest : _controller->FindAllQuestsBySource(uniqueID))
    _controller->TryClaimReward(quest.get(), true, true);
  _controller->RemoveAllQuestsBySource(uniqueID);
}

void TemporaryQuestController::OnUpdate() {
  if (!_isInitialized || !_ticker.Tick(engine::loop.Time.UnscaledDelta)) return;
  bool over = DecreaseTimeDatas(1);
  if (over || ++_tempSecondsForUpdateTime > 59) {  // the countdown asks the clock once a minute
    _tempSecondsForUpdateTime = 0;
    over = UpdateTimeDatas();
    SaveData();
    if (over) TryCreateTemporaryQuests();
  }
  OnUpdateQuestsTime();
}

bool TemporaryQuestController::DecreaseTimeDatas(int64_t seconds) {
  bool over = false;
  for (size_t i = 0; i < _temporaryQuestsDatas.size(); ++i) {
    TemporaryQuestsData& data = _temporaryQuestsDatas[i];
    over |= data.remainedTime - seconds < 1;
    data.remainedTime = std::max<int64_t>(data.remainedTime - seconds, 0);
    OnUpdateQuestTime(std::string(data.uniqueID), data.remainedTime);
  }
  return over;
}
bool TemporaryQuestController::UpdateTimeDatas() {
  bool over = false;
  int64_t now = Drav::ServerClock::Timestamp();
  for (TemporaryQuestsData& data : _temporaryQuestsDatas) {
    TemporaryQuestsConfig* config = FindConfig(data.uniqueID);
    if (!config) continue;
    int64_t left = config->AutoInterval().GetTimeNextPoint(data.createdTime) - now;
    data.remainedTime = std::max<int64_t>(left, 0);
    over |= left < 1;
  }
  return over;
}

}  // namespace Kelto::QuestSystem
