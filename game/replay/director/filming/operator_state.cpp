#include "game/replay/director/filming/operator_state.h"

#include "game/driving/cameras/outlook.h"
#include "game/framework/util/vectors.h"
#include "game/replay/director/chance.h"
#include "game/replay/director/easing.h"
#include "game/replay/director/filming/sight.h"

using namespace engine;

namespace game::directing {
namespace {

constexpr float kMaxOperatorStep = 0.5f, kOperatorWarmup = 1.5f, kOperatorStep = 1 / 30.f;
constexpr float kLeadMin = 0.15f, kLeadMax = 0.35f, kLeadFullSpeed = 25;
constexpr float kSafeZone = 0.75f, kTruckRadius = 2.5f;

Framing Frame(const FilmSet& set, float t, const Assignment& job) {
    Framing framing = job.directed                       ? Directed(set, t, *job.directed)
                      : job.mode == ReplayCameraMode::TV ? Tv(set, t, job.truck)
                                                         : Chase(set, t, job.truck);
    const bool onTruck = job.directed && job.directed->shot == ReplayShot::Onboard;
    if (!onTruck) framing.rig = OverParked(set.parked, framing.rig);
    return framing;
}

bool Respawns(const Footage& footage, int truck, float from, float to) {
    constexpr float kJump = 3;  // metres that the truck must be farther away than it could have driven
    return Distance(footage.Position(truck, from), footage.Position(truck, to)) >
           kJump + Footage::kMaxTruckSpeed * std::abs(to - from);
}

// Zooms out when a truck takes off, and back in when it has landed.
float CrashZoom(const FilmSet& set, float t, const ReplayCameraRegion* region) {
    constexpr float kWiden = 1.35f, kAttack = 0.5f, kRelease = 1.2f;
    if (!region || (region->shot != ReplayShot::Air && region->shot != ReplayShot::Wide)) return 1;
    for (const Moment& flight : set.flights)
        if (flight.truck == region->truck && region->start <= flight.time && flight.time <= t &&
            t <= flight.End() + kRelease)
            return Lerp(1, kWiden,
                        SmoothStep((t - flight.time) / kAttack) * (1 - SmoothStep((t - flight.End()) / kRelease)));
    return 1;
}

float TruckFov(const FilmSet& set, float t, int truck, const View& view) {
    constexpr float kFitMargin = 0.85f, kFitTruckShare = 0.6f;
    const auto pose = set.footage.TruckPose(t, truck);
    if (!pose) return 0;
    float top = -kInfinity, bottom = kInfinity, side = 0;
    for (int k = 0; k < 8; k++) {
        const Vec3 seen = Inverse(view.rotation) * (*pose * BoxCorner(k) - view.position);
        if (seen.z <= set.lens.near) return kMaxLensFov;
        top = std::max(top, seen.y / seen.z), bottom = std::min(bottom, seen.y / seen.z);
        side = std::max(side, std::abs(seen.x / seen.z));
    }
    const float needs = std::max(
        {std::max(top, -bottom) / kFitMargin, side / (set.lens.aspect * kFitMargin), (top - bottom) / 2 / kFitTruckShare});
    return std::min(FovOf(needs), kMaxLensFov);
}

// By how much to turn so that all from `low` to `high` lies within the limit. If that is nearly too large for the picture,
// the limit grows, and so does the lens.
float Overhang(float low, float high, float limit) {
    constexpr float kSlack = 8 * kRadians;
    limit = std::max(limit, (high - low) / 2 + kSlack);
    return high > limit ? high - limit : low < -limit ? low + limit : 0;
}

// A camera that a wall has pushed into the truck is raised above it.
Vec3 OutOfTruck(Vec3 focus, Vec3 place) {
    constexpr float kRoom = 3.5f;  // metres around its middle
    const Vec3 away = place - focus;
    const float aside = Length(RemoveY(away));
    if (Length(away) < kRoom) place.y = focus.y + std::sqrt(kRoom * kRoom - aside * aside);
    return place;
}

}  // namespace

Vec2 AimAngles(Vec3 way) {
    const float pitch = -std::atan2(way.y, Length(RemoveY(way))) / kRadians;
    return {std::atan2(way.x, way.z) / kRadians, std::clamp(pitch, -kSteepestPitch, kSteepestPitch)};
}

View OperatorState::Operate(const FilmSet& set, float t, const Assignment& job) {
    if (!shot_ || t < time_ || t - time_ > kMaxOperatorStep) {
        Cut();
        for (float before = std::max(t - kOperatorWarmup, 0.f); before < t; before += kOperatorStep)
            OperatorStepTo(set, before, job);
    }
    View view = OperatorStepTo(set, t, job);
    const float x = hands_.shakeRate * t;
    view.rotation = Quat::Euler({pitch_ + hands_.shake * Shake(x, 7.1f) * 0.7f, yaw_ + hands_.shake * Shake(x, 0.3f), 0});
    return view;
}

View OperatorState::OperatorStepTo(const FilmSet& set, float t, const Assignment& job) {
    const Framing framing = Frame(set, t, job);
    const float seconds = t - std::exchange(time_, t);
    hands_ = framing.op;
    holdsTruck_ = !framing.free && !framing.subject;
    onTruck_ = job.directed && job.directed->shot == ReplayShot::Onboard;

    const Vec3 velocity = set.footage.Velocity(job.truck, t), track = Normalise(framing.track);
    const Vec3 rigLead = framing.track == Vec3{} ? velocity : track * Dot(velocity, track);
    const float lead = framing.free ? 0 : Lerp(kLeadMin, kLeadMax, Length(RemoveY(velocity)) / kLeadFullSpeed);
    const Vec3 aim = framing.aim + RemoveY(velocity) * lead;

    const uint32_t shot = uint32_t(job.truck) + uint32_t(job.mode) * 31 + uint32_t(framing.shot) * 961;
    const bool isCut = std::exchange(shot_, shot) != shot || Respawns(set.footage, job.truck, t - seconds, t);
    if (isCut) {
        rig_ = framing.rig, rigVelocity_ = rigLead, zoom_ = framing.fov;
        yawVelocity_ = pitchVelocity_ = zoomVelocity_ = 0;
        AimAt(aim);
    } else if (seconds > 0) {
        Follow(framing, rigLead, aim, seconds);
        if (hands_.rigLag > 0) rig_ = OverParked(set.parked, rig_);
    }
    if (isCut || seconds > 0) {
        if (holdsTruck_) HoldTruckInFrame(set, t, job.truck, isCut ? 180 : Outlook::kQuickest * seconds);
        else if (!framing.free) HoldInFrame(set.lens, *framing.subject);
    }
    return {rig_, Looking(), std::min(FovOf(CrashZoom(set, t, job.directed) * HalfTan(zoom_)), kMaxLensFov)};
}

void OperatorState::Follow(const Framing& framing, Vec3 rigLead, Vec3 aim, float seconds) {
    rig_ = hands_.rigLag > 0 ? SmoothDamp(rig_, framing.rig + rigLead * hands_.rigLag, rigVelocity_, hands_.rigLag, seconds)
                             : framing.rig;
    const auto [yaw, pitch] = AimAngles(aim - rig_);
    yaw_ = SmoothDamp(yaw_, yaw_ + DeltaAngle(yaw_, yaw), yawVelocity_, hands_.aimLag, seconds);
    pitch_ = SmoothDamp(pitch_, pitch_ + DeltaAngle(pitch_, pitch), pitchVelocity_, hands_.aimLag, seconds);
    zoom_ = SmoothDamp(zoom_, framing.fov, zoomVelocity_, hands_.zoomLag, seconds);
}

void OperatorState::AimAt(Vec3 point) {
    const Vec2 angles = AimAngles(point - rig_);
    yaw_ = angles.x, pitch_ = angles.y;
}

void OperatorState::HoldTruckInFrame(const FilmSet& set, float t, int truck, float most) {
    const auto pose = set.footage.TruckPose(t, truck);
    if (!pose) return;
    const Quat toCamera = Inverse(Looking());
    Vec2 low{kInfinity, kInfinity}, high = -low;
    for (int k = 0; k < 8; k++) {
        const Vec3 seen = toCamera * (*pose * BoxCorner(k) - rig_);
        const Vec2 angles{std::atan2(seen.x, seen.z), std::atan2(seen.y, Length(Vec2{seen.x, seen.z}))};
        low = {std::min(low.x, angles.x), std::min(low.y, angles.y)};
        high = {std::max(high.x, angles.x), std::max(high.y, angles.y)};
    }
    const float safe = HalfTan(zoom_) * kSafeZone;
    const auto turn = [most](float radians) { return std::clamp(radians / kRadians, -most, most); };
    yaw_ += turn(Overhang(low.x, high.x, std::atan(safe * set.lens.aspect)));
    pitch_ = std::clamp(pitch_ - turn(Overhang(low.y, high.y, std::atan(safe))), -kSteepestPitch, kSteepestPitch);
}

void OperatorState::HoldInFrame(const Lens& lens, Vec3 subject) {
    const Vec3 seen = Inverse(Looking()) * (subject - rig_);
    if (seen.z <= kTruckRadius) return AimAt(subject);
    const auto beyond = [&](float off, float safe) {
        const float limit = std::max(safe - kTruckRadius / seen.z, 0.f);
        return (std::atan(off / seen.z) - std::atan(std::clamp(off / seen.z, -limit, limit))) / kRadians;
    };
    const float safe = HalfTan(zoom_) * kSafeZone;
    yaw_ += beyond(seen.x, safe * lens.aspect);
    pitch_ = std::clamp(pitch_ - beyond(seen.y, safe), -kSteepestPitch, kSteepestPitch);
}

void OperatorState::KeepInSight(const FilmSet& set, float t, Vec3 focus, View& view) {
    constexpr float kSightReleaseSeconds = 0.25f, kCutDistance = 3;
    const float seconds = t - std::exchange(sightTime_, t);
    const bool goesOn = Distance(view.position, std::exchange(lastDesired_, view.position)) <= kCutDistance &&
                        seconds >= 0 && seconds <= kMaxOperatorStep;
    const Vec3 way = view.position - focus;
    if (Length(way) < 0.01f) return;
    const auto room = RoomFor(focus, way);
    const float free = !room ? 1 : *room <= 0.01f ? sightEase_ : *room / Length(way);
    sightEase_ = goesOn && free >= sightEase_ ? MoveTowards(sightEase_, free, seconds / kSightReleaseSeconds) : free;
    if (sightEase_ < 1) {
        view.position = focus + way * sightEase_;
        view.fov =
            std::min(FovOf(HalfTan(view.fov) / sightEase_), std::max(view.fov, set.lens.LensFov(set.lens.originalFov)));
    }
    if (!goesOn) stand_.Forget();
    if (!onTruck_) StepOut(focus, goesOn ? seconds : 0, view);
}

void OperatorState::StepOut(Vec3 focus, float seconds, View& view) {
    const Vec3 place = stand_.Near(sightEase_ < 1 ? OutOfTruck(focus, view.position) : view.position, focus, seconds);
    if (place == view.position) return;
    const Vec2 before = AimAngles(focus - view.position), now = AimAngles(focus - place);
    view.rotation =
        Quat::AngleAxis(DeltaAngle(before.x, now.x), Vec3::Up()) * view.rotation * Quat::Euler({now.y - before.y, 0, 0});
    view.position = place;
}

void OperatorState::KeepTruckInView(const FilmSet& set, float t, int truck, View& view) {
    KeepInSight(set, t, set.footage.SmoothedFocus(truck, t), view);
    if (holdsTruck_) view.fov = std::max(view.fov, TruckFov(set, t, truck, view));
}

}  // namespace game::directing
