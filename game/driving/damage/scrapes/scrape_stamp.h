#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/scene/mesh.h"

namespace game {

// One scratch on the paint of a body: the print of a brush, in mesh space. The three axes have length 1.
struct ScrapeStamp {
    engine::Vec3 center, along, perp, normal;
    float halfLen = 0, halfWidth = 0;
    float amount = 0;    // 0 to 1, for holes up to 1.5
    bool chip = false;   // a blow, not a scrape: another set of brushes
    int brushIndex = 0;  // index into the set of brushes. Numbers beyond the last one start again from the first
    float sliceCap = 0;  // how much paint a single stroke can take off; 0: no limit
    bool hole = false;
    bool deposit = false;  // leaves a colour instead of taking paint off
    engine::Colour tint;
    bool toSnapshot = false;                       // marks a torn piece, and is not saved
    engine::Ref<const engine::Mesh> meshOverride;  // the mesh of the torn piece that is marked
};

// How stamps are saved, and sent to others: 17 bytes each. Damaged data gives the stamps that are still whole.
engine::Bytes WriteStamps(std::span<const ScrapeStamp>);  // empty for none
std::vector<ScrapeStamp> ReadStamps(engine::Span);

}  // namespace game
