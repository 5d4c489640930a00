#pragma once

#include <string_view>

#include "engine/core/maths.h"
#include "engine/ui/letters.h"

namespace game::make {

using engine::Vec2;

// A line of text in any script, from the fonts of the machine, as distances: for names that the block letters can't write.
// It is 1 high with all its accents and tails; it begins at 0,0 and runs along x.
class DrawnLine {
public:
    explicit DrawnLine(std::string_view utf8);

    float Width() const { return float(field_.width - 2 * kReach) * pixel_; }
    float Distance(Vec2) const;  // negative inside of a letter

private:
    static constexpr int kReach = engine::ui::Letters::kReach;

    engine::ui::Letters::Coverage field_;
    float pixel_ = 1;  // size of a pixel, if the line's height is 1
};

}  // namespace game::make
