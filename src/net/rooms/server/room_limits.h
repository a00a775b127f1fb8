#pragma once
// The limits of the game server: its time for the calls of clients, what these may send each other, and what it keeps.
#include "net/wire/allowance.h"
#include "net/wire/binary_stream.h"

namespace Drav::Multiplayer::Server::Limits {

using Common::Allowance;  // the bytes that can be sent at once, and those that each second adds
using Nox::Serialization::ReadBudget;

constexpr size_t KB = 1024;

constexpr double SecondsOfFrame = 0.008;  // for the calls of all clients; 5,000 drivers need 0.005
constexpr size_t MaxUnpacked = 256 * KB;  // the memory that one call may need
constexpr size_t MaxWaiting = 128 * KB;   // for the waiting calls of one client; with more, it is disconnected

// Each client has this allowance for the answers that it gets and for what the server passes on to the others in its
// room. A client that uses it up is disconnected. A driver needs 2 KB a second.
constexpr Allowance Sending{512 * KB, 64 * KB};
// The others also need time to read a command, however short it is. So each command costs its sender this much, too.
constexpr size_t StateRelayCost = 500, RelayCost = 2 * KB, ObjectRelayCost = 16 * KB;  // an object may be a whole car

// All players of one address share this allowance for what they send to each of the others in a room. Without it they
// could get the others disconnected, because the server drops a client that leaves 1 MB unread
// (engine/net/transport.h). It is enough for ten drivers, and for five whose connection hung for half a minute.
constexpr Allowance RelayingOfAddress{768 * KB, 128 * KB};
// A remote call of up to this many bytes may announce a lasting change, such as another car. So the server passes it on
// even when the address has used up its allowance. The allowance then falls below zero, and until it has recovered
// nobody else from that address can enter the room.
constexpr size_t ShortCall = 160;
// Only for senders who still have this much of their own allowance. Otherwise nine could get the others disconnected.
constexpr double LeftForShortCalls = 0.75;

// A player who joins a room gets its properties and those of all members in one answer. These limits keep the answer
// small and flat enough for his client to read.
constexpr ReadBudget PlayerProperties{.Memory = 12 * KB, .Levels = 8};
constexpr ReadBudget RoomProperties{.Memory = 8 * KB, .Levels = 8};  // from its maker; score tables add up to 8 KB
constexpr ReadBudget RoomSetup{.Memory = 4 * KB, .Levels = 8};  // for its events; the same again for its lobby keys
constexpr size_t MaxKeys = 128, MaxText = 128;                  // of properties; of names and paths
constexpr size_t MaxRoomId = 32;       // gangs have longer ids, so their rooms in the chat can't clash with these
constexpr int MaxObjectsOfPlayer = 4;  // a second one of the same template replaces the first

constexpr size_t MaxEmptyRoomsOfAddress = 50, MaxEmptyRooms = 500;  // the oldest gives way to a new one
constexpr size_t MaxEmptyLobbies = 100;
constexpr size_t MaxBarred = 16;          // in one room; the next one lets the oldest back in
constexpr size_t MaxRoomList = 100 * KB;  // about 1,400 rooms as the game names them

}  // namespace Drav::Multiplayer::Server::Limits
