#pragma once
// Tanks: petrol or charge for the engine, and nitro for the boost. One unit lasts a second of running.
#include <string>

#include "engine/scene/scene.h"
#include "records/prices.h"
#include "vehicle_sim/game_vehicle.h"

namespace Drav::VehicleManagment::Fuel {

class AbstractFuel : public engine::Component, public Kiv::IFuelTank {
  CLASS(AbstractFuel, engine::Component)
 public:
  bool IsEmpty = false;
  float Fuel = 100, MaxFuel = 100;
  engine::Event<float> OnFuelChanged;  // the new level
  engine::Event<> OnFuelFull, OnFuelEmpty;

  float FuelPercent() const { return MaxFuel > 0 ? Fuel / MaxFuel : 0; }  // 0 to 1
  virtual void AddFuel(float fuel);
  void RemoveFuel(float fuel) override;  // a negative amount adds
  virtual void SetFuel(float fuel);
  virtual void SetMaxFuel(float maxFuel, bool force);  // refuses 0 and less unless forced
  virtual void Full() { SetFuel(MaxFuel); }
  virtual void Empty() { SetFuel(0); }
  bool IsEmptyTank() const override { return IsEmpty; }

  // In the player's language.
  std::string GetTextStationDescription() const;  // how full it is
  std::string GetTextButtonRefill() const;
  std::string GetTextNotEnoughFuel() const;
  std::string GetTextPurchaseFuel() const;
  std::string GetTextEmptyFuelNotify() const;
  std::string GetTextLow() const;
  std::string GetTextDry() const;
  virtual int GetCost() const = 0;

 protected:
  struct Terms {
    const char *Station, *Refill, *NotEnough, *Purchased, *Empty, *Low, *Dry;
  };
  virtual const Terms& TextTerms() const = 0;

 private:
  void Change(float fuel);
};

class GasolineFuel : public AbstractFuel {
  CLASS(GasolineFuel, AbstractFuel)
 public:
  int GetCost() const override { return GameConstants::GASOLINE_STATION_COST; }

 protected:
  const Terms& TextTerms() const override;
};

class ElectroFuel : public AbstractFuel {
  CLASS(ElectroFuel, AbstractFuel)
 public:
  int GetCost() const override { return GameConstants::ELECTRO_STATION_COST; }

 protected:
  const Terms& TextTerms() const override;
};

class NitroFuel : public AbstractFuel {
  CLASS(NitroFuel, AbstractFuel)
 public:
  int GetCost() const override { return GameConstants::NITRO_STATION_COST; }

 protected:
  const Terms& TextTerms() const override;
};

}  // namespace Drav::VehicleManagment::Fuel
