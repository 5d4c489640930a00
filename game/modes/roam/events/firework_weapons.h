#pragma once

#include <cstdint>
#include <string>

#include "engine/core/maths.h"

namespace game {

enum class FireworkWeapon : uint8_t { None, Rocket, Mortar, RomanCandle, Spread };

struct FireworkWeaponStats {
    float range = 0;      // metres
    float halfAngle = 0;  // degrees
    float blastRadius = 0;
    int rounds = 0;
    bool singleTarget = false, lobbed = false;  // lobbed: it comes down where its range ends
    float knockback = 0;                        // m/s
};

// Weapons with which trucks shoot at each other. They fire straight ahead.
namespace FireworkWeapons {

const FireworkWeaponStats& Stats(FireworkWeapon);  // for None and unknown numbers, it gives a weapon that reaches nobody
std::string Name(FireworkWeapon);                  // for players
FireworkWeapon Random();
engine::Vec3 FlatForward(engine::Vec3 direction);
engine::Vec3 LobPoint(FireworkWeapon, engine::Vec3 origin, engine::Vec3 forward);

// The distance to the target: from the truck, or from where a lobbed shot comes down. Below 0: it misses.
float Hits(FireworkWeapon, engine::Vec3 origin, engine::Vec3 forward, engine::Vec3 target);

}  // namespace FireworkWeapons
}  // namespace game
