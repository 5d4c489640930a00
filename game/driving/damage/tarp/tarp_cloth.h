#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Collider;
class SceneObject;
}  // namespace engine

namespace game {

// The few points of a tarp, row by row, as they hang and fall. In the world. Speeds are ways made in one frame.
class TarpCloth {
public:
    using Vec3 = engine::Vec3;

    struct Point {
        Vec3 pos, prevPos;
        bool pinned = true;  // true: the tarp sets the position; false: the simulation does
        std::optional<float> groundY = {};
    };
    struct Motion {
        float seconds, gravity;
        float damping, sleep;  // damping: share of the movement that is lost; sleep: shorter movements are ignored
        int iterations;
    };
    struct Surroundings {
        std::span<const engine::Ref<engine::Collider>> surfaces;  // boxes, balls and capsules to slide over
        const engine::SceneObject* truck;                         // rays that look for the ground ignore it
        uint32_t groundMask;
        float groundSkin, slip, sweepStep;
        int probes, sweepSteps;
    };

    std::vector<Point> points;

    void Build(std::span<const Vec3> grid, int columns, bool resistsBending);
    void SimulateVerlet(const Motion&);
    void ResolveContacts(const Surroundings&);

private:
    struct Constraint {
        std::size_t a, b;
        float rest;
    };
    void ProbeGround(const Surroundings&);

    std::vector<Constraint> constraints_;
    std::size_t groundProbeCursor_ = 0;
};

}  // namespace game
