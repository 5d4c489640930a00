#include "game/multiplayer/truck/clear_view.h"

#include <cmath>

#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "game/multiplayer/entities/network_entity.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

ClearView::ClearView()
    : before_(Camera::beforeCull.Add([this](Camera& camera) { Hide(camera); })),
      after_(Camera::afterDraw.Add([this](Camera&) { Show(); })) {}

void ClearView::Hide(Camera& camera) {
    constexpr Vec3 kHalf{2.2f, 2.4f, 3.6f};  // metres, with a little air
    if (&camera != Camera::Main()) return;
    const Vec3 eye = camera.GetTransform().Position();
    for (const NetworkTruck* truck : NetworkEntity::GetTrucks()) {
        if (truck == NetworkTruck::local.Get()) continue;
        const Vec3 at = Inverse(truck->GetTransform().Rotation()) * (eye - truck->GetTransform().Position());
        if (std::abs(at.x) > kHalf.x || std::abs(at.y) > kHalf.y || std::abs(at.z) > kHalf.z) continue;
        for (Renderer* renderer : truck->GetAll<Renderer>(Where::Below))
            if (renderer->Enabled()) renderer->SetEnabled(false), hidden_.emplace_back(renderer);
    }
}

void ClearView::Show() {
    for (const auto& renderer : hidden_)
        if (renderer) renderer->SetEnabled(true);
    hidden_.clear();
}

}  // namespace game
