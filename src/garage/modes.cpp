/*
 * Offers the game modes as panels and the levels of a mode as buttons, and starts what the player
 * picks. A click on a mode panel goes through ModeManager::SelectMode to BuildLevels, which opens
 * the multiplayer choice, fills the level list or, with a single level, loads it at once. A click
 * on a level button goes through LevelsManager back to ModeManager::LoadLevel, which may show an
 * advert before the scene is loaded. The buttons come from a pool whose size is taken from the
 * mode configurations, so the modes must be initialized before the levels.
 */
#include "garage/modes.h"

#include "app/data_transfer.h"
#include "app/loader.h"
#include "engine/text/localization.h"
#include "foundation/object_pool_system.h"
#include "garage/garage_events.h"
#include "garage/ui_garage_controller.h"
#include "platform/ads_manager.h"
#include "platform/statwell.h"
#include "records/content_addresses.h"
#include "social/chat/chat.h"
#include "social/chat/user_manager.h"

namespace Drav::Garage::UI {

DESCRIBE(ModeSelectPanel) { FIELDS(m_Button, m_Title, m_Description, m_Icon, m_AdditionalIcon); }

void ModeSelectPanel::Initialize(Mode::ModeConfig& config, std::function<void(ModeSelectPanel&)> onClick) {
  Config = config;
  SceneMode = config.Mode;
  m_Title->ShowTerm(config.Title);
  m_Description->ShowTerm(config.Description);
  m_Icon->Show(config.m_RefIcon);
  m_AdditionalIcon->Show(config.m_RefAdditionalIcon);
  // The handler passes the panel itself, so the receiver reads Config and SceneMode at the time of
  // the click; both are set above.
  m_Button->OnClick.Add(this, [this, onClick = std::move(onClick)] { onClick(*this); });
}

}  // namespace Drav::Garage::UI

namespace Drav::Garage::Mode {

using UI::ButtonKey;
using UI::UiGarageController;

DESCRIBE(ModeConfig) { FIELDS(Id, Mode, Title, Description, m_RefIcon, m_RefAdditionalIcon, Levels); }
DESCRIBE(ModeManager) {
  FIELDS(m_IsInGameplay);
  FIELD(m_ProtoformModeSelectPanel).Optional();  // a level offers no choice
}

void ModeManager::ChangeUserLocation(const std::string& locationId) {
  // Without a user manager the call does nothing. The request is detached, so nobody here waits
  // for its end or learns its result.
  if (auto& users = TesselChat::Chat::UserManager) users->ChangeUserLocation({locationId}).Detach();
}

void ModeManager::Initialize() {
  for (const char* name :
       {GameConstants::RESOURCE_NAME_SINGLE_MODE_CONGIG, GameConstants::RESOURCE_NAME_MULTIPLAYER_MODE_CONGIG})
    m_Configs.push_back(engine::content.Find<ModeConfig>(name));
  // The configurations are loaded before this return because GetModeConfig and GetMaxLevelsCount
  // work on them in a level too. Only the panels below need the garage.
  if (m_IsInGameplay) return;
  const engine::Ref garage = EntryPoint::Get<UiGarageController>();
  for (auto& config : m_Configs) {
    engine::SceneObject& object =
        engine::world.Instantiate(*m_ProtoformModeSelectPanel, garage->PanelMode->Content.get());
    object.Get<UI::ModeSelectPanel>()->Initialize(*config, [this](UI::ModeSelectPanel& panel) { SelectMode(panel); });
  }
}

// The config is used only for the single mode; multiplayer just opens its own part of the garage.
void ModeManager::BuildLevels(SceneMode mode, ModeConfig& config) {
  const engine::Ref garage = EntryPoint::Get<UiGarageController>();
  switch (mode) {
    case SceneMode::Multiplayer:
      StatwellSender::SendEvent("multi_mode_select");
      garage->Click(ButtonKey::Multiplayer);
      break;
    case SceneMode::Single:
      StatwellSender::SendEvent("solo_mode_select");
      // A list with one entry would be no choice, so level 0 is loaded directly. With no levels
      // the same call ends in LoadLevel's error message.
      if (config.Levels.size() < 2) return LoadLevel(0, config);
      garage->Click(ButtonKey::Levels);
      if (auto* levels = EntryPoint::Get<Levels::LevelsManager>())
        levels->BuildLevels(*garage->PanelLevels->Content, config);
      break;
    default: engine::LogError("there are no levels for the mode {}", engine::EnumText(mode));
  }
}

// Only the single mode loads a scene here. For another mode the index is ignored and just the
// event at the end is sent.
void ModeManager::LoadLevel(int index, ModeConfig& config) {
  if (config.Mode == SceneMode::Single) {
    // The cast also turns a negative index into a huge number: -1 fails this check just as index 3
    // does with three levels. After the error no mode event is sent.
    if (size_t(index) >= config.Levels.size()) return engine::LogError("mode '{}' has no level {}", config.Id, index);
    // The level and the mode are copied because this may run after the advert, when the caller's
    // config reference need not be valid any more. It captures no manager either, as everything it
    // calls is static.
    auto load = [level = config.Levels[size_t(index)], mode = config.Mode](bool fadeIn) {
      ChangeUserLocation(SINGLE_PLAYER_LOCATION);
      Loader::LoadScene(*level, engine::Translate("key_city"), mode, false, fadeIn);
      DataTransfer::SetSelectedLevelData(level.get());
      DataTransfer::SetSceneMode(mode);
      DataTransfer::SetStatwellEventNameLoadedScene("solo_game_load");
    };
    const engine::Ref ads = AdsManager::Instance();
    // The same function is given for both of the advert's callbacks, so the level loads whichever
    // of them is called. The fade-in is asked for only when no advert was ready.
    auto afterAdvert = [load] { load(false); };
    if (ads->Interstitial.IsReady())
      ads->Interstitial.Show("start_load_level", afterAdvert, afterAdvert);
    else
      load(true);
  }
  // This is sent at once and doesn't wait for the advert to end.
  GarageEvents::SendModeLoad(config.Mode);
}
void ModeManager::ReleaseLevels() {
  if (auto* levels = EntryPoint::Get<Levels::LevelsManager>()) levels->Release();
}

// Finds the largest level count among the configurations and keeps it: with 3 and 5 levels the
// answer is 5. A negative cache means not counted yet, so the configurations must be loaded before
// the first useful call.
int ModeManager::GetMaxLevelsCount() {
  if (m_CachedMax < 0)
    for (auto& config : m_Configs) m_CachedMax = std::max(m_CachedMax, int(config->Levels.size()));
  return m_CachedMax;
}
ModeConfig* ModeManager::GetModeConfig(SceneMode mode) const {
  for (auto& config : m_Configs)
    if (config->Mode == mode) return config.get();
  return nullptr;
}
LevelData* ModeManager::GetLevelById(const std::string& levelId, const ModeConfig* config) {
  // A null config ends the loop before its first step, so the answer is then null, as for an
  // unknown id.
  for (size_t i = 0; config && i < config->Levels.size(); ++i)
    if (config->Levels[i]->Id == levelId) return config->Levels[i].get();
  return nullptr;
}

}  // namespace Drav::Garage::Mode

