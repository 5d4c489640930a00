#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/ui/tween.h"

namespace engine::ui {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

// Each family is defined by its beginning; for the end, the same curve is rotated by half a turn.
enum class Family { Power, Sine, Expo, Circ, Bounce, Back, Elastic };
enum class Side { In, Out, InOut };
struct Shape {
    Family family;
    Side side;
    int power = 0;
};

Shape ShapeOf(Ease ease) {
    const int number = int(ease);
    if (ease < Ease::InSine) return {Family::Power, Side(number % 3), number / 3 + 2};
    if (ease < Ease::Linear) return {Family(int(Family::Sine) + (number - int(Ease::InSine)) / 3), Side(number % 3)};
    const int late = number - int(Ease::InBounce);
    return {Family(int(Family::Bounce) + late / 3), Side(late % 3)};
}

float LandingBall(float t) {
    constexpr float kHeight = 7.5625f;
    const float part = t * 2.75f;
    if (part < 1) return kHeight * t * t;
    const auto [centre, floor] = part < 2      ? std::pair(1.5f, 0.75f)
                                 : part < 2.5f ? std::pair(2.25f, 0.9375f)
                                               : std::pair(2.625f, 0.984375f);
    const float way = t - centre / 2.75f;
    return kHeight * way * way + floor;
}

float Begin(const Shape& shape, float t) {
    switch (shape.family) {
        case Family::Power: return std::pow(t, float(shape.power));
        case Family::Sine: return 1 - std::cos(t * kPi / 2);
        case Family::Expo: return t <= 0 ? 0 : std::exp2(10 * (t - 1));
        case Family::Circ: return 1 - std::sqrt(std::max(1 - t * t, 0.f));
        case Family::Bounce: return 1 - LandingBall(1 - t);
        case Family::Back: return t * t * (2.70158f * t - 1.70158f);
        case Family::Elastic:
            return t <= 0 || t >= 1 ? t : -std::exp2(10 * (t - 1)) * std::sin((t - 1.075f) * 2 * kPi / 0.3f);
    }
    return t;
}

float BeginInverse(const Shape& shape, float u) {
    switch (shape.family) {
        case Family::Power: return std::pow(u, 1.f / float(shape.power));
        case Family::Sine: return std::acos(1 - u) * 2 / kPi;
        case Family::Expo: return u <= 0 ? 0 : std::max(1 + std::log2(u) / 10, 0.f);
        default: return std::sqrt(std::max(1 - (1 - u) * (1 - u), 0.f));  // Circ
    }
}

float OnSide(Side side, float t, auto begin) {
    if (side == Side::In) return begin(t);
    if (side == Side::Out) return 1 - begin(1 - t);
    return t < 0.5f ? begin(2 * t) / 2 : 1 - begin(2 - 2 * t) / 2;
}

float Spring(float t) {
    const float swing = std::sin(t * kPi * (0.2f + 2.5f * t * t * t)) * std::pow(1 - t, 2.2f);
    return (swing + t) * (1 + 1.2f * (1 - t));
}

// For curves that reach a value several times: finds one of the places.
float Search(Ease ease, float value) {
    float low = 0, high = 1, t = 0.5f;
    for (int i = 0; i < 100; i++) {
        const float found = Eased(ease, t);
        if (std::abs(found - value) < 0.0001f) break;
        (found < value ? low : high) = t;
        t = (low + high) / 2;
    }
    return t;
}

}  // namespace

float Eased(Ease ease, float t) {
    t = Clamp01(t);
    if (ease == Ease::Linear || t == 0 || t == 1) return t;
    if (ease == Ease::Spring) return Spring(t);
    const Shape shape = ShapeOf(ease);
    return OnSide(shape.side, t, [&](float part) { return Begin(shape, part); });
}

float EasedInverse(Ease ease, float value) {
    if (ease == Ease::Linear) return value;
    if (ease == Ease::Spring || ease >= Ease::InBounce) return Search(ease, value);
    const Shape shape = ShapeOf(ease);
    return OnSide(shape.side, Clamp01(value), [&](float part) { return BeginInverse(shape, part); });
}

}  // namespace engine::ui
