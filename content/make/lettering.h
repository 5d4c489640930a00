#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "content/make/drawn_line.h"

namespace game::make {

// Heavy block letters, as distances: so they have any size, and outlines of any width. Capitals, digits and some signs;
// others leave a gap. A text with letters beyond ASCII is written in those of the machine's fonts. A letter is 1 high; the
// text begins at 0,0 and runs along x.
class Lettering {
public:
    explicit Lettering(std::string_view text);
    // Makes a name of a text: its first letters as capitals, without characters that recipes can't quote.
    static std::string Capitals(std::string_view text, int most);

    float Width() const { return width_; }
    float Distance(Vec2) const;  // negative inside of a letter

private:
    struct Stroke {
        Vec2 middle, along;  // `along` has length 1
        float half;
    };
    struct Letter {
        float left, right;
        std::vector<Stroke> strokes;
    };
    std::vector<Letter> letters_;
    std::shared_ptr<const DrawnLine> drawn_;  // the text in the machine's fonts, instead of `letters_`; null: not needed
    float width_ = 0;
};

}  // namespace game::make
