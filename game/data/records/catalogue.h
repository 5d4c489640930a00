#pragma once

// The tables that the catalogue is built from, each in a source file of its own: catalogue_trucks.cpp and so on.
namespace game::DatabaseAssets {

void AddTrucks();
void AddLiveryTemplates();
void AddUpgrades();
void AddCareer();  // championships, their levels, and the events in these

}  // namespace game::DatabaseAssets
