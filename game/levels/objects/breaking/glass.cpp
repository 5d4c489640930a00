#include "game/levels/objects/breaking/glass.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/physics/physics.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/layers.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/levels/objects/breaking/mesh_pieces.h"
#include "game/levels/objects/data_component.h"

namespace game {

using Glass = GlassFractureOnCollision;

void Glass::OnAwake() {
    static const Subscription contacts = Physics::ModifyContacts.Add(&GiveWay),
                              fast = Physics::ModifyFastContacts.Add(&GiveWay);
    if (Collider* pane = Get<Collider>()) pane->SetModifiable(true);
    afterRun_.Do([this] { OnRestore(); });

    const MeshFilter* const filter = Get<MeshFilter>();
    const Mesh* const whole = filter ? filter->SharedMesh() : nullptr;
    if (!whole) return Log::Error("GlassFractureOnCollision: MeshFilter or mesh is missing.", this);
    if (!Get<Renderer>()) return Log::Error("GlassFractureOnCollision: MeshRenderer is missing.", this);
    // The filter keeps the template's mesh: a copy of this pane would otherwise show a mesh that is destroyed with this one.
    subdividedMesh_ = &Mesh::Create(whole->Name() + "_Subdivided", Subdivided(whole->Data()));
}

void Glass::OnDestroy() {
    DestroyShards();
    Destroy(subdividedMesh_.Get());
}

// ---- Hits

bool Glass::BrokenBy(const Collider& other, Vec3 relativeVelocity) const {
    if (hasShattered_ || BaseInspectableData::IsEditing()) return false;
    if (!requiredColliderTag.empty() && other.GetObject().Tag() != requiredColliderTag) return false;
    const Body* const body = other.AttachedBody();
    return Length(relativeVelocity) * (body ? body->Mass() : 1) >= breakThreshold;
}

// Lets a truck through in the same step in which it breaks the pane. The pane is told only after that step, and must not
// stand like a wall until then.
void Glass::GiveWay(ContactPair& pair) {
    const auto breaks = [](const ContactPair::Side& pane, const ContactPair::Side& other) {
        const Glass* const glass = pane.collider.Get<Glass>();
        return glass && glass->BrokenBy(other.collider, other.velocity - pane.velocity);
    };
    if (!breaks(pair.first, pair.second) && !breaks(pair.second, pair.first)) return;
    for (ContactPair::Point& point : pair.points) point.maxImpulse = 1;
}

void Glass::OnCollisionEnter(const Collision& hit) {
    if (!hit.points.empty() && BrokenBy(hit.other, hit.relativeVelocity)) Break(hit.points[0].point, hit.otherBody);
}

// ---- Shards

void Glass::Break(Vec3 origin, const Body* breaker) {
    if (std::exchange(hasShattered_, true)) return;
    shattered.Raise(origin);
    ShowWhole(false);
    if (!subdividedMesh_) return;

    const MeshData& pane = subdividedMesh_->Data();
    const std::vector<std::vector<uint32_t>> cells = SortIntoCells(pane);
    for (std::size_t i = 0; i < cells.size(); i++)
        if (!cells[i].empty())
            AddShard(int(i), PieceOf(pane, cells[i]), breaker)
                .AddExplosion(0.5f, origin, std::max(pane.box.half.x, pane.box.half.y));
    if (destroyShardsAfterTime) Call(&Glass::DestroyShards, shardLifetime);
}

std::vector<std::vector<uint32_t>> Glass::SortIntoCells(const MeshData& pane) const {
    const Vec3 scale = GetTransform().WorldScale(), size = pane.box.half * 2;
    const float cell = std::max(targetShardSize, 0.05f) / std::max({std::abs(scale.x), std::abs(scale.y), 0.01f});
    const int columns = std::clamp(TruncateToInt(std::ceil(size.x / cell)), 1, std::max(gridCols, 1));
    const int rows = std::clamp(TruncateToInt(std::ceil(size.y / cell)), 1, std::max(gridRows, 1));

    std::vector<std::vector<uint32_t>> cells(std::size_t(columns * rows));
    for (auto corner = pane.indices.begin(); corner != pane.indices.end(); corner += 3) {
        const Vec3 at = (pane.points[corner[0]] + pane.points[corner[1]] + pane.points[corner[2]]) / 3 - pane.box.Min();
        const int column = std::clamp(TruncateToInt(at.x / size.x * float(columns)), 0, columns - 1);
        const int row = std::clamp(TruncateToInt(at.y / size.y * float(rows)), 0, rows - 1);
        std::vector<uint32_t>& into = cells[std::size_t(column + row * columns)];
        into.insert(into.end(), corner, corner + 3);
    }
    return cells;
}

Body& Glass::AddShard(int number, MeshData piece, const Body* breaker) {
    Mesh& mesh = Mesh::Create(fmt::format("Shard_{}", number), std::move(piece));
    SceneObject& shard = SceneObject::Create(fmt::format("GlassShard_{}", number));
    shards_.insert(shards_.end(), {&mesh, &shard});
    shard.SetLayer(Layers::Index("Debris"));
    shard.SetTag("Debris");
    const Vec3 scale = GetTransform().WorldScale();
    shard.GetTransform().SetPose(GetTransform().Position(), GetTransform().Rotation());
    shard.GetTransform().SetLocalScale({std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)});

