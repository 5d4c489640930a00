#include "game/driving/effects/dust_disturber.h"

#include "engine/core/time.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/effects/volumetric_dust.h"

using namespace engine;

namespace game {

void DustDisturber::OnEnable() {
    lastPos_ = GetTransform().Position();
    VolumetricWheelDust::RegisterDisturber(*this);
}

void DustDisturber::OnDisable() { VolumetricWheelDust::UnregisterDisturber(*this); }

void DustDisturber::OnPhysics() {
    const Vec3 now = GetTransform().Position();
    velocity = (now - std::exchange(lastPos_, now)) / Time::Delta();
}

void DustDisturber::Describe(Type<DustDisturber>& t) {
    t.Name("DustDisturber").Base<Behaviour>();
    t.Field("radius", &DustDisturber::radius);
    t.Field("strength", &DustDisturber::strength);
}

}  // namespace game
