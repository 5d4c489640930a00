#pragma once

#include "engine/core/random.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioSource;
class Light;
class ParticleSystem;
}  // namespace engine

namespace game {

// The man at the bench. He welds in bursts, straightens up to look at it, and bends down again.
class UIGarageAnimation final : public engine::Behaviour {
public:
    void OnEnable() override { StartRoutine(Work()); }
    static void Describe(engine::Type<UIGarageAnimation>&);

private:
    engine::Task<> Work();
    engine::Task<> Welding();
    engine::Task<> Tilt(engine::Ref<engine::Transform> joint, float toDegrees, float seconds);
    void ShowArc(bool welding, bool weldBlue) const;

    engine::Ref<engine::Transform> man_, helmet_;  // the part that bends at the hips; the visor that folds up
    engine::Ref<engine::ParticleSystem> spark_;
    engine::Ref<engine::SceneObject> flare_;
    engine::Ref<engine::Light> light_;
    engine::Ref<engine::AudioSource> weldingSource_;
    engine::Random dice_{7};  // has numbers of its own, so that nobody else's random numbers change
};

}  // namespace game
