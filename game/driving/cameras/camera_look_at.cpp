#include "game/driving/cameras/camera_look_at.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/cameras/outlook.h"

using namespace engine;

namespace game {

static constexpr float kLook = 0.1f;  // seconds between two looks whether the group's camera still sees the truck

static float DistanceTo(const Transform& target, const CameraBase& camera) {
    return Distance(camera.GetTransform().Position(), target.Position());
}

// ---- One camera

float CameraLookAt::GetFov() const {
    const float nearness = (maxDistance - DistanceTo(*target, *this)) / maxDistance;
    return std::clamp(nearness * fieldOfViewEnd, fieldOfViewStart, fieldOfViewEnd);
}

// Looks a little ahead of a target that drives past. If the camera flies along with it, it doesn't, or the target would hang
// at the picture's edge.
Quat CameraLookAt::GetRotation() const {
    const Vec3 ahead = (Velocity() - flight_ * Vec3{1, 0, 1}) * trackingLead;
    return Quat::Look(target->Position() + ahead - GetTransform().Position());
}

// Looks for a place above the truck's surroundings from which the camera sees the truck during the coming second.
CameraLookAt::Flight CameraLookAt::BestFlight(const Outlook& outlook) const {
    constexpr float kHeights[] = {6, 10, 15}, kAway = 13, kRoom = 0.5f;  // metres
    constexpr int kSides = 8;
    const Vec3 from = target->Position() + Vec3::Up() * 2;
    Flight best;
    for (const float height : kHeights)
        for (int side = 0; side < kSides && best.share < 1; side++) {
            const Vec3 offset = Quat::Euler({0, float(side) * 360 / kSides, 0}) * Vec3{0, height, kAway};
            if (Physics::Sweep(Volume::Ball(from, kRoom), offset, Length(offset), {.layers = Outlook::HidingLayers()}))
                continue;
            if (const float share = outlook.Along(offset); share > best.share) best = {share, offset};
        }
    return best;
}

void CameraLookAt::Begin(const Flight& flight) {
    offset_ = flight.offset, flight_ = Velocity();
    stand_.Forget();
    GetTransform().SetPosition(target->Position() + offset_);
    AimAtOnce();
}

void CameraLookAt::AimAtOnce() {
    if (selectedCamera && maxDistance != 0) selectedCamera->SetFieldOfView(GetFov());
    GetTransform().SetRotation(GetRotation());
}

Vec3 CameraLookAt::Velocity() const { return trackRigidbody ? trackRigidbody->Velocity() * Vec3{1, 0, 1} : Vec3{}; }

// The camera stops before an obstacle, until the group cuts to another place.
void CameraLookAt::FlyAlong(float seconds) {
    constexpr float kLag = 0.5f, kRoom = 0.5f;  // seconds, metres
    const Vec3 from = GetTransform().Position();
    const Vec3 way = SmoothDamp(from, target->Position() + offset_ + Velocity() * kLag, flight_, kLag, seconds) - from;
    if (Physics::Sweep(Volume::Ball(from, kRoom), way, Length(way), {.layers = BlockerMask()})) flight_ = {};
    else GetTransform().SetPosition(from + way);
}

void CameraLookAt::Show(bool shown) {
    GetTransform().SetPosition(GetTransform().Position() - stand_.Aside());
    stand_.Forget();
    if (shown && target) AimAtOnce();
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
    if (roves) FlyAlong(seconds);
    GetTransform().SetPosition(stand_.Near(GetTransform().Position() - stand_.Aside(), target->Position(), seconds));
    GetTransform().SetRotation(Slerp(GetTransform().Rotation(), GetRotation(), seconds * damping));
    if (!fieldOfView || maxDistance == 0 || !selectedCamera) return;
    selectedCamera->SetFieldOfView(Lerp(selectedCamera->FieldOfView(), GetFov(), seconds * fieldOfViewDamping));
    KeepInPicture();
}

// A truck that passes close by is too fast for the camera to turn with it, and too large for a long lens: so it zooms out
// first.
void CameraLookAt::KeepInPicture() {
    constexpr float kTruck = 3.4f, kWidest = 80;  // metres around the truck's middle; degrees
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
        sinceCut_ = kInfinity;
        FindCamera();
        if (!currentCamera) return;
        currentCamera->Show(true);
        Call(&CameraLookAtGroup::ManualUpdate, kLook, kLook);
    } else {
        for (const Ref<CameraLookAt>& camera : cameras)
            if (camera) camera->Show(false);
    }
}

void CameraLookAtGroup::ManualUpdate() {
    if (!Enabled()) return;
    sinceCut_ += kLook;
    FindCamera();
}

// The share of the coming second in which one sees the target well from there. From afar it is a speck, however free the view.
static float WorthOf(const CameraLookAt& camera, const Outlook& outlook) {
    constexpr float kFar = 45, kSpeck = 0.5f;  // metres
    return outlook.From(camera.GetTransform().Position()) * (DistanceTo(*camera.target, camera) > kFar ? kSpeck : 1);
}

// The nearest of those that will see the target all the time; else whichever sees it longest.
CameraLookAt* CameraLookAtGroup::Best(const Outlook& outlook) const {
    CameraLookAt* best = nullptr;
    std::pair least{2.f, kInfinity};
    for (const Ref<CameraLookAt>& camera : cameras)
        if (camera && !camera->roves)
            if (const std::pair now{1 - WorthOf(*camera, outlook), DistanceTo(*target, *camera)}; now < least)
                least = now, best = camera.Get();
    return best;
}

// Shots have a least length, unless the camera is about to lose the target.
void CameraLookAtGroup::FindCamera() {
    constexpr float kLeastFlight = 3, kGain = 0.3f;  // seconds; a share of the coming second
    constexpr float kCalm = 4, kEnough = 0.5f;       // a truck often turns before it is lost, so a young shot waits for that
    if (!target) return;
    const Outlook outlook(*target);
    float now = -1;  // the share of the coming second in which the present camera sees the target
    if (currentCamera) {
        const Vec3 eye = currentCamera->GetTransform().Position();
        const bool loses = outlook.Loses(eye);
        if (!loses && sinceCut_ + kLook / 2 < (currentCamera->Flies() ? kLeastFlight : minimumCameraTime)) return;
        now = currentCamera->Flies() ? outlook.Along(eye - target->Position()) : WorthOf(*currentCamera, outlook);
        if (sinceCut_ < kCalm && now > kEnough) return;
        if (loses) now += kGain;
    }
    CameraLookAt* next = Best(outlook);
    if (!next) return;
    float promise = WorthOf(*next, outlook);
    if (promise < 1 && now < 1)
        for (const Ref<CameraLookAt>& camera : cameras)
            if (camera && camera->roves)
                if (const CameraLookAt::Flight flight = camera->BestFlight(outlook); flight.share > std::max(promise, now))
                    next = camera.Get(), promise = flight.share, next->Begin(flight);
    const float nearer =
        currentCamera ? std::abs(DistanceTo(*target, *currentCamera) - DistanceTo(*target, *next)) : kInfinity;
    if (promise > now || (promise == now && nearer > minimumCameraDistance)) SetCamera(*next);
}

void CameraLookAtGroup::SetCamera(CameraLookAt& next) {
    sinceCut_ = 0;
    if (&next == currentCamera.Get() && next.Shown()) return;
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
