#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"

namespace game::painter {

// A silhouette, stored as distances to its edge, so that it can be drawn in any size and with outlines of any width.
// `emblems.txt` contains them.
class Emblem {
public:
    // From -0.5 to 0.5 each way, y up; what looks aside looks along x. Negative inside, in the same units.
    float Distance(engine::Vec2) const;

    static const Emblem& Of(std::string_view name);        // throws for one that is not there
    static std::string_view Meant(std::string_view word);  // the name; empty: no silhouette shows that

private:
    static constexpr int kSide = 256;

    explicit Emblem(std::string_view outlines);
    float At(int x, int y) const;

    std::vector<float> field_;
};

}  // namespace game::painter
