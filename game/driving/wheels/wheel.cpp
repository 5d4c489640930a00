// How a wheel begins and ends, and how the garage changes its shape.
#include "game/driving/wheels/wheel.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/render/particles.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/effects/dust_disturber.h"
#include "game/driving/soft_bodies/soft_tyre_deform.h"
#include "game/driving/vehicle/car_dynamics.h"
#include "game/driving/vehicle/truck_rig.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {

static constexpr const char* WHEEL_MODE_KEY = "WHEEL_MODE_KEY";
static constexpr int kTyreOffLayer = 20;
static constexpr float kSpinUnit = 36;  // degrees in one unit of `rotation`

std::string_view NameOf(WheelPos position) {
    static constexpr std::string_view names[] = {"SELECT_WHEEL_POSITION", "FRONT_LEFT", "FRONT_RIGHT", "REAR_LEFT",
                                                 "REAR_RIGHT"};
    return names[int(position)];
}

void Wheel::OnAwake() {
    mass = 500;
    coefficients_ = kReferenceTyre;
    alternatvePhysics = Preferences::Int(WHEEL_MODE_KEY) == 1;
    if (tireModel)
        if (auto* shown = tireModel->Get<MeshRenderer>(Where::Below)) meshFilter_ = shown->Get<MeshFilter>();
    UpdateMeshBounds();
}

void Wheel::Initialise(Body* rigidBody, bool) {
    CalculateAxleColliderSize();
    if (tireOffCollider) tireOffCollider->GetObject().SetLayer(kTyreOffLayer);
    if (TruckRoot* owner = Get<TruckRoot>(Where::Above, Inactive::Include)) carController = owner;
    if (carController) carController->GetObject().GetOrAdd<DustDisturber>();
    sign_ = wheelPos == WheelPos::FRONT_LEFT || wheelPos == WheelPos::REAR_LEFT ? -1.f : 1.f;
    layerMask = Layers::Instance().ground;
    if (!model) {
        Log::Error("You must specify the wheel model in " + std::string(NameOf(wheelPos)) + " wheel.", this);
        return;  // it cannot roll, so it is never stepped
    }

    modelTransform_ = &model->GetTransform();
    if (authoredSpin_ == 0) {
        const Quat turn = modelTransform_->LocalRotation();
        authoredSpin_ = rotation = 2 * std::atan2(turn.x, turn.w) / kRadians / kSpinUnit;
    }
    body = rigidBody ? rigidBody : Get<Body>(Where::Above, Inactive::Include);
    radiusUnloaded_ = radius;
    if (rimRadius == 0) rimRadius = 0.25f * radius;
    if (rotationalInertia == 0) rotationalInertia = 0.5f * mass * radius * radius;
    if (baseSize_) {  // it got its size before it had these two
        const float grown = radius / baseSize_->baseRadius;
        baseSize_->baseRimRadius = rimRadius / grown;
        baseSize_->baseRotationalInertia = rotationalInertia / (grown * grown);
    }
    inverseMass_ = 1 / mass;
    gripMaterial_ = gripMaterial;
    started_ = body.Get() && carController.Get();
    EnsureFrontDust();
    ConfigureDust();
    SoftTyreDeform::Attach(*this);
    Call(&Wheel::CalcSkidmarks, 0.3, 0.1);
}

void Wheel::DeInitialise() {
    CancelCalls(&Wheel::CalcSkidmarks);
    if (dust) dust->Settings().emits = false;
    started_ = false;
}
void Wheel::OnDestroy() { DeInitialise(); }

void Wheel::Reset() {
    fx = fy = driveTorque = slipAmount = compression = steering = antiRollBarForce = angularVelocity = 0;
    slipRatio = slipAngle = longitudinalSlip = lateralSlip = 0;
    driveFrictionTorque = drivetrainInertia = brake = handbrake = normalForce = 0;
    rotation = authoredSpin_;
    wheelVelo_ = tireForce = {};
}

// ---- Shape

// The axle is a capsule from the middle of the truck to beyond the tyre.
void Wheel::CalculateAxleColliderSize() {
    if (!tireOffCollider || !tireCollider) return;
    const Mesh* tyre = tireOffCollider->SharedMesh();
    const float half = tyre ? tyre->Data().box.half.x : 0;
    const float side = GetTransform().LocalPosition().x;
    const Vec3 centre = tireCollider->Centre();
    tireCollider->SetHeight(std::abs(side) + 2 * half);
    tireCollider->SetCentre({centre.x, centre.y, (side > 0 ? side + 2 * half : side - 2 * half) / 2});
    if (const int axle = engine::Layers::Index("Axle"); axle >= 0) tireCollider->GetObject().SetLayer(axle);
}

void Wheel::SetAxleWidth(float multiplier) {
    Transform& own = GetTransform();
    Vec3 place = own.LocalPosition();
    if (!baseLocalX_) baseLocalX_ = place.x;
    place.x = *baseLocalX_ * multiplier;
    own.SetLocalPosition(place);
    CalculateAxleColliderSize();
}

void Wheel::CaptureBaseSize(const Transform& shown) {
    if (!baseSize_) baseSize_ = {shown.LocalScale(), radius, rimRadius, rotationalInertia, width};
}

