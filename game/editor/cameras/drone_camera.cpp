#include "game/editor/cameras/drone_camera.h"

#include "engine/assets/assets.h"
#include "engine/core/task.h"
#include "engine/physics/query.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/event_system.h"
#include "game/driving/cameras/free_stand.h"
#include "game/editor/viewport/camera_edit_mode.h"
#include "game/editor/viewport/pointer.h"
#include "game/framework/core/taken_actions.h"
#include "game/framework/localization/language.h"
#include "game/framework/rendering/camera_utility.h"
#include "game/framework/ui/input/hands.h"

using namespace engine;

namespace game {

static float Limited(float input) { return std::clamp(input, -1.f, 1.f); }

// Whether the player does something else: a menu lies over the level, or they write.
static bool IsElsewhere() { return TakenActions::Any() || ui::EventSystem::IsEditingText(); }

float DroneCamera::KeyAxis::Value() const { return IsElsewhere() || IsControlHeld() ? 0 : Axis(*negative, *positive); }

void DroneCamera::OnAwake() {
    drive_.positive = &input_.Add("Throttle").Bind(Key::W).Bind(Key::UpArrow);
    drive_.negative = &input_.Add("Reverse").Bind(Key::S).Bind(Key::DownArrow);
    strafe_.negative = &input_.Add("StrafeLeft").Bind(Key::A).Bind(Key::LeftArrow);
    strafe_.positive = &input_.Add("StrafeRight").Bind(Key::D).Bind(Key::RightArrow);
    roll_.positive = &input_.Add("RollLeft").Bind(Key::Q);
    roll_.negative = &input_.Add("RollRight").Bind(Key::E);
    lift_.positive = &input_.Add("LiftUp").Bind(Key::Z).Bind(std::make_unique<PadSource>(PadAxis::RightTrigger));
    lift_.negative = &input_.Add("LiftDown").Bind(Key::X).Bind(std::make_unique<PadSource>(PadAxis::LeftTrigger));
}

void DroneCamera::OnUpdate() {
    if (IsFocusRoutineActive()) return;
    UpdatePosition(Time::UnscaledDelta());
    UpdateRotation(Time::UnscaledDelta());
}

void DroneCamera::UpdatePosition(float seconds) {
    Vec2 stick{strafe_.Value(), drive_.Value()};
    if (stick == Vec2() && !IsElsewhere()) stick = Hands::PadStick();
    if (stick == Vec2()) stick = {Limited(strafeInput), Limited(driveInput)};
    if (Length(stick) > 1) stick = Normalise(stick);
    maxSpeedMultiplier_ = Length(stick) > 0.95f ? Lerp(maxSpeedMultiplier_, 2, seconds) : 1;
    const float lift = lift_.Value() != 0 ? lift_.Value() : liftInput;

    const Vec3 forward = Normalise(droneCam->GetTransform().Forward() * Vec3{1, 0, 1});
    const Vec3 right = Cross(Vec3::Up(), forward) * (IsUpright() ? 1.f : -1.f);
    const Vec3 level = forward * stick.y * (stick.y < 0 ? backwardSpeed : forwardSpeed) + right * stick.x * strafeSpeed;
    const Vec3 velocity = level * maxSpeedMultiplier_ + Vec3::Up() * float((lift > 0) - (lift < 0)) * liftSpeed;
    const Vec3 from = GetTransform().Position();
    const Vec3 way = cameraBounds.Nearest(from + velocity * speedScale * seconds) - from;
    if (!staysOutside) return GetTransform().SetPosition(from + way);
    const Vec3 place = SlideAlong(way);
    GetTransform().SetPosition(place + FreeStand().WayOut(place).value_or(Vec3{}));
}

Vec3 DroneCamera::SlideAlong(Vec3 way) {
    // metres that stay free around the camera, so that no corner of its picture comes nearer
    constexpr float kRoom = 0.5f, kGap = 0.01f;
    // metres kept from trucks; more than the gaps between axles, in which the drone would get stuck
    constexpr float kTruckRoom = 1.2f;
    static const LayerSet unseen{"LevelBounds", "NoClip"}, trucks{"Truck", "Wheel", "Axle", "TyreOff", "BareRim"};
    Vec3 place = GetTransform().Position();
    if (Length(way) < 1e-5f) return place;
    if (!scenery_) scenery_.emplace();
    const Filter solid{.layers = ~unseen.Mask() | SolidScenery::Layers()};
    for (int turns = 0; turns < 4; turns++) {  // repeated, since there may be several walls in a corner
        auto met = Physics::Sweep(Volume::Ball(place, kRoom), way, Length(way) + kGap, solid);
        const auto truck =
            Physics::Sweep(Volume::Ball(place, kTruckRoom), way, Length(way) + kGap, {.layers = trucks.Mask()});
        if (truck && (!met || truck->distance < met->distance)) met = truck;
        if (!met) {
            place += way;
            break;
        }
        const Vec3 gone = Normalise(way) * std::max(met->distance - kGap, 0.f);
        place += gone, way -= gone;
        way -= met->normal * std::min(Dot(way, met->normal), 0.f);
        if (Length(way) < 1e-5f) break;
    }
    // A sweep passes through whatever it touches at its start. So the ground is looked for from the height where the drone
    // was.
    const Vec3 from{place.x, std::max(place.y, GetTransform().Position().y) + kRoom, place.z};
    const auto ground = Physics::Raycast({from, {0, -1, 0}}, from.y - place.y + kRoom, solid);
    if (ground && ground->normal.y > 0.3f) place.y = std::max(place.y, ground->point.y + kRoom);
    const auto isFree = [&](Vec3 at) {
        Collider* one[1];
        return !SolidScenery::Covers(at) && Physics::Overlap(Volume::Ball(at, kRoom / 2), one, solid).empty();
    };
    const Vec3 before = GetTransform().Position();
    return isFree(place) || !isFree(before) ? place : before;
}

void DroneCamera::UpdateRotation(float seconds) {
    Transform& camera = droneCam->GetTransform();
    if (lookAt) return camera.LookAt(lookAt->GetTransform().Position());

    // Half of the turn comes before the limit and half after it, so that the view gives a little at the limit.
    const float half = seconds * lookSensitivity * kDegreesPerSecond / 2;
    // quick looking around must not make rolling by keys faster
    const float keys = roll_.Value() / std::max(lookSensitivity, 1.f);
    rollAngle += Limited(rollInput + keys) * turnSensitivtyZ * half;
    const Quat step =
        Quat::Euler({-Limited(pitchInput) * turnSensitivtyX * half, Limited(yawInput) * turnSensitivtyY * half, 0});
    const Vec3 angles = (camera.LocalRotation() * step).Angles();
    camera.SetLocalRotation(Quat::Euler({std::clamp(DeltaAngle(0, angles.x), minAngle, maxAngle), angles.y, rollAngle}) *
                            step);
}

void DroneCamera::SetRotationPosition(Vec3 position, Quat rotation) {
    focus_.Stop();
    GetTransform().SetPose(position, {});
    droneCam->GetTransform().SetPose(position, rotation);
    rollAngle = droneCam->GetTransform().LocalEulerAngles().z;
}

void DroneCamera::ResetRotation() {
    if (!home_) return SetRotationPosition(GetTransform().Position(), {});
    SetRotationPosition(home_->position, home_->rotation);
    if (home_->fov > 0) AdjustFOV(home_->fov);
}

void DroneCamera::MatchRenderSettings(const Camera* reference) {
    if (!reference) return;
    droneCam->SetMask(reference->Mask());
    droneCam->SetClearing(reference->Clearing());
    droneCam->SetBackground(reference->Background());
}

bool DroneCamera::IsUpright() const { return droneCam->GetTransform().Up().y >= -0.6f; }

void DroneCamera::Focus(const Bounds& box) {
    const float distance = CameraUtility::CalculateDistanceRequiredToViewBounds(box, *droneCam, boundsFocusViewportRegion);
    const Vec3 target = box.centre - droneCam->GetTransform().Forward() * distance;
    const float share = Distance(GetTransform().Position(), target) / (droneCam->Far() - droneCam->Near());
    focus_.Stop();
    focus_ = StartRoutine(Fly(target, Lerp(focusLerpTime.x, focusLerpTime.y, share)));
}

Task<> DroneCamera::Fly(Vec3 target, float seconds) {
    const Vec3 start = GetTransform().Position();
    for (float flown = Time::UnscaledDelta(); flown < seconds; flown += Time::UnscaledDelta()) {
        GetTransform().SetPosition(Lerp(start, target, flown / seconds));
        co_await NextFrame();
    }
    GetTransform().SetPosition(target);
}

void DroneCamera::Describe(Type<DroneCamera>& t) {
    using T = DroneCamera;
    t.Name("KRB.RuntimeEditor.DroneCamera").Base<Behaviour>();
    t.Field("droneCam", &T::droneCam);
    t.Field("minAngle", &T::minAngle);
    t.Field("maxAngle", &T::maxAngle);
    t.Field("forwardSpeed", &T::forwardSpeed);
    t.Field("backwardSpeed", &T::backwardSpeed);
    t.Field("turnSensitivtyZ", &T::turnSensitivtyZ);
    t.Field("m_strafeSpeed", &T::strafeSpeed);
    t.Field("m_liftSpeed", &T::liftSpeed);
    t.Field("m_boundsFocusViewportRegion", &T::boundsFocusViewportRegion);
    t.Field("m_focusLerpTime", &T::focusLerpTime);
    t.Field("m_cameraBounds", &T::cameraBounds);
}

void DroneLookControls::OnUpdate() {
    constexpr float kDegreesPerPixel = 0.15f;
    const Touch* const finger = FindFinger(0);
    if (Input::Pressed(Key::MouseRight)) dragging_ = !IsOverUi(Input::MousePosition());
    if (finger && finger->phase == TouchPhase::Began) dragging_ = !IsOverUi(finger->position);

    Vec2 moved;
    if (dragging_ && finger && !InputConsumption::IsInputBeingConsumed(PointerDescription::Touch0)) moved = finger->delta;
    else if (dragging_ && Input::Held(Key::MouseRight)) moved = Input::MouseDelta();

    // Inputs are shares of the drone's top speed, at most 1. So that quick movements are not slowed down, the top speed
    // follows them.
    DroneCamera& drone = *Get<DroneCamera>();
    const Vec2 input = moved * kDegreesPerPixel / (DroneCamera::kDegreesPerSecond * std::max(Time::UnscaledDelta(), 0.001f));
    constexpr float kByStick = 0.5f;
    const Vec2 look = input + (IsElsewhere() ? Vec2() : Hands::PadStick(Hands::Stick::Right)) * kByStick;
    drone.lookSensitivity = std::max(Length(look), 1.f);
    drone.yawInput = look.x / drone.lookSensitivity;
    drone.pitchInput = look.y / drone.lookSensitivity;
}

void DroneLookControls::Describe(Type<DroneLookControls>& t) {
    t.Name("KRB.RuntimeEditor.DroneLookControls").Base<Behaviour>();
}

RuntimeDroneCamera& RuntimeDroneCamera::Create(Vec3 position, Quat rotation, float fieldOfView) {
    auto& rig = Assets::Instantiate<RuntimeDroneCamera>("RuntimeDroneCamera");
    rig.droneCamera->staysOutside = true;
    rig.droneCamera->SetRotationPosition(position, rotation);
    rig.droneCamera->AdjustFOV(fieldOfView);
    return rig;
}

std::string RuntimeDroneCamera::HowToFly(bool byPad) {
    const LanguageKey keys("menu_multiplayer_freeroam_drone",
                           "Drone: W A S D to fly, Z and X for up and down, drag to look"),
        pad("drone_by_pad", "Drone: left stick to fly, triggers for up and down, right stick to look");
    return Language::GetTranslation(byPad ? pad : keys);
}

Vec3 RuntimeDroneCamera::Position() const { return droneCamera->GetTransform().Position(); }
Quat RuntimeDroneCamera::Rotation() const { return droneCamera->droneCam->GetTransform().Rotation(); }

void RuntimeDroneCamera::OnAwake() {
    RuntimeEditorCameraEditMode::onStateChanged.Add(this, &RuntimeDroneCamera::OnCameraEditMode);
}

void RuntimeDroneCamera::OnCameraEditMode(bool on) {
    if (on && !editCamera) GetObject().SetActive(false);
}

void RuntimeDroneCamera::Describe(Type<RuntimeDroneCamera>& t) {
    t.Name("RuntimeDroneCamera").Base<Behaviour>();
    t.Field("m_droneCamera", &RuntimeDroneCamera::droneCamera);
    t.Field("editCamera", &RuntimeDroneCamera::editCamera);
}

RoamingCameraBounds* RoamingCameraBounds::GetActiveBounds(Scene scene) {
    for (RoamingCameraBounds* bounds : Find::All<RoamingCameraBounds>())
        if (bounds->global && bounds->GetObject().InScene() == scene) return bounds;
    return nullptr;
}

void RoamingCameraBounds::Describe(Type<RoamingCameraBounds>& t) {
    t.Name("KRB.RuntimeEditor.RoamingCameraBounds").Base<Behaviour>();
    t.Field("m_worldBounds", &RoamingCameraBounds::worldBounds);
    t.Field("m_global", &RoamingCameraBounds::global);
}

}  // namespace game
