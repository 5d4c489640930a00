#include "game/replay/director/filming/framing_checks.h"

#include "game/driving/cameras/outlook.h"
#include "game/replay/director/filming/operator_state.h"
#include "game/replay/director/filming/sight.h"

using namespace engine;

namespace game::directing {
namespace {

constexpr float kFramingStep = 0.2f, kLeaveHold = 0.3f;
constexpr float kMaxShotPitch = 30, kFramedFloor = 0.85f, kMinCutAngle = 30;
constexpr Vec3 kSightPoints[] = {  // shares of the truck's box: its middle, and points so low that a mound hides them
    {0, 0, 0},
    {0.6f, -0.4f, 0.7f},
    {-0.6f, -0.4f, 0.7f},
    {0.6f, -0.4f, -0.7f},
    {-0.6f, -0.4f, -0.7f}};

Vec3 LineOfSight(const FilmSet& set, float t, const ReplayCameraRegion& region) {
    const Framing framing = Directed(set, t, region);
    return framing.aim - framing.rig;
}

}  // namespace

// How many points of the truck the camera can't see. Whatever a line of sight meets right beside the truck is the ground
// below it, and doesn't count.
int HiddenPoints(const Pose& truck, Vec3 camera) {
    constexpr float kClose = 0.5f;  // metres
    return int(std::ranges::count_if(kSightPoints, [&](Vec3 point) {
        const Vec3 place = truck * (kTruckBox.centre + point * kTruckBox.half);
        const auto met = FirstInSight(camera, place);
        return met && Distance(*met, place) > kClose;
    }));
}

bool TruckFraming::Framed() const {
    const auto clearOfEdges = [](float at) { return at >= 0.1f && at <= 0.9f; };
    return inView >= 0.9f && height >= 0.08f && height <= 0.7f && clearOfEdges(centre.x) && clearOfEdges(centre.y) &&
           occluded <= 1 && pitch <= kMaxShotPitch;
}

TruckFraming MeasureFraming(const FilmSet& set, int truck, float t, const View& view) {
    TruckFraming framing{.pitch = AimAngles(view.rotation * Vec3::Forward()).y};
    const auto pose = set.footage.TruckPose(t, truck);
    if (!pose) return framing;
    const auto onScreen = [&, toCamera = Inverse(view.rotation),
                           half = HalfTan(view.fov)](Vec3 local) -> std::optional<Vec2> {
        const Vec3 seen = toCamera * (*pose * local - view.position);
        if (seen.z <= set.lens.near) return {};
        return (Vec2{seen.x / set.lens.aspect, seen.y} / (half * seen.z) + Vec2::One()) / 2;
    };
    int inFront = 0, inside = 0;
    Vec2 low{kInfinity, kInfinity}, high = -low;
    for (int k = 0; k < 8; k++) {
        const auto at = onScreen(BoxCorner(k));
        if (!at) continue;
        inFront++, inside += Rect{0, 0, 1, 1}.Contains(*at);
        low = {std::min(low.x, at->x), std::min(low.y, at->y)}, high = {std::max(high.x, at->x), std::max(high.y, at->y)};
    }
    if (inFront < 8) {
        framing.height = 1, framing.inView = inside / 8.f;
    } else {
        const Vec2 size = high - low;
        const float shown = (Clamp01(high.x) - Clamp01(low.x)) * (Clamp01(high.y) - Clamp01(low.y));
        framing.height = size.y, framing.inView = size.x * size.y > 1e-6f ? shown / (size.x * size.y) : 0;
    }
    framing.centre = onScreen(kTruckBox.centre).value_or(framing.centre);
    framing.occluded = HiddenPoints(*pose, view.position);
    return framing;
}

Rehearsal FramedShare(const FilmSet& set, const ReplayCameraRegion& region) {
    Rehearsal result;
    OperatorState camera;
    std::optional<float> lost;
    std::optional<Vec3> before;  // where the camera looked in the last step
    int steps = 0;
    float framed = 0;
    for (float t = region.start; t < region.end; t += kFramingStep, steps++) {
        View view = camera.OperatorStepTo(set, t, {region.mode, region.truck, &region});
        camera.KeepTruckInView(set, t, region.truck, view);
        const Vec3 look = view.rotation * Vec3::Forward(), last = std::exchange(before, look).value_or(look);
        const bool blurs = Angle(last, look) > Outlook::kQuickest * kFramingStep;
        const bool isSeen = camera.HoldsTruck() ? MeasureFraming(set, region.truck, t, view).Framed()
                                                : !FirstInSight(view.position, view.position + look * 20);
        framed += !isSeen ? 0 : blurs ? 0.5f : 1;  // a blurred truck is better than a hidden one
        if (isSeen && !blurs) {
            if (result.leaves && !result.back) result.back = t;
            lost.reset();
        } else {
            if (!lost) lost = t;
            if (!result.leaves && t - *lost >= kLeaveHold) result.leaves = lost;
        }
    }
    if (steps) result.share = framed / float(steps);
    return result;
}

float ShotScore(const FilmSet& set, const ReplayCameraRegion& region, const ReplayCameraRegion* previous) {
    for (int i = 0; i < 6; i++)
        if (AimAngles(LineOfSight(set, Lerp(region.start, region.end, (i + 0.5f) / 6), region)).y > kMaxShotPitch)
            return -kInfinity;
    if (previous && Angle(LineOfSight(set, previous->end, *previous), LineOfSight(set, region.start, region)) < kMinCutAngle)
        return -kInfinity;
    const float share = FramedShare(set, region).share;
    if (share < kFramedFloor) return -kInfinity;
    const bool crossesTheLine = previous && Sided(previous->shot) && Sided(region.shot) && previous->side != region.side;
    return 4 * share - (crossesTheLine ? 2 : 0);
}

bool StationShot(ReplayShot shot) {
    using enum ReplayShot;
    return shot == Wide || shot == LowLead || shot == Air || shot == Landing || shot == Impact;
}

bool Sided(ReplayShot shot) {
    using enum ReplayShot;
    return shot != Chase && shot != Orbit && shot != Drone && shot != Cable && shot != Onboard;
}

bool Anchored(ReplayShot shot) { return Sided(shot) && shot != ReplayShot::TwoShot && shot != ReplayShot::Rival; }

bool JudgedOnFraming(ReplayShot shot) {
    using enum ReplayShot;
    return shot != None && shot != Onboard && shot != Reveal && shot != Crowd;
}

}  // namespace game::directing
