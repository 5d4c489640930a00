#include "game/driving/cameras/camera_look_at.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static constexpr float kEnough = 0.8f;  // of a truck: a camera that sees so much sees it
static constexpr float kLook = 0.1f;    // seconds, in which a group looks whether its camera still sees the truck

static float DistanceTo(const Transform& target, const CameraBase& camera) {
    return Distance(camera.GetTransform().Position(), target.Position());
}

// ---- One camera

float CameraLookAt::GetFov() const {
    const float nearness = (maxDistance - DistanceTo(*target, *this)) / maxDistance;
    return std::clamp(nearness * fieldOfViewEnd, fieldOfViewStart, fieldOfViewEnd);
}

Quat CameraLookAt::GetRotation() const { return LookAhead(trackRigidbody.Get(), trackingLead); }

uint32_t CameraLookAt::SightMask() { return BlockerMask() | Layers::Mask({"Default", "Backflip", "WheelRaycastable"}); }

float CameraLookAt::SightOfTarget() const { return SightFrom(GetTransform().Position(), {}); }

// Between trees it sees part of a truck.
float CameraLookAt::SightFrom(Vec3 eye, Vec3 moved) const {
    constexpr float kRoof = 1, kTruck = 3;  // metres above and around its middle, where the truck itself would be met
    constexpr Vec3 kPoints[] = {{0, 0, 0}, {1.4f, 0, 0}, {-1.4f, 0, 0}, {0, 0, 2.4f}, {0, 0, -2.4f}};
    const Filter hiding{.layers = SightMask() | Layers::Mask({"Crushable"})};
    const auto isSeen = [&](Vec3 point) {
        const Vec3 way = target->Position() + moved + target->Rotation() * point + Vec3::Up() * kRoof - eye;
        return !Physics::Raycast({eye, way}, std::max(Length(way) - kTruck, 0.f), hiding);
    };
    return float(std::ranges::count_if(kPoints, isSeen)) / float(std::size(kPoints));
}

// Over what stands around the target, where it sees that now and a little later.
bool CameraLookAt::Rove() {
    constexpr float kHeights[] = {6, 10, 15}, kAway = 13, kRoom = 0.5f;  // metres
    constexpr float kLater = 1.2f;                                       // seconds
    constexpr int kSides = 8;
    const Vec3 moved = trackRigidbody ? trackRigidbody->Velocity() * Vec3{kLater, 0, kLater} : Vec3{};
    const Vec3 from = target->Position() + Vec3::Up() * 2;
    float most = 0;
    for (const float height : kHeights)
        for (int side = 0; side < kSides; side++) {
            const Vec3 way = moved / 2 + Quat::Euler({0, float(side) * 360 / kSides, 0}) * Vec3{0, height, kAway};
            if (Physics::Sweep(Volume::Ball(from, kRoom), way, Length(way), {.layers = SightMask()})) continue;
            const float sight = SightFrom(from + way, {}) + SightFrom(from + way, moved);
            if (sight > most) most = sight, GetTransform().SetPosition(from + way);
        }
    return most > 0;
}

void CameraLookAt::Show(bool shown) {
    if (shown && target) {
        if (selectedCamera && maxDistance != 0) selectedCamera->SetFieldOfView(GetFov());
        GetTransform().SetRotation(GetRotation());
    }
    CameraBase::Show(shown);
    if (shown && !ears_) ears_ = &SceneObject::Create("Ears", &GetTransform()).Add<AudioListener>();
    if (ears_) ears_->SetEnabled(shown);
    if (auto* own = Get<AudioListener>()) own->SetEnabled(false);
    PlaceEars();
}

// What fills the picture is heard, too, however far away it is: there are microphones along the track.
void CameraLookAt::PlaceEars() const {
    constexpr float kFarthest = 30;  // metres
    if (!target || !ears_) return;
    const Vec3 from = target->Position(), way = GetTransform().Position() - from;
    ears_->GetTransform().SetPosition(from + way * (kFarthest / std::max(Length(way), kFarthest)));
}

void CameraLookAt::OnLateUpdate() {
    if (!target) return;
    PlaceEars();
    OpenViewOf(target->Position());
    const float seconds = Time::Delta();
    GetTransform().SetRotation(Slerp(GetTransform().Rotation(), GetRotation(), seconds * damping));
    if (!fieldOfView || maxDistance == 0 || !selectedCamera) return;
    selectedCamera->SetFieldOfView(Lerp(selectedCamera->FieldOfView(), GetFov(), seconds * fieldOfViewDamping));
    KeepInPicture();
}

