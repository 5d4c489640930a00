#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/ui/face.h"
#include "engine/ui/rich_text.h"

namespace engine::ui {

// A letter of a face, where the shaper put it: in sizes of the text, from the pen, y down.
struct ShapedGlyph {
    Face* face;
    uint32_t glyph;
    Vec2 offset;
};

// Letters that can't be separated: one with its accents, or several that are drawn as one.
struct Piece {
    char32_t code;
    int unit;
    uint16_t style;
    int16_t sprite;
    float width;  // width as a multiple of the text's size
    uint32_t firstGlyph, glyphs;
    bool breaksAfter;       // a line may end after this letter
    bool fromLeft = false;  // in a text from the right: part of some Latin words, for instance, which run from the left
};

// A text whose letters are known, for any size and width. Everything is in the order in which it is read.
struct ShapedText {
    std::vector<Piece> pieces;
    std::vector<ShapedGlyph> glyphs;
    std::vector<std::shared_ptr<Face>> faces;  // keeps the fonts alive
    ShapedGlyph dots{};                        // the glyph for dots that replace left-out text
    float dotsWidth = 0;
};
ShapedText Shape(const RichText&, const Font&);

}  // namespace engine::ui
