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

static bool IsIn(const Transform& truck, Vec3 point, Vec3 half) {
    const Vec3 at = Inverse(truck.Rotation()) * (point - truck.Position());
    return std::abs(at.x) < half.x && std::abs(at.y) < half.y && std::abs(at.z) < half.z;
}

// How far the view from the camera must be free: up to the player's truck if the camera follows it.
static float FreeLength(const Camera& camera, Vec3 to) {
    constexpr float kFollows = 13, kCentre = 0.9f;
    const float away = Length(to);
    return away < kFollows && Dot(camera.GetTransform().Forward(), to) > kCentre * away ? away : 0;
}

void ClearView::Hide(Camera& camera) {
    // metres: half the size of the space around a truck, and of the truck
    constexpr Vec3 kAround{2.2f, 2.4f, 3.6f}, kBody{1.4f, 1.6f, 2.6f};
    constexpr float kStep = 0.7f;
    if (&camera != Camera::Main()) return;
    const NetworkTruck* const own = NetworkTruck::local.Get();
    const Vec3 eye = camera.GetTransform().Position();
    const Vec3 to = own ? own->GetTransform().Position() + Vec3::Up() - eye : Vec3();
    const float length = FreeLength(camera, to);
    const auto hides = [&](const Transform& truck) {
        for (float along = kStep; along < length; along += kStep) {
            const Vec3 point = eye + Normalise(to) * along;
            if (IsIn(own->GetTransform(), point, kBody)) break;
            if (IsIn(truck, point, kBody)) return true;
        }
        return IsIn(truck, eye, kAround);
    };
    for (const NetworkTruck* truck : NetworkEntity::GetTrucks()) {
        if (truck == own || !hides(truck->GetTransform())) continue;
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
