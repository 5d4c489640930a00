#include "content/make/parts/palette.h"

#include "content/make/paint/paint.h"

namespace game::make {

Palette StandardPalette() {
    return {
        {"arm", {0.95f, 0.68f, 0.06f, 0.8f}},  // of machines
        {"bars", {0.87f, 0.89f, 0.91f, 1}},    // bumpers and other shiny metal
        {"differential", {0.72f, 0.07f, 0.05f, 0.9f}},
        {"engine", {0.17f, 0.18f, 0.2f, 0.7f}},
        {"eyes", {1, 0.64f, 0.06f, 1}},
        {"frame", {0.72f, 0.07f, 0.05f, 0.9f}},
        {"hubs", {0.52f, 0.53f, 0.55f, 0.8f}},
        {"mane", {0.86f, 0.3f, 0.62f, 0.6f}},
        {"pipes", {0.8f, 0.81f, 0.84f, 1}},
        {"rims", {0.84f, 0.85f, 0.88f, 0.95f}},
        {"ring", {0.84f, 0.85f, 0.88f, 0.95f}},  // the ring that holds the tyre
        {"rods", {0.82f, 0.83f, 0.86f, 0.9f}},
        {"scoop", {0.8f, 0.81f, 0.84f, 1}},
        {"shocks", {0.96f, 0.69f, 0.05f, 0.85f}},
        {"skin", {0.45f, 0.43f, 0.4f, 0.4f}},  // wings, where a body cannot have them
        {"spikes", {0.3f, 0.28f, 0.27f, 0.4f}},
        {"tint", {0.3f, 0.42f, 0.2f, 0.2f}},    // the tint of props; each prop sets its own
        {"wall", {0.84f, 0.84f, 0.81f, 0.3f}},  // barriers
    };
}

void ReadPalette(const std::vector<Node>& lines, Palette& palette) {
    for (const Node& line : lines)
        if (const auto found = palette.find(line.word); found != palette.end()) found->second = ReadColour(line, 0);
}

}  // namespace game::make
