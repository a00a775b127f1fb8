/*
 * Describes the modes and their levels as assets, and declares the panels, buttons and managers
 * that offer them. ModeManager holds the configurations and decides what a chosen mode leads to,
 * while LevelsManager only shows the level buttons and hands a click back to it. Each panel or
 * button carries a reference to its config, so a click needs no search.
 */
#pragma once
// The game modes that the garage offers: alone or with others, and in which level.
#include <functional>
#include <string>
#include <vector>

#include "app/entry_point.h"
#include "app/level_data.h"
#include "engine/text/localization.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "records/scene_mode.h"

namespace Drav::Garage::Mode {

class ModeConfig : public engine::Asset {
  CLASS(ModeConfig, engine::Asset)
 public:
  std::string Id;
  SceneMode Mode = SceneMode::Single;
  engine::Term Title, Description;
  engine::ui::Picture m_RefIcon, m_RefAdditionalIcon;  // the large picture, and a small sign on it
  // A level is addressed by its position here: LevelButton::Index and LoadLevel's index both count
  // from 0 in this list.
  std::vector<engine::Ref<LevelData>> Levels;          // in the order in which they are shown
};

}  // namespace Drav::Garage::Mode

namespace Drav::Garage::UI {

class ModeSelectPanel : public Drav::UI::BasePanel {  // one mode to choose
  CLASS(ModeSelectPanel, BasePanel)
 public:
  // The member has the same name as the enum, so the type is written with its namespace.
  Drav::SceneMode SceneMode = Drav::SceneMode::Single;
  // Null until Initialize; SelectMode dereferences it, so a panel must be initialized before it
  // can be chosen.
  engine::Ref<Mode::ModeConfig> Config;
  void Initialize(Mode::ModeConfig& config, std::function<void(ModeSelectPanel&)> onClick);

 private:
  engine::Ref<engine::ui::Button> m_Button;
  engine::Ref<engine::ui::Text> m_Title, m_Description;
  engine::Ref<engine::ui::Image> m_Icon, m_AdditionalIcon;
};

}  // namespace Drav::Garage::UI

namespace Drav::Garage::Mode {

class ModeManager : public engine::Component, public IInitializable {
  CLASS(ModeManager, engine::Component)
 public:
  static constexpr const char* SINGLE_PLAYER_LOCATION = "$SINGLE_PLAYER$";
  void Initialize() override;
  bool IsInitialized() const override { return true; }

  void SelectMode(UI::ModeSelectPanel& panel) { BuildLevels(panel.SceneMode, *panel.Config); }
  // Opens what follows the choice of a mode. A single mode with fewer than two levels goes
  // straight to LoadLevel and shows no list.
  void BuildLevels(SceneMode mode, ModeConfig& config);
  void LoadLevel(int index, ModeConfig& config);
  void ReleaseLevels();
  int GetMaxLevelsCount();
  // Returns the first loaded configuration of this mode, or null. The manager's list holds the
  // reference, so the caller only borrows it.
  ModeConfig* GetModeConfig(SceneMode mode) const;
  // Static, because it searches just the given config, which may be null.
  static LevelData* GetLevelById(const std::string& levelId, const ModeConfig* config);

  static void ChangeUserLocation(const std::string& locationId);  // tells the chat

 private:
  bool m_IsInGameplay = false;  // in a level, where only the configurations are needed
  engine::Ref<engine::SceneObject> m_ProtoformModeSelectPanel;
  std::vector<engine::Ref<ModeConfig>> m_Configs;
  // -1 until the levels have been counted; configurations added after that wouldn't change it.
  int m_CachedMax = -1;
};

}  // namespace Drav::Garage::Mode

namespace Drav::Garage::Levels {

class LevelsManager;

class LevelButton : public engine::Component {
  CLASS(LevelButton, engine::Component)
 public:
  int Index = 0;
  engine::Ref<Mode::ModeConfig> ModeConfig;
  engine::Ref<Drav::LevelData> LevelData;
  // Fills a button taken from the pool and moves it under the given parent. The index must lie
  // within config.Levels, as it isn't checked.
  void Init(LevelsManager& manager, int index, Mode::ModeConfig& config, engine::SceneObject& parrent,
            const std::string& title);
  void Release();

 protected:
  void OnCreate() override;

 private:
  engine::Ref<engine::ui::Button> Button;
  engine::Ref<engine::ui::Image> Icon;
  engine::Ref<engine::ui::Text> Text, Name;
  // Null until Init, though the click handler is added earlier, at creation.
  engine::Ref<LevelsManager> m_LevelsManager;
  engine::Ref<engine::SceneObject> m_DefaultParrent;  // in its pool
};

class LevelsManager : public engine::Component, public IInitializable {
  CLASS(LevelsManager, engine::Component)
 public:
  void Initialize() override;  // after the modes
  bool IsInitialized() const override { return true; }
  void BuildLevels(engine::SceneObject& content, Mode::ModeConfig& config);
  void SelectLevel(LevelButton& button) { LoadLevel(button); }
  void LoadLevel(LevelButton& button);
  void Release();

 private:
  engine::Ref<LevelButton> ProtoformLevelButton;
  // The buttons now on show; Release hands them back and leaves this empty.
  std::vector<engine::Ref<LevelButton>> m_LevelButtons;
};

}  // namespace Drav::Garage::Levels
