#include "game/replay/session/built_truck.h"

#include "game/driving/factory/truck_spawn_payload.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

TruckRoot& BuildTruck(const ReplayRecording& recording, int index, bool preview) {
    const ReplayTruck& recorded = recording.trucks[index];
    Vec3 position;
    Quat rotation;
    if (!recorded.payload || recorded.rootTrack < 0 ||
        !recording.tracks[recorded.rootTrack].Sample(recording, 0, position, rotation))
        throw Error("Replay truck '" + recorded.name + "' has no build data.");
    return BuildTruck(recorded.name, DeserializeSpawnPayload(*recorded.payload), position, rotation,
                      {.id = index, .isUIPreview = preview, .trackForCleanup = !preview});
}

}  // namespace game
