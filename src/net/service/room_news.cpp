#include "net/service/room_news.h"

namespace Drav {

DESCRIBE(RoomNews) { FIELDS(Id, Size, Players, Host, Barred); }
DESCRIBE(KickRequest) { FIELDS(Room, By, Whom); }

}  // namespace Drav
