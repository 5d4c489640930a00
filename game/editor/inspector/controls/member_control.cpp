#include "game/editor/inspector/controls/member_control.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/member_util.h"
#include "game/editor/undo/undo_manager.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

void InspectorMemberControl::Bind(const engine::Member& member, const LanguageKey& name) {
    m_member = &member;
    SetName(std::string(member.Name()));
    Localize(m_nameText.Get(), name);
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
    if (CanBind(target)) m_valueChangeCallbacks.BindTarget(&target, std::move(callback));
}

void InspectorMemberControl::RegisterInUseCallback(IInspectable& target, std::function<void(bool)> callback) {
    if (CanBind(target)) m_inUseCallbacks.BindTarget(&target, std::move(callback));
}

void InspectorMemberControl::TellInUse(bool inUse) {
    const Targets before = std::exchange(m_toldInUse, inUse ? ActiveTargets() : Targets());
    for (const Ref<IInspectable>& target : inUse ? Targets(m_toldInUse) : before)
        for (const auto& callback : m_inUseCallbacks.FindCallbacksForTarget(target)) callback(inUse);
}

// Only its own edit goes with a hidden row: another one may be what hides it.
void InspectorMemberControl::OnTargetBecameInactive(const Ref<IInspectable>& target) {
    InspectorMemberUtil::RevertModificationsForTarget(target, m_member);
    if (!std::erase(m_toldInUse, target)) return;
    for (const auto& callback : m_inUseCallbacks.FindCallbacksForTarget(target)) callback(false);
}

void InspectorMemberControl::OnTargetUnregistered(const Ref<IInspectable>& target) {
    InspectorMemberUtil::RevertModificationsForTarget(target);
    m_valueChangeCallbacks.UnbindTarget(target);
    m_inUseCallbacks.UnbindTarget(target);
}

Value InspectorMemberControl::GetFirstValue() const {
    const auto first = std::ranges::find_if(ActiveTargets(), [](const Ref<IInspectable>& target) { return bool(target); });
    return first == ActiveTargets().end() ? Value() : m_member->Get(*first);
}

bool InspectorMemberControl::CompareValues() const {
    const Value first = GetFirstValue();
    return std::ranges::all_of(ActiveTargets(),
                               [&](const Ref<IInspectable>& target) { return !target || m_member->Same(target, first); });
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
        ValueSetArgs set{target, m_member, m_member->Get(target), {}};
        set.newValue = change(set.oldValue);
        if (!m_member->Change(target, set.newValue)) continue;
        InspectorMemberUtil::QueueApplyPropertyChanges(*target);
        InspectorApi::OnValueSetFromInspector.Raise(set);
        for (const auto& callback : m_valueChangeCallbacks.FindCallbacksForTarget(target)) callback();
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
    t.Field("m_nameText", &InspectorMemberControl::m_nameText);
}

}  // namespace VYRGames::RuntimeEditor::Inspector
