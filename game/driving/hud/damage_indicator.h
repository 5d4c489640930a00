#pragma once

#include <array>
#include <functional>
#include <span>

#include "game/driving/failures/truck_failure.h"

namespace engine::ui::doc {
class Element;
}

// The warning lamps of the player's truck: one for each area in which something has failed. A tap on them offers a repair.
namespace game::TruckDamageIndicator {

enum Area { Tyres, Brakes, Suspension, Steering, Drive, Motor, Oil, Chassis, kAreas };
std::array<int, kAreas> Severities(std::span<const TruckFailure>);  // 0: sound, up to 3

// Builds the lamps inside an element, in place of any earlier ones. What it gives takes these lamps away again.
std::function<void()> Mount(engine::ui::doc::Element& host);

// The lamps look by themselves three times a second; these make them look now.
void NotifyDamaged();
inline void NotifyRepaired() { NotifyDamaged(); }
inline void OnDriveHudVisibility(bool) { NotifyDamaged(); }

// In a session, gives the function that repairs the player's truck for everybody. Empty for a player alone, who gets a new
// truck.
inline std::function<std::function<void()>()> repairForAll;

void Prewarm();

}  // namespace game::TruckDamageIndicator