// What passes close by is too fast for the hand, and too large for a long lens: the lens gives way first.
void CameraLookAt::KeepInPicture() {
    constexpr float kTruck = 3.4f, kWidest = 80;  // metres around its middle; degrees
    const Vec3 way = target->Position() - GetTransform().Position(), seen = Inverse(GetTransform().Rotation()) * way;
    const float size = kTruck / std::max(Length(way), kTruck), widest = std::tan(kWidest / 2 * kRadians);
    const float aside =
        seen.z > 0.5f ? std::max(std::abs(seen.y), std::abs(seen.x) / selectedCamera->Aspect()) / seen.z : 10;
    const float half = std::min(aside + size, widest);
    selectedCamera->SetFieldOfView(std::max(selectedCamera->FieldOfView(), 2 * std::atan(half) / kRadians));
    if (aside + size > widest)
        GetTransform().SetRotation(
            Slerp(GetTransform().Rotation(), Quat::Look(way), Clamp01(1 - std::max(widest - size, 0.f) / aside)));
}

void CameraLookAt::Describe(Type<CameraLookAt>& t) {
    t.Name("CameraLookAt").Base<CameraBase>();
    t.Field("groupNumber", &CameraLookAt::groupNumber);
    t.Field("damping", &CameraLookAt::damping);
    t.Field("fieldOfView", &CameraLookAt::fieldOfView);
    t.Field("fieldOfViewStart", &CameraLookAt::fieldOfViewStart);
    t.Field("fieldOfViewEnd", &CameraLookAt::fieldOfViewEnd);
    t.Field("fieldOfViewDamping", &CameraLookAt::fieldOfViewDamping);
    t.Field("maxDistance", &CameraLookAt::maxDistance);
    t.Field("trackRigidbody", &CameraLookAt::trackRigidbody);
    t.Field("trackingLead", &CameraLookAt::trackingLead);
}

// ---- The group

void CameraLookAtGroup::Show(bool shown) {
    CameraBase::Show(shown);
    CancelCalls(&CameraLookAtGroup::ManualUpdate);
    if (shown) {
        FindCamera();
        if (!currentCamera) return;
        currentCamera->Show(true);
        Call(&CameraLookAtGroup::ManualUpdate, kLook, kLook);
    } else {
        for (const Ref<CameraLookAt>& camera : cameras)
            if (camera) camera->Show(false);
    }
}

// At the end of a shot's least time, or as soon as its camera has lost the truck for more than a moment.
void CameraLookAtGroup::ManualUpdate() {
    constexpr float kMoment = 0.3f;
    if (!Enabled()) return;
    sinceChoice_ += kLook;
    hidden_ = currentCamera && target && !currentCamera->SeesTarget() ? hidden_ + kLook : 0;
    if (sinceChoice_ + kLook / 2 < minimumCameraTime && hidden_ < kMoment) return;
    sinceChoice_ = hidden_ = 0;
    FindCamera();
}

CameraLookAt* CameraLookAtGroup::Best() const {
    CameraLookAt* best = nullptr;
    std::pair least{2.f, kInfinity};  // how much of the target is hidden; then the nearest
    for (const Ref<CameraLookAt>& camera : cameras)
        if (camera && !camera->roves)
            if (const std::pair now{1 - std::min(camera->SightOfTarget(), kEnough), DistanceTo(*target, *camera)};
                now < least)
                least = now, best = camera.Get();
    return best;
}

bool CameraLookAtGroup::Rove() {
    for (const Ref<CameraLookAt>& camera : cameras) {
        if (!camera || !camera->roves) continue;
        if (camera->Shown() && camera->SeesTarget()) return true;
        if (!camera->Rove()) continue;
        SetCamera(*camera);
        return true;
    }
    return false;
}

void CameraLookAtGroup::FindCamera() {
    CameraLookAt* const best = target ? Best() : nullptr;
    if (!best || (!best->SeesTarget() && Rove()) || best->Shown()) return;
    const float gain = currentCamera && currentCamera->SeesTarget()
                           ? std::abs(DistanceTo(*target, *currentCamera) - DistanceTo(*target, *best))
                           : kInfinity;
    if (gain > minimumCameraDistance) SetCamera(*best);
}

void CameraLookAtGroup::SetCamera(CameraLookAt& next) {
    for (const Ref<CameraLookAt>& camera : cameras)
        if (camera) camera->Show(false);
    next.Show(true);
    currentCamera = &next;
    selectedCamera = next.selectedCamera;
}

void CameraLookAtGroup::SetLookAtRigidbody(Body& body) { Aim(body.GetTransform(), &body); }
void CameraLookAtGroup::SetLookAtTransform(Transform& next) { Aim(next, nullptr); }
void CameraLookAtGroup::Aim(Transform& next, Body* body) {
    target = &next;
    for (const Ref<CameraLookAt>& camera : cameras) {
        if (!camera) continue;
        camera->target = &next;
        camera->trackRigidbody = body;
    }
}

void CameraLookAtGroup::Describe(Type<CameraLookAtGroup>& t) { t.Name("CameraLookAtGroup").Base<CameraBase>(); }

}  // namespace game
