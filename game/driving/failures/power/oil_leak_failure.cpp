#include "game/driving/failures/power/oil_leak_failure.h"

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/failures/power/engine_failure.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;
using namespace game::TruckFailureUtility;

namespace game {

static constexpr std::string_view kSumpNames[] = {"sump", "oilpan", "oil pan", "oil_pan", "oil-pan"};

static Vec3 Across(Vec3 way, Vec3 up) { return way - up * Dot(way, up); }

static Vec3 VisualBottom(const Bounds& box, Vec3 up) {
    return box.centre - up * (Dot({std::abs(up.x), std::abs(up.y), std::abs(up.z)}, box.half) + 0.12f);
}

Subscription OilLeakFailure::Watch() {
    return coordinator_->driveSampled.Add([this](float rpmNorm, float torque) { OnDriveSample(rpmNorm, torque); });
}

void OilLeakFailure::OnImpact(const TruckImpact& impact) {
    if (impact.axleStrike || impact.wheelIndex >= 0) return;
    const Vec3 up = Truck().GetTransform().Up(), away = impact.point - RendererCentre(ResolveEngine());
    const bool fromTheSide = Length(impact.normal) > 1e-5f && std::abs(Dot(Normalise(impact.normal), up)) <= 0.35f;
    if (fromTheSide || Dot(away, up) >= 0.9f || Length(Across(away, up)) >= 2.5f) return;
    const float threshold = Threshold(5.5f);
    impactWear_ += impact.power * Ramp(impact.power, 0.7f * threshold, 1.15f * threshold) * Fragility(0);
    if (impactWear_ >= 0.8f) Raise(0, 0);
}

void OilLeakFailure::OnDriveSample(float rpmNorm, float torque) {
    const int stage = latch_.StageOf(0);
    if (stage < 0) return;
    const float load = EngineFailure::Load(rpmNorm, torque);
    float& oil = coordinator_->engineOilFraction;
    const bool hadOil = oil > 0;
    oil = std::max(oil - (load + 0.35f) * (stage ? 0.03f : 0.015f) * Time::Delta(), 0.f);

    if (stage == 0 && oil <= 0.48f) Raise(0, 1);
    if (oil > 0) return;
    if (hadOil) {
        if (Trail()) Trail()->StopLeaking();
        Raise(0, 2, true);
    }
    if (!engineStarved_ && load > 0.2f)
        engineStarved_ = coordinator_->TryRaiseFailure(TruckFailureId::Engine, TruckFailureParam::Pack(0, 0), true);
}

void OilLeakFailure::ApplyFailure(int param) {
    const int stage = TruckFailureParam::Stage(param);
    if (!latch_.TryEscalate(0, stage)) return;
    if (!leak_) {
        const Vec3 source = LeakSourcePosition();
        leak_ = SceneObject::Create("OilLeak", &ResolveEngine());
        leak_->GetTransform().SetPosition(source);
        leak_->Add<OilLeakTrail>().Init(Truck(), stage);
    }
    Trail()->SetSeverity(stage);
    if (stage >= 2) Trail()->StopLeaking();
}

OilLeakTrail* OilLeakFailure::Trail() const { return leak_ ? leak_->Get<OilLeakTrail>() : nullptr; }

Transform& OilLeakFailure::ResolveEngine() {
    Transform& truck = Truck().GetTransform();
    if (!engine_) engine_ = FindDeep(truck, "Engine");
    if (!engine_) engine_ = FindDeep(truck, "DamageParticle");
    if (!engine_) engine_ = &truck;
    return *engine_;
}

// Under the sump, or under the engine, or else where that would be.
Vec3 OilLeakFailure::LeakSourcePosition() {
    const Transform &motor = ResolveEngine(), &truck = Truck().GetTransform();
    const Vec3 up = truck.Up();
    for (const Transform* part : {static_cast<const Transform*>(FindNamedLike(motor, kSumpNames)), &motor})
        if (const auto box = part && part != &truck ? SolidBounds(*part, Drawn::Now) : std::nullopt)
            return VisualBottom(*box, up);
    const Vec3 centre = RendererCentre(motor);
    const Vec3 weight = Truck().chassis ? Truck().chassis->WorldCentreOfMass() : RendererCentre(truck);
    return centre + 0.5f * Across(weight - centre, up) - 0.55f * up;
}

void OilLeakFailure::Mend() {
    leak_ = {};
    coordinator_->engineOilFraction = 1;
    impactWear_ = 0;
    engineStarved_ = false;
}

}  // namespace game
