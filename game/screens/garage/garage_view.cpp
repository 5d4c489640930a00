#include "game/screens/garage/garage_view.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/event_system.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tearing/damage_piece.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {
namespace {

constexpr float kNear = 0.1f, kFarthest = 6;  // metres
constexpr float tyreViewSideBias = 0.7f, tyreViewPitch = 12;

struct PartView {
    float yaw = -30, pitch = 18;
    float distance = 4.2f;              // used if there is no part to fit it to
    float nearest = 1.2f, fill = 0.7f;  // metres; share of the picture's height that the part fills
    const SceneObject* framed = nullptr;
};

TruckRoot* Truck() { return Generator::Trucks::playerTruck.Get(); }
CameraRotate* Orbit() { return dynamic_cast<CameraRotate*>(Generator::Cameras::CurrentCamera()); }

std::vector<MeshRenderer*> SolidMeshes(const SceneObject& root) {
    std::vector<MeshRenderer*> all;
    for (MeshRenderer* renderer : root.GetAll<MeshRenderer>(Where::Below))
        if (renderer->Enabled() && renderer->CastShadows() != Shadows::Off) all.push_back(renderer);
    return all;
}

const SceneObject* ClosestRendererTo(const SceneObject* root, Vec3 point) {
    if (!root) return nullptr;
    const auto all = SolidMeshes(*root);
    const auto closest =
        std::ranges::min_element(all, {}, [&](const Renderer* each) { return Distance(each->WorldBounds().centre, point); });
    return closest == all.end() ? root : &(*closest)->GetObject();
}

Vec3 CameraDirection(float yaw, float pitch) { return Quat::Euler({pitch, yaw, 0}) * Vec3{0, 0, -1}; }

// The camera's angle for a wheel: from in front of the truck, and from the wheel's side.
float YawToSee(const Transform& wheel, const Transform& truck) {
    const float side = Dot(wheel.Position() - truck.Position(), truck.Right()) >= 0 ? 1 : -1;
    const Vec3 way = truck.Forward() + truck.Right() * side * tyreViewSideBias;
    return std::atan2(-way.x, -way.z) / kRadians;
}

PartView ViewOf(UpgradeType type, const TruckRoot& truck, const TruckUpgrade* mount) {
    const SceneObject* const part = mount ? mount->loadedObject.Get() : nullptr;
    const Transform& place = truck.GetTransform();
    const Transform& wheel = truck.wheels->frontRightWheel ? truck.wheels->frontRightWheel->GetTransform() : place;
    switch (type) {
        case UpgradeType::Engine: return {.fill = 0.6f, .framed = part};  // a little smaller, so that a high intake fits in
        case UpgradeType::Intake: return {.yaw = 60, .pitch = 20, .framed = part};  // into its mouth
        case UpgradeType::Exhaust:
            return {-30, 16, 1.8f, 0.7f, 0.95f, ClosestRendererTo(part, place.Position() + 8 * CameraDirection(-30, 16))};
        case UpgradeType::Transmission: return {.yaw = -35, .pitch = 24, .framed = part};  // past the exhausts
        case UpgradeType::Suspension: return {22, 20, 2.4f, 1.2f, 0.7f, ClosestRendererTo(part, wheel.Position())};
        case UpgradeType::Axle: return {place.EulerAngles().y, 0, 2.8f, 1.2f, 0.85f, part};
        case UpgradeType::Tyres: return {YawToSee(wheel, place), tyreViewPitch, 2.6f, 1.4f, 0.8f, part};
        default: return {.framed = part};
    }
}

float FitDistance(const Bounds& bounds, const PartView& view, float fieldOfView) {
    const float distance = Length(bounds.half) / (std::tan(fieldOfView / 2 * kRadians) * view.fill);
    return std::clamp(distance, view.nearest, kFarthest);
}

bool NeedsBodyHidden(UpgradeType type) { return type < UpgradeType::Brakes; }

std::vector<Ref<Renderer>> WheelRenderers(const TruckRoot& truck) {
    std::vector<Ref<Renderer>> tyres;
    for (const Ref<Wheel>& wheel : truck.allWheels) {
        if (!wheel || !wheel->tireModel) continue;
        for (MeshRenderer* renderer : SolidMeshes(*wheel->tireModel))
            if (renderer->GetObject().Layer() == wheel->tireModel->Layer()) tyres.push_back(renderer);
    }
    return tyres;
}

}  // namespace

std::optional<Bounds> SolidBounds(const SceneObject& root) {
    std::optional<Bounds> all;
    for (const MeshRenderer* renderer : SolidMeshes(root)) {
        if (all) all->Include(renderer->WorldBounds());
        else all = renderer->WorldBounds();
    }
    return all;
}

float TruckViewLookAtHeight(const TruckRoot& truck) {
    const auto bounds = SolidBounds(truck.GetObject());
    return bounds ? bounds->centre.y - truck.GetTransform().Position().y : 0;
}

