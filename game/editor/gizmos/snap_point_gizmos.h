#pragma once

#include <array>
#include <vector>

#include "engine/core/colour.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Texture;
}

namespace game {

// Shows snap points as dots on the screen, until it is cleared.
class SnapPointGizmos final : public engine::Behaviour {
public:
    // Regular: of other objects; Selected: of the dragged object; Active: the one it snaps to. Drawn in this order
    enum class Style { Regular, Selected, Active };

    engine::Ref<engine::Texture> texture;
    engine::Colour color, selectedColor, activeColor;
    engine::Vec2 sizeLimits{0.01f, 0.03f};  // far and near, as shares of the smaller side of the screen
    float sizePow = 2;

    void Clear();
    void AddPoint(engine::Vec3 screenAndDepth, float sizeMultiplier, Style);
    float GetScreenSize(float distance) const;  // pixels

    void OnGui() override;

    static void Describe(engine::Type<SnapPointGizmos>&);

private:
    struct Dot {
        engine::Vec2 at;
        float size, multiplier;
    };
    std::array<std::vector<Dot>, 3> drawLists_;  // by style, the farthest first
};

}  // namespace game
