#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/data/records/upgrade_asset.h"

namespace engine {
class Mesh;
class MeshFilter;
}  // namespace engine

namespace game::GameEntities {
void Describe(engine::Type<UpgradeType>&);
}

namespace game {

class TruckRoot;

// The place on a chassis for one kind of part.
class TruckUpgrade final : public engine::Behaviour {
public:
    UpgradeType upgradeType = UpgradeType::Engine;
    engine::Ref<engine::SceneObject> loadedObject;  // the part's model; none: it can't be seen
    engine::Ref<engine::Transform> cameraTarget;    // what a close view looks at; none: the mount
    engine::Vec2 startingRotation;  // yaw and pitch of a close view; zero: the usual ones for this type of part

    static void Describe(engine::Type<TruckUpgrade>&);
};

// Shows a truck's parts on it. Engines, intakes, exhausts and gearboxes are templates of Upgrades/. Shocks, axles and tyres
// move with the rig and wear the chassis' colours, so they stay what they are and get another mesh: a look, which the
// chassis' recipe makes beside the stock one.
//     truck.truckUpgrades->Initialise();  // any time after the factory made it
class TruckUpgrades final : public engine::Behaviour {
public:
    std::vector<engine::Ref<TruckUpgrade>> upgrades;  // the mounts, by type
    std::vector<const UpgradeAsset*> upgradeInfos;    // the parts that were loaded last

    void Initialise();  // loads the parts that the player has fitted to this truck
    void Initialise(std::span<const UpgradeAsset* const> attachedInfos);

    // Only changes how the truck looks: what it drives with is what the save store says.
    void ChangeUpgrade(const UpgradeAsset&);
    TruckUpgrade* TryGetMount(UpgradeType);  // nullptr: such parts are not seen

    // Raised with the part's type, its tier, and the object that shows it
    static inline constinit engine::Event<int, int, engine::SceneObject&> onUpgradeChanged;

    static void Describe(engine::Type<TruckUpgrades>&);

private:
    struct Stock {
        engine::Ref<engine::MeshFilter> filter;
        engine::Ref<engine::Mesh> mesh;
    };

    void PreInit();
    std::string_view PartName(const UpgradeAsset&) const;  // the visible part's name; empty: this upgrade can't be seen
    void MountPart(const UpgradeAsset&, TruckUpgrade&);
    void ApplyLook(std::span<const Stock>, const UpgradeAsset&);
    void ApplyTyreLook(const UpgradeAsset&);

    engine::Ref<TruckRoot> carController_;
    std::vector<Stock> stockShocks_, stockAxles_;
};

}  // namespace game
