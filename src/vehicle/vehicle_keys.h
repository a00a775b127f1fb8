#pragma once
// The catalogue's name of each vehicle, and the remote setting's name of its price.

namespace Drav::GameConstants {

inline constexpr const char* VEHICLE_KEY_ZAZ = "vehicle_zaz";
inline constexpr const char* VEHICLE_KEY_MOSCVICH = "vehicle_moscvich";
inline constexpr const char* VEHICLE_KEY_BUGGY = "vehicle_buggy";
inline constexpr const char* VEHICLE_KEY_VAZ_2107 = "vehicle_lada_2107";
inline constexpr const char* VEHICLE_KEY_VAZ_2114 = "vehicle_lada_2114";
inline constexpr const char* VEHICLE_KEY_LADA_NIVA = "vehicle_lada_niva";
inline constexpr const char* VEHICLE_KEY_VAZ_2112 = "vehicle_lada_2112";
inline constexpr const char* VEHICLE_KEY_VAZ_PRIORA = "vehicle_lada_priora";
inline constexpr const char* VEHICLE_KEY_YAZ_BUHANKA = "vehicle_yaz_buhanka";
inline constexpr const char* VEHICLE_KEY_GAZ_VOLGA = "vehicle_gaz_volga";
inline constexpr const char* VEHICLE_KEY_LADA_VESTA = "vehicle_lada_vesta";
inline constexpr const char* VEHICLE_KEY_TESLA_CYBERTRACK = "vehicle_tesla_cybertrack";
inline constexpr const char* VEHICLE_KEY_MOSTER_TRACK = "vehicle_moster_track";
inline constexpr const char* VEHICLE_KEY_KAMAZ_MASTER = "vehicle_kamaz_master";
inline constexpr const char* VEHICLE_KEY_LAND_CRUISER = "vehicle_land_cruiser";
inline constexpr const char* VEHICLE_KEY_GELENDWAGEN = "vehicle_gelendwagen";
inline constexpr const char* VEHICLE_KEY_RUMP_BUGGY = "vehicle_rump_buggy";
inline constexpr const char* VEHICLE_KEY_BMW_M3 = "vehicle_bmw_m3";
inline constexpr const char* VEHICLE_KEY_GAZELLE = "vehicle_gazelle";
inline constexpr const char* VEHICLE_KEY_CHERNOBOG = "vehicle_chernobog";
inline constexpr const char* VEHICLE_KEY_BUS = "vehicle_bus";
inline constexpr const char* VEHICLE_KEY_BMW_E34 = "vehicle_bmw_e34";
inline constexpr const char* VEHICLE_KEY_NISSAN_SKYLINE_R34 = "vehicle_nissan_skyline_r34";
inline constexpr const char* VEHICLE_KEY_LIXIANG_L9 = "vehicle_lixiang_l9";
inline constexpr const char* VEHICLE_KEY_TOYOTA_CAMRY = "vehicle_toyota_camry";
inline constexpr const char* VEHICLE_KEY_TOYOTA_SUPRA = "vehicle_toyota_supra";
inline constexpr const char* VEHICLE_KEY_MERC_E63 = "vehicle_merc_e63";
inline constexpr const char* VEHICLE_KEY_FORMULA1 = "vehicle_formula1";
inline constexpr const char* VEHICLE_KEY_DODGE_CHALLENGER = "vehicle_dodge_challenger";
inline constexpr const char* RC_NAME_PRICE_ZAZ = "vehicle_zaz_price";
inline constexpr const char* RC_NAME_PRICE_MOSCVICH = "vehicle_moscvich_price";
inline constexpr const char* RC_NAME_PRICE_BUGGY = "vehicle_buggy_price";
inline constexpr const char* RC_NAME_PRICE_VAZ_2107 = "vehicle_lada_2107_price";
inline constexpr const char* RC_NAME_PRICE_VAZ_2114 = "vehicle_lada_2114_price";
inline constexpr const char* RC_NAME_PRICE_LADA_NIVA = "vehicle_lada_niva_price";
inline constexpr const char* RC_NAME_PRICE_VAZ_2112 = "vehicle_lada_2112_price";
inline constexpr const char* RC_NAME_PRICE_VAZ_PRIORA = "vehicle_lada_priora_price";
inline constexpr const char* RC_NAME_PRICE_YAZ_BUHANKA = "vehicle_yaz_buhanka_price";
inline constexpr const char* RC_NAME_PRICE_GAZ_VOLGA = "vehicle_gaz_volga_price";
inline constexpr const char* RC_NAME_PRICE_LADA_VESTA = "vehicle_lada_vesta_price";
inline constexpr const char* RC_NAME_PRICE_TESLA_CYBERTRACK = "vehicle_tesla_cybertrack_price";
inline constexpr const char* RC_NAME_PRICE_MOSTER_TRACK = "vehicle_moster_track_price";
inline constexpr const char* RC_NAME_PRICE_KAMAZ_MASTER = "vehicle_kamaz_master_price";
inline constexpr const char* RC_NAME_PRICE_LAND_CRUISER = "vehicle_land_cruiser_price";
inline constexpr const char* RC_NAME_PRICE_GELENDWAGEN = "vehicle_gelendwagen_price";
inline constexpr const char* RC_NAME_PRICE_RUMP_BUGGY = "vehicle_rump_buggy_price";
inline constexpr const char* RC_NAME_PRICE_BMW_M3 = "vehicle_bmw_m3_price";
inline constexpr const char* RC_NAME_PRICE_GAZELLE = "vehicle_gazelle_price";
inline constexpr const char* RC_NAME_PRICE_CHERNOBOG = "vehicle_chernobog_price";
inline constexpr const char* RC_NAME_PRICE_BUS = "vehicle_bus_price";
inline constexpr const char* RC_NAME_PRICE_BMW_E34 = "vehicle_bmw_e34_price";
inline constexpr const char* RC_NAME_PRICE_NISSAN_SKYLINE_R34 = "vehicle_nissan_skyline_r34_price";
inline constexpr const char* RC_NAME_PRICE_LIXIANG_L9 = "vehicle_lixiang_l9_price";
inline constexpr const char* RC_NAME_PRICE_TOYOTA_CAMRY = "vehicle_toyota_camry_price";
inline constexpr const char* RC_NAME_PRICE_TOYOTA_SUPRA = "vehicle_toyota_supra_price";
inline constexpr const char* RC_NAME_PRICE_MERC_E63 = "vehicle_merc_e63_price";
inline constexpr const char* RC_NAME_PRICE_FORMULA1 = "vehicle_formula1_price";
inline constexpr const char* RC_NAME_PRICE_DODGE_CHALLENGER = "vehicle_dodge_challenger_price";

}  // namespace Drav::GameConstants
