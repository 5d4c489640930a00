#include "game/editor/inspector/controls/inspector_control.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/member_util.h"
#include "game/editor/undo/undo_manager.h"
#include "game/framework/localization/localizer.h"
#include "game/framework/scene/scene_manager.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

InspectorControl& InspectorControl::Inspect(IInspectable& target, const std::function<bool(InspectorControl&)>& showsTheSame,
                                            const std::function<InspectorControl&()>& produce, SceneObject& parent,
                                            bool disallowMultiEdit) {
    const bool alone = disallowMultiEdit || RecordOf(target).InheritedMark<DisallowInspectMultipleObjectsAttribute>();
    const List<InspectorControl*> rows = parent.GetAll<InspectorControl>(Where::Below, Inactive::Include);
    const auto shared = std::ranges::find_if(
        rows, [&](InspectorControl* row) { return !alone && !row->m_disallowMultiEdit && showsTheSame(*row); });
    InspectorControl& control = shared != rows.end() ? **shared : produce();
    control.m_disallowMultiEdit = alone;
    control.RegisterTarget(target);
    return control;
}

void InspectorControl::Localize(canvas::Label* text, const LanguageKey& key) {
    static Localizer& localizer = *new Localizer;
    if (text && key.HasKey()) localizer.Set(*text, key);
}

bool InspectorControl::IsActiveTarget(const IInspectable* target) const {
    return std::ranges::count(m_activeTargets, target, &Ref<IInspectable>::Get);
}

bool InspectorControl::HasTarget(const Ref<IInspectable>& target) const {
    return std::ranges::count(m_activeTargets, target) || std::ranges::count(m_inactiveTargets, target);
}

void InspectorControl::RegisterTarget(IInspectable& target) {
    const Ref<IInspectable> kept = &target;
    if (HasTarget(kept)) return;
    if (m_condition.Holds(target)) ActivateTarget(target);
    else {
        m_inactiveTargets.push_back(kept);
        GetObject().SetActive(false);  // whatever the others say
    }
    m_activeListeners.push_back({kept, m_condition.Follow(target, [control = Ref(this), kept](bool holds) {
                                     if (control) control->SetTargetActive(kept, holds);
                                 })});
    OnTargetsModified.Raise();
}

void InspectorControl::UnregisterTarget(const Ref<IInspectable>& target) {
    if (!HasTarget(target)) return;
    DeactivateTarget(target);
    std::erase(m_inactiveTargets, target);
    std::erase_if(m_activeListeners, [&](const ActiveStateListener& listener) { return listener.target == target; });
    GetObject().SetActive(!m_activeTargets.empty());  // it may have been the one that hid the row
    OnTargetUnregistered(target);
    OnTargetsModified.Raise();
}

void InspectorControl::SetTargetActive(const Ref<IInspectable>& target, bool active) {
    if (!active) DeactivateTarget(target);
    else if (target) ActivateTarget(*target);
}

void InspectorControl::ActivateTarget(IInspectable& target) {
    if (IsActiveTarget(&target)) return;
    m_activeTargets.push_back(&target);
    std::erase(m_inactiveTargets, Ref(&target));
    GetObject().SetActive(true);
    OnTargetBecameActive(target);
    DirtyControl();  // once for a whole selection
    if (m_activeTargets.size() == 1) RequestUpdateDisplay();
}

void InspectorControl::DeactivateTarget(const Ref<IInspectable>& target) {
    if (!std::erase(m_activeTargets, target)) return;
    m_inactiveTargets.push_back(target);
    OnTargetBecameInactive(target);
    DirtyControl();
    GetObject().SetActive(!m_activeTargets.empty());
}

// A component can be destroyed alone, and then nobody says so.
void InspectorControl::DropDestroyedTargets() {
    const auto gone = [](const Ref<IInspectable>& target) { return !target; };
    if (std::ranges::none_of(m_activeTargets, gone)) return;
    for (const Ref<IInspectable>& target : Targets(m_activeTargets))
        if (!target) UnregisterTarget(target);
}

void InspectorControl::RequestUpdateDisplay() {
    if (IsDestroyed()) return;
    if (RuntimeEditorSceneManager::IsLoading()) return DirtyControl();
    DropDestroyedTargets();
    if (!m_activeTargets.empty()) UpdateDisplay();
}

void InspectorControl::OnStart() {
    UndoManager::OnUndoRedo.Add(this, &InspectorControl::DirtyControl);
    InspectorMemberUtil::OnModificationRecorded.Add(this, &InspectorControl::DirtyControlOnTargetValueChange);
    RequestUpdateDisplay();
}

void InspectorControl::DirtyControlOnTargetValueChange(const MemberEdit& edit) {
    if (!m_dirty && IsControlFor(*edit.member) && IsActiveTarget(edit.target.Get())) DirtyControl();
}

void InspectorControl::OnLateUpdate() {
    DropDestroyedTargets();
    if (std::exchange(m_dirty, false)) RequestUpdateDisplay();
}

void InspectorControl::Describe(Type<InspectorControl>& t) { t.Name("InspectorControl").Base<Behaviour>(); }

}  // namespace VYRGames::RuntimeEditor::Inspector
