#pragma once

#include <string_view>
#include <vector>

#include "engine/core/maths.h"

namespace game::make {

using engine::Vec2;

// Heavy block letters, as distances: so they have any size, and outlines of any width. Capitals, digits and some signs.
// A letter is 1 high; the text begins at 0,0 and runs along x.
class Lettering {
public:
    explicit Lettering(std::string_view text);

    float Width() const { return width_; }
    float Distance(Vec2) const;  // negative inside of a letter

private:
    struct Stroke {
        Vec2 middle, along;  // along: unit
        float half;
    };
    struct Letter {
        float left, right;
        std::vector<Stroke> strokes;
    };
    std::vector<Letter> letters_;
    float width_ = 0;
};

}  // namespace game::make
