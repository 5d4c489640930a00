#pragma once

#include <string>

#include "engine/scene/wired_event.h"
#include "game/editor/inspector/controls/member_control.h"

namespace engine::ui::canvas {
class Dropdown;
}

// Rows in which each change is an edit of its own.
namespace game {

class ToggleControl final : public InspectorMemberControl {
public:
    engine::Ref<canvas::Toggle> toggle;
    engine::Ref<canvas::Label> conditionText;
    engine::Ref<engine::SceneObject> enabledObject;
    engine::WiredEvent<bool> onToggleChange;      // the condition has changed
    engine::WiredEvent<bool> fulfilledCondition;  // raised after every change by the player

    // A toggle that works only if the level has enough of something. Its text is given how many there are, and `maxAmount`.
    static ToggleControl& CreateToggleConditionProperty(const AssetKey&, LanguageKey conditionText, int maxAmount,
                                                        const engine::Member&, const LanguageKey& name,
                                                        engine::Transform& parent);
    void RegisterActionConditionCallback(IInspectable&, std::function<void()>);
    void RegisterIntConditionCallback(IInspectable&, std::function<int()> amount);
    void OnConditionChanged(bool met);  // templates wire their events to this

    void SetGroup(std::string id) { groupId_ = std::move(id); }  // only one toggle of a group is on at a time

    void OnAwake() override;
    void OnEnable() override;
    static void Describe(engine::Type<ToggleControl>&);

private:
    void UpdateDisplay() override;
    void OnTargetUnregistered(const engine::Ref<IInspectable>&) override;
    void OnToggled(bool on);
    void Turn(bool on);
    bool HasCondition() const;
    int CurrentAmount() const;

    LanguageKey conditionText_;
    int maxAmount_ = 0;
    BoundCallbacks<void()> conditionCallbacks_;
    BoundCallbacks<int()> conditionAmountCallback_;
    std::string groupId_;
};

// Colours a label by the state of a toggle.
class ToggleLabelColor final : public engine::Behaviour {
public:
    engine::Ref<canvas::Toggle> toggle;  // none: the nearest toggle above this object
    engine::Ref<canvas::Label> label;
    engine::Colour offColor = engine::Colour::White(), onColor = engine::Colour::Black();

    void OnLateUpdate() override;  // checked in each frame, since toggles may be set without an event
    static void Describe(engine::Type<ToggleLabelColor>&);
};

// Chooses one value from a list.
class DropdownPresetControl : public InspectorMemberControl {
public:
    engine::Ref<canvas::Dropdown> dropdown;

    void SetOptions(std::vector<engine::Value> values, const std::vector<std::string>& texts);
    static std::string FormatKeys(std::string_view key);  // "MaxSpeed" gives "Max Speed"
    static std::string TextOf(std::string_view key);      // the same in the player's language

    void OnAwake() override;
    static void Describe(engine::Type<DropdownPresetControl>&);

protected:
    void UpdateDisplay() override;
    virtual engine::Value ValueOf(int chosen) const { return options_.at(chosen); }

    std::vector<engine::Value> options_;

private:
    void OnChosen(int chosen);
};

// Chooses a value of the member's enumeration, or for flags, any number of values.
class EnumControl final : public DropdownPresetControl {
public:
    static void Describe(engine::Type<EnumControl>&);

private:
    void InitFromMemberAttributes(const engine::Member&) override;
    void UpdateDisplay() override;
    engine::Value ValueOf(int chosen) const override;
};

}  // namespace game
