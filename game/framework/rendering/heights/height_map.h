#pragma once

#include <cstdint>
#include <vector>

#include "engine/core/shapes.h"
#include "engine/render/image.h"

namespace game {

class IHeightMap {
public:
    virtual ~IHeightMap() = default;
    virtual float GetHeightAt(engine::Vec2 position) const = 0;  // x and z in the world
};

// How high the scene is, seen from above: a square around the centre of a box, in 256 steps from its floor to its lid.
struct HeightMapData final : IHeightMap {
    static HeightMapData Create(const engine::Bounds& bounds, int size, uint32_t layerMask);  // draws the map at once

    std::vector<uint8_t> heights;  // the height at (x, y) is heights[x + y * resolution]
    engine::Bounds bounds;
    int resolution = 0;

    // Outside the square they give the height of the box's centre.
    float GetHeightAt(engine::Vec2 position) const override;
    float GetHeightAt(float x, float y) const;  // interpolates between the samples
    float GetHeightAt(int x, int y) const;
};

namespace HeightMapGenerator {
// returns the heights in the red channel
engine::Image Generate(const engine::Bounds& bounds, int size, uint32_t layerMask);
}  // namespace HeightMapGenerator

}  // namespace game
