#include "game/driving/failures/chassis/chassis_twist_failure.h"

#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "game/driving/failures/chassis/bend_mesh.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

void ChassisTwistFailure::OnImpact(const TruckImpact& impact) {
    const Vec3 at = Truck().GetTransform().PointToLocal(impact.point);
    const bool landing = impact.landing && (impact.lateral > 2.5f || impact.offAxisLoad > 0.25f);
    const bool cornerHit = impact.wheelIndex < 0 && impact.power > 3.5f && std::abs(at.x) > 0.4f && std::abs(at.z) > 0.7f;
    if (!landing && !cornerHit && !(impact.axleStrike && impact.power > 4)) return;

    const int point = at.x * at.z >= 0 ? 0 : 1;
    const float weight = landing ? 0.7f + Ramp(impact.lateral, 0, 8) : impact.offAxisLoad + 0.45f;
    Direction& direction = directions_[point];
    direction.wear += weight * impact.power * Fragility(point);
    if (direction.wear >= direction.jitter() * 1.65f && !latch_.Count()) Raise(point, 0);
}

void ChassisTwistFailure::ApplyFailure(int param) {
    if (latch_.Count()) return;
    const int point = TruckFailureParam::Point(param) > 0;
    latch_.TryEscalate(point, 0);
    const float sign = point ? -1.f : 1.f;
    coordinator_->SetAxleSag(Id(), 0, sign * 10, 0.08f);
    coordinator_->SetAxleSag(Id(), 1, sign * -9, 0.07f);
    visual_ = ChassisTwistVisual::Apply(Truck(), sign * 8);
    for (const int corner : {point, 3 - point}) coordinator_->SetGripFactor(Id(), corner, 0.86f);
}

void ChassisTwistFailure::Mend() {
    visual_.clear();
    directions_ = {};
}

std::vector<Undo> ChassisTwistVisual::Apply(const TruckRoot& car, float twistDegrees) {
    const Transform& truck = car.GetTransform();
    std::vector<MeshFilter*> parts;
    if (car.truckRigidbodyChassis)
        for (const auto& shown : car.truckRigidbodyChassis->chassisMaterialChanges)
            if (MeshFilter* filter = shown ? shown->Get<MeshFilter>() : nullptr) parts.push_back(filter);
    if (const Transform* cage = parts.empty() ? TruckFailureUtility::FindDeep(truck, "Cage") : nullptr)
        for (MeshFilter* filter : cage->GetAll<MeshFilter>(Where::Below, Inactive::Include)) parts.push_back(filter);

    float heights = 0, count = 0, rear = kInfinity, front = -kInfinity;
    for (const MeshFilter* part : parts)
        for (const Vec3 point : PointsOnTruck(*part, truck)) {
            heights += point.y, count++;
            rear = std::min(rear, point.z), front = std::max(front, point.z);
        }
    if (count == 0) return {};

    const Vec3 spine{0, heights / count, 0};
    const auto twist = [&](Vec3 point) {
        return spine +
               Quat::AngleAxis(twistDegrees * (Ramp(point.z, rear, front) - 0.5f), Vec3::Forward()) * (point - spine);
    };
    std::vector<Undo> twisted;
    for (MeshFilter* part : parts) twisted.push_back(BendMesh(*part, truck, "_ChassisTwist", twist));
    return twisted;
}

}  // namespace game
