#include "game/screens/designer/livery_stage.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/physics/physics.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/event_system.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/scene/layers.h"
#include "game/framework/ui/input/hands.h"
#include "game/run/player_truck.h"
#include "game/screens/menus/keeps_width.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static constexpr const char *kCamera = "ui_livery_preview_camera", *kWallCamera = "poster_picker_camera";
static constexpr float kYaw = 162, kPitch = 8;
static constexpr float kBoardToo = 1.75f;  // the aspect at which the truck and the board behind it fit beside the panel

// ---- The truck

void LiveryStage::Load(const TruckAsset& asset, Vec3 position, Quat rotation, std::function<void()> built) {
    Clear();
    position_ = position;
    rotation_ = rotation;
    truck_ = &Generator::Trucks::Create(fmt::format("truck_preview_{}", asset.oid), asset, position, rotation,
                                        {.callBack =
                                             [this, built = std::move(built), load = ++load_](TruckRoot& truck, int) {
                                                 if (load != load_) return;
                                                 truck_ = &truck;
                                                 Generator::Trucks::playerTruck = &truck;
                                                 if (truck.truckUpgrades) truck.truckUpgrades->Initialise();
                                                 truck.hold->HoldForPlacement();
                                                 WashTyres(truck);
                                                 built();
                                             },
                                         .id = asset.oid});
}

void LiveryStage::Seat() {
    if (!truck_) return;
    truck_->hold->InitializeDisplayOnWheels(true);
    truck_->hold->HoldForPlacement();
    truck_->placement->ApplyStaticShockSag();
    truck_->GetTransform().SetPose(position_ + Vec3::Up(), rotation_);
    Physics::Sync();
    const auto contact = truck_->placement->TryGetGroundContactLift(Layers::Instance().ground);
    truck_->GetTransform().SetPosition(position_ + Vec3::Up() * (1 + (contact ? contact->lift : -1.f)));
    truck_->hold->ReleaseFromPlacement();
    ThrowShadow(*truck_);
    ShowTruck();
}

void LiveryStage::Clear() {
    load_++;
    Generator::Cameras::Remove(kCamera);
    Generator::Trucks::Remove(truck_.Get(), false);
    truck_ = nullptr;
}

ZOZizizaData* LiveryStage::Livery() const { return truck_ ? truck_->Get<ZOZizizaData>(Where::Below) : nullptr; }

// ---- The camera

void LiveryStage::ShowTruck() {
    if (!truck_) return;
    Generator::Cameras::Remove(kCamera);
    CameraRotate& camera = Generator::Cameras::CreateRotate(kCamera, *truck_, truck_->GetTransform(), false);
    camera_ = &camera;
    camera.allowZoom = true;
    camera.lookAtHeight = 0.4f;
    camera.distanceMin = 4.5f;
    camera.distance = camera.distanceMax = 8.2f;
    camera.defaultFov = 50;
    camera.fovDamping = 100;
    camera.yMinLimit = -10;
    camera.yMaxLimit = 80;
    camera.minZoom = 35;
    camera.maxZoom = 65;
    camera.rotateXSpeed = 0.0001f;
    camera.idealYAngle = kPitch;
    camera.slowDownX = camera.slowDownY = 0.3f;
    camera.SetAngle(int(kYaw), int(kPitch));
    camera.GetObject().Add<KeepsWidth>().leastAspect = kBoardToo;
    Generator::Cameras::EnableCamera(kCamera);
    settlesSince_ = Time::Real();
}

void LiveryStage::ResetView() {
    if (camera_) camera_->SetAngle(int(kYaw), int(kPitch));
}
void LiveryStage::BlockRotation(bool block) const {
    if (camera_) camera_->blockRotation = block;
}

void LiveryStage::ShowWall(const Transform& middle) {
    constexpr float kAway = 19, kDown = 2.6f, kAllThree = 1.7f;  // metres; the aspect at which all posters are seen
    CameraBase& camera = Generator::Cameras::CreateStatic(kWallCamera, *truck_, nullptr, 62, false);
    camera.GetTransform().SetPose(middle.Position() - middle.Forward() * kAway - Vec3::Up() * kDown, middle.Rotation());
    camera.GetObject().Add<KeepsWidth>().leastAspect = kAllThree;
    Generator::Cameras::EnableCamera(kWallCamera);
}
void LiveryStage::LeaveWall() {
    Generator::Cameras::EnableCamera(kCamera);
    Generator::Cameras::Remove(kWallCamera);
}

void LiveryStage::ShowWheel(Renderer& tyre) {
    if (!camera_ || !truck_) return;
    settlesSince_ = -1;
    const Vec3 right = truck_->GetTransform().Right();
    const float side = Dot(tyre.WorldBounds().centre - truck_->GetTransform().Position(), right) < 0 ? -1 : 1;
    camera_->target = &tyre.GetTransform();
    camera_->lookAtHeight = 0;
    camera_->distanceMin = 1.8f;
    camera_->distanceMax = 4;
    camera_->distance = 2.9f;
    camera_->SetAngle(int(std::atan2(-side * right.x, -side * right.z) * 57.29578f), int(kPitch));
}

void LiveryStage::Update(float panelLeft) {
    constexpr float kSettleFrom = 146, kSettleSeconds = 0.45f, kTurn = 90, kTilt = 45, kZoom = 0.6f;
    if (!camera_) return;
    if (settlesSince_ >= 0) {
        const float t = Clamp01(float(Time::Real() - settlesSince_) / kSettleSeconds), rest = 1 - t;
        camera_->x = kSettleFrom + (kYaw - kSettleFrom) * (1 - rest * rest * rest);
        if (t >= 1) settlesSince_ = -1;
    }
    const Vec2 stick = (PlayerActions::LeftStick() + Hands::PadStick(Hands::Stick::Right)) * Time::Delta();
    camera_->x -= stick.x * kTurn;
    camera_->y += stick.y * kTilt;
    if (const float turned = Input::Scroll().y; turned != 0 && !ui::EventSystem::IsOverAny(Input::MousePosition()))
        camera_->distance = std::clamp(camera_->distance - turned * kZoom, camera_->distanceMin, camera_->distanceMax);

    // Shifts the picture, so that the truck stands in the middle of what the panel leaves free.
    const float wanted = std::clamp(0.5f - panelLeft * 0.5f, 0.f, 0.45f);
    shift_ += (wanted - shift_) * (1 - std::exp(-12 * Time::Delta()));
    if (std::abs(wanted - shift_) < 0.0002f) shift_ = wanted;
    if (camera_->selectedCamera) camera_->selectedCamera->SetLensShift({shift_, camera_->selectedCamera->LensShift().y});
}

}  // namespace game
