#pragma once

#include <string>
#include <vector>

#include "engine/render/image.h"

namespace engine {
template <class T> class Type;
}

namespace game::painter {

// A brush stroke with which the player has marked a part of the picture. u and v run from 0 to 1, from the lower left
// corner.
struct Stroke {
    std::vector<std::vector<float>> points = {};
    float radius = 0;
    std::string type = {};   // draw, erase, fill or panel
    std::string brush = {};  // square; anything else is round
    static void Describe(engine::Type<Stroke>&);
};

// A request of the backend, given as JSON.
struct Job {
    std::string kind = {};               // what to paint: livery, flag, logo, poster, tyres, texture or sign
    std::string prompt = {}, type = {};  // text, design or character
    std::string name = {};               // the name of the truck or the league
    std::string place = {};  // where a truck's name is painted, in words: bonnet, roof or tail; anything else: its sides
    std::string style = {};  // words that belong to the player's choices, beside the prompt
    std::string body = {};   // only for a livery: the name of the truck's recipe, without its ending
    std::vector<std::string> without = {};  // what the paint of that body leaves out: see content/make/features.h
    int seed = 1, width = 1024, height = 1024;
    // Below 0.5, equal words give equal pictures; from 1.2 to 2, things are added that the prompt doesn't name.
    float creativity = 1;
    std::string from = {};       // for a change: the file of the old picture
    std::string reference = {};  // the file of an example that the player has sent. A poster shows it
    bool laidOut = false;        // the example has the layout of the truck's texture, and is black where it is empty
    bool finished = false;       // the example is the finished picture, which another server has painted. It is a KTX2 file
    std::string action = {};     // what happens to the marked part: remove, edit or regen
    std::vector<Stroke> strokes = {};
    std::string outline = {};  // only for a flag: its outline as SVG path data, see outline.h; empty: a rectangle
    float outlineWidth = 150;  // the width of the outline's box. Its height is 100
    std::string into = {};     // the folder for result.png, result.ktx2, thumb.jpg and unknown.txt
    static void Describe(engine::Type<Job>&);
};

engine::Image Paint(const Job&);  // throws an Error whose text the player may read

}  // namespace game::painter
