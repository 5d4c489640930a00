#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/scene/mesh.h"

namespace game {

// Turns the normals of a mesh along with its dents, so that light falls into them. What has not moved keeps the normals that
// it came with, and edges that were sharp stay sharp.
class DentShading {
public:
    void Prepare(const engine::MeshData& rest);
    void Turn(std::span<const engine::Vec3> points, std::span<engine::Vec3> normals);

private:
    void Average(std::span<const engine::Vec3> points, std::vector<engine::Vec3>& into) const;

    std::vector<uint32_t> triangles_;
    // For each corner, the number of its group: corners at the same place that are lit as one surface
    std::vector<uint32_t> group_;
    std::vector<engine::Vec3> original_, rest_, now_;
};

}  // namespace game
