#include "game/driving/vehicle/truck_marks.h"
#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/graphics.h"
#include "engine/render/texture.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/driving/audio/wheel_audio.h"
#include "game/driving/effects/wading.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_dust.h"
#include "game/framework/rendering/skidmarks.h"

using namespace engine;

namespace game {

static constexpr int kOwnMarks = 12288, kOthersMarks = 768, kScuffs = 256;
static constexpr float kOthersSpacing = 0.6f;  // metres: their tracks are as long with a third of the triangles
static constexpr float kJump = 3;  // metres in one step: farther means that the truck was moved, and leaves no marks
static constexpr float kLeastLoad = 0.15f;  // share of the load at rest that presses a tyre into the ground
static constexpr float kLevel = 0.86f;      // steeper ground than this takes no scuffs

static bool IsDrawn() { return !Graphics::Facts().name.empty(); }

TruckMarks::TruckMarks(TruckRoot& truck) : truck_(truck) {}
TruckMarks::~TruckMarks() = default;

void TruckMarks::LetWheelsBeHeard(bool heard) {
    wheelAudio_ = heard ? std::make_unique<WheelAudio>(4, &truck_.GetTransform()) : nullptr;
}

void TruckMarks::Lay() {
    if (suppressed) return;
    const Vec3 place = truck_.chassis->GetTransform().Position();
    if (!skidmarks_) {
        const bool own = truck_.player && !truck_.isRemoteProxy;
        skidmarks_ = std::make_unique<Skidmarks>(own ? kOwnMarks : kOthersMarks);
        if (!own) skidmarks_->spacing = kOthersSpacing;
        sceneLoaded_ = Scenes::Loaded.Add([this](Scene) { ClearSkidmarks(); });
        lastSkidChassisPos_ = place;
    }
    if (Distance(place, lastSkidChassisPos_) > kJump) ClearSkidmarks();
    lastSkidChassisPos_ = place;
    for (int i = 0; i < 4; i++) LayMark(i);
}

void TruckMarks::Show() {
    const bool isDrawn = IsDrawn();
    if (isDrawn && !wading_) wading_ = std::make_unique<Wading>(truck_);
    if (isDrawn) wading_->Update();
    if (isDrawn && skidmarks_) skidmarks_->Update();
    if (isDrawn && bodyScuffs_) bodyScuffs_->Update();
    if (wheelAudio_) wheelAudio_->Update();
}

void TruckMarks::LayMark(int index) {
    Wheel& wheel = *truck_.allWheels[index];
    const bool upsideDown = truck_.zAngle > 90 && truck_.zAngle < 270;
    if (upsideDown || wheel.broken || !wheel.contact.onGroundDown || !wheel.ground->TakesSkidmarks()) {
        wheel.lastIndex = -1;
        if (wheelAudio_) wheelAudio_->Lift(index);
        return;
    }
    if (wheel.CompressionLoad() < kLeastLoad) {
        if (wheelAudio_) wheelAudio_->Lift(index);
        return;
    }
    wheel.dirt->AdvanceSurfacePickup(float(Time::FixedStep()));
    const Transform* model = wheel.ModelTransform();
    const Skidmarks::WheelContact contact{
        .point = wheel.contact.hitDownPoint,
        .normal = wheel.contact.hitDownNormal,
        .axle = model ? wheel.GetTransform().DirectionToWorld(model->LocalRotation() * Vec3::Right()) : Vec3(),
        .width = wheel.shape->TyreWidth(),
        .diameter = wheel.TyreDiameter(),
        .lateralSlide = wheel.contact.wheelRoadVeloLat,
        .slip = wheel.contact.slipAmount,
        .surface = wheel.ground->Surface(),
        .hardGround = wheel.ground->IsHard(),
        .carriedLoad = wheel.contact.carriedLoad,
        .lift = wheel.dirt->CarriedLift(),
        .tint = wheel.dirt->GroundMarkTint(),
        .isFront = wheel.isFront,
        .onRim = wheel.rimRide,
    };
    if (IsDrawn()) skidmarks_->LayWheelMark(contact, wheel.lastIndex, wheel.previousLastIndex);
    if (wheelAudio_) wheelAudio_->Contact(index, contact, wheel.contact.wheelRoadVelo);
}

void TruckMarks::AddBodyScuff(Vec3 point, Vec3 surfaceNormal, float slideSpeed) {
    if (!bodyScuffs_) {
        bodyScuffs_ = std::make_unique<Skidmarks>(kScuffs);
        if (auto* scuff = Assets::Load<Texture>("Scuff_packed")) bodyScuffs_->SetTexture(*scuff, {1, 1, 0, 0});
    }
    if (surfaceNormal.y < kLevel) {
        scuffLastIndex_ = -1;
        return;
    }
    const Skidmarks::Mark mark{.pos = point,
                               .normal = surfaceNormal,
                               .width = 0.28f,
                               .diameter = 1.2f,
                               .intensity = Clamp01(slideSpeed / 10 + 0.7f),
                               .smudge = 0.2f,
                               .darkness = 0.3f,
                               .tint = {0.5f, 0.5f, 0.5f},
                               .fadeIn = scuffLastIndex_ == -1};
    bodyScuffs_->AddSkidMark(mark, scuffLastIndex_, scuffPrevIndex_);
}

void TruckMarks::ClearSkidmarks() {
    if (skidmarks_) skidmarks_->Clear();
    if (bodyScuffs_) bodyScuffs_->Clear();
    scuffLastIndex_ = scuffPrevIndex_ = -1;
    BreakSkidmarkStrips();
}

void TruckMarks::BreakSkidmarkStrips() {
    for (const Ref<Wheel>& wheel : truck_.allWheels)
        if (wheel) wheel->lastIndex = wheel->previousLastIndex = -1;
}

void TruckMarks::End() {
    sceneLoaded_.End();
    skidmarks_.reset();
    bodyScuffs_.reset();
    wheelAudio_.reset();
    wading_.reset();
}

}  // namespace game
