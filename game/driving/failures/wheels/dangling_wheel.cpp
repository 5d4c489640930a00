#include "game/driving/failures/wheels/dangling_wheel.h"

#include <vector>

#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/failures/breakaway_part.h"
#include "game/driving/failures/failure_module.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

Undo TearOffDangling(DamageController& damage, int corner) {
    Wheel* const wheel = damage.wheels[corner].Get();
    Body* const axle = damage.AxleBody(corner / 2);
    if (!wheel || wheel->broken || !axle) return {};
    damage.RemoveWheel(corner, false);

    Transform& place = wheel->GetTransform();
    // Remembered, since hanging puts all parts of it on the layer of debris
    std::vector<std::pair<Ref<SceneObject>, int>> layers;
    for (const Transform* below : place.GetAll<Transform>(Where::Below, Inactive::Include))
        layers.emplace_back(&below->GetObject(), below->GetObject().Layer());
    BreakawayPart::Dangle(place, *axle,
                          {.hingeAxis = {0, -0.35f * SideOf(corner), 1},
                           .mass = 28,
                           .stiffness = 0.1f,
                           .breakLoad = 3,
                           .despawnAfter = 0,
                           .breakForce = 9000,
                           .breakTorque = 4000});
    return Undo([layers] {
        for (const auto& [object, layer] : layers)
            if (object) object->SetLayer(layer);
    });
}

}  // namespace game
