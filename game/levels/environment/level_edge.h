#pragma once

#include <array>
#include <vector>

#include "engine/core/shapes.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Body;
class Mesh;
class MeshFilter;
class PhysicsMaterial;
}  // namespace engine

namespace game {

// The barrier round a player's level. It stands at the foot of the field's bank, and farther out where something was built
// there. Only trucks are held back, at any height: they are braked just before it. Loose things, cameras and paths go through.
class LevelEdge final : public engine::Behaviour {
public:
    engine::Ref<engine::MeshFilter> piece;  // one piece of the barrier, along x; the arena lies towards -z
    engine::Ref<engine::MeshFilter> flag;   // behind each piece; opens up before trucks

    // the place itself, or the nearest one where a truck has room before the barrier
    engine::Vec3 Within(engine::Vec3 place) const;

    void OnUpdate() override;
    void OnPhysics() override;
    void OnDestroy() override;
    static void Describe(engine::Type<LevelEdge>&);

private:
    struct Side {
        engine::Ref<engine::SceneObject> wall;
        std::array<engine::Ref<engine::Mesh>, 2> meshes;  // of pieces and of flags
    };

    engine::Bounds Measure() const;
    void Build();
    void BuildSide(Side&, engine::Vec3 from, engine::Vec3 to);
    void NoteTrucks();

    engine::Bounds inside_;
    int ground_ = 0;  // the number of the ground that the barrier follows
    std::array<Side, 4> sides_;
    engine::Ref<engine::SceneObject> walls_;  // the parent of all walls
    engine::Ref<engine::PhysicsMaterial> smooth_;
    double nextLook_ = 0;

    struct Driven {
        engine::Ref<engine::Body> chassis;
        std::vector<engine::Ref<engine::Body>> bodies;
    };
    std::vector<Driven> trucks_;  // those that were there at the last look
};

}  // namespace game
