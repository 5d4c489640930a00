#include "game/driving/failures/effects/oil_deposits.h"

#include <array>
#include <numbers>

#include "engine/assets/assets.h"
#include "engine/core/random.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game::OilDeposits {
namespace {

constexpr float kLift = 0.025f, kRippleLift = 0.008f;  // metres above the ground; above the puddle

std::array<Ref<SceneObject>, MaxDecals> _decalBuffer;
int _nextDecalSlot = 0;

void AddCorner(MeshData& mesh, float x, float z) {
    mesh.points.push_back({x, 0, z});
    mesh.normals.push_back(Vec3::Up());
    mesh.uv.push_back({x + 0.5f, z + 0.5f});
}

Mesh& DecalMesh() {
    static Ref<Mesh> mesh;
    if (mesh) return *mesh;
    MeshData quad;
    for (const Vec2 corner : {Vec2{-0.5f, -0.5f}, {-0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, -0.5f}})
        AddCorner(quad, corner.x, corner.y);
    quad.indices = {0, 1, 2, 0, 2, 3};
    return *(mesh = &Mesh::Create("RuntimeOilDecalQuad", std::move(quad)));
}

Mesh& RippleMesh() {
    constexpr uint32_t kSegments = 32;
    static Ref<Mesh> mesh;
    if (mesh) return *mesh;
    MeshData ring;
    for (uint32_t k = 0; k < kSegments; k++) {
        const float angle = float(k) * 2 * std::numbers::pi_v<float> / kSegments;
        for (const float radius : {0.5f, 0.36f}) AddCorner(ring, radius * std::cos(angle), radius * std::sin(angle));
        const uint32_t here = 2 * k, next = 2 * ((k + 1) % kSegments);
        ring.indices.insert(ring.indices.end(), {here, here + 1, next + 1, here, next + 1, next});
    }
    return *(mesh = &Mesh::Create("RuntimeOilDripRipple", std::move(ring)));
}

Material* PuddleMaterial() { return Assets::Load<Material>("Effects/OilDecals/OilPoolSoftEdge"); }

Material* RandomSplatMaterial() {
    static std::vector<Ref<Material>> splats;
    if (splats.empty() || !splats[0]) {
        splats.clear();
        for (Material* material : Assets::LoadAll<Material>("Effects/OilDecals"))
            if (material != PuddleMaterial()) splats.push_back(material);
    }
    return splats.empty() ? nullptr : splats[Random::Shared().Range(0, int(splats.size()))].Get();
}

SceneObject& CreateFlat(const char* name, Mesh& mesh, Material* material) {
    SceneObject& object = SceneObject::Create(name);
    object.Add<MeshFilter>().SetSharedMesh(&mesh);
    auto& renderer = object.Add<MeshRenderer>();
    renderer.SetSharedMaterial(material);
    renderer.SetCastShadows(Shadows::Off);
    renderer.SetReceiveShadows(false);
    return object;
}

SceneObject& CreateDeposit(const char* name, const Hit& ground, Material& material, Colour tint) {
    SceneObject& deposit = CreateFlat(name, DecalMesh(), &material);
    const Quat turn = Quat::AngleAxis(Random::Shared().Range(0.f, 360.f), ground.normal);
    deposit.GetTransform().SetPose(ground.point + ground.normal * kLift, turn * Quat::FromTo(Vec3::Up(), ground.normal));
    SetColour(deposit, tint);
    Destroy(std::exchange(_decalBuffer[_nextDecalSlot], &deposit).Get());
    _nextDecalSlot = (_nextDecalSlot + 1) % MaxDecals;
    return deposit;
}

}  // namespace

void SpawnSplat(const Hit& ground, float size) {
    Material* const material = RandomSplatMaterial();
    if (!material) return;
    Random& chance = Random::Shared();
    const Colour tint = chance.Share() < 0.3 ? Colour{0.035f, 0.022f, 0.009f, chance.Range(0.76f, 0.95f)}
                                             : Colour{0.012f, 0.009f, 0.005f, chance.Range(0.82f, 1.f)};
    const Vec3 stretch{chance.Range(0.75f, 1.35f), 1, chance.Range(0.75f, 1.35f)};
    CreateDeposit("OilSplat", ground, *material, tint).GetTransform().SetLocalScale(stretch * size);
}

SceneObject* SpawnPuddle(const Hit& ground) {
    Material* const material = PuddleMaterial();
    const Colour tint{0.035f, 0.022f, 0.008f, Random::Shared().Range(0.9f, 0.97f)};
    return material ? &CreateDeposit("OilPool", ground, *material, tint) : nullptr;
}

SceneObject& CreateDripRipple(const Transform& puddle) {
    SceneObject& ripple = CreateFlat("OilDripRipple", RippleMesh(), PuddleMaterial());
    ripple.GetTransform().SetPose(puddle.Position() + puddle.Up() * kRippleLift, puddle.Rotation());
    ripple.Get<Renderer>()->SetOrder(1);
    return ripple;
}

void SetColour(SceneObject& deposit, Colour colour) {
    static const Property kColour("_Color");
    static Values values;
    values.Set(kColour, colour);
    deposit.Get<Renderer>()->SetOverrides(values);
}

}  // namespace game::OilDeposits
