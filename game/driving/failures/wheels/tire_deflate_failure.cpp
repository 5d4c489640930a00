#include "game/driving/failures/wheels/tire_deflate_failure.h"

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/render/skinned.h"
#include "engine/scene/scene_object.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr float kPinned = 0.35f;  // share of the tyre's wall that can't move, from the rim outwards

// ---- Strain

Subscription TireDeflateFailure::Watch() {
    return coordinator_->wheelSampled.Add([this](Wheel& wheel) { OnWheelSample(wheel); });
}

void TireDeflateFailure::OnWheelSample(const Wheel& wheel) {
    const int corner = CornerOf(wheel);
    if (corner < 0) return;
    Strain& strain = strain_[corner];
    if (wheel.broken || wheel.rimRide) {
        strain.overDwell = 0;
        return;
    }
    const float damage = coordinator_->wheelDamage[corner];
    const bool grew = damage > std::exchange(strain.lastDamage, damage);
    const bool squashed =
        wheel.contact.onGroundDown && wheel.contact.compression / std::max(wheel.radius, 0.05f) > Tuned(0.55f, 0.48f);
    strain.overDwell = std::max(strain.overDwell + (squashed ? 1.f : -1.f) * Time::Delta(), 0.f);
    if (!squashed && !grew) return;

    const float toughness = strain.jitter() / Fragility(corner), dwell = Tuned(0.75f, 0.45f) * toughness;
    if (grew && damage / DamageController::maxWheelDamage >= Tuned(0.28f, 0.18f) * toughness) RaiseStage(corner, 0);
    if (squashed && strain.overDwell >= dwell) RaiseStage(corner, strain.overDwell >= 2 * dwell);
}

void TireDeflateFailure::OnImpact(const TruckImpact& impact) {
    const Wheel* wheel = LiveWheel(impact.wheelIndex);
    if (!wheel || wheel->rimRide) return;
    const bool wall = OnWall(impact);
    float threshold = wall ? Tuned(1.75f, 1.25f) : Tuned(3.f, 2.f);
    if (impact.landing) threshold *= 1 - 0.45f * Clamp01(impact.axialLoad);
    const float chance = Clamp01(Ramp(impact.power, 0.85f * threshold, 1.15f * threshold) * (wall ? 2.5f : 1));
    if (chance > 0 && coordinator_->RollFailureChance(Id(), impact.wheelIndex, chance, !wall))
        RaiseStage(impact.wheelIndex, 0);
}

void TireDeflateFailure::RaiseStage(int corner, int stage) {
    if (latch_.StageOf(corner) < stage) strain_[corner].jitter.Forget();
    Raise(corner, stage);
}

// ---- Effects

void TireDeflateFailure::Prewarm() {
    for (const char* look : {"Damage/Invisible", "Damage/TireFlapDoubleSided"}) Assets::Load<Material>(look);
    for (int corner = 0; corner < kCorners; corner++)
        if (const Wheel* wheel = WheelAt(corner))
            if (const auto model = TyreModel::Of(*wheel)) CarcassOf(*model);
}

void TireDeflateFailure::ApplyFailure(int param) {
    const auto [corner, stage] = Unpack(param);
    Wheel* const wheel = WheelAt(corner);
    // A bare rim has no air to lose, and would be given its tyre back to show it.
    if (!wheel || wheel->rimRide || !latch_.TryEscalate(corner, stage)) return;
    if (!deflated_[corner]) deflated_[corner] = Deflated{wheel->radius, wheel->rollingFrictionCoefficient};
    Deflated& tyre = *deflated_[corner];

    const float lost = Difference(stage), floor = (1 - lost) * tyre.radius;
    wheel->radius = tyre.radius * (stage ? Tuned(0.88f, 0.85f) : 0.95f);
    wheel->driveTorqueScale = stage ? Tuned(0.92f, 0.82f) : 0.98f;
    wheel->rollingFrictionCoefficient = (1 + lost) * tyre.rollFriction;
    coordinator_->SetGripFactor(Id(), corner, 1 - lost);
    const Transform& place = wheel->tireModel ? wheel->tireModel->GetTransform() : wheel->GetTransform();
    if (stage) ScrapeFX::Blowout(place.Position(), tyre.radius);

    if (tyre.carcass || SwapToClothCarcass(tyre, *wheel))
        tyre.carcass->Get<MagicaTyreCarcass>()->SetSeverity(stage, wheel->radius, floor);
    else ShowWithoutCloth(tyre, *wheel, stage, floor);
}

