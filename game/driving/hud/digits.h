#pragma once

#include <string>
#include <string_view>

#include "engine/scene/behaviour.h"
#include "engine/scene/mesh.h"

namespace game {

// A time as a mesh of digits, for the material UI/hud/digits. It knows 0 to 9, '-', ':' and '.'; all else is a gap.
class UVTimerText final : public engine::Behaviour {
public:
    enum class UVTimerTextAlignment { Left = 0, Center = 1, Right = 2 };

    const std::string& Text() const { return text; }
    void SetText(std::string_view);
    float Size() const { return size; }  // percent
    void SetSize(float);
    UVTimerTextAlignment Alignment() const { return alignment; }
    void SetAlignment(UVTimerTextAlignment);
    void Hide(bool);

    void OnAwake() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UVTimerText>&);

private:
    void LayOut();  // uploads only what has changed

    std::string text;
    float size = 10, spacing = 1;
    UVTimerTextAlignment alignment = UVTimerTextAlignment::Left;
    engine::Ref<engine::Mesh> mesh;
};

void Describe(engine::Type<UVTimerText::UVTimerTextAlignment>&);

}  // namespace game
