// Ties a recording that was read from a file to the things in the scene.
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/recording/replay_recording.h"

using namespace engine;

namespace game {

int ReplayRecording::Bind(std::span<CarController* const> trucks) {
    for (std::size_t i = 0; i < Trucks.size(); i++) Trucks[i].Live = i < trucks.size() ? trucks[i] : nullptr;
    int missing = 0;
    for (ReplayTrack& track : Tracks)
        if (track.PieceRef < 0) missing += !(track.Live = Resolve(track.Truck, track.Path));
    for (ReplayProp& prop : Props) missing += !(prop.Live = ResolveScene(prop.Path));
    for (ReplayDamageRef& ref : DamageRefs) {
        const Transform* const place = Resolve(ref.Truck, ref.Path);
        missing += !(ref.Live = place ? place->Get<DamageTarget>() : nullptr);
    }
    return missing;
}

Transform* ReplayRecording::Resolve(int truck, std::string_view path) const {
    if (truck < 0) return ResolveScene(path);
    return HasTruck(truck) && Trucks[truck].Live ? ResolveRelative(Trucks[truck].Live->GetTransform(), path) : nullptr;
}

}  // namespace game
