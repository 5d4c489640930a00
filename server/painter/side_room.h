#pragma once

#include <vector>

#include "engine/scene/mesh.h"

namespace game::painter {

// Finds even areas on the sides of a body, where letters and pictures aren't distorted. Each area can be taken only once.
class SideRoom {
public:
    explicit SideRoom(const engine::MeshData& shell);  // an empty mesh stands for a plain side of the usual size

    struct Place {
        float along, height, size;  // the middle of the place, and its height
    };
    // Takes the largest free place that is `wide` times as wide as high and lies between two points along the body. `most`:
    // the greatest height.
    Place Take(float wide, float most, float from = -3, float to = 3);
    void Cover(engine::Vec2 middle, engine::Vec2 size);  // call it for areas that are taken already

private:
    static constexpr float kCell = 0.04f, kBack = -3, kLow = -0.4f;
    static constexpr int kLong = 150, kHigh = 64;

    void Close(int left, int low, int right, int high);
    int Blocked(int left, int low, int right, int high) const;  // how many cells in this area are blocked

    std::vector<int> sums_;  // for each cell, the number of blocked cells to its lower left
};

}  // namespace game::painter
