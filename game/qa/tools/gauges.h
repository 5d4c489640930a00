#pragma once

#include <string>

#include "engine/scene/behaviour.h"

namespace game {

// The frames a second, in a corner of the screen.
class FpsDisplay final : public engine::Behaviour {
public:
    float updateInterval = 0.5f;  // seconds

    void OnUpdate() override;
    void OnGui() override;
    static void Describe(engine::Type<FpsDisplay>&);

private:
    float accum_ = 0, timeleft_ = 0;
    int frames_ = 0;
    std::string text_;
};

}  // namespace game
