#pragma once

#include "engine/core/curve.h"
#include "engine/scene/behaviour.h"

namespace game {

// A curve from horsepower to a factor for wheelies. No force reads that factor, so changing the curve changes nothing. What
// lifts the nose is the engine's pull (`Drivetrain maxPower`) and, in the air, `CarDynamics airReaction`.
// The settings made last hold, and stay through all scenes.
class WheelieForcesSettings final : public engine::Behaviour {
public:
    engine::Curve horsepowerModifierCurve;

    static WheelieForcesSettings* Instance() { return instance_.Get(); }  // nullptr: no scene has brought one
    float GetModifierForHorsepower(int horsepower) const { return horsepowerModifierCurve.At(float(horsepower)); }

    void OnAwake() override;

    static void Describe(engine::Type<WheelieForcesSettings>&);

private:
    static inline engine::Ref<WheelieForcesSettings> instance_;
};

}  // namespace game
