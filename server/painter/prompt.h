#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/colour.h"

namespace game::painter {

using engine::Colour;

// Colours that go together, and the things that they are mostly seen on.
struct Theme {
    std::string_view words;  // with blanks around each
    uint32_t ground, main, accent, light;
    std::string_view pattern;  // that comes to mind with it; empty: any
    bool isLook = false;       // without the pattern nobody would know it
};

// An object that the player wants to see, with the colours that they have asked for.
struct Wanted {
    std::string what;
    std::vector<Colour> colours;
};

// A part of the truck with a colour of its own.
struct ColouredPart {
    std::string part;  // as recipes name it: see `part` in paints.cpp
    Colour colour;
};

struct Picture {
    std::string file;
    float aspect = 1;  // its width by its height
};

// The content of a prompt. Unknown words are ignored.
struct Wish {
    std::vector<Colour> ground;   // colours of the whole surface
    std::vector<Colour> accents;  // of things that can't be painted
    std::vector<Wanted> patterns, emblems;
    std::vector<ColouredPart> parts;
    std::string lettering, number;
    std::optional<Colour> numberColour;
    std::optional<Picture> picture;                                       // a logo of the player's own, beside the words
    enum class Place { Sides, Bonnet, Roof, Tail } place = Place::Sides;  // of the lettering on a truck
    bool bonnetIsCovered = false;                                         // an air scoop covers the bonnet
    struct Doors {
        static constexpr float kNoBonnet = 9;  // used as the end of the doors if the cab is above the engine
        float back = -0.9f, front = 0.9f, high = 0.92f;
    } doors;                       // where the truck has them
    const Theme* theme = nullptr;  // never null after ReadPrompt
    bool matt = false, shiny = false, worn = false, dirty = false;
    bool plain = false, nameless = false;  // plain: without any decoration; nameless: without the truck's name
    unsigned seed = 0;                     // depends only on the words
};
// `type`: "text" paints the prompt's own words.
Wish ReadPrompt(std::string_view prompt, std::string_view type);

// Words that have no effect on the picture, in lower case, so that players can try others.
std::vector<std::string> UnknownWords(std::string_view prompt, std::string_view type);

Wish::Place ReadPlace(std::string_view words);

Colour ColourFrom(uint32_t rgb);

}  // namespace game::painter
