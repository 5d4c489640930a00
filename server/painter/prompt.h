#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/colour.h"

namespace game::painter {

using engine::Colour;

// Colours that go together, and what they are mostly seen with.
struct Theme {
    std::string_view words;  // with blanks around each
    uint32_t ground, main, accent, light;
    std::string_view pattern;  // that comes to mind with it; empty: any
    bool isLook = false;       // without the pattern nobody would know it
};

// Something that the player wants to see, with the colours that they named for it.
struct Wanted {
    std::string what;
    std::vector<Colour> colours;
};

// A part of the truck that has a colour of its own.
struct ColouredPart {
    std::string part;  // as recipes name it: see `part` in paints.cpp
    Colour colour;
};

struct Picture {
    std::string file;
    float aspect = 1;  // its width by its height
};

// What a prompt asks for. Words that mean nothing here are passed over.
struct Wish {
    std::vector<Colour> ground;   // of the whole
    std::vector<Colour> accents;  // of things that can't be painted
    std::vector<Wanted> patterns, emblems;
    std::vector<ColouredPart> parts;
    std::string lettering, number;
    std::optional<Colour> numberColour;
    std::optional<Picture> picture;                                       // a logo of the player's own, beside the words
    enum class Place { Sides, Bonnet, Roof, Tail } place = Place::Sides;  // of the lettering on a truck
    bool bonnetIsCovered = false;                                         // by an air scoop
    struct Doors {
        static constexpr float kNoBonnet = 9;  // where they end if the cab stands over its engine
        float back = -0.9f, front = 0.9f, high = 0.92f;
    } doors;                       // where the truck has them
    const Theme* theme = nullptr;  // never null after ReadPrompt
    bool matt = false, shiny = false, worn = false, dirty = false;
    bool plain = false, nameless = false;  // nothing else shall be on it; nor the truck's name
    unsigned seed = 0;                     // of the words alone
};
// `type`: "text" paints the prompt's own words.
Wish ReadPrompt(std::string_view prompt, std::string_view type);

// Those of which nothing will be seen, in small letters, so that players can try others.
std::vector<std::string> UnknownWords(std::string_view prompt, std::string_view type);

Wish::Place ReadPlace(std::string_view words);

Colour ColourFrom(uint32_t rgb);

}  // namespace game::painter