    shard.Add<MeshFilter>().SetSharedMesh(&mesh);
    auto& renderer = shard.Add<MeshRenderer>();
    const Renderer& pane = *Get<Renderer>();
    renderer.SetSharedMaterial(shardMaterialOverride ? shardMaterialOverride.Get() : pane.SharedMaterial());
    if (!shardMaterialOverride) renderer.SetOverrides(pane.Overrides());
    renderer.SetCastShadows(pane.CastShadows());

    const Bounds& box = mesh.Data().box;
    auto& solid = shard.Add<BoxCollider>();
    solid.SetCentre(box.centre);
    solid.SetSize(Vec3{std::max(box.half.x, 0.01f), std::max(box.half.y, 0.01f), std::max(box.half.z, 0.01f)} * 2);
    if (breaker)
        for (Collider* own : breaker->GetAll<Collider>(Where::Below)) Physics::Ignore(solid, *own);
    auto& body = shard.Add<Body>();
    body.SetMass(std::clamp(float(mesh.Data().points.size()) * 0.01f, 0.1f, 2.f));
    return body;
}

void Glass::DestroyShards() {
    CancelCalls(&Glass::DestroyShards);
    for (const Ref<Object>& shard : std::exchange(shards_, {})) Destroy(shard.Get());
}

void Glass::ShowWhole(bool whole) {
    if (Renderer* pane = Get<Renderer>()) pane->SetEnabled(whole);
    if (Collider* pane = Get<Collider>()) pane->SetEnabled(whole);
}

void Glass::OnRestore() {
    if (!std::exchange(hasShattered_, false)) return;
    DestroyShards();
    ShowWhole(true);
}

void Glass::Describe(Type<Glass>& t) {
    t.Name("GlassFractureOnCollision").Base<Behaviour>();
    t.Field("gridRows", &Glass::gridRows);
    t.Field("gridCols", &Glass::gridCols);
    t.Field("targetShardSize", &Glass::targetShardSize);
    t.Field("breakThreshold", &Glass::breakThreshold);
    t.Field("requiredColliderTag", &Glass::requiredColliderTag);
    t.Field("destroyShardsAfterTime", &Glass::destroyShardsAfterTime);
    t.Field("shardLifetime", &Glass::shardLifetime);
    t.Field("shardMaterialOverride", &Glass::shardMaterialOverride);
}

// ---- Its look

void GlassPaneData::ApplyPropertyChanges() {
    static const Property _MainTex{"_MainTex"}, _Color{"_Color"}, _Glossiness{"_Glossiness"}, _Metallic{"_Metallic"},
        _Dirt{"_Dirt"};
    if (!CheckArgument(glassRenderer, "m_glassRenderer", this)) return;
    if (textures) {
        textures->ValidateKey(textureKey);
        const Texture* const dirt = (*textures)[textureKey].data.LoadTextureOption(*this, "maintex");
        MaterialCache::Assign(glassRenderer.Get(), _MainTex, dirt ? dirt : &Texture::Black());
    }
    const bool forPicture = ChangeReason() == ApplyChangeReason::PreGeneratePreviewTexture;
    const auto block = MaterialPropertyBlockPool::Get(glassRenderer.Get());
    block->Set(_Color, tint.WithAlpha(std::max(tint.a, forPicture ? 0.85f : 0)));
    block->Set(_Glossiness, smoothness);
    block->Set(_Metallic, reflection);
    block->Set(_Dirt, dirtiness);
}

void GlassPaneData::CreateControlsUI(SceneObject& parent) {
    PresetProperty(*this, "Texture", "m_textureKey", textures.Get(), parent);
    ColorProperty(*this, "Tint", "m_tint", parent, {.allowTransparency = true});
    RangeProperty(*this, "Smoothness", "m_smoothness", 0, 1, parent);
    RangeProperty(*this, "Reflection", "m_reflection", 0, 1, parent);
    RangeProperty(*this, "Dirtiness", "m_dirtiness", 0, 1, parent);
}

void GlassPaneData::Describe(Type<GlassPaneData>& t) {
    t.Name("GlassPaneData").Base<BaseInspectableData>();
    t.Field("m_textureKey", &GlassPaneData::textureKey).With(Saveable{"texture"});
    t.Field("m_tint", &GlassPaneData::tint).With(Saveable{"tint"});
    t.Field("m_smoothness", &GlassPaneData::smoothness).With(Saveable{"smoothness"});
    t.Field("m_reflection", &GlassPaneData::reflection).With(Saveable{"reflection"});
    t.Field("m_dirtiness", &GlassPaneData::dirtiness).With(Saveable{"dirtiness"});
    t.Field("m_glassRenderer", &GlassPaneData::glassRenderer);
    t.Field("m_textures", &GlassPaneData::textures);
}

}  // namespace game
