// Ties a recording that was read from a file to the things in the scene.
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/recording/replay_recording.h"

using namespace engine;

namespace game {

int ReplayRecording::Bind(std::span<TruckRoot* const> trucks) {
    for (std::size_t i = 0; i < this->trucks.size(); i++) this->trucks[i].live = i < trucks.size() ? trucks[i] : nullptr;
    int missing = 0;
    for (ReplayTrack& track : tracks)
        if (track.pieceRef < 0) missing += !(track.live = Resolve(track.truck, track.path));
    for (ReplayProp& prop : props) missing += !(prop.live = ResolveScene(prop.path));
    for (ReplayDamageRef& ref : damageRefs) {
        const Transform* const place = Resolve(ref.truck, ref.path);
        missing += !(ref.live = place ? place->Get<DamageTarget>() : nullptr);
    }
    return missing;
}

Transform* ReplayRecording::Resolve(int truck, std::string_view path) const {
    if (truck < 0) return ResolveScene(path);
    return HasTruck(truck) && trucks[truck].live ? ResolveRelative(trucks[truck].live->GetTransform(), path) : nullptr;
}

}  // namespace game
