#include "game/editor/inspector/controls/preset_controls.h"

#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/controls/preset_popup.h"
#include "game/editor/inspector/presets/asset_options.h"

using namespace engine;

namespace game {

InspectorMemberPopupControl::InspectorMemberPopupControl()
    : picture_("[InspectorMemberPopupControl] preview sprite", ShowerFor(previewImage)) {}

void InspectorMemberPopupControl::SetTabs(PresetTabs tabs) {
    if (&Member().Type() != &RecordOf<std::string>())
        throw ArgumentError("InspectorMemberPopupControl must target a member of type String.", "member");
    tabs_ = std::move(tabs);
    for (const auto& tab : tabs_) tab->onDataChanged.Add(this, &InspectorControl::DirtyControl);
}

void InspectorMemberPopupControl::InitFromMemberAttributes(const engine::Member& member) {
    InspectorControl::InitFromMemberAttributes(member);
    if (const auto* mark = member.Mark<PopupControlOptionsAttribute>())
        itemName->GetObject().SetActive(!mark->hideItemNames);
}

const IPresetOption* InspectorMemberPopupControl::GetDisplayItem(std::string_view key) const {
    return Options().Count() > 0 ? &Options()[key] : nullptr;
}

const IPresetOption* InspectorMemberPopupControl::OptionOf(const PresetSelection& selection) const {
    return selection.index == 0 ? GetDisplayItem(selection.key) : selection.tab->TryFind(selection.key);
}

void InspectorMemberPopupControl::UpdateDisplay() {
    if (!ShowWhetherEqual()) return Localize(itemName.Get(), LanguageKey::Raw("-"));
    const PresetSelection selection = ResolveSelectionTab(tabs_, GetFirstValue().Text());
    const IPresetOption* const option = OptionOf(selection);
    Localize(itemName.Get(), option ? option->DisplayName() : LanguageKey::Raw(""));
    picture_.ShowSelection(selection, option);
    previewImage->GetObject().SetActive(picture_.Asked());  // without one, the name takes its room
    if (Popup()) static_cast<PresetOptionPopup*>(Popup())->SetSelectedItem(option);
}

void InspectorMemberPopupControl::Prepare(InspectorPopup& popup) {
    auto& picker = dynamic_cast<PresetOptionPopup&>(popup);
    const PresetSelection selection = ResolveSelectionTab(tabs_, GetFirstValue().Text());
    picker.onSelection.Add(this, &InspectorMemberPopupControl::Pick);
    picker.onPostSelection.Add(this, &InspectorControl::DirtyControl);
    picker.SetSelectedItem(OptionOf(selection), true);
    picker.SetupTabs(tabs_, selection.index);
}

// ---- Styles

void StylePopupControl::OnAwake() {
    PopupControl::OnAwake();
    InspectorApi::OnValueSetFromInspector.Add(this, &StylePopupControl::OnValueSet);
}

bool StylePopupControl::IsStyledMember(const engine::Member& member) const {
    return &member != &Member() && &member.Owner() == &Member().Owner() && member.Mark<Saveable>();
}

void StylePopupControl::UpdateDisplay() {
    InspectorMemberPopupControl::UpdateDisplay();
    if (CompareValues() && !GetDisplayItem(GetFirstValue().Text()))
        Localize(itemName.Get(), LanguageKey("preset_option_custom", "Custom"));
}

void StylePopupControl::OnValueSet(const ValueSetArgs& set) {
    if (!IsActiveTarget(set.target.Get())) return;
    if (IsControlFor(*set.member)) CopyStyle(*set.target);
    else if (IsStyledMember(*set.member)) Member().Set(set.target, kCustomStyleKey);
}

void StylePopupControl::CopyStyle(IInspectable& target) const {
    const auto* const style = static_cast<const GameObjectPropertyOptions&>(Options()).TryFind(Member().Get(target).Text());
    ResourceOwner meanwhile;
    const SceneObject* const original = style ? style->data.LoadPrefab(meanwhile, {}) : nullptr;
    const Component* const values = original ? original->Get(RecordOf(target)) : nullptr;
    if (!values) return;
    for (const engine::Member& member : Member().Owner().Members())
        if (IsStyledMember(member)) member.Copy(values, target);
}

void InspectorMemberPopupControl::Describe(Type<InspectorMemberPopupControl>& t) {
    t.Name("InspectorMemberPopupControl").Base<PopupControl>();
    t.Field("m_itemName", &InspectorMemberPopupControl::itemName);
}

void StylePopupControl::Describe(Type<StylePopupControl>& t) {
    t.Name("StylePopupControl").Base<InspectorMemberPopupControl>();
}

}  // namespace game
