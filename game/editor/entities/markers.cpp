#include "game/editor/entities/markers.h"

#include <utility>

#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

ChildObjLink* ChildObjLink::TryFindChild(const SceneObject* parent, std::string_view guid) {
    if (!parent) return nullptr;
    for (ChildObjLink* link : parent->GetAll<ChildObjLink>(Where::Below))
        if (link->entityGuid == guid) return link;
    return nullptr;
}

void ChildObjLink::Describe(Type<ChildObjLink>& t) {
    t.Name("VYRGames.RuntimeEditor.ChildObjLink").Base<Behaviour>();
    t.Field("m_entityGuid", &ChildObjLink::entityGuid);
}

Vec3 CustomPivot::GetWorldPivot() const { return GetTransform().PointToWorld(localPivot); }
Vec3 CustomPivot::GetWorldOffset() const {
    return Near(localPivot, {}) ? Vec3() : GetWorldPivot() - GetTransform().Position();
}

void CustomPivot::Describe(Type<CustomPivot>& t) {
    t.Name("VYRGames.RuntimeEditor.CustomPivot").Base<Behaviour>();
    t.Field("m_localPivot", &CustomPivot::localPivot);
}

Vec3 ScalingLimits::MinimumScale() const {
    if (uniform) return Vec3::One() * std::min(uniformMin, uniformMax);
    return {std::min(min.x, max.x), std::min(min.y, max.y), std::min(min.z, max.z)};
}

Vec3 ScalingLimits::MaximumScale() const {
    if (uniform) return Vec3::One() * std::max(uniformMin, uniformMax);
    return {std::max(min.x, max.x), std::max(min.y, max.y), std::max(min.z, max.z)};
}

void ScalingLimits::Describe(Type<ScalingLimits>& t) {
    t.Name("VYRGames.RuntimeEditor.ScalingLimits");
    t.Field("m_uniform", &ScalingLimits::uniform);
    t.Field("m_uniformMin", &ScalingLimits::uniformMin);
    t.Field("m_uniformMax", &ScalingLimits::uniformMax);
    t.Field("m_min", &ScalingLimits::min);
    t.Field("m_max", &ScalingLimits::max);
}

void EntityScaleLimits::Describe(Type<EntityScaleLimits>& t) {
    t.Name("VYRGames.RuntimeEditor.EntityScaleLimits").Base<Behaviour>();
    t.Field("m_limits", &EntityScaleLimits::limits);
}

void RuntimeColliderGroup::EnableColliders(int layer) {
    if (colliderOption == ColliderOption::GeneratedFromRenderers) GenerateColliders(layer);
    if (colliderOption != ColliderOption::Custom) return;
    for (const Ref<SceneObject>& custom : customColliders)
        if (custom) custom->SetLayer(layer), custom->SetActive(true);
}

void RuntimeColliderGroup::DisableColliders() {
    for (const Ref<SceneObject>& generated : std::exchange(generated_, {})) DestroyNow(generated.Get());
    if (colliderOption != ColliderOption::Custom) return;
    for (const Ref<SceneObject>& custom : customColliders)
        if (custom) custom->SetActive(false);
}

void RuntimeColliderGroup::GenerateColliders(int layer) {
    DisableColliders();
    for (MeshFilter* filter : GetAll<MeshFilter>(Where::Below, Inactive::Include)) {
        if (!filter->SharedMesh() || !filter->Get<MeshRenderer>()) continue;
        SceneObject& holder = SceneObject::Create(customMeshName.empty() ? std::string(kDefaultObjName) : customMeshName,
                                                  &filter->GetTransform());
        holder.SetLayer(layer);
        if (!customMeshTag.empty()) holder.SetTag(customMeshTag);
        auto& collider = holder.Add<MeshCollider>();
        collider.SetConvex(true);
        collider.SetSharedMesh(filter->SharedMesh());
        generated_.push_back(&holder);
    }
}

void RuntimeColliderGroup::Describe(Type<RuntimeColliderGroup>& t) {
    using T = RuntimeColliderGroup;
    t.Name("VYRGames.RuntimeEditor.RuntimeColliderGroup").Base<Behaviour>();
    t.Field("m_colliderOption", &T::colliderOption);
    t.Field("m_customColliders", &T::customColliders);
    t.Field("m_customMeshName", &T::customMeshName);
    t.Field("m_customMeshTag", &T::customMeshTag);
    // private to each object, since copies of it have colliders of their own
    t.Field("generated", &T::generated_).Private();
    t.Method("EnableColliders", &T::EnableColliders).Takes({"layer"});
    t.Method("DisableColliders", &T::DisableColliders);
}

void Describe(Type<RuntimeColliderGroup::ColliderOption>& t) {
    using enum RuntimeColliderGroup::ColliderOption;
    t.Name("VYRGames.RuntimeEditor.RuntimeColliderGroup+ColliderOption");
    t.Value("GeneratedFromRenderers", GeneratedFromRenderers).Value("Custom", Custom).Value("None", None);
}

void ScreenshotExclude::Describe(Type<ScreenshotExclude>& t) {
    t.Name("VYRGames.RuntimeEditor.ScreenshotExclude").Base<Behaviour>();
}

void LevelScreenshotMarker::Describe(Type<LevelScreenshotMarker>& t) { t.Name("LevelScreenshotMarker").Base<Behaviour>(); }

}  // namespace game
