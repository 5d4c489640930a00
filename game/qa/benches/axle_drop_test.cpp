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
    stepBefore = Time::FixedStep();
    Time::SetFixedStep(FixedDt);
    SceneObject& object = SceneObject::Create("Axle", &GetTransform());
    object.GetTransform().SetPose({0, radius + dropHeight, 0}, Quat::Euler(releaseEuler));
    axle = &object.Add<Body>();
    axle->SetMass(axleMass);
    axle->SetDrag(0);
    axle->SetSpinDrag(0);
    axle->SetInterpolated(true);
    axle->SetInertia({axleMass / 4, axleMass * track * track / 12, axleMass * track * track / 12});
    for (std::size_t i : {0, 1}) Mount(wheels[i], Hub(i));
    AddWire("Tyre 0", {0.3f, 0.9f, 1});
    AddWire("Tyre 1", {1, 0.7f, 0.25f});
}

void AxleDropTest::OnDestroy() {
    if (stepBefore) Time::SetFixedStep(*stepBefore);
    TyreBench::OnDestroy();
}

TyreLattice::HubState AxleDropTest::Hub(std::size_t wheel) const {
    const Vec3 place = axle->GetTransform().PointToWorld({(wheel ? track : -track) / 2, 0, 0});
    return {place, axle->GetTransform().Rotation(), axle->VelocityAt(place), axle->Spin()};
}

void AxleDropTest::OnPhysics() {
    if (!axle) return;
    const int substeps = std::max(RoundToInt(Time::Delta() / SubstepDt), 1);
    for (std::size_t i : {0, 1}) wheels[i].Step(Time::Delta(), substeps, Hub(i), kGravity);
    for (std::size_t i : {0, 1}) {
        wheels[i].Complete();
        if (!std::isfinite(Length(wheels[i].ReactionForce()) + Length(wheels[i].ReactionTorque()))) continue;
        axle->AddForceAt(wheels[i].ReactionForce(), Hub(i).position);
        axle->AddTorque(wheels[i].ReactionTorque());
    }
}

void AxleDropTest::OnUpdate() {
    if (!axle) return;
    const Transform& place = axle->GetTransform();
    readout = fmt::format("Axle drop bench: two carcasses on one rigid body\naxle y {:.3f}  roll {:.1f}°  vel {:.2f}\n",
                          place.Position().y, place.EulerAngles().z, Length(axle->Velocity()));
    for (std::size_t i : {0, 1}) {
        DrawWire(i, Nodes(wheels[i]), Hub(i));
        readout +=
            fmt::format("wheel {}: Fy {:.1f} kN   hub y {:.3f}\n", i, wheels[i].ReactionForce().y / 1000, Hub(i).position.y);
    }
}

void AxleDropTest::OnGui() { ui::gui::Label({12, 70, 700, 160}, readout); }

void AxleDropTest::Describe(Type<AxleDropTest>& t) {
    t.Name("AxleDropTest").Base<TyreBench>();
    t.Field("track", &AxleDropTest::track);
    t.Field("dropHeight", &AxleDropTest::dropHeight);
    t.Field("axleMass", &AxleDropTest::axleMass);
    t.Field("releaseEuler", &AxleDropTest::releaseEuler);
}

}  // namespace game
