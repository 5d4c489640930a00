#pragma once

#include <vector>

#include "engine/ui/shaping.h"

namespace engine::ui {

// Where the letters of a text stand, in its units; y is down.
struct TextLines {
    struct Line {
        std::size_t first, end;  // indices of its pieces, including the spaces at the line's end
        float width = 0;         // width without the spaces at its end
        float left = 0, top = 0, baseline = 0, height = 0;
        bool hasDots = false;                   // true: dots stand for the hidden pieces
        std::size_t hidden = 0, hiddenEnd = 0;  // the pieces that don't fit
        float dots = 0;                         // where the dots begin
    };

    std::vector<Line> lines;    // at least one
    std::vector<float> lefts;   // for each piece, where it begins
    std::vector<float> widths;  // the widths of the pieces, in the same order
    Vec2 size;
    float fontSize = 0;
    bool cut = false;
};
TextLines LayOut(const ShapedText&, const RichText&, const TextStyle&, Vec2 room);

}  // namespace engine::ui
