#pragma once

#include "game/framework/ui/widgets/button_extended.h"

namespace game {

// Its target graphic grows under a pointer, and half as much while it is pressed.
class ButtonSelectGrow : public ButtonExtended {
public:
    float scaleFactor = 1;
    float growTime = 0.3f;  // game seconds

    void Grow(engine::Vec3 scale, float seconds, bool instant);

    void OnAwake() override;
    void OnEnable() override;
    void OnPointerExit(canvas::PointerEvent&) override;

    static void Describe(engine::Type<ButtonSelectGrow>&);

protected:
    void Show(State, bool instant) override;

private:
    void TakeInitialScale();

    engine::Vec3 initialScale_ = engine::Vec3::One();
    engine::Task<> growing_;
};

// Keeps its look for a while after a click.
class ButtonFlash final : public ButtonSelectGrow {
public:
    float resetTime = 0.5f;  // real seconds

    void SimulatePress();  // only makes it look pressed

    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;
    void OnPointerClick(canvas::PointerEvent&) override;

    static void Describe(engine::Type<ButtonFlash>&);

private:
    void Show(State, bool instant) override;
    engine::Task<> Flash();

    bool inside_ = false;
    engine::Task<> simulation_;
};

// Clicks when a finger or a held mouse button slides onto it: one can swipe across a row of them.
class ButtonSwipe final : public ButtonSelectGrow {
public:
    void OnPointerDown(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override;
    void OnPointerEnter(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;

    static void Describe(engine::Type<ButtonSwipe>&);

private:
    bool initiatedClick_ = false;  // true: the press began on this button
};

// Gives an image the look of a growing button, whenever code asks for it.
class FauxHighlight final : public engine::Behaviour {
public:
    engine::Ref<canvas::Image> targetGraphic;
    canvas::StateColours colors;
    float scaleFactor = 1, growTime = 0.3f;

    bool Interactable() const { return interactable_; }
    void SetInteractable(bool);
    void Select() { SetSelected(true); }
    void Deselect() { SetSelected(false); }

    void OnAwake() override;
    void OnEnable() override;

    static void Describe(engine::Type<FauxHighlight>&);

private:
    void SetSelected(bool);
    void RefreshColour(bool instant);

    bool interactable_ = false, selected_ = false;
    engine::Vec3 initialScale_ = engine::Vec3::One();
    engine::Routine grow_;
};

}  // namespace game
