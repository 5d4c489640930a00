#include "server/painter/outline.h"

#include <algorithm>
#include <cctype>
#include <charconv>

using engine::Vec2;

namespace game::painter {

std::vector<Vec2> ReadOutline(std::string_view path) {
    constexpr int kSteps = 16;  // straight pieces of each curve
    std::vector<Vec2> corners;
    std::vector<float> numbers;
    char command = 0;
    const auto place = [&](std::size_t i) { return Vec2{numbers[2 * i], numbers[2 * i + 1]}; };
    const auto draw = [&] {
        const std::size_t needed = command == 'C' ? 6 : command == 'Q' ? 4 : 2;
        if (numbers.size() < needed) return;
        const Vec2 from = corners.empty() ? place(0) : corners.back(), to = place(needed / 2 - 1);
        // A quadratic curve equals a cubic one whose control points lie two thirds of the way to its own control point
        const Vec2 a = command == 'C' ? place(0) : from + (place(0) - from) * (2 / 3.f);
        const Vec2 b = command == 'C' ? place(1) : to + (place(0) - to) * (2 / 3.f);
        for (int i = 1; i < kSteps && needed > 2; i++) {
            const float t = float(i) / kSteps, u = 1 - t;
            corners.push_back(from * (u * u * u) + a * (3 * u * u * t) + b * (3 * u * t * t) + to * (t * t * t));
        }
        corners.push_back(to);
        numbers.clear();
    };
    for (const char *at = path.data(), *const end = at + path.size(); at < end;) {
        float number = 0;
        if (std::isalpha(static_cast<unsigned char>(*at))) {
            command = *at++;
            numbers.clear();
        } else if (const auto [next, error] = std::from_chars(at, end, number); error == std::errc()) {
            at = next;
            numbers.push_back(number);
            draw();
        } else {
            at++;
        }
    }
    return corners;
}

bool IsWithin(const std::vector<Vec2>& outline, Vec2 p) {
    bool isWithin = false;
    for (std::size_t i = 0; i < outline.size(); i++) {
        const Vec2 a = outline[i], b = outline[(i + 1) % outline.size()];
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) isWithin = !isWithin;
    }
    return isWithin;
}

engine::Rect RoomWithin(const std::vector<Vec2>& outline, float aspect) {
    // Sizes that are tried; places in each direction; points that are tested on each side.
    constexpr int kSizes = 60, kPlaces = 40, kTests = 8;
    Vec2 low = outline.at(0), high = low;
    for (const Vec2 corner : outline) {
        low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
        high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
    }
    const Vec2 all = high - low;
    const auto isFree = [&](const engine::Rect& room) {
        for (int i = 0; i < 4 * kTests; i++) {
            // A little less than 1, since points on the outline itself would count as outside.
            constexpr float kInside = 0.98f;
            const float along = (float(i / 4) / kTests * 2 - 1) * kInside, across = i % 2 ? kInside : -kInside;
            const Vec2 off = i % 4 < 2 ? Vec2{along, across} : Vec2{across, -along};
            if (!IsWithin(outline, room.Centre() + Vec2{off.x * room.width / 2, off.y * room.height / 2})) return false;
        }
        return true;
    };
    for (int size = kSizes; size > 0; size--) {
        const float height = std::min(all.y, all.x / aspect) * float(size) / kSizes;
        const Vec2 left = all - Vec2{height * aspect, height};  // how far the rectangle can be moved
        engine::Rect best;
        float nearest = 2;
        for (int i = 0; i < kPlaces * kPlaces; i++) {
            const Vec2 share{float(i % kPlaces) / (kPlaces - 1), float(i / kPlaces) / (kPlaces - 1)};
            const float off = Length(share - Vec2{0.5f, 0.5f});
            const engine::Rect room{low.x + left.x * share.x, low.y + left.y * share.y, height * aspect, height};
            if (off < nearest && isFree(room)) nearest = off, best = room;
        }
        if (nearest < 2) return best;
    }
    return {low.x, low.y, all.x, all.y};
}

}  // namespace game::painter
