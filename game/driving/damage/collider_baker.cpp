#include "game/driving/damage/collider_baker.h"

#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/scene/mesh.h"

using namespace engine;

namespace game {

ColliderBaker::ColliderBaker(MeshCollider& solid, Mesh& own, double interval)
    : collider(&solid), mesh(&own), interval_(interval) {}

ColliderBaker::~ColliderBaker() { Destroy(mesh.Get()); }

void ColliderBaker::Rebuild(std::span<const Vec3> points) {
    wish_->points.assign(points.begin(), points.end());
    wish_->wanted = true;
    if (!wish_->baking) Baking(wish_, collider, mesh, interval_).Forget();
}

Task<> ColliderBaker::Baking(std::shared_ptr<Wish> wish, Ref<MeshCollider> collider, Ref<Mesh> mesh, double interval) {
    struct Running {  // resets the flag after a failure, too, or nothing would be baked any more
        explicit Running(bool& flag) : flag(flag) { flag = true; }
        ~Running() { flag = false; }
        bool& flag;
    } const running(wish->baking);
    while (wish->wanted && mesh && collider) {
        wish->wanted = false;
        mesh->Edit(Channels::Points).points = wish->points;
        mesh->RecalculateBox();
        co_await Physics::Bake(mesh, collider->Convex());
        if (!mesh || !collider) co_return;
        collider->SetSharedMesh(nullptr);
        collider->SetSharedMesh(mesh.Get());
        co_await GameSeconds(interval);
    }
}

}  // namespace game
