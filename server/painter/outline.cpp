#include "server/painter/outline.h"

#include <cctype>
#include <charconv>

using engine::Vec2;

namespace game::painter {

std::vector<Vec2> ReadOutline(std::string_view path) {
    constexpr int kSteps = 16;  // of a curve
    std::vector<Vec2> corners;
    std::vector<float> numbers;
    char command = 0;
    const auto place = [&](std::size_t i) { return Vec2{numbers[2 * i], numbers[2 * i + 1]}; };
    const auto draw = [&] {
        const std::size_t needed = command == 'C' ? 6 : command == 'Q' ? 4 : 2;
        if (numbers.size() < needed) return;
        const Vec2 from = corners.empty() ? place(0) : corners.back(), to = place(needed / 2 - 1);
        // A quadratic curve is a cubic one whose inner points lie two thirds of the way to its own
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

}  // namespace game::painter
