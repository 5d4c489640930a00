#include "game/replay/director/chance.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/ui/units.h"

namespace game::directing {

int32_t StableHash(std::string_view text) {
    uint32_t hash = 2166136261u;
    const auto take = [&](uint32_t unit) { hash = (hash ^ unit) * 16777619u; };
    while (!text.empty()) {
        const engine::ui::Letter letter = engine::ui::FirstLetter(text);
        text.remove_prefix(letter.bytes);
        if (letter.Units() == 1) take(letter.code);
        else take(0xD800 + ((letter.code - 0x10000) >> 10)), take(0xDC00 + (letter.code & 0x3FF));
    }
    return int32_t(hash);
}

float Hash(float x) {
    const float scattered = std::sin(x * 12.9898f + 78.233f) * 43758.5453f;
    return std::min(scattered - std::floor(scattered), 0.99999994f);  // a number just below 0 would round up to 1
}

float Shake(float x, float seed) {
    return (engine::Noise(x, seed) - 0.5f) * 2 + (engine::Noise(3.7f * x, seed + 11) - 0.5f) * 0.7f;
}

}  // namespace game::directing
