#include "game/editor/inspector/entity_sections.h"

#include "engine/core/lifecycle.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/gamemode_layer_filter.h"
#include "game/editor/inspector/inspector_api.h"
#include "game/editor/play_mode.h"

using namespace engine;

namespace game {
namespace {

void Bind(EntityRef entity) {
    if (!entity) return;
    if (entity->EntityCanBeRenamed()) entity->GetObject().GetOrAdd<ObjectNameInspectorControl>();
    const auto* const editable = dynamic_cast<const RuntimeEditableEntity*>(entity.Get());
    if (editable && editable->IsEntityGroup()) entity->GetObject().GetOrAdd<GroupInspectorControl>();
}

void OnEntityRenamed(EntityRef entity) {
    if (auto* name = entity ? entity->Get<ObjectNameInspectorControl>() : nullptr) name->FollowObjectName();
}

void OnCommitChanges(std::span<const MemberEdit> edits) {
    for (const MemberEdit& edit : edits)
        if (auto* const row = dynamic_cast<ObjectNameInspectorControl*>(edit.target.Get())) {
            SceneObjectUtils::RenameObject(&row->GetObject(), edit.newValue.Text());
            row->FollowObjectName();
        }
}

// Follows new entities. While a level loads, that news comes late, so data of groups is registered to be restored by itself.
void SetupBind() {
    static Subscription awoken, renamed, committed;
    awoken = RuntimeEditorEvents::OnEntityAwoken.Add(&Bind);
    renamed = RuntimeEditorEvents::OnEntityRenamed.Add(&OnEntityRenamed);
    committed = InspectorApi::OnCommitChanges.Add(&OnCommitChanges);
    RestorableComponentRegistry::Register("obj_name_property", RecordOf<ObjectNameInspectorControl>());
    RestorableComponentRegistry::Register("group_settings_property", RecordOf<GroupInspectorControl>());
}
const StartupHook hook{Startup::BeforeFirstScene, &SetupBind};

}  // namespace

void ObjectNameInspectorControl::FollowObjectName() {
    inspectorName.reset();
    DirtyInspectorForMember("m_inspectorName");
}

void ObjectNameInspectorControl::CreateControlsUI(SceneObject& parent) {
    inspectorName.reset();
    InspectorControlFactory::StringProperty(*this, "Name", "m_inspectorName", parent);
}

void GroupInspectorControl::OnAwake() {
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &GroupInspectorControl::ShowWhenNotInPlayMode);
}

void GroupInspectorControl::ShowWhenNotInPlayMode(bool playMode) {
    if (showWhenNotInPlayMode && !playMode) GetObject().SetActive(GamemodeLayerFilter::IsVisible(*this));
}

void GroupInspectorControl::ShowAll() {
    for (GroupInspectorControl* group : Find::All<GroupInspectorControl>(Inactive::Include))
        group->ShowWhenNotInPlayMode(false);
}

void GroupInspectorControl::ApplyPropertyChanges() {
    if (IsEditing()) GetObject().SetActive(GamemodeLayerFilter::IsVisible(*this));
}

GamemodeLayer GroupInspectorControl::Layers() const {
    using enum GamemodeLayer;
    return (showFreestyle ? Freestyle : None) | (showFreeroam ? Freeroam : None) | (showDrag ? Drag : None) |
           (showFloorIsLava ? FloorIsLava : None);
}

void GroupInspectorControl::CreateControlsUI(SceneObject& parent) {
    using InspectorControlFactory::ToggleProperty;
    if (!toggleGamemodes || !hasGamemodes) return;
    ToggleProperty(*this, "Show in Freestyle", "m_showFreestyle", parent);
    ToggleProperty(*this, "Show in Freeroam", "m_showFreeroam", parent);
    ToggleProperty(*this, "Show in Drag Race", "m_showDrag", parent);
    ToggleProperty(*this, "Show in Floor is Lava", "m_showFloorIsLava", parent);
}

void GroupInspectorControl::UpdateCenterOnChildrenChanged() {
    const std::span<Transform* const> children = GetTransform().Children();
    if (children.empty()) return;
    std::vector<Vec3> places;
    Vec3 sum;
    for (const Transform* child : children) sum += places.emplace_back(child->Position());
    GetTransform().SetPosition(sum / float(children.size()));
    for (std::size_t i = 0; i < children.size(); i++) children[i]->SetPosition(places[i]);
}

void ObjectNameInspectorControl::Describe(Type<ObjectNameInspectorControl>& t) {
    t.Name("ObjectNameInspectorControl").Base<BaseInspectableData>().With(InspectorOrderAttribute{-1000});

    // Ignored while loading: an object gets its name from its own record, or from the step that renamed it.
    t.Property(
         "m_inspectorName", [](const ObjectNameInspectorControl& row) { return row.inspectorName.value_or(row.Name()); },
         [](ObjectNameInspectorControl& row, const std::string& typed) {
             if (!SerializationHelper::IsLoading()) row.inspectorName = typed;
         })
        .With(Saveable{"object_name"});
}

void GroupInspectorControl::Describe(Type<GroupInspectorControl>& t) {
    t.Name("GroupInspectorControl").Base<BaseInspectableData>().With(InspectorOrderAttribute{-999});
    t.Field("m_showWhenNotInPlayMode", &GroupInspectorControl::showWhenNotInPlayMode);
    t.Field("m_showFreestyle", &GroupInspectorControl::showFreestyle).With(Saveable{"show_freestyle"});
    t.Field("m_showFreeroam", &GroupInspectorControl::showFreeroam).With(Saveable{"show_freeroam"});
    t.Field("m_showDrag", &GroupInspectorControl::showDrag).With(Saveable{"show_drag"});
    t.Field("m_showFloorIsLava", &GroupInspectorControl::showFloorIsLava).With(Saveable{"show_floor_is_lava"});
    t.Field("m_toggleGamemodes", &GroupInspectorControl::toggleGamemodes);
}

}  // namespace game
