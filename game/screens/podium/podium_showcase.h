#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/shapes.h"
#include "engine/scene/behaviour.h"
#include "game/data/records/truck_state.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/screens/podium/podium_placement.h"
#include "game/screens/podium/staged_camera.h"

namespace game {

class FreestylePodiumNameplates;

// The three best of a match on a podium, rebuilt with their paint and their dents, with fireworks around the winner. It stands
// where the level has podium points, else on the nearest open ground. Nothing of it is networked.
class FreestylePodiumShowcase final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;
    static constexpr std::size_t kPlaces = 3;

    struct Entry {
        int rank = 1;
        std::string truckName, driverName, reward;  // `reward` is empty if there is none
        TruckSpawnPayload payload;
        GameEntities::DamageInfo damage = {};
        bool isLocal = false;  // the camera turns a little towards this truck
    };

    static FreestylePodiumShowcase* Play(std::vector<Entry>, Vec3 focusHint);  // nullptr: there was nothing to show
    void Dismiss();

    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<FreestylePodiumShowcase>&);

private:
    struct Framing {
        Vec3 focus, facing;
        float distance = 0;
    };

    PodiumPlacement::Stage ResolveAnchors(int count, Vec3 focusHint);
    bool Build(std::vector<Entry>&&, Vec3 focusHint);
    TruckRoot* BuildTruck(const Entry&, const PodiumAnchor&);
    void FireVolley(Vec3 centre);
    void FitWindow();
    void Aim();

    std::vector<engine::Ref<engine::SceneObject>> spawned_;
    engine::Ref<FreestylePodiumNameplates> nameplates_;
    std::optional<StagedCamera> camera_;
    std::vector<engine::Bounds> boxes_;  // around the trucks
    Framing framing_;
    float fittedAspect_ = 0;
    double since_ = 0;
};

}  // namespace game
