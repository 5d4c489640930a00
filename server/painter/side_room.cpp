#include "server/painter/side_room.h"

#include <algorithm>
#include <cmath>

using engine::Vec3;

namespace game::painter {
namespace {

constexpr float kUpright = 0.86f;  // the least x of the normal of a surface that counts as a side
constexpr float kStep = 0.022f;    // metres. If neighbouring cells differ more in depth, there is an edge between them
constexpr float kRoughShare = 0.02f;
constexpr float kBreak = 0.5f;  // share of a place's height. An edge that is longer would break a word, however long that is

}  // namespace

SideRoom::SideRoom(const engine::MeshData& shell) : sums_(std::size_t(kLong + 1) * (kHigh + 1)) {
    // The depth of each cell, measured outwards.
    std::vector<float> out(std::size_t(kLong) * kHigh, shell.indices.empty() ? 1.f : 0.f);
    for (std::size_t t = 0; t + 2 < shell.indices.size(); t += 3) {
        const auto corner = [&](std::size_t i) { return shell.points[shell.indices[t + i]]; };
        const Vec3 a = corner(0), ab = corner(1) - a, ac = corner(2) - a;
        const Vec3 across = Cross(ab, ac);
        if (a.x <= 0 || std::fabs(across.x) < kUpright * Length(across)) continue;
        const int steps = 1 + int(std::max(Length(ab), Length(ac)) / (0.5f * kCell));
        for (int i = 0; i <= steps; i++)
            for (int j = 0; i + j <= steps; j++) {
                const Vec3 p = a + ab * (float(i) / float(steps)) + ac * (float(j) / float(steps));
                const int x = int((p.z - kBack) / kCell), y = int((p.y - kLow) / kCell);
                if (x < 0 || x >= kLong || y < 0 || y >= kHigh) continue;
                float& cell = out[std::size_t(y) * kLong + std::size_t(x)];
                cell = std::max(cell, p.x);
            }
    }
    const auto at = [&](int x, int y) { return out[std::size_t(y) * kLong + std::size_t(x)]; };
    for (int y = 0; y < kHigh; y++)
        for (int x = 0; x < kLong; x++) {
            const float here = at(x, y), before = x ? at(x - 1, y) : 0;
            if (here == 0 || std::fabs(here - before) > kStep) Close(x, y, x + 1, y + 1);
        }
}

void SideRoom::Close(int left, int low, int right, int high) {
    left = std::max(left, 0), low = std::max(low, 0);
    for (int y = low + 1; y <= kHigh; y++)
        for (int x = left + 1; x <= kLong; x++)
            sums_[std::size_t(y) * (kLong + 1) + std::size_t(x)] += (std::min(x, right) - left) * (std::min(y, high) - low);
}

void SideRoom::Cover(engine::Vec2 middle, engine::Vec2 size) {
    const auto cell = [](float at, float first, int most) { return std::clamp(int((at - first) / kCell), 0, most); };
    Close(cell(middle.x - size.x / 2, kBack, kLong), cell(middle.y - size.y / 2, kLow, kHigh),
          cell(middle.x + size.x / 2, kBack, kLong) + 1, cell(middle.y + size.y / 2, kLow, kHigh) + 1);
}

int SideRoom::Blocked(int left, int low, int right, int high) const {
    const auto sum = [&](int x, int y) { return sums_[std::size_t(y) * (kLong + 1) + std::size_t(x)]; };
    return sum(right, high) - sum(left, high) - sum(right, low) + sum(left, low);
}

SideRoom::Place SideRoom::Take(float wide, float most, float from, float to) {
    const int first = std::max(0, int((from - kBack) / kCell)), last = std::min(kLong, int((to - kBack) / kCell));
    for (int high = int(most / kCell); high > 2; high--) {
        const int across = std::max(1, int(std::lround(float(high) * wide)));
        const float rough = float(high) * std::min(kRoughShare * float(across), kBreak);
        int best = 1 << 30, left = 0, low = 0;
        for (int y = 0; y + high <= kHigh; y++)
            for (int x = first; x + across <= last; x++) {
                const int blocked = Blocked(x, y, x + across, y + high);
                if (float(blocked) > rough) continue;
                // Of equally large places, the one with the most room around it is best
                const int air = Blocked(std::max(x - 2, 0), std::max(y - 2, 0), std::min(x + across + 2, kLong),
                                        std::min(y + high + 2, kHigh));
                if (air < best) best = air, left = x, low = y;
            }
        if (best == 1 << 30) continue;
        Close(left - 1, low - 1, left + across + 1, low + high + 1);
        return {kBack + (float(left) + 0.5f * float(across)) * kCell, kLow + (float(low) + 0.5f * float(high)) * kCell,
                float(high) * kCell};
    }
    // If there is no room at all, a small place in the middle.
    return {0.5f * (std::max(from, -2.f) + std::min(to, 2.f)), 0.5f, 0.25f * most};
}

}  // namespace game::painter
