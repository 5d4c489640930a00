#pragma once

#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/maths.h"
#include "game/data/records/info.h"

namespace game::GameEntities {

// One impact that left a dent.
struct Hit {
    engine::Vec3 position, direction, normal, velocity;
    float power = 0;
    int childId = 0;  // which part of the truck

    static void Describe(engine::Type<Hit>&);
};

// The damage of one truck. Only the code that writes the bytes can read them.
struct DamageInfo : Info {
    static constexpr bool kBulky = true;

    int truckOID = 0;
    std::vector<Hit> hits;
    engine::Bytes scrapeStamps, failureData, meshState;

    std::string UniqueKey() const { return std::to_string(truckOID); }
    static void Describe(engine::Type<DamageInfo>&);
};

// How the player customised one truck: the saved members of its parts.
struct RewardInfo : Info {
    static constexpr bool kBulky = true;

    int truckOID = 0;
    engine::Bytes data;
    engine::Bytes before;  // of a painted truck: as it was before the changes that the server lacks

    std::string UniqueKey() const { return std::to_string(truckOID); }
    static void Describe(engine::Type<RewardInfo>&);
};

}  // namespace game::GameEntities
