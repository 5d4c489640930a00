#include "game/editor/viewport/scene_raycaster.h"

#include <array>

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

constexpr float kForgivingRadius = 0.1f;

std::optional<Hit> FirstNotIgnored(std::span<const Hit> hits, SceneRaycaster::Ignored ignored) {
    for (const Hit& hit : hits) {
        const auto holdsIt = [&](const Ref<SceneObject>& object) {
            return object && hit.collider->GetTransform().IsUnder(object->GetTransform());
        };
        if (std::ranges::none_of(ignored, holdsIt)) return hit;
    }
    return {};
}

}  // namespace

std::optional<Hit> SceneRaycaster::TryRaycast(const Ray& ray, float maxDistance, Ignored ignored) const {
    const std::optional<Hit> hit = DoRaycast(ray, maxDistance, ignored);
    return hit && ValidateRaycast(*hit) ? hit : std::nullopt;
}

std::optional<Hit> SceneRaycaster::TryRaycast(const Camera* camera, Vec2 screenPosition, Ignored ignored) const {
    if (!camera) return {};
    return TryRaycast(camera->RayAt(screenPosition), camera->Far() - camera->Near(), ignored);
}

std::optional<Hit> SceneRaycaster::DoRaycast(const Ray& ray, float maxDistance, Ignored ignored) const {
    const Filter filter{.layers = RaycastLayerMask()};
    std::array<Hit, 64> room;
    const std::span<Hit> hits = std::span(room).first(ignored.empty() ? 1 : room.size());
    if (const auto exact = FirstNotIgnored(Physics::RaycastAll(ray, maxDistance, hits, filter), ignored)) return exact;
    const Volume ball = Volume::Ball(ray.origin, kForgivingRadius);
    return FirstNotIgnored(Physics::SweepAll(ball, ray.direction, maxDistance, hits, filter), ignored);
}

void SceneRaycaster::Describe(Type<SceneRaycaster>& t) { t.Name("VYRGames.RuntimeEditor.SceneRaycaster").Base<Behaviour>(); }

void MultiLayerRaycaster::Describe(Type<MultiLayerRaycaster>& t) {
    t.Name("VYRGames.RuntimeEditor.MultiLayerRaycaster").Base<SceneRaycaster>();
    t.Field("m_raycastLayerMask", &MultiLayerRaycaster::raycastLayerMask);
}

void SelectionRaycaster::Describe(Type<SelectionRaycaster>& t) {
    t.Name("VYRGames.RuntimeEditor.SelectionRaycaster").Base<SceneRaycaster>();
    t.Field("m_raycastLayer", &SelectionRaycaster::raycastLayer);
    t.Field("m_raycastLayerSecond", &SelectionRaycaster::raycastLayerSecond);
}

}  // namespace game
