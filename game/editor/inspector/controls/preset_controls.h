#pragma once

#include "game/editor/inspector/controls/popup_control.h"
#include "game/editor/inspector/presets/preset_display.h"

namespace game {

// A row for a text member that holds the key of an option.
class InspectorMemberPopupControl : public PopupControl {
public:
    engine::Ref<canvas::Label> itemName;

    InspectorMemberPopupControl();

    void SetTabs(PresetTabs);  // throws ArgumentError unless the member is a text

    void OnDestroy() override { picture_.Clear(); }
    static void Describe(engine::Type<InspectorMemberPopupControl>&);

protected:
    const PresetPropertyOptions& Options() const { return *tabs_.front(); }
    void InitFromMemberAttributes(const engine::Member&) override;
    void UpdateDisplay() override;
    virtual const IPresetOption* GetDisplayItem(std::string_view key) const;  // an unknown key gives the first option

private:
    void Prepare(InspectorPopup&) override;
    const IPresetOption* OptionOf(const PresetSelection&) const;
    void Pick(const std::string& key) { SetValue(key); }

    PresetTabs tabs_;
    PresetPicture picture_;
};
using TabbedInspectorMemberPopupControl = InspectorMemberPopupControl;

// The options are templates that hold values for the other saved members of the class. When one of these is changed by hand,
// the style becomes a custom one. Both changes belong to the edit that caused them.
class StylePopupControl final : public InspectorMemberPopupControl {
public:
    static constexpr std::string_view kCustomStyleKey = "$custom";

    bool IsStyledMember(const engine::Member&) const;

    void OnAwake() override;
    static void Describe(engine::Type<StylePopupControl>&);

private:
    void UpdateDisplay() override;
    const IPresetOption* GetDisplayItem(std::string_view key) const override { return Options().TryFind(key); }
    void OnValueSet(const ValueSetArgs&);
    void CopyStyle(IInspectable&) const;
};

}  // namespace game
