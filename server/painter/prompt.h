#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/colour.h"

namespace game::painter {

using engine::Colour;

// Colours that go together, and the words that call for them.
struct Theme {
    std::string_view words;  // with blanks around each
    uint32_t ground, main, accent, light;
    std::string_view pattern;  // the pattern that belongs to the theme; empty: any
    bool isLook = false;       // the pattern is needed to recognise the theme
};

// An object that the player wants to see, with the colours that they have asked for.
struct Wanted {
    std::string what;
    std::vector<Colour> colours;
};

// A part of the truck with a colour of its own.
struct ColouredPart {
    std::string part;  // the part's name in recipes: see `part` in paints.cpp
    Colour colour;
};

struct Picture {
    std::string file;
    float aspect = 1;  // its width divided by its height
};

// The content of a prompt. Unknown words are ignored.
struct Wish {
    std::vector<Colour> ground;   // colours of the whole surface
    std::vector<Colour> accents;  // colours of things that can't be painted. They are used for details
    std::vector<Wanted> patterns, emblems;
    std::vector<ColouredPart> parts;
    std::string lettering, number;
    std::optional<Colour> numberColour;
    // A logo that the player has sent along with the words.
    std::optional<Picture> picture;
    enum class Place { Sides, Bonnet, Roof, Tail } place = Place::Sides;  // where the truck's name is painted
    bool bonnetIsCovered = false;                                         // an air scoop covers the bonnet
    struct Doors {
        static constexpr float kNoBonnet = 9;  // used as the end of the doors if the cab is above the engine
        float back = -0.9f, front = 0.9f, high = 0.92f;
    } doors;                       // where the truck's doors are
    const Theme* theme = nullptr;  // never null after ReadPrompt
    bool matt = false, shiny = false, worn = false, dirty = false;
    bool plain = false, nameless = false;  // plain: without any decoration; nameless: without the truck's name
    unsigned seed = 0;                     // depends only on the words
};
// `type`: with "text", the whole prompt is painted as letters.
Wish ReadPrompt(std::string_view prompt, std::string_view type);

// Words that have no effect on the picture, in lower case, so that players can try others.
std::vector<std::string> UnknownWords(std::string_view prompt, std::string_view type);

Wish::Place ReadPlace(std::string_view words);

Colour ColourFrom(uint32_t rgb);

}  // namespace game::painter
