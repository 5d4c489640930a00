#include "game/modes/roam/events/firework_weapons.h"

#include <cmath>

#include "engine/core/random.h"
#include "game/modes/roam/event_mode.h"

using namespace engine;

namespace game {

const FireworkWeaponStats& FireworkWeapons::Stats(FireworkWeapon weapon) {
    static constexpr FireworkWeaponStats kAll[] = {
        {},
        {.range = 70, .halfAngle = 10, .rounds = 3, .singleTarget = true, .knockback = 14},
        {.range = 30, .blastRadius = 9, .rounds = 2, .lobbed = true, .knockback = 20},
        {.range = 45, .halfAngle = 24, .rounds = 4, .knockback = 8},
        {.range = 20, .halfAngle = 45, .rounds = 3, .knockback = 16},
    };
    return kAll[weapon <= FireworkWeapon::Spread ? int(weapon) : 0];
}

std::string FireworkWeapons::Name(FireworkWeapon weapon) {
    switch (weapon) {
        case FireworkWeapon::Rocket: return EventText("weapon_rocket", "ROCKET");
        case FireworkWeapon::Mortar: return EventText("weapon_mortar", "MORTAR");
        case FireworkWeapon::RomanCandle: return EventText("weapon_romancandle", "ROMAN CANDLE");
        case FireworkWeapon::Spread: return EventText("weapon_spread", "SCATTER SHOT");
        default: return "";
    }
}

FireworkWeapon FireworkWeapons::Random() { return FireworkWeapon(engine::Random::Shared().Range(1, 5)); }

Vec3 FireworkWeapons::FlatForward(Vec3 direction) {
    direction.y = 0;
    return Length(direction) < 0.01f ? Vec3::Forward() : Normalise(direction);
}

Vec3 FireworkWeapons::LobPoint(FireworkWeapon weapon, Vec3 origin, Vec3 forward) {
    return origin + FlatForward(forward) * Stats(weapon).range;
}

float FireworkWeapons::Hits(FireworkWeapon weapon, Vec3 origin, Vec3 forward, Vec3 target) {
    constexpr float kHeight = 8, kNearest = 1, kMiss = -1;
    const FireworkWeaponStats& stats = Stats(weapon);
    if (stats.range <= 0 || std::abs(target.y - origin.y) > kHeight) return kMiss;
    if (stats.lobbed) {
        const float distance = EventModeBase::DistXZ(target, LobPoint(weapon, origin, forward));
        return distance <= stats.blastRadius ? distance : kMiss;
    }
    const Vec3 to{target.x - origin.x, 0, target.z - origin.z};
    const bool reaches = Length(to) >= kNearest && Length(to) <= stats.range;
    return reaches && Angle(FlatForward(forward), to) <= stats.halfAngle ? Length(to) : kMiss;
}

}  // namespace game
