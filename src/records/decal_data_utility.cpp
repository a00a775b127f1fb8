/*
 * Converts decals to and from text, colours and vectors, keeps their values in range and hashes
 * them. The functions hold no state: the setters change the decal they are given, and the getters
 * rebuild engine types from its plain fields. The list hash is built from the hash of each decal,
 * so a field added to the single hash counts in both.
 */
#include "records/decal_data_utility.h"

#include "engine/core/log.h"
#include "engine/types/document.h"

namespace Kelto::LiveryCreatorSystem {

std::string DecalDataUtility::ToJson(const std::vector<DecalData>& decals) {
  return decals.empty() ? std::string() : engine::Save(decals);
}

std::optional<std::vector<DecalData>> DecalDataUtility::FromJson(const std::string& json) {
  std::vector<DecalData> decals;
  // Counterpart of ToJson, which writes an empty list as an empty text, so this case never reaches
  // the parser.
  if (json.empty()) return decals;
  if (engine::Load(decals, json, engine::SharedFormat, "decals")) return decals;
  engine::LogError("Error Deserialize Decals from Json: the text is damaged");
  // Here {} is an optional without a value, not an empty list, so callers can tell damaged text
  // from no decals.
  return {};
}

void DecalDataUtility::SetColor(DecalData& decal, const engine::Color& color) {
  // Clamping comes first because a value outside 0 to 1 wouldn't fit a byte. For example, 0.2 is
  // stored as 51 and GetColor returns 51 / 255 = 0.2, while 1.5 is stored as 255.
  auto channel = [](float value) { return uint8_t(engine::RoundToInt(engine::Clamp01(value) * 255)); };
  decal.r = channel(color.r);
  decal.g = channel(color.g);
  decal.b = channel(color.b);
  decal.a = channel(color.a);
}
engine::Color DecalDataUtility::GetColor(const DecalData& decal) {
  return {float(decal.r) / 255, float(decal.g) / 255, float(decal.b) / 255, float(decal.a) / 255};
}

void DecalDataUtility::SetLocalHitPoint(DecalData& decal, const engine::Vec3& point) {
  decal.hitLocalPointX = point.x;
  decal.hitLocalPointY = point.y;
  decal.hitLocalPointZ = point.z;
}
engine::Vec3 DecalDataUtility::GetLocalHitPoint(const DecalData& decal) {
  return {decal.hitLocalPointX, decal.hitLocalPointY, decal.hitLocalPointZ};
}
void DecalDataUtility::SetLocalHitPointNormal(DecalData& decal, const engine::Vec3& normal) {
  decal.hitLocalPointNormalX = normal.x;
  decal.hitLocalPointNormalY = normal.y;
  decal.hitLocalPointNormalZ = normal.z;
}
engine::Vec3 DecalDataUtility::GetLocalHitPointNormal(const DecalData& decal) {
  return {decal.hitLocalPointNormalX, decal.hitLocalPointNormalY, decal.hitLocalPointNormalZ};
}

void DecalDataUtility::SetPlace(DecalData& decal, engine::Vec2 uvPosition, const engine::Vec3& point,
                                const engine::Vec3& normal) {
  decal.uvPosX = uvPosition.x;
  decal.uvPosY = uvPosition.y;
  SetLocalHitPoint(decal, point);
  SetLocalHitPointNormal(decal, normal);
}

void DecalDataUtility::ClampRotation(DecalData& decal) { decal.rotation = engine::Repeat(decal.rotation, 360); }
void DecalDataUtility::ClampScale(DecalData& decal, float minScale, float maxScale) {
  // With the default limits 0.001 becomes 0.01, 25 becomes 10 and 3 stays.
  decal.scale = decal.scale < minScale ? minScale : std::min(decal.scale, maxScale);
}

int32_t DecalDataUtility::GetHash(const DecalData& decal) {
  uint32_t hash = uint32_t(decal.decalID);
  // Multiplies before the XOR, so the order of the fields affects the result. Unsigned arithmetic
  // makes overflow wrap.
  auto add = [&](uint32_t value) { hash = hash * 397 ^ value; };
  // 0 and -0 compare equal but differ in their bits, so both add 0; otherwise two equal decals
  // could hash differently. NaNs likewise share one value.
  for (float value : {decal.uvPosX, decal.uvPosY, decal.rotation, decal.scale})
    add(value == 0 ? 0 : std::isnan(value) ? 0x7F800000 : std::bit_cast<uint32_t>(value));
  for (uint32_t value : {uint32_t(decal.flipX), uint32_t(decal.flipY), uint32_t(decal.r), uint32_t(decal.g),
                         uint32_t(decal.b), uint32_t(decal.a)})
    add(value);
  return int32_t(hash);
}
int32_t DecalDataUtility::GetHash(const std::vector<DecalData>& decals) {
  if (decals.empty()) {
    engine::LogError("Error Get Hash Decals!!! Decals is Null or Empty!!!");
    return 0;
  }
  uint32_t hash = 0x9E3779B9;
  // Rotates the hash left by 5 bits, the top ones re-entering at the bottom (0x80000000 becomes
  // 0x10), so the order of the decals counts too.
  for (const DecalData& decal : decals) hash = (hash << 5 | hash >> 27) * 0x85EBCA6B + uint32_t(GetHash(decal));
  return int32_t(hash);
}

}  // namespace Kelto::LiveryCreatorSystem
