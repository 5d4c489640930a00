#include "game/replay/effects/looks.h"

#include <algorithm>

namespace game {
namespace {

// clang-format off
constexpr Grade kLooks[std::size(LookPresets)] = {
    // exposure contrast saturation gamma temperature tint bleach fade comic vignette grain shadows highlights
    {},
    {0,    1.12f, 0.92f, 1,    0,      0, 0,     0.02f, 0, 0.25f, 0,     {0.1f, 0.45f, 0.55f, 0.18f}, {1, 0.75f, 0.5f, 0.15f}},
    {0,    1.15f, 1.15f, 1,    0,      0, 0,     0,     0, 0,     0,     {0, 0.55f, 0.65f, 0.35f},    {1, 0.6f, 0.25f, 0.3f}},
    {0.1f, 1.12f, 1.5f},
    {0,    1.15f, 0.55f, 1,    0,      0, 0.75f},
    {0,    1.5f,  0,     1.1f, 0,      0, 0,     0,     0, 0.55f, 0.35f},
    {0,    0.92f, 0.7f,  1,    0.3f,   0, 0,     0.1f,  0, 0.3f,  0.25f, {0.4f, 0.25f, 0.5f, 0.12f},  {1, 0.9f, 0.6f, 0.2f}},
    {0,    1.08f, 1.1f,  1,    0.5f,   0, 0,     0,     0, 0,     0,     {0.5f, 0.3f, 0.15f, 0.2f},   {1, 0.65f, 0.3f, 0.25f}},
    {-1,   1.15f, 0.45f, 1,    -0.6f,  0, 0,     0,     0, 0.4f,  0,     {0.1f, 0.2f, 0.6f, 0.3f}},
    {0,    1.2f,  1.6f,  1,    0,      0, 0,     0,     0, 0,     0,     {0.7f, 0, 0.9f, 0.35f},      {0, 0.9f, 1, 0.25f}},
    {0,    1.05f, 0.85f, 1,    -0.45f, 0, 0,     0,     0, 0,     0,     {0.2f, 0.4f, 0.7f, 0.15f}},
    {0,    1,     1.05f, 1,    0.4f,   0, 0,     0,     0, 0,     0,     {},                          {1, 0.8f, 0.5f, 0.15f}},
    {0,    0.85f, 0.72f, 1,    0,      0, 0,     0.14f},
    {0,    1.25f, 1.45f, 1,    0,      0, 0,     0,     1},
};
// clang-format on

Grade Lerp(Grade a, const Grade& b, float k) {
    for (const auto field : {&Grade::Exposure, &Grade::Contrast, &Grade::Saturation, &Grade::Gamma, &Grade::Temperature,
                             &Grade::Tint, &Grade::Bleach, &Grade::Fade, &Grade::Comic, &Grade::Vignette, &Grade::Grain})
        a.*field = engine::Lerp(a.*field, b.*field, k);
    for (const auto field : {&Grade::Shadows, &Grade::Highlights}) a.*field = engine::Lerp(a.*field, b.*field, k);
    return a;
}

}  // namespace

bool Grade::ColourNeutral() const { return *this == Grade{.Vignette = Vignette, .Grain = Grain}; }

Grade EvaluateLook(const ReplayLook& look) {
    const auto preset = std::ranges::find(LookPresets, look.Preset);
    Grade grade = preset == std::end(LookPresets) ? Grade{} : Lerp({}, kLooks[preset - LookPresets], look.Intensity);
    grade.Exposure += look.Exposure, grade.Temperature += look.Temperature, grade.Tint += look.Tint;
    grade.Contrast *= 1 + look.Contrast, grade.Saturation *= 1 + look.Saturation;
    grade.Vignette = std::max(grade.Vignette, look.Vignette), grade.Grain = std::max(grade.Grain, look.Grain);
    return grade;
}

}  // namespace game