bool TireDeflateFailure::SwapToClothCarcass(Deflated& tyre, Wheel& wheel) {
    const auto model = TyreModel::Of(wheel);
    if (!model) return false;
    if (!tyre.dress) tyre.dress.emplace(*model);
    const Carcass& rubber = CarcassOf(*model);

    Owned<SceneObject> carcass = SceneObject::Create("TyreClothCarcass", &model->renderer.GetTransform());
    carcass->SetLayer(model->renderer.GetObject().Layer());
    Transform* const bone = &SceneObject::Create("Bone", &carcass->GetTransform()).GetTransform();
    auto& skin = carcass->Add<SkinnedMeshRenderer>();
    skin.SetSharedMesh(rubber.tread.Get());
    skin.SetBones({bone});
    skin.SetRootBone(bone);
    skin.SetSharedMaterial(tyre.dress->Rubber());
    skin.SetCastShadows(Shadows::Off);  // the hidden tread still throws a shadow
    if (!carcass->Add<MagicaTyreCarcass>().Setup(wheel, kPinned, rubber.pattern)) return false;

    tyre.carcass = std::move(carcass);
    tyre.dress->HideTread();
    tyre.wobble = {};
    tyre.bounce = {};
    return true;
}

const TireDeflateFailure::Carcass& TireDeflateFailure::CarcassOf(const TyreModel& model) {
    Mesh* const tyre = model.renderer.Get<MeshFilter>()->SharedMesh();
    const auto known = std::ranges::find(carcasses_, tyre, [](const Carcass& carcass) { return carcass.tyre.Get(); });
    if (known != carcasses_.end()) return *known;
    MeshData tread = model.Tread();
    tread.weights.resize(tread.points.size());
    tread.bindPoses = {Mat4()};
    MagicaTyreCarcass::Pattern pattern = MagicaTyreCarcass::Cut(tread);
    return carcasses_.emplace_back(tyre, Mesh::Create("TyreClothCarcassMesh", std::move(tread)), std::move(pattern));
}

void TireDeflateFailure::ShowWithoutCloth(Deflated& tyre, Wheel& wheel, int stage, float floor) const {
    if (stage && wheel.tireModel && !tyre.bounce) {
        tyre.bounce = wheel.tireModel->Add<FlatTyreBounce>();
        tyre.bounce->Init(wheel, wheel.radius, floor);
    }
    if (!tyre.dress) return;
    tyre.dress->OpenTread();
    if (!tyre.wobble) tyre.wobble = wheel.shape->TyreMeshObject()->Add<TireDeflateWobble>();
    tyre.wobble->Configure(wheel, tyre.dress->Rubber(), stage ? Tuned(0.85f, 0.95f) : 0.28f, stage > 0);
}

void TireDeflateFailure::ClearWheel(int corner) {
    Wheel* const wheel = WheelAt(corner);
    if (!IsCorner(corner)) return;
    latch_.Remove(corner);
    strain_[corner].overDwell = 0;
    const auto tyre = std::exchange(deflated_[corner], std::nullopt);
    if (!tyre || !wheel) return;
    wheel->radius = tyre->radius;
    wheel->rollingFrictionCoefficient = tyre->rollFriction;
    wheel->driveTorqueScale = 1;
    coordinator_->SetGripFactor(Id(), corner, 1);
}

void TireDeflateFailure::Mend() {
    for (int corner = 0; corner < kCorners; corner++) ClearWheel(corner);
}

}  // namespace game
