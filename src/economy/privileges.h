#pragma once
// Advantages that a player holds for a time or for good: no adverts, and premium, which raises what he earns and marks
// his name.
#include <map>

#include "app/entry_point.h"
#include "data/saved_document.h"
#include "engine/scene/content.h"
#include "engine/ui/pictures.h"
#include "foundation/conditions.h"
#include "foundation/text_helper.h"

namespace Kelto::PrivilegeSystem {

using Drav::PrivilegeType;

enum class ExpireMode : int32_t { Realtime = 0, NextEnterGame = 1 };  // NextEnterGame: lasts until the next start
ENUM(ExpireMode, Realtime, NextEnterGame)

class PrivilegeConfig : public engine::Asset {
  CLASS(PrivilegeConfig, engine::Asset)
 public:
  PrivilegeType Type() const { return _type; }
  PrivilegeSystem::ExpireMode ExpireMode() const { return _expireMode; }
  std::string Name() const { return _name.ToString(); }
  const std::string& Icon() const { return _icon; }  // of a picture

 protected:
  PrivilegeType _type = PrivilegeType::NoAds;
  PrivilegeSystem::ExpireMode _expireMode = PrivilegeSystem::ExpireMode::Realtime;
  Drav::UniversalString _name;
  std::string _icon;
};

class PremiumPrivilegeConfig : public PrivilegeConfig {
  CLASS(PremiumPrivilegeConfig, PrivilegeConfig)
 public:
  PremiumPrivilegeConfig() { _type = PrivilegeType::Premium; }
  int GetMultipliedSoft(int amount) const { return GetMultiplied(amount, _multiplySoft); }
  int GetMultipliedHard(int amount) const { return GetMultiplied(amount, _multiplyHard); }
  const std::string& TextSpriteName() const { return _textSpriteName; }
  const std::vector<engine::Color>& AvailableNicknameColors() const { return _availableNicknameColors; }
  static int GetMultiplied(int amount, float multiplier);  // rounded down

 private:
  float _multiplySoft = 2, _multiplyHard = 2;
  std::string _textSpriteName = "Premium";
  std::vector<engine::Color> _availableNicknameColors;
};

class ListPrivilegeConfigs : public engine::Asset {
  CLASS(ListPrivilegeConfigs, engine::Asset)
 public:
  std::vector<engine::Ref<PrivilegeConfig>> Configs;
  PrivilegeConfig* Find(PrivilegeType type) const;
};

struct PrivilegeData {  // one that is held
  CLASS(PrivilegeData, void)
  PrivilegeType type = PrivilegeType::NoAds;
  int64_t endUnixTime = 0;  // on the server's clock; 0 when it is permanent
  bool isPermanent = false;
  int64_t remainedTime = 0;  // seconds; not saved
  engine::Ref<PrivilegeConfig> config;
  std::string ToString() const;
};

struct PrivilegeSaves {
  CLASS(PrivilegeSaves, void)
  std::map<PrivilegeType, PrivilegeData> activePrivileges;
};

class PrivilegeManager : public engine::Component, public Drav::IInitializable, public Drav::IPrivilegeSource {
  CLASS(PrivilegeManager, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "PRIVILEGE_SAVES";
  static inline bool IsEnterGame = true;  // the next load is the first of this run

  engine::Event<> OnTimePassed;  // each second
  engine::Event<> OnPrivilegesChanged;
  engine::Event<PrivilegeType> OnActivatePrivilege, OnDeactivatePrivilege;

  void Initialize() override {}
  bool IsInitialized() const override { return m_IsInitialized; }
  bool IsPrivilegeActive(PrivilegeType type) override;
  int64_t GetRemainedTime(PrivilegeType type) const;  // -1: not held; 0: permanent
  void GrantPrivilege(PrivilegeType type, int64_t duration);
  void GrantPrivilegePermanent(PrivilegeType type);
  void RevokePrivilege(PrivilegeType type);

  template <class T = PrivilegeConfig> T* TryGetConfig(PrivilegeType type) const {
    return dynamic_cast<T*>(_configs ? _configs->Find(type) : nullptr);
  }
  template <class T = PrivilegeConfig> T* TryGetActivePrivilegeConfig(PrivilegeType type) {
    return IsPrivilegeActive(type) ? TryGetConfig<T>(type) : nullptr;
  }

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Load();
  void Save();
  void CountSecond();
  void Resynchronise();
  void TryDeactivatePrivileges(bool isEnterGame);

  engine::Ref<ListPrivilegeConfigs> _configs;
  Drav::Data::SavedDocument<PrivilegeSaves> m_Saved{SAVE_KEY, "Privilege Saves"};
  PrivilegeSaves m_Data;
  float _tempDeltaForSecond = 0;
  int _tempSecondsForSync = 0;
  bool _needTryDeactivate = false, m_IsInitialized = false;
};

struct PrivilegePremiumHelper {
  static constexpr const char* SAVE_KEY = "privilege_premium_nickname_index_color";
  static constexpr int DEFAULT_NICKNAME_COLOR_INDEX = 0;
  static int GetMultipliedSoft(int soft);
  static int GetMultipliedHard(int hard);
  static std::string GetSpriteTextPremium();
  static engine::Color GetColorTextPremium(int index);  // white for an index without a colour
  static int GetNicknameColorIndex();
  static void SaveNicknameColorIndex(int index);
};

}  // namespace Kelto::PrivilegeSystem

namespace Drav {
using Kelto::PrivilegeSystem::PrivilegeManager;
using Kelto::PrivilegeSystem::PrivilegePremiumHelper;
}  // namespace Drav
