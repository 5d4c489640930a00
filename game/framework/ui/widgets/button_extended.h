#pragma once

#include "engine/core/task.h"
#include "engine/ui/canvas/controls.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// An event that gives the pointer to code, and calls what a template has wired without it.
class PointerHook : public engine::Wiring, public engine::Event<canvas::PointerEvent&> {
public:
    void Raise(canvas::PointerEvent& event) const {
        if (HasWired()) Run({});
        Event::Raise(event);
    }
};

// The button of the game's canvases, and the base of most widgets.
class ButtonExtended : public canvas::Button {
public:
    bool repeatable = false;  // clicks with the press, and faster and faster while it is held
    bool highlightRequiresPointerDown = false;
    engine::WiredEvent<float> onValueChanged;  // raised even if the value stays the same
    PointerHook onPointerDown, onPointerUp, onPointerEnter, onPointerExit;

    float Value() const { return value_; }  // 1 while it is pressed, else 0
    void SetValue(float);
    canvas::Label* Text() const;  // the first below it; nullptr: none
    canvas::RectTransform& Rectangle() const { return *Get<canvas::RectTransform>(); }

    void StartRepeater();
    void StopRepeater() { repeater_.Stop(); }

    Selectable* Find(canvas::Direction) override;
    void OnPointerDown(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override;
    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;
    void OnPointerClick(canvas::PointerEvent&) override;
    void OnDisable() override;

    static void Describe(engine::Type<ButtonExtended>&);

protected:
    void Show(State, bool instant) override;
    State Unhighlighted(State) const;  // Normal instead of Highlighted, if it may only look highlighted after a press
    bool IsUnder(const canvas::PointerEvent&) const;

private:
    engine::Task<> Repeat();

    engine::Routine repeater_;
    float value_ = 0;
    bool wasPressed_ = false;
};

// Where a move from a control leads, by its navigation settings; nullptr: nowhere.
canvas::Selectable* FindUnblocked(canvas::Selectable& from, canvas::Direction);

}  // namespace game

template <> struct engine::detail::Seen<game::PointerHook> {
    using Type = Wiring;
};
