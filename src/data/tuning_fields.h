/*
 * Calls a visitor once for each tuning value, passing the two keys and two member pointers: one
 * into VehicleTuningData, one into the default config. Nothing is read or written here; the
 * visitor applies the pointers to its own objects with ".*". Code that goes through this table
 * therefore handles the same fields with the same keys, and a new field needs one more row.
 */
#pragma once
// One row for each value of a car's tuning: its key in saves, its key in rooms, and its value in a car that was never
// tuned.
//
//   EachTuningField([&](const TuningKeys& keys, auto value, auto start) { Send(keys.Room, data.*value); });
#include "data/tuning_records.h"
#include "net/wire/network_constants.h"
#include "records/save_keys.h"
#include "records/vehicle_tuning_data.h"

namespace Drav::Data {

// Save is only the front part of a key, to be completed for each vehicle, while Room has no
// vehicle's id in it. Room is a view and owns no text, so it must point to characters that outlive
// the visit, as constants do.
struct TuningKeys {
  const char* Save;       // the vehicle's id follows
  std::string_view Room;  // a property of the player
};

// The decals are a list and have keys of their own: SAVE_KEY_VEHICLE_TUNING_LIVERY_DECALS and
// TRANSFER_DATA_DECALS_VEHICLE.
template <class Visit> void EachTuningField(Visit visit) {
  namespace Save = GameConstants;
  using Room = Multiplayer::Other::NetworkConstants;
  using Data = VehicleManagment::VehicleTuningData;
  using Start = VehicleTiningDefaultConfig;
  // Each row gives the keys, then the member of the tuning data, then the member that holds its
  // start value. The start members are int32_t, float or std::string, so the visitor has to be
  // generic, like a lambda with auto parameters. Its return value is ignored, so it can't end the
  // visit early.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_BODY_COLOR, Room::TRANSFER_DATA_COROR_VEHICLE}, &Data::ColorBodyIndex,
        &Start::DefaultBodyColorIndex);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_LIVERY, Room::TRANSFER_DATA_LIVERY_VEHICLE}, &Data::LiveryIndex,
        &Start::DefaultLiveryIndex);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WINDOW_COLOR, Room::TRANSFER_DATA_COLOR_WINDOW_VEHICLE},
        &Data::ColorWindowIndex, &Start::DefaultWindowColorIndex);
  // Saturation is a value of its own beside the colour's index, and a float where the index is an
  // integer.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WINDOW_COLOR_SATURATION,
                   Room::TRANSFER_DATA_COLOR_WINDOW_SATURATION_VEHICLE},
        &Data::ColorWindowSaturation, &Start::DefaultWindowColorSaturation);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_NEON_COLOR, Room::TRANSFER_DATA_COLOR_NEON_VEHICLE},
        &Data::ColorNeonIndex, &Start::DefaultNeonColorIndex);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WHEEL_INDEX, Room::TRANSFER_DATA_WHEEL_VEHICLE}, &Data::WheelIndex,
        &Start::DefaultWheelIndex);
  // This index starts at 0, a real plate type, and not at the -1 that stands for none in most
  // other indexes.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_PLATE_TYPE, Room::TRANSFER_DATA_PLATE_VEHICLE}, &Data::PlateType,
        &Start::DefaultPlateIndex);
  // The plate's number and area are the two rows whose start value is a string. Both start as
  // "auto" unless the config says otherwise, so a visitor that copies the start value copies that
  // word and not a finished plate.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_PLATE_NUMBER, Room::TRANSFER_DATA_PLATE_NUMBER_VEHICLE},
        &Data::PlateNumber, &Start::DefaultPlateNumber);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_PLATE_AREA, Room::TRANSFER_DATA_PLATE_AREA_VEHICLE}, &Data::PlateArea,
        &Start::DefaultPlateArea);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_SPOILER_INDEX, Room::TRANSFER_DATA_SPOILER_VEHICLE},
        &Data::SpoilerIndex, &Start::DefaultSpoilerIndex);
  // Overall, front and rear are three separate values with separate keys, but they share one start
  // value, 1 by default. A change to DefaultWheelSize thus moves all three.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_OVERALL, Room::TRANSFER_DATA_WHEEL_SIZE_OVERALL_VEHICLE},
        &Data::WheelSizeOverall, &Start::DefaultWheelSize);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_FRONT, Room::TRANSFER_DATA_WHEEL_SIZE_FRONT_VEHICLE},
        &Data::WheelSizeFront, &Start::DefaultWheelSize);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WHEEL_SIZE_REAR, Room::TRANSFER_DATA_WHEEL_SIZE_REAR_VEHICLE},
        &Data::WheelSizeRear, &Start::DefaultWheelSize);
  // The three angles share DefaultWheelAngle in the same way, 0 by default.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_OVERALL, Room::TRANSFER_DATA_WHEEL_ANGLE_OVERALL_VEHICLE},
        &Data::WheelAngleOverall, &Start::DefaultWheelAngle);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_FRONT, Room::TRANSFER_DATA_WHEEL_ANGLE_FRONT_VEHICLE},
        &Data::WheelAngleFront, &Start::DefaultWheelAngle);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_WHEEL_ANGLE_REAR, Room::TRANSFER_DATA_WHEEL_ANGLE_REAR_VEHICLE},
        &Data::WheelAngleRear, &Start::DefaultWheelAngle);
  // The heights also share one start value, 0 by default, which lies in the middle of the config's
  // default range of -0.2 to 0.2.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_OVERALL,
                   Room::TRANSFER_DATA_SUSPENSION_HEIGHT_OVERALL_VEHICLE},
        &Data::SuspensionHeightOverall, &Start::DefaultVehicleHeight);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_FRONT,
                   Room::TRANSFER_DATA_SUSPENSION_HEIGHT_FRONT_VEHICLE},
        &Data::SuspensionHeightFront, &Start::DefaultVehicleHeight);
  visit(
      TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_VEHICLE_HEIGHT_REAR, Room::TRANSFER_DATA_SUSPENSION_HEIGHT_REAR_VEHICLE},
      &Data::SuspensionHeightRear, &Start::DefaultVehicleHeight);
  // Smoke and beep start at index 0 by default, so neither begins as none.
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_SMOKE_COLOR, Room::TRANSFER_DATA_COLOR_SMOKE_VEHICLE},
        &Data::SmokeColorIndex, &Start::DefaultSmokeColorIndex);
  visit(TuningKeys{Save::SAVE_KEY_VEHICLE_TUNING_BEEP_INDEX, Room::TRANSFER_DATA_BEEP_VEHICLE}, &Data::BeepIndex,
        &Start::DefaultBeepIndex);
}

}  // namespace Drav::Data
