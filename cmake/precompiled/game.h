// What nearly every file of the rules and the places includes.
#include "engine.h"

#include "app/entry_point.h"
#include "data/game_data.h"
#include "data/player_data.h"
#include "engine/text/localization.h"
#include "engine/ui/widgets.h"
#include "foundation/ui/base_panel.h"
#include "vehicle/vehicle.h"
#include "vehicle_sim/car_controller.h"
