// The ids of everything that the game sends besides the built-in types. Peers and stored packets rely on them: add, but
// never change.
#include "net/wire/binary_serializer.h"
#include "net/wire/clan_tournament_records.h"
#include "net/wire/command_message.h"
#include "net/wire/game_event_records.h"
#include "net/wire/leaderboard_table.h"
#include "net/wire/lowrider_type_item.h"
#include "net/wire/room_records.h"
#include "net/wire/text_type.h"
#include "records/damage_data.h"
#include "records/decal_data.h"

namespace Nox::Serialization {

using Kelto::LiveryCreatorSystem::DecalData;
using Kiv::DamageData;

// The fields go out in the order of this list, with no names beside them, so both ends must agree
// on it. Moving, adding or dropping a field changes the format of stored packets as well, even
// though the type's id stays the same.
struct DamageDataConverter : RecordConverter<DamageData, DamageDataConverter> {
  static void Fields(auto& stream, auto& hit) {
    stream(hit.DamagePoint, hit.DamageForce, hit.SurfaceNormal, hit.MassFactor, hit.DamageMultiplier);
  }
};
// The same rule of order holds here. Neighbours of the same type are the risk: swapping uvPosX and
// uvPosY would still compile, and peers with the old order would read the one as the other.
struct DecalDataConverter : RecordConverter<DecalData, DecalDataConverter> {
  static void Fields(auto& stream, auto& decal) {
    stream(decal.decalID, decal.uvPosX, decal.uvPosY, decal.rotation, decal.scale, decal.flipX, decal.flipY, decal.r,
           decal.g, decal.b, decal.a);
  }
};

}  // namespace Nox::Serialization

namespace Drav::Multiplayer::Common {

// Ties each converter to the id that marks its type on the wire. It has to run before game types
// are encoded or decoded, as the batch test does. The ids here lie between 134 and 255 and no two
// are alike; a new type needs one that is still free, and the order of the calls does not follow
// the numbers.
void RegisterGameTypes() {
  using namespace Nox::Serialization;
  using namespace GameEvents;
  using namespace GameEvents::Converters;
  using namespace Client::Rooms::Leaderboard;
  using namespace Network::Common::Clans::Tournaments;

  BinarySerializer::Register<RpcDataConverter>(224);
  BinarySerializer::Register<SerializeViewDataConverter>(152);
  BinarySerializer::Register<Hashtables::PropertyContainerConvertor>(231);
  BinarySerializer::Register<RoomOptionsConverter>(242);
  BinarySerializer::Register<ResponseCodeConverter>(177);
  BinarySerializer::Register<RoomInfoConverter>(144);
  BinarySerializer::Register<RoomObjectServerInfoConverter>(226);
  BinarySerializer::Register<RoomObjectClientInfoConverter>(134);
  BinarySerializer::Register<ObjectSourceDataConverter>(165);
  // An array has its own id, apart from that of its element: RoomObjectServerInfo is 226, its
  // array 146. A new record that is also sent in lists needs both.
  BinarySerializer::Register<ArrayConverter<RoomObjectServerInfo>>(146);
  BinarySerializer::Register<ArrayConverter<RoomObjectClientInfo>>(206);
  BinarySerializer::Register<ArrayConverter<SerializeViewData>>(172);
  BinarySerializer::Register<ArrayConverter<PropertyContainer>>(139);
  BinarySerializer::Register<ArrayConverter<Value>>(213);
  BinarySerializer::Register<ArrayConverter<RoomInfo>>(164);
  BinarySerializer::Register<EnumConverter<Gameplay::LowriderGame::TypeItem>>(233);
  BinarySerializer::Register<EnumConverter<SortType>>(246);
  BinarySerializer::Register<EnumConverter<TextProvide::TextType>>(228);
  BinarySerializer::Register<LeaderboardEntryConverter>(223);
  BinarySerializer::Register<LeaderboardTableConverter>(235);
  BinarySerializer::Register<EnumConverter<OpCode>>(227);
  BinarySerializer::Register<CommandMessageConverter>(240);
  BinarySerializer::Register<ArrayConverter<CommandMessage>>(189);
  BinarySerializer::Register<NonAllocDictionaryConverter>(204);
  // Covers ValueMap, the byte-keyed map in which events carry their values and props their data.
  BinarySerializer::Register<DictionaryConverter<uint8_t>>(201);
  BinarySerializer::Register<ArrayConverter<DamageData>>(251);
  BinarySerializer::Register<DamageDataConverter>(151);
  BinarySerializer::Register<ArrayConverter<DecalData>>(161);
  BinarySerializer::Register<DecalDataConverter>(217);
  // Named through Client because GameEvents alone means Common::GameEvents here, which has no such
  // type.
  BinarySerializer::Register<EnumConverter<Client::GameEvents::State>>(187);
  BinarySerializer::Register<EnumConverter<EventRewardType>>(135);
  BinarySerializer::Register<EnumConverter<EventClientCmdFlags>>(252);
  BinarySerializer::Register<EnumConverter<EventDeliveryCargoState>>(241);
  BinarySerializer::Register<BaseEventPropConverter>(249);
  BinarySerializer::Register<EventMemberConvector>(154);
  BinarySerializer::Register<ArrayConverter<EventMember>>(138);
  // The form in which props travel under EventCustomDataFlags::Props.
  BinarySerializer::Register<ArrayConverter<EventProp>>(193);
  BinarySerializer::Register<EventSetupConvector>(149);
  BinarySerializer::Register<EventSystemSetupConvector>(170);
  BinarySerializer::Register<ArrayConverter<EventSetup>>(181);
  BinarySerializer::Register<ClanEntryConvector>(179);
  BinarySerializer::Register<EnumConverter<TournamentRewardType>>(156);
  BinarySerializer::Register<ArrayConverter<ClanEntry>>(255);
}

}  // namespace Drav::Multiplayer::Common
