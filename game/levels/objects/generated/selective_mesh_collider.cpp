#include "game/levels/objects/generated/selective_mesh_collider.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "engine/core/log.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

Mesh* SelectiveMeshCollider::ColliderMesh() const { return colliderMesh_.Get(); }
void SelectiveMeshCollider::OnDestroy() { Destroy(colliderMesh_.Get()); }

const Mesh* SelectiveMeshCollider::ShownMesh() const {
    const MeshFilter* const filter = Get<MeshFilter>();
    return filter ? filter->SharedMesh() : nullptr;
}

void SelectiveMeshCollider::InitializeTriangleArray() {
    const Mesh* const shown = ShownMesh();
    if (shown && excludedTriangles.size() != shown->Data().indices.size() / 3)
        excludedTriangles.assign(shown->Data().indices.size() / 3, false);
}

void SelectiveMeshCollider::GenerateColliderMesh() {
    const Mesh* const shown = ShownMesh();
    if (!shown) return Log::Error("No mesh found on MeshFilter!", this);
    if (excludedTriangles.empty()) {
        Log::Warning("ExcludedTriangles array is null! Initializing...", this);
        InitializeTriangleArray();
    } else {
        Log::Info(fmt::format("ExcludedTriangles array: Length={}, Excluded count={}", excludedTriangles.size(),
                              std::ranges::count(excludedTriangles, true)));
    }

    const MeshData& whole = shown->Data();
    MeshData kept;
    std::map<uint32_t, uint32_t> renumbered;
    for (std::size_t i = 0; i < whole.indices.size(); i++)
        if (i / 3 >= excludedTriangles.size() || !excludedTriangles[i / 3])
            kept.indices.push_back(whole.indices[i]), renumbered[whole.indices[i]];
    for (auto& [old, number] : renumbered) {
        number = uint32_t(kept.points.size());
        kept.points.push_back(whole.points[old]);
        if (!whole.normals.empty()) kept.normals.push_back(whole.normals[old]);
        if (!whole.uv.empty()) kept.uv.push_back(whole.uv[old]);
    }
    for (uint32_t& index : kept.indices) index = renumbered[index];

    Destroy(colliderMesh_.Get());
    colliderMesh_ = &Mesh::Create(fmt::format("{}_Collider", shown->Name()), std::move(kept));
    if (whole.normals.empty()) colliderMesh_->RecalculateNormals();
    ApplyColliderMesh();
}

void SelectiveMeshCollider::ApplyColliderMesh() {
    if (!colliderMesh_) return;
    Get<MeshCollider>()->SetSharedMesh(colliderMesh_.Get());
    Get<MeshCollider>()->SetConvex(useConvexCollider);
    Log::Info(fmt::format("Applied collider mesh with {} triangles (Convex: {})", colliderMesh_->Data().indices.size() / 3,
                          useConvexCollider ? "True" : "False"));
}

void SelectiveMeshCollider::Describe(Type<SelectiveMeshCollider>& t) {
    t.Name("SelectiveMeshCollider").Base<Behaviour>();
    t.Field("useConvexCollider", &SelectiveMeshCollider::useConvexCollider);
}

}  // namespace game
