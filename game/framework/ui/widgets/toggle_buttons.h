#pragma once

#include <vector>

#include "game/framework/ui/input/navigation.h"
#include "game/framework/ui/widgets/button_extended.h"

// Buttons that stay on after a click.
namespace game {

// Shows one of two objects.
class ToggleButton final : public canvas::Button {
public:
    engine::Ref<engine::SceneObject> onGraphic, offGraphic;
    engine::WiredEvent<bool> onValueChanged;  // only raised by clicks

    bool IsOn() const { return isOn_; }
    void SetWithoutNotify(bool);

    void OnAwake() override;
    static void Describe(engine::Type<ToggleButton>&);

private:
    void Flip();

    bool isOn_ = false;
};

// Keeps at most one of its members on.
class ButtonToggleGroup final : public engine::Behaviour {
public:
    bool allowToggleOff = false;  // false: clicks on the button that is on do nothing

    void RegisterToggle(IToggleable&);  // unregister it before it is destroyed
    void UnregisterToggle(IToggleable&);
    void NotifyToggleOn(IToggleable&);  // throws if it isn't a member

    static void Describe(engine::Type<ButtonToggleGroup>&);

private:
    std::vector<IToggleable*> toggles_;
};

// The base of the two kinds below: they look highlighted while they are on.
class GroupedButton : public ButtonExtended, public IToggleable {
public:
    ButtonToggleGroup* ToggleGroup() const { return toggleGroup_.Get(); }
    void SetToggleGroup(ButtonToggleGroup*);

    void SetInteractable(bool now) override { interactable = now; }
    bool Selected() const override { return isOn_; }
    void Select() override;  // switches it on, and selects it in the event system
    void DeSelect() override;

    void OnAwake() override;
    void OnDestroy() override;
    void OnPointerDown(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override;
    void OnPointerExit(canvas::PointerEvent&) override;

    static void Describe(engine::Type<GroupedButton>&);

protected:
    virtual bool Toggles() const = 0;  // false: it works as a plain button
    void Show(State, bool instant) override;

    engine::Ref<ButtonToggleGroup> toggleGroup_;
    bool isOn_ = false;

private:
    bool down_ = false;
};

// A click turns it on or off, with or without a group.
class ButtonToggle : public GroupedButton {
public:
    void Toggle() { Toggle(!isOn_); }
    void Toggle(bool active);

    void OnPointerClick(canvas::PointerEvent&) override;
    void OnSubmit(canvas::EventData&) override;  // raises `clicked` twice

    static void Describe(engine::Type<ButtonToggle>&);

private:
    bool Toggles() const override { return true; }
};

// Stays on only as a member of a group.
class ToggleableSelectable : public GroupedButton {
public:
    void OnPointerClick(canvas::PointerEvent&) override;

    static void Describe(engine::Type<ToggleableSelectable>&);

private:
    bool Toggles() const override { return bool(toggleGroup_); }
};

}  // namespace game
