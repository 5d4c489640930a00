#include "game/editor/inspector/base_inspectable_data.h"

#include <fmt/format.h>
#include <set>
#include <vector>

#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/render/camera.h"
#include "engine/types/type.h"
#include "game/editor/inspector/global_properties.h"
#include "game/editor/inspector/inspector_api.h"
#include "game/editor/inspector/inspector_helper.h"
#include "game/editor/placement/prop_drag_activator.h"
#include "game/editor/play_mode.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/scene/scene_manager.h"

using namespace engine;

namespace game {

using Reason = BaseInspectableData::ApplyChangeReason;

// components whose enabling waits until the level is loaded, in their order
static std::vector<Ref<BaseInspectableData>> deferredOnEnableCalls;
static std::set<Ref<BaseInspectableData>> gizmoInstances;

void BaseInspectableData::Apply(ApplyChangeReason reason) {
    const ApplyChangeReason outer = std::exchange(changeReason_, reason);
    try {
        ApplyPropertyChanges();
    } catch (const std::exception& failure) {
        changeReason_ = outer;
        Log::Warning(fmt::format("[LEVELEDITOR] Failed to apply property changes in {} of type {}. ({})", Name(),
                                 RecordOf(*this).Name(), failure.what()),
                     this);
        throw;
    }
    changeReason_ = outer;
}

bool BaseInspectableData::IsLoadInProgress() {
    return SerializationHelper::IsLoading() || RuntimeEditorSceneManager::IsLoading();
}

bool BaseInspectableData::IsPlacingProp() { return PropDragActivator::IsActivatingPropViaPlayerInput(); }
bool BaseInspectableData::IsEditing() {
    return RuntimeSceneEditor::IsRunning() && !RuntimeEditorPlayMode::IsPlayModeActive();
}

// If one component fails, the others still get their turn.
static Task<> ApplyAfterLoad() {
    do co_await At(Stage::Layout);
    while (BaseInspectableData::IsLoadInProgress());

    for (const Ref<BaseInspectableData>& data : std::exchange(deferredOnEnableCalls, {})) {
        try {
            if (data) data->Apply(Reason::Enabled);
        } catch (...) {
            Log::Exception(std::current_exception(), data.Get());
        }
    }
}

static Task<> ApplyAfterFrame(Ref<BaseInspectableData> data) {
    co_await At(Stage::Layout);
    if (data) data->Apply(Reason::Enabled);
}

void BaseInspectableData::OnEnable() {
    GlobalProperties::Register(*this, GlobalSettingsTag());
    if (IsLoadInProgress()) {
        deferredOnEnableCalls.push_back(this);
        if (deferredOnEnableCalls.size() == 1) ApplyAfterLoad().Forget();
    } else if (IsPlacingProp()) ApplyAfterFrame(this).Forget();
    else Apply(Reason::Enabled);
    OnEnableStateChanged(true);
}

void BaseInspectableData::OnDisable() {
    GlobalProperties::Unregister(*this, GlobalSettingsTag());
    std::erase(deferredOnEnableCalls, Ref(this));
    OnEnableStateChanged(false);
}

void BaseInspectableData::OnDestroy() {
    UnregisterGizmo();
    End();
}

bool BaseInspectableData::IsChanging(std::string_view memberName) const {
    const Member* const member = InspectorHelper::GetMember(RecordOf(*this), memberName);
    return member && (InspectorApi::MemberDirty(*this, *member) || SerializationHelper::WasMemberLoaded(*this, *member));
}

void BaseInspectableData::CopyProperties(const BaseInspectableData& source) {
    for (const Member* member : InspectorHelper::SavedMembers(RecordOf(*this))) member->Copy(&source, this);
}

void BaseInspectableData::DirtyInspector() const { InspectorApi::DirtyControlsForTarget(*this); }

void BaseInspectableData::DirtyInspectorForMembers(std::initializer_list<std::string_view> names) const {
    InspectorApi::DirtyControlsForMembers(*this, names);
}

void BaseInspectableData::RegisterGizmo() {
    static const Subscription afterCameras = Camera::afterDraw.Add(&DrawGizmos);
    gizmoInstances.insert(this);
}

void BaseInspectableData::UnregisterGizmo() { gizmoInstances.erase(this); }

void BaseInspectableData::DrawGizmos(Camera& camera) {
    if (disableGizmos || camera.Target() || !IsEditing()) return;
    for (const Ref<BaseInspectableData>& data : gizmoInstances)
        if (data && data->ActiveAndEnabled()) data->OnDrawGizmo();
}

void BaseInspectableData::Describe(Type<BaseInspectableData>& t) {
    t.Name("BaseInspectableData").Base<Behaviour>();
    t.Method("ApplyPropertyChanges", [](BaseInspectableData& data) { data.Apply(Reason::Inspector); });
}

}  // namespace game
