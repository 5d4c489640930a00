#include "game/replay/director/filming/shots.h"

#include <algorithm>

#include "game/framework/util/vectors.h"
#include "game/replay/director/chance.h"
#include "game/replay/director/easing.h"
#include "game/replay/director/filming/sight.h"

using namespace engine;

namespace game::directing {
namespace {

using Region = ReplayCameraRegion;

constexpr CameraOperator kTripod{0, 0.22f, 0.8f, 0.04f, 0.7f};
constexpr CameraOperator kCameraCar{0.5f, 0.08f, 0.5f, 0.12f, 2.5f};
constexpr CameraOperator kCableCam{0.8f, 0.12f, 0.8f, 0.08f, 0.4f};
constexpr CameraOperator kHandheld{0.35f, 0.1f, 0.5f, 0.5f, 1.6f};
constexpr CameraOperator kDrone{1, 0.15f, 1, 0.12f, 0.35f};
constexpr CameraOperator kMounted{0, 0.06f, 0.5f, 0.3f, 6};

constexpr float kMinShotFov = 8, kMaxShotFov = 75;
constexpr float kChaseDistance = 9, kChaseHeight = 2.4f;
constexpr float kTvFrameHeight = 7.5f;
constexpr Vec3 kOnboardMount{0, 3.25f, -1.6f};  // above the roof, which is in the picture
constexpr float kOnboardPitch = 6, kOnboardFov = 75;

// The field of view with which so many metres at the subject fill the picture's height.
float FramedFov(Vec3 rig, Vec3 subject, float height) { return FovOf(height / 2 / std::max(Distance(rig, subject), 0.1f)); }

float ShotFov(const FilmSet& set, Vec3 rig, Vec3 subject, float height, float least = kMinShotFov,
              float most = kMaxShotFov) {
    return set.lens.LensFov(std::max(least, std::min(FramedFov(rig, subject, height), most)));
}

float PairFov(const FilmSet& set, Vec3 rig, Vec3 a, Vec3 b, float padding) {
    constexpr float kMaxPairAngle = 80;
    const Vec3 middle = (a + b) / 2;
    const float apart = std::max(Angle(a - rig, middle - rig), Angle(b - rig, middle - rig));
    const float half = std::min(apart + FramedFov(rig, middle, padding) / 2, kMaxPairAngle);
    return std::clamp(FovOf(HalfTan(2 * half) / std::min(set.lens.aspect, 1.f)), kMinShotFov, kMaxLensFov);
}

float Progress(const Region& region, float t) {
    return Clamp01((t - region.start) / std::max(region.end - region.start, 0.01f));
}

// ---- Cameras that stand

Framing AnchoredShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kFieldCameraRange = 12;
    const Vec3 subject = set.footage.Focus(region.truck, t);
    const bool inTheThick = (region.shot == ReplayShot::Impact || region.shot == ReplayShot::Aftermath) &&
                            Distance(region.anchor, subject) < kFieldCameraRange;
    return {.rig = region.anchor,
            .aim = subject,
            .fov = ShotFov(set, region.anchor, subject, region.frame),
            .op = inTheThick ? kHandheld : kTripod};
}

// A slow pan over the stands on the other side of the arena.
Framing CrowdShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kCrowdPan = 6, kStandsBehind = 20;
    const Arena& arena = set.arena;
    const float far = std::abs(Dot(arena.bounds.half, arena.standSide)) + kStandsBehind;
    const float pan = region.side * (Progress(region, t) - 0.5f) * kCrowdPan;
    const Vec3 aim =
        arena.bounds.centre - arena.standSide * far + RightOf(arena.standSide) * pan + kUp * (1.5f * kStandHeight);
    return {.rig = region.anchor,
            .aim = aim,
            .free = true,
            .fov = ShotFov(set, region.anchor, aim, region.frame),
            .op = kTripod};
}

