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
    for (const auto field : {&Grade::exposure, &Grade::contrast, &Grade::saturation, &Grade::gamma, &Grade::temperature,
                             &Grade::tint, &Grade::bleach, &Grade::fade, &Grade::comic, &Grade::vignette, &Grade::grain})
        a.*field = engine::Lerp(a.*field, b.*field, k);
    for (const auto field : {&Grade::shadows, &Grade::highlights}) a.*field = engine::Lerp(a.*field, b.*field, k);
    return a;
}

}  // namespace

bool Grade::ColourNeutral() const { return *this == Grade{.vignette = vignette, .grain = grain}; }

Grade EvaluateLook(const ReplayLook& look) {
    const auto preset = std::ranges::find(LookPresets, look.preset);
    Grade grade = preset == std::end(LookPresets) ? Grade{} : Lerp({}, kLooks[preset - LookPresets], look.intensity);
    grade.exposure += look.exposure, grade.temperature += look.temperature, grade.tint += look.tint;
    grade.contrast *= 1 + look.contrast, grade.saturation *= 1 + look.saturation;
    grade.vignette = std::max(grade.vignette, look.vignette), grade.grain = std::max(grade.grain, look.grain);
    return grade;
}

}  // namespace game