namespace Drav::Garage::Levels {

DESCRIBE(LevelButton) { FIELDS(Button, Icon, Text, Name); }
DESCRIBE(LevelsManager) { FIELDS(ProtoformLevelButton); }

void LevelButton::OnCreate() {
  Button->OnClick.Add(this, [this] { m_LevelsManager->LoadLevel(*this); });
}
// The references are taken by value, so the coroutine keeps its own copies while it waits. The
// icon is checked afterwards because its object may have gone in the meantime.
static engine::Task<void> ShowIcon(engine::Ref<engine::ui::Image> icon, engine::Ref<LevelData> level) {
  const engine::ui::Picture picture = co_await level->GetIconButtonAsync();
  if (icon) icon->Show(picture);
}
void LevelButton::Init(LevelsManager& manager, int index, Mode::ModeConfig& config, engine::SceneObject& parrent,
                       const std::string& title) {
  m_LevelsManager = manager;
  Index = index;
  ModeConfig = config;
  LevelData = config.Levels[size_t(index)];
  ShowIcon(Icon, LevelData).Detach();
  Text->Show(title);
  // The name is a term built from the level's id: the id "3" looks up "level_3".
  Name->ShowTerm("level_" + LevelData->Id);
  // The pool's parent must be noted before the button moves into the list, or Release couldn't put
  // it back there.
  m_DefaultParrent = Object().Parent();
  Object().SetParent(&parrent, false);
}
void LevelButton::Release() {
  Object().SetParent(m_DefaultParrent.get(), false);
  ObjectPoolSystem::Disable(this);
}

void LevelsManager::Initialize() {
  if (auto* modes = EntryPoint::Get<Mode::ModeManager>())
    ObjectPoolSystem::Create(*ProtoformLevelButton, nullptr, modes->GetMaxLevelsCount());
}
void LevelsManager::BuildLevels(engine::SceneObject& content, Mode::ModeConfig& config) {
  Release();
  for (int index = 0; index < int(config.Levels.size()); ++index) {
    LevelButton& button = ObjectPoolSystem::Instantiate(*ProtoformLevelButton);
    button.Init(*this, index, config, content, fmt::format("{} {}", engine::Translate("key_level"), index + 1));
    m_LevelButtons.push_back(button);
  }
}
void LevelsManager::LoadLevel(LevelButton& button) {
  // The index and config are read from the button before Release gives it back to the pool.
  if (auto* modes = EntryPoint::Get<Mode::ModeManager>()) modes->LoadLevel(button.Index, *button.ModeConfig);
  Release();
}
void LevelsManager::Release() {
  // The list is emptied before the buttons are released, so a second call finds nothing and no
  // button is returned twice.
  for (auto& button : std::exchange(m_LevelButtons, {}))
    if (button) button->Release();
}

}  // namespace Drav::Garage::Levels
