#pragma once

#include <array>

#include "game/editor/inspector/controls/member_control.h"
#include "game/editor/inspector/member_values.h"

namespace game {

// A slider beside its number, which can be typed. A drag is one edit, and so is a typed number or a step by keys.
class NumberWidget final : public engine::Behaviour {
public:
    engine::Ref<canvas::Slider> slider;  // from 0 to 1, with a SliderDrag before it
    engine::Ref<canvas::InputField> input;

    engine::Event<float> onSlid;
    engine::Event<const std::string&> onTyped;
    engine::Event<bool> onHeld;
    engine::Event<> onFinished;

    void Show(float position, std::string text);  // doesn't overwrite what the player is typing

    void OnAwake() override;
    void OnDisable() override { Release(0); }
    static void Describe(engine::Type<NumberWidget>&);

private:
    void Grab(float);
    void Slide(float position);
    void Release(float);
    void NoteTyping(const std::string&) { typed_ = true; }
    void EndTyping(const std::string&);

    bool held_ = false, typed_ = false;
};

// A float or an int between two bounds.
class RangeControl : public InspectorMemberControl {
public:
    engine::Ref<NumberWidget> widget;
    engine::Ref<engine::SceneObject> sliderLabel;  // shown instead of the number
    engine::Ref<canvas::Image> sliderKnobImage;
    engine::Colour nonDefaultColor = engine::Colour::White();

    void Configure(float min, float max, const RangeOptions&);
    void Configure(const engine::Member& minMaxGetter, const RangeOptions&);  // throws unless it gives a Vec2

    void OnAwake() override;
    static void Describe(engine::Type<RangeControl>&);

protected:
    virtual float Snapped(float value) const { return value; }
    virtual std::string Text(float value) const { return range_.Format(value); }

    NumberRange range_;
    int interval_ = 1;

private:
    void UpdateDisplay() override;
    void SetFromFloat(float position);
    void OnValueTyped(const std::string&);

    const engine::Member* minMaxGetter_ = nullptr;
    engine::ui::Ease easing_ = engine::ui::Ease::Linear;
    std::optional<float> defaultValue_;  // none: the knob doesn't change its colour at the default value
};

// Whole seconds, in steps, shown with their minutes.
class TimeControl final : public RangeControl {
public:
    static void Describe(engine::Type<TimeControl>&);

private:
    float Snapped(float value) const override;
    std::string Text(float value) const override;
};

// Edits a Vec2. When one axis is moved, each target keeps its value for the other.
class Vector2RangeControl final : public InspectorMemberControl {
public:
    engine::Ref<NumberWidget> widgetX, widgetY;
    NumberRange range;

    void OnAwake() override;
    static void Describe(engine::Type<Vector2RangeControl>&);

private:
    void UpdateDisplay() override;
    void Wire(NumberWidget&, float engine::Vec2::* axis);
    void SetAxis(float engine::Vec2::* axis, float value);
};

class Vector3Control final : public InspectorMemberControl {
public:
    engine::Ref<canvas::InputField> vectorX, vectorY, vectorZ;

    void OnAwake() override;
    static void Describe(engine::Type<Vector3Control>&);

private:
    void UpdateDisplay() override;
    void Wire(canvas::InputField&, float engine::Vec3::* axis);
    void OnEndEdit(const std::string&) { CommitChanges(); }
};

}  // namespace game
