#pragma once

#include "engine/render/values.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Renderer;
}

namespace game {

class Wheel;

// Makes a tyre look squashed where it stands. It only tells the tread's material where that is.
class SoftTyreDeform final : public engine::Behaviour {
public:
    static void Attach(Wheel&);  // does nothing if details are low, or if the tyre's material can't show it

    void OnLateUpdate() override;

    static void Describe(engine::Type<SoftTyreDeform>&);

private:
    engine::Ref<Wheel> wheel_;
    engine::Ref<engine::Renderer> renderer_;
    engine::Values values_;
    int slot_ = -1;
    float amount_ = 0;  // 0 to 1
};

}  // namespace game
