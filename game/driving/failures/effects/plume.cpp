#include "game/driving/failures/effects/plume.h"

#include "engine/assets/assets.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {

Plume::Plume(std::string name, Transform& parent, float scale) {
    const auto* fire = Assets::Load<SceneObject>(FxResourcePath);
    const Transform* smoke = fire ? fire->GetTransform().Find("Smoke") : nullptr;
    if (!smoke || !smoke->Get<ParticleSystem>()) return;
    system_ = &Instantiate(*smoke->Get<ParticleSystem>(), &parent);
    system_->GetObject().SetName(std::move(name));
    system_->GetTransform().SetLocalPose({}, {});
    system_->GetTransform().SetLocalScale(Vec3::One() * scale);
    ParticleSettings& settings = system_->Settings();
    settings.inWorld = true;
    baseRate = settings.rate;
    baseSize = settings.size * scale;  // in the world, particles don't grow with their object
    baseSpeed = settings.startSpeed;
    Set(0);
    system_->Play();
}

void Plume::Set(float rate, float size, float speed) const {
    if (!system_) return;
    const auto scale = [](Amount& amount, const Amount& base, float by) {
        amount.low = base.low * by;
        amount.high = base.high * by;
    };
    ParticleSettings& settings = system_->Settings();
    settings.emits = rate > 0;
    scale(settings.rate, baseRate, rate);
    scale(settings.size, baseSize, size);
    scale(settings.startSpeed, baseSpeed, speed);
}

}  // namespace game
