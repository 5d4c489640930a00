#include "engine/ui/capitals.h"

#include <algorithm>
#include <iterator>

namespace engine::ui {
namespace {

// Runs of small letters, and how far their capitals lie before them. Where both alternate, `pairs` says so.
struct Run {
    char32_t first, last;
    int distance;
    bool pairs = false;
};
constexpr Run kRuns[] = {
    {'a', 'z', 32},          {0xE0, 0xF6, 32},        {0xF8, 0xFE, 32},          {0x101, 0x12F, 1, true},
    {0x133, 0x137, 1, true}, {0x13A, 0x148, 1, true}, {0x14B, 0x177, 1, true},   {0x17A, 0x17E, 1, true},
    {0x1CE, 0x1DC, 1, true}, {0x219, 0x21B, 1, true}, {0x3AD, 0x3AF, 37},        {0x3B1, 0x3C1, 32},
    {0x3C3, 0x3CB, 32},      {0x430, 0x44F, 32},      {0x450, 0x45F, 80},        {0x461, 0x481, 1, true},
    {0x48B, 0x4BF, 1, true}, {0x4D1, 0x52F, 1, true}, {0x1E01, 0x1E95, 1, true}, {0x1EA1, 0x1EFF, 1, true},
};

}  // namespace

char32_t Capital(char32_t letter) {
    for (const Run& run : kRuns)
        if (letter >= run.first && letter <= run.last && (!run.pairs || (letter - run.first) % 2 == 0))
            return letter - char32_t(run.distance);
    return letter == 0xFF ? 0x178 : letter;
}

char32_t Small(char32_t letter) {
    for (const Run& run : kRuns) {
        const char32_t small = letter + char32_t(run.distance);
        if (small >= run.first && small <= run.last && (!run.pairs || (small - run.first) % 2 == 0)) return small;
    }
    return letter == 0x178 ? 0xFF : letter;
}

}  // namespace engine::ui
