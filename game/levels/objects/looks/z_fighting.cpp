#include "game/levels/objects/looks/z_fighting.h"

#include <array>
#include <bit>
#include <map>

#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/transform.h"
#include "game/framework/rendering/property_blocks.h"

using namespace engine;

namespace game::ZFightingResolver {

static int HashOf(Vec3 place) {
    const auto bits = [](float value) { return value == 0 ? 0 : std::bit_cast<int32_t>(value); };
    return bits(place.x) ^ (bits(place.y) << 2) ^ (bits(place.z) >> 2);
}

int CountOverlaps(Vec3 position, int hash) {
    constexpr int kMost = 5;
    std::array<Collider*, 64> room;
    int count = 0;
    for (const Collider* near : Physics::Overlap(Volume::Box(position, {1.5f, 0.1f, 1.5f}), room, {.layers = ~0u})) {
        const Vec3 place = near->GetTransform().Position(), away = place - position;
        const bool liesOnIt = std::abs(away.y) <= 0.1f && away.x * away.x + away.z * away.z < 4;
        if (liesOnIt && HashOf(place) < hash && ++count == kMost) break;
    }
    return count;
}

float CalculateOffset(Vec3 position) {
    static std::map<std::array<int, 3>, float> s_offsetCache;  // by cells of 10 cm
    static int64_t s_lastFrameCleared = -1;
    if (std::exchange(s_lastFrameCleared, Time::Frame()) != Time::Frame()) s_offsetCache.clear();

    const std::array cell{RoundToInt(10 * position.x), RoundToInt(10 * position.y), RoundToInt(10 * position.z)};
    if (const auto known = s_offsetCache.find(cell); known != s_offsetCache.end()) return known->second;
    int hash = cell[0] ^ (cell[1] << 10) ^ (cell[2] << 20);
    if (hash != std::numeric_limits<int>::min()) hash = std::abs(hash);
    return s_offsetCache[cell] = std::clamp(float(hash % 256) / 255 + 0.5f * float(CountOverlaps(position, hash)), 0.f, 3.f);
}

void ApplyOffset(Renderer* renderer, const Transform* place, Values* block) {
    static const Property _ZFightOffset{"_ZFightOffset"};
    if (!renderer || !place) return;
    const float offset = CalculateOffset(place->Position());
    if (block) block->Set(_ZFightOffset, offset);
    else MaterialPropertyBlockPool::Get(renderer)->Set(_ZFightOffset, offset);
}

}  // namespace game::ZFightingResolver
