#include "content/make/parts/palette.h"

#include "content/make/paint/paint.h"

namespace game::make {

Palette StandardPalette() {
    return {
        {"container", {0.16f, 0.32f, 0.52f, 0.35f}}, {"differential", {0.72f, 0.07f, 0.05f, 0.9f}},
        {"engine", {0.17f, 0.18f, 0.2f, 0.7f}},      {"frame", {0.72f, 0.07f, 0.05f, 0.9f}},
        {"hubs", {0.52f, 0.53f, 0.55f, 0.8f}},       {"pipes", {0.8f, 0.81f, 0.84f, 1}},
        {"rims", {0.84f, 0.85f, 0.88f, 0.95f}},      {"ring", {0.84f, 0.85f, 0.88f, 0.95f}},
        {"rods", {0.82f, 0.83f, 0.86f, 0.9f}},       {"scoop", {0.8f, 0.81f, 0.84f, 1}},
        {"shocks", {0.96f, 0.69f, 0.05f, 0.85f}},    {"wall", {0.84f, 0.84f, 0.81f, 0.3f}},  // barriers
    };
}

void ReadPalette(const std::vector<Node>& lines, Palette& palette) {
    for (const Node& line : lines)
        if (const auto found = palette.find(line.word); found != palette.end()) found->second = ReadColour(line, 0);
}

}  // namespace game::make