void Wheel::SetTyreSize(float widthMultiplier, float heightMultiplier) {
    Transform* shown = model ? &model->GetTransform() : modelTransform_.Get();
    if (!shown) return;
    CaptureBaseSize(*shown);
    shown->SetLocalScale(baseSize_->baseModelScale * Vec3{widthMultiplier, heightMultiplier, heightMultiplier});
    visualTyreWidth_ = -1;
    radius = radiusUnloaded_ = baseSize_->baseRadius * heightMultiplier;
    rimRadius = baseSize_->baseRimRadius * heightMultiplier;
    width = baseSize_->baseWidth * widthMultiplier;
    rotationalInertia = baseSize_->baseRotationalInertia * heightMultiplier * heightMultiplier;
}

void Wheel::CaptureStockTyreMesh() {
    if (!stockTyreMesh_ && meshFilter_) stockTyreMesh_ = meshFilter_->SharedMesh();
}

Mesh* Wheel::StockTyreMesh() {
    CaptureStockTyreMesh();
    return stockTyreMesh_.Get();
}

SceneObject* Wheel::TyreMeshObject() const { return meshFilter_ ? &meshFilter_->GetObject() : nullptr; }

void Wheel::SetTyreMesh(Mesh* mesh) {
    if (!meshFilter_) return;
    Mesh* const stock = StockTyreMesh();
    if (!mesh) mesh = stock;
    if (!mesh || mesh == meshFilter_->SharedMesh()) return;
    meshFilter_->SetSharedMesh(mesh);
    visualTyreWidth_ = -1;
    UpdateMeshBounds();
}

void Wheel::UpdateMeshBounds() {
    const Mesh* mesh = meshFilter_ ? meshFilter_->SharedMesh() : nullptr;
    if (!mesh) return;
    const Vec3 half = mesh->Data().box.half;
    tireRadius_ = std::max(half.x, half.z);
    tireWidth_ = 2 * half.y;
}

float Wheel::TyreWidth() {
    if (visualTyreWidth_ > 0) return visualTyreWidth_;
    float measured = 0;
    if (const Mesh* mesh = meshFilter_ ? meshFilter_->SharedMesh() : nullptr) {
        const Vec3 size = 2 * mesh->Data().box.half * meshFilter_->GetTransform().WorldScale();
        measured = std::min({size.x, size.y, size.z});
    }
    return visualTyreWidth_ = measured > 0.01f ? measured : 1.8f * width;
}

// ---- Questions

int Wheel::HitLayer() {
    if (hitLayerSaved_ == 0) hitLayerSaved_ = hitLayer[0];
    return hitLayerSaved_;
}

bool Wheel::HitLayerContains(int layer) const {
    return std::ranges::find(hitLayer.begin(), hitLayer.begin() + 7, layer) != hitLayer.begin() + 7;
}

float Wheel::RestingCornerMass() const {
    if (!carController || !cardynamics || cardynamics->allWheels.size() < 2) return 0;
    const float share = cardynamics->frontRearWeightRepartition;
    return (isFront ? share : 1 - share) * carController->rig->CarriedWeight() / float(cardynamics->allWheels.size() / 2);
}

float Wheel::RestingLoad() const { return -Physics::Gravity().y * RestingCornerMass(); }

float Wheel::CompressionLoad() const {
    const float resting = RestingCornerMass() * 9.81f;
    return resting > 0.01f ? normalForce / resting : 1;
}

float Wheel::EdgeContact() const { return Dot(rightSigned_, hitDownNormal); }

// ---- Types

void Describe(Type<WheelPos>& t) {
    t.Name("WheelPos");
    t.Value("SELECT_WHEEL_POSITION", WheelPos::SELECT_WHEEL_POSITION)
        .Value("FRONT_LEFT", WheelPos::FRONT_LEFT)
        .Value("FRONT_RIGHT", WheelPos::FRONT_RIGHT)
        .Value("REAR_LEFT", WheelPos::REAR_LEFT)
        .Value("REAR_RIGHT", WheelPos::REAR_RIGHT);
}

void Wheel::Describe(Type<Wheel>& t) {
    t.Name("Wheel").Base<Behaviour>();
    t.Field("wheelPos", &Wheel::wheelPos);
    t.Field("carController", &Wheel::carController);
    t.Field("model", &Wheel::model);
    t.Field("tireModel", &Wheel::tireModel);
    t.Field("tireCollider", &Wheel::tireCollider);
    t.Field("tireOffCollider", &Wheel::tireOffCollider);
    t.Field("leftTransform", &Wheel::leftTransform);
    t.Field("rightTransform", &Wheel::rightTransform);
    t.Field("dust", &Wheel::dust);
    t.Field("radius", &Wheel::radius);
    t.Field("rimRadius", &Wheel::rimRadius);
    t.Field("width", &Wheel::width);
    t.Field("rotationalInertia", &Wheel::rotationalInertia);
    t.Field("rightOffset", &Wheel::rightOffset);
    t.Field("gripMaterial", &Wheel::gripMaterial);
    t.Field("hardImpactSpeed", &Wheel::hardImpactSpeed);
    t.Field("hardImpactBounceRate", &Wheel::hardImpactBounceRate);
    t.Field("networkRaycastMode", &Wheel::networkRaycastMode);
    t.Field("noEmission", &Wheel::noEmission);
}

void WheelSimple::Describe(Type<WheelSimple>& t) { t.Name("WheelSimple").Base<Wheel>(); }

}  // namespace game
