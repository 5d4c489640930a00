#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/object.h"

namespace engine {
class Body;
}

namespace game::GameEntities {
enum class UpgradeType;
}

namespace game {

class TruckRoot;
class Wheel;
struct UpgradeAsset;

// What fitted parts do to a truck, as the save store has them. The player's truck takes them when it is initialised. Each
// value is worked out from the stock one, so that changes never pile up.
class FittedParts {
public:
    using UpgradeType = GameEntities::UpgradeType;

    explicit FittedParts(TruckRoot& truck) : truck_(truck) {}

    void Fit();  // at the end of Initialise, which has just written the stock values

    const UpgradeAsset* AttachedPart(UpgradeType) const;  // nullptr: the truck is not of the catalogue
    float PartStatMultiplier(UpgradeType) const;
    float PartTopSpeedMultiplier() const;
    float PartWindOutScale() const;
    void ApplyPartStats();
    bool RebuildForPart(UpgradeType);  // true: it sits differently now
    void RebuildWheels();
    void RebuildAxle();
    void RebuildSuspension();
    float TotalWeightKg() const;
    float EquippedWeightKg() const;  // with the axle that is fitted, also before RebuildAxle

    void SetAxleTrack(float frontMultiplier, float backMultiplier);
    bool ApplyRewardBlob(std::string_view base64);  // somebody's customisation; false: it cannot be used

    engine::Event<> onSuspensionBuilt;  // it has new joints, with the springs of its parts. Its axles are as they were built
    engine::Event<> onShocksFitted;     // the springs and dampers of its joints were set anew

private:
    struct Stock {
        struct OfWheel {
            engine::Ref<Wheel> wheel;
            float brakeTorque, handbrakeTorque, steeringAngle;
        };
        std::vector<OfWheel> wheels = {};
        std::vector<std::pair<engine::Ref<engine::Body>, float>> masses = {};
        float frontSpring = 0, backSpring = 0;
    };

    TruckRoot& truck_;
    Stock stock_;
};

}  // namespace game