// Where television's camera for this shot is now.
Vec3 TvRig(const FilmSet& set, const Television::Shot& shot, float t, int truck) {
    return shot.flies ? set.footage.SmoothedFocus(truck, t) + shot.place : shot.place;
}

// ---- Cameras that move

Framing OrbitShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kRadius = 9, kHeight = 1.8f, kRate = 25;
    const float angle = Hash(region.start) * 360 + region.side * (t - region.start) * kRate;
    const Vec3 out = Quat::AngleAxis(angle, kUp) * Vec3::Forward() * (kRadius * set.lens.Stretch());
    return {.rig = set.footage.SmoothedFocus(region.truck, t) + out + kUp * kHeight,
            .aim = set.footage.Focus(region.truck, t),
            .fov = set.lens.originalFov,
            .op = kDrone};
}

// The side of the truck, 1 or -1, for the whole shot. It is chosen by chance, unless the camera would leave the arena there.
float DroneSide(const FilmSet& set, const Region& region, float offset) {
    constexpr float kArenaInset = 3;
    const float side = Hash(region.start + 5) > 0.5f ? -1 : 1;
    const Vec3 from = set.footage.SmoothedFocus(region.truck, region.start);
    const Vec3 out = RightOf(set.footage.Heading(region.truck, region.start)) * (side * offset);
    const float margin = set.arena.ArenaMargin(from + out);
    return margin < kArenaInset && margin < set.arena.ArenaMargin(from - out) ? -side : side;
}

Framing DroneTrackShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kOffset = 12, kBehind = 6, kHeight = 5;
    const Vec3 heading = set.footage.Heading(region.truck, t);
    const Vec3 out = RightOf(heading) * (DroneSide(set, region, kOffset) * kOffset) - heading * kBehind + kUp * kHeight;
    return {.rig = set.footage.SmoothedFocus(region.truck, t) + out * set.lens.Stretch(),
            .aim = set.footage.Focus(region.truck, t),
            .fov = set.lens.originalFov,
            .op = kDrone};
}

// The nearest wire; now and then the second nearest, for a change.
const CableWire& NearestWire(const FilmSet& set, const Region& region) {
    constexpr float kCableSampleSpan = 5;
    Vec3 way[5];
    for (int i = 0; i < 5; i++) way[i] = set.footage.Position(region.truck, region.start + kCableSampleSpan / 4 * i);
    std::pair<float, const CableWire*> nearest{kInfinity, &set.arena.wires[0]}, second = nearest;
    for (const CableWire& wire : set.arena.wires) {
        float sum = 0;
        for (const Vec3 place : way) sum += wire.FlatDistanceToWire(place);
        if (sum < nearest.first) second = std::exchange(nearest, {sum, &wire});
        else if (sum < second.first) second = {sum, &wire};
    }
    return *(Hash(region.start + 9) > 0.7f ? second : nearest).second;
}

// The camera on the wire stays so far behind the truck that it looks down at 20 degrees.
Framing CableCamShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kCableTrail = 3, kCableSlope = 0.36397022f, kCableFrameHeight = 8, kNarrowest = 20;
    if (set.arena.wires.empty()) return DroneTrackShot(set, t, region);
    CableWire wire = NearestWire(set, region);
    if (Dot(wire.b - wire.a, set.footage.Heading(region.truck, region.start)) < 0) std::swap(wire.a, wire.b);
    const Vec3 along = Normalise(wire.b - wire.a), focus = set.footage.Focus(region.truck, t);
    const float aside = wire.FlatDistanceToWire(focus), drop = std::max(wire.a.y - focus.y, 0.f) / kCableSlope;
    const float back = std::max(std::sqrt(std::max(drop * drop - aside * aside, 0.f)), kCableTrail);
    const Vec3 rig = wire.a + along * std::clamp(Dot(along, focus - wire.a) - back, 0.f, Distance(wire.a, wire.b));
    return {.rig = rig,
            .track = along,
            .aim = focus,
            .fov = ShotFov(set, rig, focus, kCableFrameHeight, kNarrowest, set.lens.originalFov),
            .op = kCableCam};
}

