#pragma once

#include <string>
#include <vector>

#include "engine/render/image.h"

namespace engine {
template <class T> class Type;
}

namespace game::painter {

// As the game records what a player has marked: u and v from the lower left, 0 to 1.
struct Stroke {
    std::vector<std::vector<float>> points = {};
    float radius = 0;
    std::string type = {};   // draw, erase, fill or panel
    std::string brush = {};  // square; anything else is round
    static void Describe(engine::Type<Stroke>&);
};

// A request of the backend, given as JSON.
struct Job {
    std::string kind = {};               // livery, flag, logo, poster, tyres, texture or sign
    std::string prompt = {}, type = {};  // text, design or character
    std::string name = {};               // of the truck or the league
    std::string place = {};  // where a truck's name is painted, in words: bonnet, roof or tail; anything else: its sides
    std::string style = {};  // chosen beside the prompt: more words
    std::string body = {};   // of a livery: the truck recipe without its ending
    std::vector<std::string> without = {};  // what the paint of that body leaves out: see content/make/features.h
    int seed = 1, width = 1024, height = 1024;
    float creativity = 1;        // below 0.5 equal words give equal pictures; from 1.2 to 2 more is painted than was said
    std::string from = {};       // a change: the file of the picture as it was
    std::string reference = {};  // the file of an example; a poster shows it
    bool laidOut = false;        // the example lies as the truck's texture does, and is black where it has nothing
    bool finished = false;       // the example, a KTX2 file, is the picture itself: another server has painted it
    std::string action = {};     // remove, edit or regen: what becomes of the marked part
    std::vector<Stroke> strokes = {};
    std::string outline = {};  // of a flag: SVG path data, see outline.h; empty: all of the cloth
    float outlineWidth = 150;  // of its box, which is 100 high
    std::string into = {};     // the folder for result.png, result.ktx2 and thumb.jpg
    static void Describe(engine::Type<Job>&);
};

engine::Image Paint(const Job&);  // throws an Error whose text the player may read

}  // namespace game::painter
