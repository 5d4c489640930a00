#include "game/shell/dynamic_resolution.h"

#include <algorithm>
#include <optional>

#include "engine/core/maths.h"
#include "engine/render/graphics.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

constexpr int kScaleRaiseCounterLimit = 360;
constexpr int kScaleRaiseCounterSmallIncrement = 1, kScaleRaiseCounterBigIncrement = 5;

// Shares of the time that a picture may take.
constexpr double kHeadroomThreshold = 0.06, kDeltaThreshold = 0.035;
constexpr double kScaleIncreaseBasis = 0.035, kScaleIncreaseSmallFactor = 0.25, kScaleIncreaseBigFactor = 1;
constexpr double kScaleHeadroomClampMin = 0.1, kScaleHeadroomClampMax = 0.5;

constexpr float kMinScaleFactor = 0.5f;
constexpr float kSteps = 16;  // sizes between the smallest and the full one: each needs memory on the card

struct {
    bool enabled = true;
    double desiredFrameTime = 25;    // milliseconds
    double scale = 1;                // 0: the smallest picture
    std::optional<double> previous;  // how long the last picture took
    int scaleRaiseCounter = 0;
} state;

void SetScale(double scale) {
    state.scale = std::clamp(scale, 0.0, 1.0);
    state.scaleRaiseCounter = 0;
    const float steps = std::ceil(float(state.scale) * kSteps) / kSteps;
    Graphics::Settings().bearableSize = Lerp(kMinScaleFactor, 1.f, steps);
}

// The more time is left, the larger the step.
double Increase(double headroom) {
    const double left = std::clamp(headroom, kScaleHeadroomClampMin, kScaleHeadroomClampMax);
    const double share = (left - kScaleHeadroomClampMin) / (kScaleHeadroomClampMax - kScaleHeadroomClampMin);
    return kScaleIncreaseBasis * std::lerp(kScaleIncreaseSmallFactor, kScaleIncreaseBigFactor, share);
}

}  // namespace

void DynamicResolution::Follow(double frameTime) {
    if (!state.enabled) return;
    const double headroom = 1 - frameTime / state.desiredFrameTime;
    const double delta = (frameTime - state.previous.value_or(frameTime)) / state.desiredFrameTime;
    state.previous = frameTime;
    if (headroom < 0) return SetScale(state.scale + headroom);
    if (headroom < delta) return SetScale(state.scale - delta);  // one more such step would be too much
    if (delta < 0) state.scaleRaiseCounter += kScaleRaiseCounterBigIncrement;
    else if (headroom > kHeadroomThreshold && delta < kDeltaThreshold)
        state.scaleRaiseCounter += kScaleRaiseCounterSmallIncrement;
    if (state.scaleRaiseCounter >= kScaleRaiseCounterLimit) SetScale(state.scale + Increase(headroom));
}

void DynamicResolution::OnUpdate() {
    while (const std::optional<double> taken = Graphics::CardTime()) Follow(*taken);
}

void DynamicResolution::OnDestroy() {
    if (state.enabled) SetScale(1);
}

void DynamicResolution::Enable() { state.enabled = IsSupportedOnPlatform(); }
void DynamicResolution::Disable() {
    state.enabled = false;
    SetScale(1);
}
bool DynamicResolution::IsEnabled() { return state.enabled && IsSupportedOnPlatform(); }
bool DynamicResolution::IsSupportedOnPlatform() { return Graphics::Facts().tellsTime; }

void DynamicResolution::SetTargetFramerate(double target) {
    state.desiredFrameTime = 1000 / target;
    SetScale(1);
}
double DynamicResolution::GetTargetFramerate() { return 1000 / state.desiredFrameTime; }

void DynamicResolution::Describe(Type<DynamicResolution>& t) { t.Name("DynamicResolution").Base<Behaviour>(); }

}  // namespace game
