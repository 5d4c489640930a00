#pragma once

#include <vector>

#include "engine/physics/collider.h"
#include "engine/scene/behaviour.h"

namespace game {

// Gives only some triangles of its object's mesh a collider.
class SelectiveMeshCollider final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::MeshCollider>;

    std::vector<bool> excludedTriangles;
    bool useConvexCollider = true;

    engine::Mesh* ColliderMesh() const;
    void InitializeTriangleArray();  // excludes no triangle, unless there is a flag for each already
    void GenerateColliderMesh();     // makes the mesh and gives it to the collider
    void ApplyColliderMesh();

    void OnDestroy() override;
    static void Describe(engine::Type<SelectiveMeshCollider>&);

private:
    const engine::Mesh* ShownMesh() const;

    engine::Ref<engine::Mesh> colliderMesh_;
};

}  // namespace game
