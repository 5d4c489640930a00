#include "game/qa/benches/axle_drop_test.h"

#include <fmt/format.h>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"

using namespace engine;

namespace game {

static constexpr double FixedDt = 0.002;  // seconds

void AxleDropTest::OnStart() {
    stepBefore_ = Time::FixedStep();
    Time::SetFixedStep(FixedDt);
    SceneObject& object = SceneObject::Create("Axle", &GetTransform());
    object.GetTransform().SetPose({0, radius + dropHeight, 0}, Quat::Euler(releaseEuler));
    axle_ = &object.Add<Body>();
    axle_->SetMass(axleMass);
    axle_->SetDrag(0);
    axle_->SetSpinDrag(0);
    axle_->SetInterpolated(true);
    axle_->SetInertia({axleMass / 4, axleMass * track * track / 12, axleMass * track * track / 12});
    for (std::size_t i : {0, 1}) Mount(wheels_[i], Hub(i));
    AddWire("Tyre 0", {0.3f, 0.9f, 1});
    AddWire("Tyre 1", {1, 0.7f, 0.25f});
}

void AxleDropTest::OnDestroy() {
    if (stepBefore_) Time::SetFixedStep(*stepBefore_);
    TyreBench::OnDestroy();
}

TyreLattice::HubState AxleDropTest::Hub(std::size_t wheel) const {
    const Vec3 place = axle_->GetTransform().PointToWorld({(wheel ? track : -track) / 2, 0, 0});
    return {place, axle_->GetTransform().Rotation(), axle_->VelocityAt(place), axle_->Spin()};
}

void AxleDropTest::OnPhysics() {
    if (!axle_) return;
    const int substeps = std::max(RoundToInt(Time::Delta() / SubstepDt), 1);
    for (std::size_t i : {0, 1}) wheels_[i].Step(Time::Delta(), substeps, Hub(i), kGravity);
    for (std::size_t i : {0, 1}) {
        wheels_[i].Complete();
        if (!std::isfinite(Length(wheels_[i].ReactionForce()) + Length(wheels_[i].ReactionTorque()))) continue;
        axle_->AddForceAt(wheels_[i].ReactionForce(), Hub(i).position);
        axle_->AddTorque(wheels_[i].ReactionTorque());
    }
}

void AxleDropTest::OnUpdate() {
    if (!axle_) return;
    const Transform& place = axle_->GetTransform();
    readout_ = fmt::format("Axle drop bench: two carcasses on one rigid body\naxle y {:.3f}  roll {:.1f}°  vel {:.2f}\n",
                           place.Position().y, place.EulerAngles().z, Length(axle_->Velocity()));
    for (std::size_t i : {0, 1}) {
        DrawWire(i, Nodes(wheels_[i]), Hub(i));
        readout_ += fmt::format("wheel {}: Fy {:.1f} kN   hub y {:.3f}\n", i, wheels_[i].ReactionForce().y / 1000,
                                Hub(i).position.y);
    }
}

void AxleDropTest::OnGui() { ui::gui::Label({12, 70, 700, 160}, readout_); }

void AxleDropTest::Describe(Type<AxleDropTest>& t) {
    t.Name("AxleDropTest").Base<TyreBench>();
    t.Field("track", &AxleDropTest::track);
    t.Field("dropHeight", &AxleDropTest::dropHeight);
    t.Field("axleMass", &AxleDropTest::axleMass);
    t.Field("releaseEuler", &AxleDropTest::releaseEuler);
}

}  // namespace game
