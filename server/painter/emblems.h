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
    // The distance to the silhouette's edge, negative inside. The silhouette lies between -0.5 and 0.5 in both directions,
    // with y upwards. Animals in profile look towards +x.
    float Distance(engine::Vec2) const;

    static const Emblem& Of(std::string_view name);        // throws if there is no such silhouette
    static std::string_view Meant(std::string_view word);  // the name of the silhouette for this word; empty: there is none

private:
    static constexpr int kSide = 256;

    explicit Emblem(std::string_view outlines);
    float At(int x, int y) const;

    std::vector<float> field_;
};

}  // namespace game::painter
