#include "game/replay/overlay/widgets/air_readout.h"

#include "game/replay/director/filming/sight.h"

namespace game::overlays {
namespace {

using directing::Airborne;
using directing::Footage;

constexpr float kAirHold = 1.5f, kProbeReach = 300;
constexpr int kProbesAJump = 24;

std::optional<float> Clearance(const Footage& footage, int truck, float t) {
    return footage.TruckPose(t, truck).and_then(
        [](const auto& pose) { return directing::Clearance(pose.position, kProbeReach); });
}

}  // namespace

float AirReadout::Jump::PeakAt(int sample) const {
    const auto later = std::ranges::upper_bound(peaks, sample, {}, &std::pair<int, float>::first);
    return later == peaks.begin() ? 0 : later[-1].second;
}

std::optional<AirReadout::Jump> AirReadout::Measure(const Footage& footage, int truck, int takeOff) {
    const ReplayTruck& samples = footage.Recording().trucks[truck];
    const auto clearanceAt = [&](int sample) {
        return Clearance(footage, truck, footage.TimeOfTick(samples.firstTick + sample));
    };
    const auto rideHeight = clearanceAt(takeOff);
    if (!rideHeight) return {};
    int end = takeOff + 1;
    while (end < samples.SampleCount() && Airborne(samples, end)) end++;
    Jump jump{*rideHeight, {}};
    float peak = 0;
    for (int sample = takeOff + 1; sample < end; sample += std::max((end - takeOff) / kProbesAJump, 1))
        jump.peaks.emplace_back(sample, peak = std::max(peak, clearanceAt(sample).value_or(0) - *rideHeight));
    return jump;
}

std::optional<AirReadout::Heights> AirReadout::At(const Footage& footage, int truck, float t) {
    int now = 0;
    float fraction = 0;
    if (!footage.Recording().HasTruck(truck) ||
        !footage.Recording().trucks[truck].Index(footage.Recording(), t, now, fraction))
        return {};
    const ReplayTruck& samples = footage.Recording().trucks[truck];
    int lastInAir = now;
    for (; !Airborne(samples, lastInAir); lastInAir--)
        if (lastInAir == 0 || t - footage.TimeOfTick(samples.firstTick + lastInAir) > kAirHold) return {};
    int takeOff = lastInAir;
    for (; Airborne(samples, takeOff); takeOff--)
        if (takeOff == 0) return {};

    const auto [known, isNew] = jumps_.try_emplace({truck, takeOff});
    if (isNew) known->second = Measure(footage, truck, takeOff);
    if (!known->second) return {};
    const float peak = known->second->PeakAt(lastInAir);
    const auto clearance = lastInAir == now ? Clearance(footage, truck, t) : std::nullopt;
    const float height = clearance ? std::max(*clearance - known->second->rideHeight, 0.f) : peak;
    return Heights{height, std::max(peak, height)};
}

}  // namespace game::overlays
