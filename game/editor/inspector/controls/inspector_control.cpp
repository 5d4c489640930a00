#include "game/editor/inspector/controls/inspector_control.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/member_util.h"
#include "game/editor/undo/undo_manager.h"
#include "game/framework/localization/localizer.h"
#include "game/framework/scene/scene_manager.h"

using namespace engine;

namespace game {

InspectorControl& InspectorControl::Inspect(IInspectable& target, const std::function<bool(InspectorControl&)>& showsTheSame,
                                            const std::function<InspectorControl&()>& produce, SceneObject& parent,
                                            bool disallowMultiEdit) {
    const bool alone = disallowMultiEdit || RecordOf(target).InheritedMark<DisallowInspectMultipleObjectsAttribute>();
    const List<InspectorControl*> rows = parent.GetAll<InspectorControl>(Where::Below, Inactive::Include);
    const auto shared = std::ranges::find_if(
        rows, [&](InspectorControl* row) { return !alone && !row->disallowMultiEdit_ && showsTheSame(*row); });
    InspectorControl& control = shared != rows.end() ? **shared : produce();
    control.disallowMultiEdit_ = alone;
    control.RegisterTarget(target);
    return control;
}

void InspectorControl::Localize(canvas::Label* text, const LanguageKey& key) {
    static Localizer& localizer = *new Localizer;
    if (text && key.HasKey()) localizer.Set(*text, key);
}

bool InspectorControl::IsActiveTarget(const IInspectable* target) const {
    return std::ranges::count(activeTargets_, target, &Ref<IInspectable>::Get);
}

bool InspectorControl::HasTarget(const Ref<IInspectable>& target) const {
    return std::ranges::count(activeTargets_, target) || std::ranges::count(inactiveTargets_, target);
}

void InspectorControl::RegisterTarget(IInspectable& target) {
    const Ref<IInspectable> kept = &target;
    if (HasTarget(kept)) return;
    if (condition_.Holds(target)) ActivateTarget(target);
    else {
        inactiveTargets_.push_back(kept);
        GetObject().SetActive(false);  // hidden even if other targets are active
    }
    activeListeners_.push_back({kept, condition_.Follow(target, [control = Ref(this), kept](bool holds) {
                                    if (control) control->SetTargetActive(kept, holds);
                                })});
    onTargetsModified.Raise();
}

void InspectorControl::UnregisterTarget(const Ref<IInspectable>& target) {
    if (!HasTarget(target)) return;
    DeactivateTarget(target);
    std::erase(inactiveTargets_, target);
    std::erase_if(activeListeners_, [&](const ActiveStateListener& listener) { return listener.target == target; });
    GetObject().SetActive(!activeTargets_.empty());  // the row may have been hidden only because of the target that has gone
    OnTargetUnregistered(target);
    onTargetsModified.Raise();
}

void InspectorControl::SetTargetActive(const Ref<IInspectable>& target, bool active) {
    if (!active) DeactivateTarget(target);
    else if (target) ActivateTarget(*target);
}

void InspectorControl::ActivateTarget(IInspectable& target) {
    if (IsActiveTarget(&target)) return;
    activeTargets_.push_back(&target);
    std::erase(inactiveTargets_, Ref(&target));
    GetObject().SetActive(true);
    OnTargetBecameActive(target);
    DirtyControl();  // a whole selection causes one update only
    if (activeTargets_.size() == 1) RequestUpdateDisplay();
}

void InspectorControl::DeactivateTarget(const Ref<IInspectable>& target) {
    if (!std::erase(activeTargets_, target)) return;
    inactiveTargets_.push_back(target);
    OnTargetBecameInactive(target);
    DirtyControl();
    GetObject().SetActive(!activeTargets_.empty());
}

// Components can be destroyed on their own, and there is no event for that.
void InspectorControl::DropDestroyedTargets() {
    const auto gone = [](const Ref<IInspectable>& target) { return !target; };
    if (std::ranges::none_of(activeTargets_, gone)) return;
    for (const Ref<IInspectable>& target : Targets(activeTargets_))
        if (!target) UnregisterTarget(target);
}

void InspectorControl::RequestUpdateDisplay() {
    if (IsDestroyed()) return;
    if (RuntimeEditorSceneManager::IsLoading()) return DirtyControl();
    DropDestroyedTargets();
    if (!activeTargets_.empty()) UpdateDisplay();
}

void InspectorControl::OnStart() {
    UndoManager::OnUndoRedo.Add(this, &InspectorControl::DirtyControl);
    InspectorMemberUtil::OnModificationRecorded.Add(this, &InspectorControl::DirtyControlOnTargetValueChange);
    RequestUpdateDisplay();
}

void InspectorControl::DirtyControlOnTargetValueChange(const MemberEdit& edit) {
    if (!dirty_ && IsControlFor(*edit.member) && IsActiveTarget(edit.target.Get())) DirtyControl();
}

void InspectorControl::OnLateUpdate() {
    DropDestroyedTargets();
    if (std::exchange(dirty_, false)) RequestUpdateDisplay();
}

void InspectorControl::Describe(Type<InspectorControl>& t) { t.Name("InspectorControl").Base<Behaviour>(); }

}  // namespace game
