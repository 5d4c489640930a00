#include "game/driving/cameras/cameras.h"

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void CameraFollow::OnLateUpdate() {
    if (!target) return;
    const Vec3 ahead = target->Forward(), back = Normalise(Vec3{-ahead.x, 0, -ahead.z});
    if (!freeRotation && Length(back) > 0.5f) behind = Normalise(SmoothDamp(behind, back, swing, 0.35f, Time::Delta()));
    const Vec3 looked = target->Position() + Vec3::Up() * LookAtHeight;
    const Vec3 place = target->Position() + behind * distance + Vec3::Up() * height;
    GetTransform().SetPose(place, Quat::Look(looked - place));
}

void CameraFollow::Describe(Type<CameraFollow>& t) {
    t.Name("CameraFollow").Base<Behaviour>();
    t.Field("target", &CameraFollow::target);
    t.Field("distance", &CameraFollow::distance);
    t.Field("height", &CameraFollow::height);
    t.Field("LookAtHeight", &CameraFollow::LookAtHeight);
}

void Cameras::SetFollow(bool freeRotation, Transform& target, float) {
    for (CameraFollow* camera : Find::All<CameraFollow>()) {
        camera->target = &target;
        camera->freeRotation = freeRotation;
    }
}

}  // namespace game