// ---- Where the camera is

void GarageView::FocusPart(UpgradeType type, const TruckUpgrade* mount) {
    CameraRotate* const orbit = Orbit();
    if (!orbit || !Truck()) return;
    SetBodyFade(NeedsBodyHidden(type), true, type == UpgradeType::Exhaust);

    const PartView view = ViewOf(type, *Truck(), mount);
    const auto bounds = view.framed ? SolidBounds(*view.framed) : std::nullopt;
    // not `framed`, since the part itself may be swapped
    Transform& target = mount ? mount->GetTransform() : Truck()->GetTransform();
    orbit->lookAtHeight = 0;
    orbit->lookAtOffset = bounds ? bounds->centre - target.Position() : Vec3();
    const float distance = bounds ? FitDistance(*bounds, view, orbit->originalFov) : view.distance;
    orbit->ChangeTargetMode(true, target, view.yaw, view.pitch, distance, false);
    orbit->selectedCamera->SetNear(kNear);
    focus_ = {view.yaw, view.pitch};
    snapBack_ = true;
    lastDragTime_ = Time::Unscaled();
}

void GarageView::RestoreTruckCamera() {
    snapBack_ = false;
    CameraRotate* const orbit = Orbit();
    if (!orbit || !Truck()) return;
    orbit->lookAtHeight = TruckViewLookAtHeight(*Truck());
    orbit->lookAtOffset = {};
    orbit->ChangeTargetMode(true, Truck()->GetTransform(), 0, 4, 5.1f, false);
    orbit->selectedCamera->SetNear(kNear);
}

void GarageView::EnableOffsetFraming() {
    if (const CameraRotate* orbit = Orbit()) framedCamera_ = orbit->selectedCamera;
}

void GarageView::DisableOffsetFraming() {
    if (const Ref<Camera> camera = std::exchange(framedCamera_, {})) camera->SetLensShift({});
}

void GarageView::Update(Vec2 freeSpaceCenter, float seconds) {
    SnapBackTick(seconds);
    if (!framedCamera_) return;
    const Vec2 wanted{2 * freeSpaceCenter.x - 1, 1 - 2 * freeSpaceCenter.y};
    framingShift_ += (wanted - framingShift_) * Clamp01(1 - std::exp(-FramingEaseSpeed * seconds));
    framedCamera_->SetLensShift(framingShift_ * -0.5f);
}

// Turns the camera with the keys for the rear wheels, since arrows and the left stick move between buttons.
void GarageView::TurnByKeys(float seconds) {
    constexpr float kTurn = 120;  // degrees a second
    CameraRotate* const orbit = Orbit();
    const float way = ui::EventSystem::IsEditingText() ? 0 : Input::Named("rearSteeringAndroid").Raw();
    if (!orbit || way == 0) return;
    orbit->x -= way * kTurn * seconds;
    lastDragTime_ = Time::Unscaled();
}

void GarageView::SnapBackTick(float seconds) {
    CameraRotate* const orbit = Orbit();
    if (!snapBack_ || !orbit) return;
    if (Input::Held(Key::MouseLeft) || !Input::Touches().empty()) lastDragTime_ = Time::Unscaled();
    if (Time::Unscaled() - lastDragTime_ < SnapBackDelay) return;
    const float share = Clamp01(SnapBackSpeed * seconds);
    orbit->x += DeltaAngle(orbit->x, focus_.x) * share;
    orbit->y += DeltaAngle(orbit->y, focus_.y) * share;
}

// ---- Making parts transparent

void GarageView::SetBodyFade(bool faded, bool ghostChassis, bool ghostWheels) {
    TruckRoot* const truck = Truck();
    if (!truck) return;
    truck->truckRigidbodyChassis->ChangeToOpaque();
    if (faded && ghostChassis) Ghost(ghostWheels);
    if (!truck->truckBody) return;
    truck->truckBody->FadeBody(faded);
    if (!faded) {
        for (const Ref<Renderer>& renderer : std::exchange(hiddenBodyRenderers_, {}))
            if (renderer) renderer->SetEnabled(true);
        return;
    }
    const auto hide = [this](Renderer* renderer) {
        if (!renderer || !renderer->Enabled()) return;
        renderer->SetEnabled(false);
        hiddenBodyRenderers_.push_back(renderer);
    };
    for (Renderer* renderer : truck->truckBody->GetAll<Renderer>(Where::Below))
        if (!renderer->Get<DamageTarget>()) hide(renderer);  // bodywork that can be dented is faded instead
    for (const HangingPiece* piece : truck->GetAll<HangingPiece>(Where::Below)) hide(piece->Get<Renderer>());
}

void GarageView::Ghost(bool wheels) {
    TruckRoot* const truck = Truck();
    if (!truck) return;
    truck->truckRigidbodyChassis->ChangeToTransparent();
    if (wheels) truck->truckRigidbodyChassis->ChangeToTransparent(WheelRenderers(*truck));
}

}  // namespace game
