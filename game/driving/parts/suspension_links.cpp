#include "game/driving/parts/suspension_links.h"

#include <algorithm>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/axle_steering_rig.h"

using namespace engine;

namespace game {

static constexpr size_t kFullLinks = 9;
static constexpr float kShortened = 0.8f;
static constexpr float kTornBeyond = 1.2f;  // metres longer than at rest: its axle has come off

// The way is in the space of the part's parent, so that small trucks have short links.
static Vec3 Way(const Transform& part, const Transform& target) {
    return (part.Parent() ? part.Parent()->PointToLocal(target.Position()) : target.Position()) - part.LocalPosition();
}

template <class F>
static void EachPair(const SuspensionLinks::Places& parts, const SuspensionLinks::Places& targets, F act) {
    for (size_t i = 0; i < std::min(parts.size(), targets.size()); i++)
        if (parts[i] && targets[i]) act(*parts[i], *targets[i], i);
}

void SuspensionLinks::CaptureSuspensionRestPose() {
    if (!rest_.empty()) return;
    rest_.resize(suspensionModel.size());
    EachPair(suspensionModel, suspensionTarget, [&](const Transform& part, const Transform& target, size_t i) {
        rest_[i] = {part.LocalRotation(), Length(Way(part, target))};
    });
}

void SuspensionLinks::UpdateSuspension() const {
    if (!updateSuspension || rest_.empty()) return;
    EachPair(suspensionModel, suspensionTarget, [&](Transform& part, const Transform& target, size_t i) {
        const Vec3 way = Way(part, target), scale = part.LocalScale();
        if (Length(way) > rest_[i].length + kTornBeyond) return;
        // The smallest rotation from its rest: a shock points straight down, where an "up" vector wouldn't tell its roll.
        part.SetLocalRotation(Quat::FromTo(rest_[i].rotation * Vec3::Forward(), way) * rest_[i].rotation);
        part.SetLocalScale({scale.x, scale.y, Length(way) * (i < kFullLinks ? 1 : kShortened)});
    });
    EachPair(suspensionModelMove, suspensionTargetMove,
             [](Transform& part, const Transform& target, size_t) { part.SetPosition(target.Position()); });
    EachPair(suspensionModelLockZ, suspensionTargetLockZ, [](Transform& part, const Transform& target, size_t) {
        const Vec3 angles = part.LocalEulerAngles();
        part.SetLocalEulerAngles({angles.x, angles.y, target.Rotation().z});
    });
}

void SuspensionLinks::SetAxleTrack(const Transform& axle, float multiplier) {
    for (const Places* places : {&suspensionModel, &suspensionTarget})
        for (const Ref<Transform>& pin : *places) {
            // A steering rig widens what lies under it by itself.
            if (!pin || !pin->IsUnder(axle) || pin->Get<AxleSteeringRig>(Where::Above, Inactive::Include)) continue;
            const Vec3 now = axle.PointToLocal(pin->Position());
            auto mount = std::ranges::find(trackMounts_, pin.Get(), [](const TrackMount& each) { return each.pin.Get(); });
            if (mount == trackMounts_.end()) mount = trackMounts_.insert(mount, {pin, now.x});
            pin->SetPosition(axle.PointToWorld({mount->aside * multiplier, now.y, now.z}));
        }
}

void SuspensionLinks::Describe(Type<SuspensionLinks>& t) {
    using T = SuspensionLinks;
    t.Name("SuspensionLinks");
    t.Field("suspensionModel", &T::suspensionModel);
    t.Field("suspensionTarget", &T::suspensionTarget);
    t.Field("suspensionModelMove", &T::suspensionModelMove);
    t.Field("suspensionTargetMove", &T::suspensionTargetMove);
    t.Field("suspensionModelLockZ", &T::suspensionModelLockZ);
    t.Field("suspensionTargetLockZ", &T::suspensionTargetLockZ);
    t.Field("updateSuspension", &T::updateSuspension);
}

}  // namespace game
