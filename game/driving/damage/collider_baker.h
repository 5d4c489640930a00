#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/core/task.h"

namespace engine {
class Mesh;
class MeshCollider;
}  // namespace engine

namespace game {

// Gives a collider the new shape of its dented mesh. A worker prepares it, and changes that follow each other closely are
// joined.
class ColliderBaker {
public:
    ColliderBaker(engine::MeshCollider&, engine::Mesh& own, double interval);
    ColliderBaker(const ColliderBaker&) = delete;
    ~ColliderBaker();

    void Rebuild(std::span<const engine::Vec3> points);  // calls during a bake are joined: only one more bake follows

    engine::Ref<engine::MeshCollider> collider;
    engine::Ref<engine::Mesh> mesh;

private:
    struct Wish {
        std::vector<engine::Vec3> points;
        bool wanted = false, baking = false;
    };
    static engine::Task<> Baking(std::shared_ptr<Wish>, engine::Ref<engine::MeshCollider>, engine::Ref<engine::Mesh>,
                                 double interval);

    std::shared_ptr<Wish> wish_ = std::make_shared<Wish>();  // shared, since a bake can outlive this object
    double interval_;                                        // seconds
};

}  // namespace game
