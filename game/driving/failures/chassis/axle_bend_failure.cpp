#include "game/driving/failures/chassis/axle_bend_failure.h"

#include "engine/core/time.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/failures/chassis/bend_mesh.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr std::string_view HousingNames[kCorners] = {"AxelFLeft", "AxelFRight", "AxelBLeft", "AxelBRight"};
static constexpr float kToeOut = 3, kLean = 5;          // degrees
static constexpr float kDroop = 0.14f, kSkew = 0.055f;  // metres, at the wheel's end of the housing

void AxleBendFailure::OnImpact(const TruckImpact& impact) {
    const int corner = impact.wheelIndex;
    if (!IsCorner(corner) || latch_.Has(corner)) return;
    if (!impact.axleStrike && (!(OnWall(impact) || impact.landing) || impact.offAxisLoad < 0.18f)) return;
    const float load = std::max(impact.axleStrike ? impact.radialLoad : impact.axialLoad, impact.offAxisLoad);
    wear_[corner] += impact.power * (Clamp01(load) + 0.35f) * Fragility(corner);
    if (wear_[corner] >= 1.35f) Raise(corner, 0);
}

void AxleBendFailure::ApplyFailure(int param) {
    const int corner = TruckFailureParam::Point(param);
    if (!IsCorner(corner) || !latch_.TryEscalate(corner, 0)) return;
    if (Wheel* wheel = WheelAt(corner)) {
        coordinator_->SetGripFactor(Id(), corner, 0.82f);
        const float lock = std::abs(wheel->maxSteeringAngle) > 1 ? wheel->maxSteeringAngle : 30;
        wheel->damageSteeringOffset = std::clamp(kToeOut * SideOf(corner) / lock, -0.3f, 0.3f);
        if (wheel->tireModel) {
            visual_[corner] = wheel->tireModel->Add<OffAxisWheelVisual>();
            visual_[corner]->Init(*wheel, SideOf(corner));
        }
    }
    BendHousingMesh(corner);

    const int axle = corner / 2;
    coordinator_->SetAxleSag(Id(), axle, 6 * float(latch_.Has(2 * axle + 1) - latch_.Has(2 * axle)), 0.045f);
}

// A chassis has a housing for each corner, or beside these names one "Housing" for the whole axle: then half of it bends.
void AxleBendFailure::BendHousingMesh(int corner) {
    const Transform& truck = Truck().GetTransform();
    const Transform* housing = TruckFailureUtility::FindDeep(truck, HousingNames[corner]);
    if (housing && !housing->Get<MeshFilter>()) housing = housing->Parent()->Find("Housing");
    MeshFilter* const filter = housing ? housing->Get<MeshFilter>() : nullptr;
    if (!filter) return;

    const float side = SideOf(corner);
    float inner = kInfinity, outer = 0;
    for (const Vec3 point : PointsOnTruck(*filter, truck))
        inner = std::min(inner, std::abs(point.x)), outer = std::max(outer, point.x * side);
    housingBent_.push_back(BendMesh(*filter, truck, "_BentAxle_" + std::to_string(corner), [&](Vec3 point) {
        const float out = Ramp(point.x * side, inner, outer);
        return point + Vec3{0, -kDroop, kSkew * side} * (out * out);
    }));
}

void AxleBendFailure::Mend() {
    while (!housingBent_.empty()) housingBent_.pop_back();
    visual_ = {};
    wear_ = {};
    for (int corner = 0; corner < kCorners; corner++)
        if (Wheel* wheel = WheelAt(corner)) wheel->damageSteeringOffset = 0;
}

void OffAxisWheelVisual::Init(Wheel& wheel, float sign) {
    Begin(wheel, TyrePose::BentAxle);
    sign_ = sign;
}

void OffAxisWheelVisual::OnLateUpdate() {
    const float wobble = float(std::sin(Time::Now() * (std::min(Spin(), 25.f) + 5))) * Ramp(Spin(), 0, 12) * 1.2f;
    Show({{wobble * 0.25f, wobble * 0.35f, sign_ * kLean}});
}

void OffAxisWheelVisual::Describe(Type<OffAxisWheelVisual>& t) { t.Name("OffAxisWheelVisual").Base<TyreMover>(); }

}  // namespace game
