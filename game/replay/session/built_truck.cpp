#include "game/replay/session/built_truck.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/generator.h"

using namespace engine;
using namespace game;

namespace game {

// Keeps what a truck's TruckInfo points to, for one that is not of the catalogue.
class OwnTruckAsset final : public Component {
public:
    std::unique_ptr<TruckAsset> asset;
    static void Describe(Type<OwnTruckAsset>&);
};

void OwnTruckAsset::Describe(Type<OwnTruckAsset>& t) { t.Name("OwnTruckAsset").Base<Component>(); }

TruckRoot& BuildTruck(const ReplayRecording& recording, int index, bool preview) {
    const ReplayTruck& recorded = recording.trucks[index];
    Vec3 position;
    Quat rotation;
    if (!recorded.payload || recorded.rootTrack < 0 ||
        !recording.tracks[recorded.rootTrack].Sample(recording, 0, position, rotation))
        throw Error("Replay truck '" + recorded.name + "' has no build data.");

    const TruckSpawnPayload payload = DeserializeSpawnPayload(*recorded.payload);
    auto asset = std::make_unique<TruckAsset>(CreateTruckAsset(payload));
    TruckRoot& truck =
        Generator::Trucks::Create(recorded.name, *asset, position, rotation,
                                  {.id = index, .isUIPreview = preview, .trackForCleanup = !preview, .customised = false});
    truck.GetObject().Add<OwnTruckAsset>().asset = std::move(asset);
    Dress(truck, payload);
    return truck;
}

}  // namespace game
