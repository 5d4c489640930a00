#include "content/make/noise.h"

#include <cstdint>

namespace game::make {
namespace {

float OneLayer(Vec3 at) {
    const float fx = std::floor(at.x), fy = std::floor(at.y), fz = std::floor(at.z);
    const int x = int(fx), y = int(fy), z = int(fz);
    const auto round = [](float t) { return t * t * (3 - 2 * t); };
    const auto mix = [](float a, float b, float t) { return a + (b - a) * t; };
    const float u = round(at.x - fx), v = round(at.y - fy), w = round(at.z - fz);
    const auto layer = [&](int k) {
        return mix(mix(Dice(x, y, k), Dice(x + 1, y, k), u), mix(Dice(x, y + 1, k), Dice(x + 1, y + 1, k), u), v);
    };
    return mix(layer(z), layer(z + 1), w);
}

}  // namespace

float Dice(int x, int y, int z) {
    uint32_t h = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(z) * 2147483647u + 0x9e3779b9u;
    h = (h ^ (h >> 13)) * 1274126177u;
    h ^= h >> 16;
    return float(h & 0xffffff) / float(0x1000000);
}

float Bumps(Vec3 at, int layers) {
    float sum = 0, height = 0.5f, all = 0;
    for (int i = 0; i < layers; i++) {
        sum += height * OneLayer(at);
        all += height;
        height *= 0.5f;
        at = {at.x * 2.03f, at.y * 2.01f, at.z * 2.02f};  // not quite 2, or the layers' grids would show
    }
    return sum / all;
}

float TiledBumps(Vec2 at, int waves, int seed, int layers) {
    float sum = 0, height = 0.5f, all = 0;
    for (int layer = 0; layer < layers; layer++, waves *= 2, height *= 0.5f) {
        const float fx = std::floor(at.x * float(waves)), fy = std::floor(at.y * float(waves));
        const auto round = [](float t) { return t * t * (3 - 2 * t); };
        const float u = round(at.x * float(waves) - fx), v = round(at.y * float(waves) - fy);
        const auto dice = [&](int dx, int dy) {
            const auto around = [&](float f, int d) { return ((int(f) + d) % waves + waves) % waves; };
            return Dice(around(fx, dx), around(fy, dy), seed + 31 * layer);
        };
        const float low = dice(0, 0) * (1 - u) + dice(1, 0) * u, high = dice(0, 1) * (1 - u) + dice(1, 1) * u;
        sum += height * (low * (1 - v) + high * v);
        all += height;
    }
    return sum / all;
}

}  // namespace game::make