Framing OnboardShot(const FilmSet& set, float t, const Region& region) {
    const Pose truck = set.footage.TruckPose(t, region.truck).value_or(Pose{});
    const Vec3 ahead = Quat::Euler({kOnboardPitch, 0, 0}) * Vec3::Forward() * 20;
    return {.rig = truck * kOnboardMount,
            .aim = truck * (kOnboardMount + ahead),
            .free = true,
            .fov = kOnboardFov,
            .op = kMounted};
}

// Like a camera on a crane: it rises from a tight frame until most of the arena is in the picture.
Framing RevealShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kRise = 22, kLookAway = 0.6f, kArenaShare = 0.6f;
    const float risen = SmoothStep(Progress(region, t));
    const Vec3 rig = region.anchor + kUp * (kRise * risen);
    const Vec3 aim = Lerp(set.footage.Focus(region.truck, t), set.arena.bounds.centre, kLookAway * risen);
    const float height = Lerp(kTightFrame, kArenaShare * set.arena.LongSide(), risen);
    return {.rig = rig, .aim = aim, .free = true, .fov = ShotFov(set, rig, aim, height), .op = kCableCam};
}

Framing TrackingShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kTrackingLag = 2;
    const Vec3 rails = set.footage.Heading(region.truck, region.start), focus = set.footage.Focus(region.truck, t);
    const Vec3 rig = region.anchor + rails * (Dot(rails, focus - region.anchor) - kTrackingLag);
    return {.rig = rig, .track = rails, .aim = focus, .fov = ShotFov(set, rig, focus, region.frame), .op = kCameraCar};
}

// ---- Two trucks

int OtherIn(const FilmSet& set, const Region& region) {
    return set.footage.Partner(region.truck, (region.start + region.end) / 2);
}

Framing TwoShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kDistance = 9, kSpread = 0.8f, kBack = 3, kHeight = 3, kPadding = 7;
    const Footage& footage = set.footage;
    const int truck = region.truck, other = OtherIn(set, region);
    const Vec3 a = footage.Focus(truck, t), b = footage.Focus(other, t), middle = (a + b) / 2;
    const Vec3 own = footage.Heading(truck, t), both = own + footage.Heading(other, t);
    const Vec3 heading = Dot(both, both) > 1e-4f ? Normalise(both) : own;
    const Vec3 rig = (footage.SmoothedFocus(truck, t) + footage.SmoothedFocus(other, t)) / 2 +
                     RightOf(heading) * (region.side * (Distance(a, b) * kSpread + kDistance)) - heading * kBack +
                     kUp * kHeight;
    return {.rig = rig, .aim = middle, .subject = middle, .fov = PairFov(set, rig, a, b, kPadding), .op = kCameraCar};
}

// Films the rival over the truck's shoulder.
Framing RivalShot(const FilmSet& set, float t, const Region& region) {
    constexpr float kBack = 5, kShoulder = 1.2f, kHeight = 2.2f, kPadding = 3, kAim = 0.7f;
    const Vec3 a = set.footage.Focus(region.truck, t), b = set.footage.Focus(OtherIn(set, region), t);
    const Vec3 apart = RemoveY(b - a);
    const Vec3 way = Dot(apart, apart) > 0.01f ? Normalise(apart) : set.footage.Heading(region.truck, t);
    const Vec3 rig =
        set.footage.SmoothedFocus(region.truck, t) - way * kBack + RightOf(way) * (region.side * kShoulder) + kUp * kHeight;
    return {.rig = rig, .aim = Lerp(a, b, kAim), .subject = b, .fov = PairFov(set, rig, a, b, kPadding), .op = kCameraCar};
}

