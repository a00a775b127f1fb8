#pragma once
// The limits of the game server: its time for the calls of clients, what these may send each other, and what it keeps.
#include "net/wire/allowance.h"
#include "net/wire/binary_stream.h"

namespace Drav::Multiplayer::Server::Limits {

using Common::Allowance;
using Nox::Serialization::ReadBudget;

constexpr size_t KB = 1024;

constexpr double SecondsOfFrame = 0.008;  // for the calls of all clients; 5,000 drivers need 0.005
constexpr size_t MaxPacket = 256 * KB;    // that one call may unpack to
constexpr size_t MaxWaiting = 128 * KB;   // of the calls of one client; whoever has more is disconnected

// One client may make the server send so much: to each of the others in his room, and as answers to himself. If he
// causes more, he is disconnected. A driver needs 2 KB a second.
constexpr Allowance Sending{512 * KB, 64 * KB};
// The others also need time to read what he sends. So each command counts as so many bytes more than it has.
constexpr size_t StateRelayCost = 500, RelayCost = 2 * KB, ObjectRelayCost = 16 * KB;  // an object may be a whole car

// All players of one address together may send so many bytes to each of the others in a room. The limit protects the
// others, because a line with 1 MB unread is dropped (engine/net/transport.h). Five drivers whose own line stood still
// for half a minute need less than the first figure, and ten who drive all the time less than the second.
constexpr Allowance RelayingOfAddress{768 * KB, 128 * KB};
// A remote call of up to so many bytes may tell of something that lasts, such as another car. So it is passed on even
// when the address has used up its allowance. Then the address owes the bytes, and until time has paid them back nobody
// else can enter the room from there.
constexpr size_t ShortCall = 160;

// The answer to a join nests the properties of the room and of all members some levels deeper than they came.
constexpr ReadBudget PlayerProperties{.Memory = 12 * KB, .Levels = 8};
constexpr ReadBudget RoomProperties{.Memory = 8 * KB, .Levels = 8};  // from its maker; score tables add up to 8 KB
constexpr ReadBudget RoomSetup{.Memory = 4 * KB, .Levels = 8};       // of its events, and its keys for the lobby
constexpr size_t MaxKeys = 128, MaxText = 128;                       // of properties; of names and paths
constexpr size_t MaxRoomId = 32;                                     // the game's own; those of gangs are longer
constexpr int MaxObjectsOfPlayer = 4;                                // each of another template

constexpr size_t MaxEmptyRoomsOfAddress = 50, MaxEmptyRooms = 500;  // the oldest gives way to a new one
constexpr size_t MaxEmptyLobbies = 100;
constexpr size_t MaxBarred = 64;          // by one host
constexpr size_t MaxRoomList = 100 * KB;  // about 1,400 rooms as the game names them

}  // namespace Drav::Multiplayer::Server::Limits
