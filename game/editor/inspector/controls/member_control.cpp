#include "game/editor/inspector/controls/member_control.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/member_util.h"
#include "game/editor/undo/undo_manager.h"

using namespace engine;

namespace game {

void InspectorMemberControl::Bind(const engine::Member& member, const LanguageKey& name) {
    member_ = &member;
    SetName(std::string(member.Name()));
    Localize(nameText.Get(), name);
    InitFromMemberAttributes(member);
}

void InspectorMemberControl::OnStart() {
    InspectorControl::OnStart();
    UndoManager::OnBeforeUndoRedo.Add(this, &InspectorMemberControl::OnCancelPendingInput);
}

bool InspectorMemberControl::CanBind(IInspectable& target) const {
    if (!HasTarget(&target)) Log::Error("Cannot register callback; target is not registered to this control.");
    return HasTarget(&target);
}

void InspectorMemberControl::RegisterValueChangeCallback(IInspectable& target, std::function<void()> callback) {
    if (CanBind(target)) valueChangeCallbacks_.BindTarget(&target, std::move(callback));
}

void InspectorMemberControl::RegisterInUseCallback(IInspectable& target, std::function<void(bool)> callback) {
    if (CanBind(target)) inUseCallbacks_.BindTarget(&target, std::move(callback));
}

void InspectorMemberControl::TellInUse(bool inUse) {
    const Targets before = std::exchange(toldInUse_, inUse ? ActiveTargets() : Targets());
    for (const Ref<IInspectable>& target : inUse ? Targets(toldInUse_) : before)
        for (const auto& callback : inUseCallbacks_.FindCallbacksForTarget(target)) callback(inUse);
}

// When a target is hidden, only the edit of this member is dropped: another member's edit may be what has hidden it.
void InspectorMemberControl::OnTargetBecameInactive(const Ref<IInspectable>& target) {
    InspectorMemberUtil::RevertModificationsForTarget(target, member_);
    if (!std::erase(toldInUse_, target)) return;
    for (const auto& callback : inUseCallbacks_.FindCallbacksForTarget(target)) callback(false);
}

void InspectorMemberControl::OnTargetUnregistered(const Ref<IInspectable>& target) {
    InspectorMemberUtil::RevertModificationsForTarget(target);
    valueChangeCallbacks_.UnbindTarget(target);
    inUseCallbacks_.UnbindTarget(target);
}

Value InspectorMemberControl::GetFirstValue() const {
    const auto first = std::ranges::find_if(ActiveTargets(), [](const Ref<IInspectable>& target) { return bool(target); });
    return first == ActiveTargets().end() ? Value() : member_->Get(*first);
}

bool InspectorMemberControl::CompareValues() const {
    const Value first = GetFirstValue();
    return std::ranges::all_of(ActiveTargets(),
                               [&](const Ref<IInspectable>& target) { return !target || member_->Same(target, first); });
}

void InspectorMemberControl::SetValue(const Value& value) {
    ChangeValues([&](const Value&) { return value; });
}

void InspectorMemberControl::ChangeValues(const std::function<Value(const Value&)>& change) {
    const List<Ref<IInspectable>> targets(ActiveTargets().begin(), ActiveTargets().end());
    const InspectorMemberUtil::MonitorChangesBlock block(targets);
    DirtyControl();
    for (const Ref<IInspectable>& target : targets) {
        if (!target) continue;
        ValueSetArgs set{target, member_, member_->Get(target), {}};
        set.newValue = change(set.oldValue);
        if (!member_->Change(target, set.newValue)) continue;
        InspectorMemberUtil::QueueApplyPropertyChanges(*target);
        InspectorApi::OnValueSetFromInspector.Raise(set);
        for (const auto& callback : valueChangeCallbacks_.FindCallbacksForTarget(target)) callback();
    }
}

void InspectorMemberControl::CommitChanges() {
    DirtyControl();
    InspectorMemberUtil::CommitActiveModifications();
}

void InspectorMemberControl::RevertValue() {
    for (const Ref<IInspectable>& target : Targets(ActiveTargets()))
        InspectorMemberUtil::RevertModificationsForTarget(target);
    DirtyControl();
}

void InspectorMemberControl::Describe(Type<InspectorMemberControl>& t) {
    t.Name("InspectorMemberControl").Base<InspectorControl>();
    t.Field("m_nameText", &InspectorMemberControl::nameText);
}

}  // namespace game
