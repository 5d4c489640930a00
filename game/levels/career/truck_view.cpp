#include "game/levels/career/truck_view.h"

#include "engine/render/light.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/rendering/projected_shadow.h"

using namespace engine;

namespace game {

static void ThrowShadow(CarController& truck) {
    Light* const sun = Lighting::Sun();
    const ProjectedShadow::Settings settings{
        .resolution = 1024,
        .distance = 12,
        .ignoreMask = ~engine::Layers::Mask({"Ground"}),
        .cullingMask = engine::Layers::Mask({"TransparentFX", "Truck", "Shadow", "EventParticipant"}),
        .mode = ProjectedShadowMode::Aliased,
    };
    ProjectedShadow::CreateOrRetarget(&truck.GetTransform(), sun ? &sun->GetTransform() : nullptr, settings, false);
}

void ViewTruck(CarController& truck, const Transform* levelCameras) {
    ThrowShadow(truck);
    if (levelCameras) SettingsGame::CreateCameras(truck, *levelCameras, false);
    else SettingsGame::CreateCameras(truck, std::span<const Vec3>(), false);
    truck.ChangePreferredCamera();
}

}  // namespace game
