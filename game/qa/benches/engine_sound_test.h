#pragma once

#include "engine/scene/behaviour.h"

namespace game {

class EngineSynthesizer;

// Two sliders for an EngineSynthesizer: how fast it turns, and how hard it pulls.
class EngineSoundTest final : public engine::Behaviour {
public:
    void OnStart() override;
    void OnGui() override;
    static void Describe(engine::Type<EngineSoundTest>&);

private:
    engine::Ref<EngineSynthesizer> synthesizer_;
};

}  // namespace game
