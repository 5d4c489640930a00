#include "game/levels/objects/generated/roof_tiling.h"

#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/util/budgets.h"

using namespace engine;

namespace game {
namespace {

void Tile(Renderer* renderer, Vec2 repeats, Vec2 offset) {
    static const Property kTiling{"_MainTex_ST"};
    if (renderer) MaterialPropertyBlockPool::Get(renderer)->Set(kTiling, Vec4{repeats.x, repeats.y, offset.x, offset.y});
}

}  // namespace

void RoofTiling::OnStart() {
    if (childRenderer) initialRendererTiling = 7;
    Rebuild();
    onAutoAssignData.Raise();
}

void RoofTiling::OnUpdate() {
    if (Near(GetTransform().LocalScale(), previousScale_)) return;
    Rebuild();
    StartRoutine(Announce());
}

Task<> RoofTiling::Announce() {
    co_await NextFrame();
    onAutoAssignData.Raise();
}

void RoofTiling::Rebuild() {
    const Vec3 s = previousScale_ = GetTransform().LocalScale();
    for (const Transform* child : GetTransform().Children()) {
        SceneObject* const object = &child->GetObject();
        if (object->Get<RuntimeEntityBase>()) continue;  // a player has hung it there
        if (childPrefab != object && childPrefabZ != object && lightPrefab != object && deleteImmune != object)
            Destroy(object);
    }
    copiesOfAll_ -= std::exchange(copies_, 0);
    if (s.x * s.y * s.z == 0 || beamSpacing <= 0) return;

    const float lightSpacing = beamSpacing * float(lightsEveryXBeam);
    if (hasLights && lightSpacing > 0)
        Scatter(*lightPrefab, {}, {lightSpacing, 0, lightSpacing}, {1 / s.x, 1 / s.y, 1 / s.z});
    Scatter(*childPrefab, {0, 0, centreOffset * s.z}, {beamSpacing, 0, 0}, {1 / s.x, 1 / s.y, 1});
    Scatter(*childPrefabZ, {centreOffset * s.x, 0, 0}, {0, 0, beamSpacing}, {1, 1 / s.y, 1 / s.z});
    const Vec2 size{std::abs(s.x), std::abs(s.z)};
    for (Renderer* surface : {roofRenderer.Get(), roofRendererTop.Get()}) Tile(surface, size, size * -0.5f);
}

// Copies the object as far as the roof reaches to both sides, along each axis that has a spacing.
void RoofTiling::Scatter(SceneObject& original, Vec3 from, Vec3 spacing, Vec3 scale) {
    Transform& roof = GetTransform();
    const Vec3 size = roof.LocalScale();
    const auto reach = [](float scaled, float apart) { return apart > 0 ? int(std::floor(scaled * 5 / apart)) : 0; };
    int nx = reach(size.x, spacing.x), nz = reach(size.z, spacing.z);
    const auto count = [&] { return std::max(2 * nx + 1, 0) * int64_t(std::max(2 * nz + 1, 0)); };
    while (count() > 1 && count() > int(Budgets::kBeams.most) - copiesOfAll_) nx /= 2, nz /= 2;
    if (count() > int(Budgets::kBeams.most) - copiesOfAll_) return;
    copies_ += int(count()), copiesOfAll_ += int(count());
    const bool isBeam = lightPrefab != &original;
    const Renderer* const surface = (childPrefab == &original ? childRenderer : childRendererZ).Get();
    const float repeats = initialRendererTiling * std::abs(spacing.x > 0 ? size.z : size.x);
    original.SetActive(false);
    for (int i = -nx; i <= nx; i++)
        for (int j = -nz; j <= nz; j++) {
            SceneObject& copy = Instantiate(original, &roof);
            copy.GetTransform().SetPosition(roof.Position() +
                                            roof.Rotation() * (from + spacing * Vec3{float(i), 0, float(j)}));
            copy.GetTransform().SetLocalScale(scale);
            copy.SetActive(true);
            if (!isBeam || !surface) continue;
            for (Renderer* renderer : copy.GetAll<Renderer>(Where::Below))
                if (renderer->SharedMaterial() == surface->SharedMaterial()) Tile(renderer, {repeats, 1}, {-repeats / 2, 1});
        }
}

void RoofTiling::Describe(Type<RoofTiling>& t) {
    t.Name("RoofTiling").Base<Behaviour>();
    t.Field("childPrefab", &RoofTiling::childPrefab);
    t.Field("childPrefabZ", &RoofTiling::childPrefabZ);
    t.Field("lightPrefab", &RoofTiling::lightPrefab);
    t.Field("deleteImmune", &RoofTiling::deleteImmune);
    t.Field("childRenderer", &RoofTiling::childRenderer);
    t.Field("childRendererZ", &RoofTiling::childRendererZ);
    t.Field("roofRenderer", &RoofTiling::roofRenderer);
    t.Field("roofRendererTop", &RoofTiling::roofRendererTop);
    t.Field("initialRendererTiling", &RoofTiling::initialRendererTiling);
    t.Field("centreOffset", &RoofTiling::centreOffset);
    t.Field("beamSpacing", &RoofTiling::beamSpacing);
    t.Field("hasLights", &RoofTiling::hasLights);
    t.Field("lightsEveryXBeam", &RoofTiling::lightsEveryXBeam);
    t.Field("OnAutoAssignData", &RoofTiling::onAutoAssignData);
}

}  // namespace game
