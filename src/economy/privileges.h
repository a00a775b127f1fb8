#pragma once
// Advantages that a player holds for a time or for good: no adverts, and premium, which multiplies payouts and
// decorates the name. Rewards grant them; they run out by the server's clock. Their records stay after that, because a
// clock that is wrong today may be right tomorrow.
#include "app/entry_point.h"
#include "data/saved_document.h"
#include "engine/scene/content.h"
#include "engine/ui/values.h"
#include "foundation/conditions.h"
#include "foundation/helpers.h"
#include "foundation/list_datacards.h"
#include "foundation/text_helper.h"

namespace Kelto::PrivilegeSystem {

using Drav::PrivilegeType;

enum class ExpireMode : int32_t {
  Realtime,       // ends as soon as its time has run out
  NextEnterGame,  // active until the next start of the game
};
ENUM(ExpireMode, Realtime, NextEnterGame)

class PrivilegeConfig : public engine::Asset {
  CLASS(PrivilegeConfig, engine::Asset)
 public:
  PrivilegeType Type() const { return _type; }
  PrivilegeSystem::ExpireMode ExpireMode() const { return _expireMode; }
  std::string Name() const { return _name.ToString(); }
  engine::ui::Picture Icon() const { return _icon; }

 private:
  PrivilegeType _type = PrivilegeType::NoAds;
  PrivilegeSystem::ExpireMode _expireMode = ExpireMode::Realtime;
  Utils::UniversalString _name;
  engine::ui::Picture _icon;
};

class PremiumPrivilegeConfig : public PrivilegeConfig {
  CLASS(PremiumPrivilegeConfig, PrivilegeConfig)
 public:
  float MultiplySoft() const { return _multiplySoft; }
  float MultiplyHard() const { return _multiplyHard; }
  const std::string& TextSpriteName() const { return _textSpriteName; }
  const std::vector<engine::Color>& AvailableNicknameColors() const { return _availableNicknameColors; }

  static int GetMultiplied(int amount, float multiplier);  // rounded down
  int GetMultipliedSoft(int amount) const { return GetMultiplied(amount, _multiplySoft); }
  int GetMultipliedHard(int amount) const { return GetMultiplied(amount, _multiplyHard); }

 private:
  float _multiplySoft = 2, _multiplyHard = 2;
  std::string _textSpriteName = "Premium";  // marks a premium name
  std::vector<engine::Color> _availableNicknameColors;
};

class ListPrivilegeConfigs : public engine::Asset, public Utils::ListDatacards<PrivilegeConfig, PrivilegeType> {
  CLASS(ListPrivilegeConfigs, engine::Asset)
 protected:
  bool Compare(const PrivilegeConfig& config, const PrivilegeType& type) const override {
    return config.Type() == type;
  }
};

struct PrivilegeData {
  CLASS(PrivilegeData, void)
 public:
  PrivilegeType type = PrivilegeType::NoAds;
  int64_t endUnixTime = 0;  // 0 for a permanent one
  bool isPermanent = false;
  int64_t remainedTime = 0;  // seconds, counted down between looks at the server's clock
  bool wasRunning = false;   // the state that listeners were told last
  std::string ToString() const;
};

struct PrivilegeSaves {
  CLASS(PrivilegeSaves, void)
 public:
  std::map<PrivilegeType, PrivilegeData> activePrivileges;
};

class PrivilegeManager : public engine::Component, public Drav::IInitializable, public Drav::IPrivilegeSource {
  CLASS(PrivilegeManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "PRIVILEGE_SAVES";
  static inline bool IsEnterGame = true;  // the next load is the first since the program started

  engine::Event<> OnTimePassed;
  static inline engine::Event<> OnPrivilegesChanged;  // views then show payouts anew, since premium raises them
  engine::Event<PrivilegeType> OnActivatePrivilege, OnDeactivatePrivilege;

  void Initialize() override {}  // needs no preparation
  bool IsInitialized() const override { return _isInitialized; }

  bool IsPrivilegeActive(PrivilegeType type) override;
  int64_t GetRemainedTime(PrivilegeType type) const;  // -1: not active; 0: for good
  void GrantPrivilege(PrivilegeType type, int64_t duration);
  void GrantPrivilegePermanent(PrivilegeType type);
  void RevokePrivilege(PrivilegeType type);

  template <class T> T* TryGetConfig(PrivilegeType type) const { return dynamic_cast<T*>(_configs->Find(type)); }
  template <class T> T* TryGetActivePrivilegeConfig(PrivilegeType type) {
    return IsPrivilegeActive(type) ? TryGetConfig<T>(type) : nullptr;
  }
  static int64_t CurrentUnixTime();

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  PrivilegeData* Find(PrivilegeType type);
  void LoadData();
  void SaveData() const { _saved.Save(_data); }
  void Synchronize();
  bool Runs(const PrivilegeData& held) const;
  void TellChanges();

  engine::Ref<ListPrivilegeConfigs> _configs;
  PrivilegeSaves _data;
  Drav::Data::SavedDocument<PrivilegeSaves> _saved{SAVE_KEY, "Privilege Saves"};
  Drav::SecondTicker _second;
  int _tempSecondsForSync = 0;
  bool _isInitialized = false;
  static inline int64_t s_EnteredAt = 0;  // when the program started, by the server's clock
};

// Applies the premium privilege to amounts of money and to names.
class PrivilegePremiumHelper {
 public:
  static constexpr const char* SAVE_KEY_NICKNAME_INDEX_COLOR = "privilege_premium_nickname_index_color";
  static constexpr int DEFAULT_NICKNAME_COLOR_INDEX = 0;

  static void GetMultipliedSoftAndHard(int soft, int hard, int& multipliedSoft, int& multipliedHard);
  static int GetMultipliedSoft(int soft);
  static int GetMultipliedHard(int hard);
  static std::string GetSpriteTextPremium();            // "" without a premium configuration
  static engine::Color GetColorTextPremium(int index);  // white for an index that has no colour
  static int GetNicknameColorIndex();
  static void SaveNicknameColorIndex(int index);
};

}  // namespace Kelto::PrivilegeSystem

namespace Drav {
using Kelto::PrivilegeSystem::PrivilegeManager;
using Kelto::PrivilegeSystem::PrivilegePremiumHelper;
}  // namespace Drav
