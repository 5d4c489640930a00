#pragma once

#include <vector>

#include "engine/scene/mesh.h"

namespace game::painter {

// Where the sides of a body are even, so that letters and pictures on them stay whole. What is taken is taken.
class SideRoom {
public:
    explicit SideRoom(const engine::MeshData& shell);  // without one: a plain side of a usual size

    struct Place {
        float along, height, size;  // its middle, and how high it is
    };
    // The largest place that is `wide` times as wide as high, between two points along the body.
    Place Take(float wide, float most, float from = -3, float to = 3);
    void Cover(engine::Vec2 middle, engine::Vec2 size);  // call it for areas that are taken already

private:
    static constexpr float kCell = 0.04f, kBack = -3, kLow = -0.4f;
    static constexpr int kLong = 150, kHigh = 64;

    void Close(int left, int low, int right, int high);
    int Blocked(int left, int low, int right, int high) const;  // how many cells in this area are blocked

    std::vector<int> sums_;  // for each cell, how many are blocked from the lower left up to it
};

}  // namespace game::painter