Framing Build(const FilmSet& set, float t, const Region& region) {
    switch (region.shot) {
        case ReplayShot::Chase: return Chase(set, t, region.truck);
        case ReplayShot::Orbit: return OrbitShot(set, t, region);
        case ReplayShot::Drone: return DroneTrackShot(set, t, region);
        case ReplayShot::Cable: return CableCamShot(set, t, region);
        case ReplayShot::Onboard: return OnboardShot(set, t, region);
        case ReplayShot::TwoShot: return TwoShot(set, t, region);
        case ReplayShot::Rival: return RivalShot(set, t, region);
        case ReplayShot::Reveal: return RevealShot(set, t, region);
        case ReplayShot::Tracking: return TrackingShot(set, t, region);
        case ReplayShot::Crowd: return CrowdShot(set, t, region);
        default: return AnchoredShot(set, t, region);
    }
}

}  // namespace

Region NewShot(ReplayShot shot, float start, float end, int truck) {
    Region region;
    region.start = start, region.end = end;
    region.mode = ReplayCameraMode::Cinematic;
    region.truck = truck, region.shot = shot, region.side = 0;
    return region;
}

Framing Directed(const FilmSet& set, float t, const Region& region) {
    Framing framing = Build(set, t, region);
    framing.shot = int32_t(uint32_t(region.shot) + 16u * uint32_t(RoundToInt(100 * region.start)));
    return framing;
}

Framing Chase(const FilmSet& set, float t, int truck) {
    const Footage& footage = set.footage;
    // seconds before and after over which the heading is averaged, so that a spinning truck doesn't whirl the camera round
    constexpr float kAround = 0.6f;
    const Vec3 heading =
        Normalise(footage.Heading(truck, t - kAround) + footage.Heading(truck, t) + footage.Heading(truck, t + kAround));
    return {.rig = footage.SmoothedFocus(truck, t) + (kUp * kChaseHeight - heading * kChaseDistance) * set.lens.Stretch(),
            .aim = footage.Focus(truck, t),
            .fov = set.lens.originalFov,
            .op = kCameraCar};
}

Framing Tv(const FilmSet& set, float t, int truck) {
    const Television::Shot shot = set.television.At(set, t, truck);
    const Vec3 rig = TvRig(set, shot, t, truck), subject = set.footage.Focus(truck, t);
    return {.shot = shot.number,
            .rig = rig,
            .aim = subject,
            .fov = ShotFov(set, rig, subject, kTvFrameHeight, kMinShotFov, 60),
            .op = shot.flies ? kCameraCar : kTripod};
}

std::optional<View> InsetPose(const FilmSet& set, float t, int truck, std::string_view view) {
    constexpr float kOnboardShake = 1.5f, kOnboardShakeRate = 3, kTopHeight = 30, kTopFov = 40;
    const Footage& footage = set.footage;
    const auto pose = footage.TruckPose(t, truck);
    if (!pose) return {};
    const Vec3 subject = footage.Focus(truck, t), heading = footage.Heading(truck, t);
    const auto from = [&](Vec3 place, float fov) { return View{place, Quat::Look(subject - place), fov}; };
    if (view == "onboard") {
        const float rattle = Length(footage.Velocity(truck, t)) * kOnboardShake / Footage::kMaxTruckSpeed,
                    x = kOnboardShakeRate * t;
        const Quat look = Quat::Euler({kOnboardPitch + rattle * Shake(x, 3.3f), rattle * Shake(x, 9.1f), 0});
        return View{*pose * kOnboardMount, pose->rotation * look, kOnboardFov};
    }
    if (view == "chase")
        return from(footage.SmoothedFocus(truck, t) - heading * kChaseDistance + kUp * kChaseHeight, set.lens.originalFov);
    if (view == "tv") {
        const Vec3 rig = TvRig(set, set.television.At(set, t, truck), t, truck);
        return from(rig, std::clamp(FramedFov(rig, subject, kTvFrameHeight), 18.f, 60.f));
    }
    if (view == "top") return View{subject + kUp * kTopHeight, Quat::Look(-kUp, heading), kTopFov};
    return {};
}

}  // namespace game::directing
