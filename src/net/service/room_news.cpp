#include "net/service/room_news.h"

namespace Drav {

DESCRIBE(PlayerNames) { FIELDS(Id, ExtId, Name, Decorated); }
DESCRIBE(RoomNews) { FIELDS(Id, Size, Players, Host, Barred, NewNames); }
DESCRIBE(KickRequest) { FIELDS(Room, By, Whom); }

}  // namespace Drav
