#include "game/driving/damage/panel_shake.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/dented_mesh.h"

using namespace engine;

namespace game {

static const Property kRattle{"_RattleAmt"}, kWind{"_WindDirection"};
static constexpr double kContactLasts = 0.1;  // seconds that a contact lasts, unless it is reported again

void PanelShake::Arm() {
    if (mesh_.flexMaterial && mesh_.body) rattleArmed_ = true;
}

void PanelShake::BumpRattle(float amount) { crashRattleBoost_ = std::min(crashRattleBoost_ + amount, 0.7f); }

void PanelShake::OnUpdate() {
    if (mesh_.settings.useFlex) Flex();
    if (rattleArmed_) RattleAlong();
}

void PanelShake::Flex() {
    if (!mesh_.flexMaterial) return;
    const Body* body = mesh_.body.Get();
    Vec3 sway = body ? body->GetTransform().DirectionToLocal(body->Velocity() + body->Spin()) * 0.1f : Vec3();
    if (Length(sway) > 2.5f) sway = Normalise(sway) * 2.5f;
    sway = {std::clamp(sway.x, -0.08f, 0.08f), std::clamp(sway.y, -0.05f, 0.05f), std::clamp(sway.z, -0.06f, 0.06f)};
    currentAngular_ = Lerp(currentAngular_, sway, Time::Delta() * 10);
    mesh_.flexMaterial->Set(kWind, Vec4{-currentAngular_.x, -currentAngular_.y, -currentAngular_.z, 0});
}

void PanelShake::RattleAlong() {
    if (!mesh_.body || !mesh_.flexMaterial) return;
    crashRattleBoost_ = MoveTowards(crashRattleBoost_, 0, 0.7f * Time::Delta());
    const float amount = Clamp01((Length(mesh_.body->Velocity()) - 3) / 12) * 0.55f + crashRattleBoost_;
    if (std::abs(amount - lastRattleAmtSet_) < 0.02f) return;
    lastRattleAmtSet_ = amount;
    mesh_.flexMaterial->Set(kRattle, amount * mesh_.toLocal);
}

// ---- Springing in

void PanelShake::StartCompression(Vec3 worldPoint) {
    const DentSettings& set = mesh_.settings;
    if (!set.enableSpringCompression) return;
    if (!compression_) spring_.Capture(mesh_.Place());
    const Bounds& box = mesh_.sourceMesh->Data().box;
    const Vec3 fromMiddle = mesh_.Place().PointToLocal(worldPoint) - box.centre;
    const auto tilt = [&](float along, float half) {
        return half > 0.005f ? std::clamp(along / half, -1.f, 1.f) * set.maxRotationAngle : 0;
    };
    compression_ = {set.compressionAmount, -tilt(fromMiddle.z, box.half.z), tilt(fromMiddle.x, box.half.x)};
    Touched(true);
    mesh_.Wake();
}

void PanelShake::Touched(bool goesOn) { contactEnds_ = Time::Now() + (goesOn ? kContactLasts : 0); }

void PanelShake::OnPhysics() {
    if (!compression_) return;
    if (Time::Now() - contactEnds_ <= mesh_.settings.springBackDelay)
        spring_.Approach(mesh_.Place(), *compression_, Time::Delta() * mesh_.settings.compressionSpeed);
    else if (spring_.Return(mesh_.Place(), Time::Delta() * mesh_.settings.springBackSpeed)) compression_.reset();
}

}  // namespace game
