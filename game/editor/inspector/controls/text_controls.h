#pragma once

#include <string>

#include "engine/ui/canvas/handlers.h"
#include "game/editor/inspector/controls/member_control.h"
#include "game/editor/inspector/row_options.h"

namespace game {
class AdvancedTextField;

// Each letter shows at once; the edit ends with Return, or when the field is left.
class StringInputControl final : public InspectorMemberControl {
public:
    engine::Ref<AdvancedTextField> inputField;
    bool submitOnFocusLoss = true;  // false: the text is dropped if the player leaves without Return

    void OnAwake() override;
    static void Describe(engine::Type<StringInputControl>&);

private:
    void UpdateDisplay() override;
    void OnCancelPendingInput() override;
    void OnTyped(const std::string&);
    void OnSubmitted(const std::string&) { CommitChanges(); }
    void OnEnded(const std::string&) { submitOnFocusLoss ? CommitChanges() : RevertValue(); }
    void OnSelected(const std::string&) { TellInUse(true); }
    void OnDeselected(const std::string&) { TellInUse(false); }

    bool mixed_ = false;  // before this edit the targets had different texts
};

// Shows only the member's name.
class LabelControl final : public InspectorMemberControl {
public:
    static void Describe(engine::Type<LabelControl>&);
};

// A value that is not edited here, beside a button that calls a method of one target.
class DisplayControl final : public InspectorMemberControl {
public:
    engine::Ref<canvas::Label> display, buttonText;
    engine::Ref<canvas::Button> button;
    engine::Ref<canvas::Image> buttonImage;

    void Configure(std::string_view buttonName, const DisplayOptions&);
    void SetMethod(IInspectable& target, std::string name);
    void RegisterOpenButtonSelection(IInspectable&, std::function<bool()> showsButton);

    void OnAwake() override;
    void OnEnable() override { DirtyControl(); }
    static void Describe(engine::Type<DisplayControl>&);

private:
    void UpdateDisplay() override;
    void OnTargetUnregistered(const engine::Ref<IInspectable>&) override;
    bool ShowsButton() const;
    void OnClick();

    std::string valueLabel_, methodName_;
    engine::Ref<IInspectable> methodTarget_;
    BoundCallbacks<bool()> openCloseCallbacks_;
};

// Shows a help text below its object while the object is pressed.
class ToolTipControl final : public engine::Behaviour, public canvas::PointerDownHandler, public canvas::PointerUpHandler {
public:
    static ToolTipControl& CreateToolTip(std::string messageKey, engine::SceneObject& parent);

    void ShowTooltip(const canvas::RectTransform& target);
    void HideTooltip() { tooltipInstance_->SetActive(false); }

    void OnPointerDown(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override { HideTooltip(); }
    static void Describe(engine::Type<ToolTipControl>&);

private:
    engine::Ref<engine::SceneObject> tooltipInstance_;
    std::string message_;
};

}  // namespace game
