#include "game/editor/cameras/solid_scenery.h"

#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {

static constexpr int kLastOpaque = 2400;  // queue: spectators are cut out of their pictures, and come later
static constexpr float kSmall = 1;        // metres, from the middle of its box

uint32_t SolidScenery::Layers() { return engine::Layers::Mask({"Ignore Raycast"}); }

SolidScenery::SolidScenery() {
    for (MeshRenderer* renderer : Find::All<MeshRenderer>()) Add(*renderer);
}

SolidScenery::~SolidScenery() {
    for (const Ref<SceneObject>& copy : copies_) Destroy(copy.Get());
}

// Ground and stands are drawn to be seen from above. So a place lies below them if it sees the back of their triangles.
bool SolidScenery::Covers(Vec3 place) {
    constexpr float kHighest = 40;  // metres
    static const LayerSet unseen{"LevelBounds", "NoClip"};
    const auto met = Physics::Raycast({place, Vec3::Up()}, kHighest, {.layers = ~unseen.Mask() | Layers()});
    const auto* const shape = met && met->triangle >= 0 ? dynamic_cast<const MeshCollider*>(met->collider) : nullptr;
    if (!shape || !shape->SharedMesh()) return false;
    const MeshData& mesh = shape->SharedMesh()->Data();
    const auto corner = [&](int i) {
        return shape->GetTransform().PointToWorld(mesh.points[mesh.indices[std::size_t(met->triangle * 3 + i)]]);
    };
    const Vec3 front = Cross(corner(1) - corner(0), corner(2) - corner(0));
    return front.y > 0.2f * Length(front);
}

void SolidScenery::Add(MeshRenderer& renderer) {
    const auto* const filter = renderer.Get<MeshFilter>();
    const Material* const material = renderer.SharedMaterial();
    if (!renderer.Enabled() || !filter || !filter->SharedMesh() || !material || material->Queue() > kLastOpaque) return;
    if (Length(renderer.WorldBounds().half) < kSmall || renderer.Get<Body>(Where::Above)) return;
    if (renderer.Get<Collider>() || renderer.Get<MeshCollider>(Where::Above)) return;
    SceneObject& copy = SceneObject::Create("Solid", &renderer.GetTransform());
    copy.GetTransform().SetLocalPose({}, {});
    copy.SetLayer(engine::Layers::Index("Ignore Raycast"));
    auto& shape = copy.Add<MeshCollider>();
    shape.OverruleLayers(0, ~0u, 100);  // touches nothing
    shape.SetSharedMesh(filter->SharedMesh());
    copies_.push_back(&copy);
}

}  // namespace game
