#include "game/editor/cameras/solid_scenery.h"

#include <algorithm>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/free_stand.h"

using namespace engine;

namespace game {

// the last render queue of opaque things; spectators, who are cut out of their pictures, come later
static constexpr int kLastOpaque = 2400;
static constexpr float kSmall = 1;  // metres from the middle of a thing's box; smaller ones don't stop the camera

uint32_t SolidScenery::Layers() { return engine::Layers::Mask({"Ignore Raycast"}); }

SolidScenery::SolidScenery() {
    for (MeshRenderer* renderer : Find::All<MeshRenderer>()) Add(*renderer);
}

SolidScenery::~SolidScenery() {
    for (const Ref<SceneObject>& copy : copies_) Destroy(copy.Get());
}

bool SolidScenery::Covers(Vec3 place) {
    static const LayerSet unseen{"LevelBounds", "NoClip"};
    return FreeStand::IsCovered(place, ~unseen.Mask() | Layers());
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
    shape.OverruleLayers(0, ~0u, 100);  // found by queries only, and never touched by anything
    shape.SetSharedMesh(filter->SharedMesh());
    copies_.push_back(&copy);
}

}  // namespace game
