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

    const std::string& Text() const { return text_; }
    void SetText(std::string_view);
    float Size() const { return size_; }  // percent
    void SetSize(float);
    UVTimerTextAlignment Alignment() const { return alignment_; }
    void SetAlignment(UVTimerTextAlignment);
    void Hide(bool);

    void OnAwake() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UVTimerText>&);

private:
    void LayOut();  // uploads only what has changed

    std::string text_;
    float size_ = 10, spacing_ = 1;
    UVTimerTextAlignment alignment_ = UVTimerTextAlignment::Left;
    engine::Ref<engine::Mesh> mesh_;
};

void Describe(engine::Type<UVTimerText::UVTimerTextAlignment>&);

}  // namespace game
