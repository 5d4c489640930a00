#include "game/editor/entities/markers.h"

#include <utility>

#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

ChildObjLink* ChildObjLink::TryFindChild(const SceneObject* parent, std::string_view guid) {
    if (!parent) return nullptr;
    for (ChildObjLink* link : parent->GetAll<ChildObjLink>(Where::Below))
        if (link->m_entityGuid == guid) return link;
    return nullptr;
}

void ChildObjLink::Describe(Type<ChildObjLink>& t) {
    t.Name("VYRGames.RuntimeEditor.ChildObjLink").Base<Behaviour>();
    t.Field("m_entityGuid", &ChildObjLink::m_entityGuid);
}

Vec3 CustomPivot::GetWorldPivot() const { return GetTransform().PointToWorld(m_localPivot); }
Vec3 CustomPivot::GetWorldOffset() const {
    return Near(m_localPivot, {}) ? Vec3() : GetWorldPivot() - GetTransform().Position();
}

void CustomPivot::Describe(Type<CustomPivot>& t) {
    t.Name("VYRGames.RuntimeEditor.CustomPivot").Base<Behaviour>();
    t.Field("m_localPivot", &CustomPivot::m_localPivot);
}

Vec3 ScalingLimits::MinimumScale() const {
    if (m_uniform) return Vec3::One() * std::min(m_uniformMin, m_uniformMax);
    return {std::min(m_min.x, m_max.x), std::min(m_min.y, m_max.y), std::min(m_min.z, m_max.z)};
}

Vec3 ScalingLimits::MaximumScale() const {
    if (m_uniform) return Vec3::One() * std::max(m_uniformMin, m_uniformMax);
    return {std::max(m_min.x, m_max.x), std::max(m_min.y, m_max.y), std::max(m_min.z, m_max.z)};
}

void ScalingLimits::Describe(Type<ScalingLimits>& t) {
    t.Name("VYRGames.RuntimeEditor.ScalingLimits");
    t.Field("m_uniform", &ScalingLimits::m_uniform);
    t.Field("m_uniformMin", &ScalingLimits::m_uniformMin);
    t.Field("m_uniformMax", &ScalingLimits::m_uniformMax);
    t.Field("m_min", &ScalingLimits::m_min);
    t.Field("m_max", &ScalingLimits::m_max);
}

void EntityScaleLimits::Describe(Type<EntityScaleLimits>& t) {
    t.Name("VYRGames.RuntimeEditor.EntityScaleLimits").Base<Behaviour>();
    t.Field("m_limits", &EntityScaleLimits::m_limits);
}

void RuntimeColliderGroup::EnableColliders(int layer) {
    if (m_colliderOption == ColliderOption::GeneratedFromRenderers) GenerateColliders(layer);
    if (m_colliderOption != ColliderOption::Custom) return;
    for (const Ref<SceneObject>& custom : m_customColliders)
        if (custom) custom->SetLayer(layer), custom->SetActive(true);
}

void RuntimeColliderGroup::DisableColliders() {
    for (const Ref<SceneObject>& generated : std::exchange(generated_, {})) DestroyNow(generated.Get());
    if (m_colliderOption != ColliderOption::Custom) return;
    for (const Ref<SceneObject>& custom : m_customColliders)
        if (custom) custom->SetActive(false);
}

void RuntimeColliderGroup::GenerateColliders(int layer) {
    DisableColliders();
    for (MeshFilter* filter : GetAll<MeshFilter>(Where::Below, Inactive::Include)) {
        if (!filter->SharedMesh() || !filter->Get<MeshRenderer>()) continue;
        SceneObject& holder = SceneObject::Create(m_customMeshName.empty() ? std::string(kDefaultObjName) : m_customMeshName,
                                                  &filter->GetTransform());
        holder.SetLayer(layer);
        if (!m_customMeshTag.empty()) holder.SetTag(m_customMeshTag);
        auto& collider = holder.Add<MeshCollider>();
        collider.SetConvex(true);
        collider.SetSharedMesh(filter->SharedMesh());
        generated_.push_back(&holder);
    }
}

void RuntimeColliderGroup::Describe(Type<RuntimeColliderGroup>& t) {
    using T = RuntimeColliderGroup;
    t.Name("VYRGames.RuntimeEditor.RuntimeColliderGroup").Base<Behaviour>();
    t.Field("m_colliderOption", &T::m_colliderOption);
    t.Field("m_customColliders", &T::m_customColliders);
    t.Field("m_customMeshName", &T::m_customMeshName);
    t.Field("m_customMeshTag", &T::m_customMeshTag);
    t.Field("generated", &T::generated_).Private();  // a copy of the object has copies of them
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

}  // namespace VYRGames::RuntimeEditor
