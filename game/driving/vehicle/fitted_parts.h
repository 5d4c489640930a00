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

// Applies fitted parts from the save store to a truck. The player's truck gets them when it is initialised. Each value is
// calculated from the stock one, so changes never add up.
class FittedParts {
public:
    using UpgradeType = GameEntities::UpgradeType;

    explicit FittedParts(TruckRoot& truck) : truck_(truck) {}

    void Fit();  // call it at the end of Initialise, which has just written the stock values

    const UpgradeAsset* AttachedPart(UpgradeType) const;  // nullptr: the truck is not of the catalogue
    float PartStatMultiplier(UpgradeType) const;
    float PartTopSpeedMultiplier() const;
    float PartWindOutScale() const;
    void ApplyPartStats();
    bool RebuildForPart(UpgradeType);  // true: the truck sits differently now
    void RebuildWheels();
    void RebuildAxle();
    void RebuildSuspension();
    float TotalWeightKg() const;
    float EquippedWeightKg() const;  // includes the axle that is fitted, even before RebuildAxle

    void SetAxleTrack(float frontMultiplier, float backMultiplier);
    bool ApplyRewardBlob(std::string_view base64);  // applies the customisation of any player; false: it can't be used

    engine::Event<> onSuspensionBuilt;  // the joints were rebuilt with the fitted springs. The axles stay as they were built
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
