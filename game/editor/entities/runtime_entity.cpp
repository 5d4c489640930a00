#include "game/editor/entities/runtime_entity.h"

#include <fmt/format.h>

#include <filesystem>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/scene/transform.h"
#include "engine/types/marks.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/scene/hierarchy.h"

using namespace engine;

namespace game {
namespace {

// Puts the group into the middle of the selected objects, and these into it.
std::vector<UndoOperationPtr> TransferSelected(Transform& group) {
    std::vector<Transform*> members;
    Vec3 sum;
    for (const Ref<SceneObject> selected : Selection::Selected()) {
        const auto* entity = selected ? selected->Get<RuntimeEditableEntity>() : nullptr;
        if (!entity || !entity->EntityCanBeReparented() || group.IsUnder(entity->GetTransform())) continue;
        members.push_back(&entity->GetTransform());
        sum += members.back()->Position();
    }
    if (!members.empty()) group.SetPosition(sum / float(members.size()));

    std::vector<UndoOperationPtr> moves;
    for (Transform* member : members) moves.push_back(EntityReparentedCommand::Reparent(member->GetObject(), &group));
    return moves;
}

}  // namespace

RuntimeEntityBase::RuntimeEntityBase() { RuntimeEditorEvents::NotifyEntityConstructor(this); }
void RuntimeEntityBase::OnAwake() { RuntimeEditorEvents::NotifyEntityAwoken(this); }
void RuntimeEntityBase::OnStart() { RuntimeEditorEvents::NotifyEntityStarted(this); }
void RuntimeEntityBase::OnEnable() { RuntimeEditorEvents::NotifyEntityEnabled(this); }
void RuntimeEntityBase::OnDisable() { RuntimeEditorEvents::NotifyEntityDisabled(this); }
void RuntimeEntityBase::OnParentChanged() { RuntimeEditorEvents::NotifyEntityReparented(this); }
void RuntimeEntityBase::OnDestroy() { RuntimeEditorEvents::NotifyEntityDestroyed(this); }

SceneObject* RuntimeEntityBase::DuplicateEntity() {
    if (!EntityCanBeDuplicated()) {
        Log::Error("Attempted to duplicate an entity that is explicitly protected against such action.", this);
        return nullptr;
    }
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    const auto* const editable = dynamic_cast<const RuntimeEditableEntity*>(this);
    SceneObject* const made = editable ? EntityLifetimeCommand::Copy(*editable) : nullptr;
    RuntimeEntityBase& copy = made ? *made->Get<RuntimeEntityBase>() : Instantiate(*this, GetTransform().Parent());
    copy.SetName(Name());
    PostProcessDuplicatedChildren(copy.GetObject());
    if (UndoOperationPtr creation = copy.CompleteDuplication(true)) UndoManager::PushAction(std::move(creation));
    return &copy.GetObject();
}

void RuntimeEntityBase::PostProcessDuplicatedChildren(SceneObject& clone) {
    for (RuntimeEntityBase* child : SerializationHelper::GetChildEntities(clone, false, Inactive::Include, false)) {
        if (child->IsDestroyed()) continue;
        if (child->EntityCanBeDuplicated()) child->CompleteDuplication(false);
        else DestroyNow(&child->GetObject());
    }
}

void RuntimeEntityBase::RememberAngles(Vec3 local) { angles_ = local, anglesRotation_ = GetTransform().LocalRotation(); }

Vec3 RuntimeEntityBase::SavedAngles() const {
    return GetTransform().LocalRotation() == anglesRotation_ ? angles_ : GetTransform().LocalEulerAngles();
}

void RuntimeEntityBase::Describe(Type<RuntimeEntityBase>& t) {
    using T = RuntimeEntityBase;
    t.Name("VYRGames.RuntimeEditor.RuntimeEntityBase").Base<Behaviour>();
    t.Field("m_dontAllowEntityRename", &T::dontAllowEntityRename).With(FormerName{"m_dontShowNamePropertyControl"});
    t.Field("m_dontAllowDuplication", &T::dontAllowDuplication);
    t.Field("m_dontAllowReparent", &T::dontAllowReparent);
    t.Field("m_dontAllowSaving", &T::dontAllowSaving);
    t.Field("m_allowOutline", &T::allowOutline);
}

// The name in the list. Objects that come with the scene are named by the game, all others by players.
LanguageKey RuntimeEditableEntity::TreeName() const {
    const LanguageKey format("preformatted", "{0}");
    if (!IsPredefinedObject() && !OnlineChat::ShowsSigns())  // other players may have chosen the name
        return format.With(std::filesystem::path(assetProxy.TemplatePath()).stem().string());
    return IsPredefinedObject() ? format.With(LanguageKey::FromData(Name())) : format.With(Name());
}

std::shared_ptr<EntityRestoreData> RuntimeEditableEntity::EncapsulateSaveableData() const {
    if (isEntityGroup) return std::make_shared<EntityGroupRestorationData>(GetObject());
    if (!assetProxy.IsEmpty()) return std::make_shared<PropEntityRestorationData>(GetObject(), assetProxy);
    Log::Error(
        fmt::format("Error saving entity {} (asset proxy {}).", GetHierarchyPath(GetTransform()), assetProxy.ToString()),
        this);
    return nullptr;
}

UndoOperationPtr RuntimeEditableEntity::CompleteDuplication(bool createUndo) {
    predefinedObjectId.clear();
    RuntimeEditorEvents::OnEntityDuplicated.Raise(this);
    return createUndo ? EntityLifetimeCommand::ForActivationEvent(*this) : nullptr;
}

DeletedObjectLink* RuntimeEditableEntity::DeleteEntity() {
    if (EntityCanBeDeleted()) return DeleteEntity(true);
    Log::Error("Attempted to delete an entity that is explicitly protected against such action.", this);
    return nullptr;
}

DeletedObjectLink* RuntimeEditableEntity::DeleteEntity(bool pushUndoCommand) {
    DeletedObjectLink* const link = IsPredefinedObject() ? &DeletedObjectLink::Create(predefinedObjectId, *this) : nullptr;
    if (link) link->Initialize(*this, false);
    if (pushUndoCommand) UndoManager::PushAction(EntityLifetimeCommand::ForDeletionEvent(*this, link));
    DestroyNow(&GetObject());
    return link;
}

SceneObject* RuntimeEditableEntity::LoadEntityFromSavedData(const AssetProxy& asset, Transform* parent,
                                                            std::string_view debugObjectName) {
    if (asset.IsEmpty()) {
        Log::Error(fmt::format("Error loading entity from asset proxy {}.", asset.ToString()));
        return nullptr;
    }
    const std::string path = asset.TemplatePath();
    if (const auto* other = path.empty() ? nullptr : Assets::Load<SceneObject>(path);
        other && !other->Get<RuntimeEditableEntity>()) {
        Log::Error(fmt::format("Error loading entity from asset proxy {}.", asset.ToString()));
        return &SceneObjectUtils::CreateErrorCubeObject(asset, parent, debugObjectName);
    }
    return &SceneObjectUtils::InstantiateProp(asset, parent, debugObjectName);
}

RuntimeEditableEntity& RuntimeEditableEntity::CreateEntityGroup(bool pushUndoCommand, Transform* parent,
                                                                bool transferSelected) {
    SceneObject& object = SceneObject::Create("Group");
    if (parent) object.GetTransform().SetParent(parent, Keep::World);

    auto deferred = RuntimeEditorEvents::DeferCallbacks();  // events wait until the new object is a group
    auto& group = object.Add<RuntimeEditableEntity>();
    group.isEntityGroup = true;
    deferred.Dispose();

    // made before anything is put in, since the group may go without that
    const UndoOperationPtr creation = pushUndoCommand ? EntityLifetimeCommand::ForActivationEvent(group) : nullptr;
    std::vector<UndoOperationPtr> moves;
    if (transferSelected) moves = TransferSelected(object.GetTransform());
    if (pushUndoCommand) UndoManager::PushAction(creation);
    if (pushUndoCommand && transferSelected)
        UndoManager::PushAction(std::make_shared<AggregateUndoOperation>(std::move(moves)));
    return group;
}

std::optional<std::string> RuntimeEditableEntity::GetPredefinedObjectIdOrNull(const SceneObject* obj) {
    const auto* entity = obj ? obj->Get<RuntimeEditableEntity>() : nullptr;
    return entity && entity->IsPredefinedObject() ? std::optional(entity->predefinedObjectId) : std::nullopt;
}

void RuntimeEditableEntity::Describe(Type<RuntimeEditableEntity>& t) {
    using T = RuntimeEditableEntity;
    t.Name("VYRGames.RuntimeEditor.RuntimeEditableEntity").Base<RuntimeEntityBase>();
    t.Field("m_predefinedObjectId", &T::predefinedObjectId);
    t.Field("m_isEntityGroup", &T::isEntityGroup);
    t.Field("m_assetProxy", &T::assetProxy);
    t.Field("m_notViewable", &T::notViewable);
    t.Field("m_notSelectable", &T::notSelectable);
    t.Field("m_notVisible", &T::notVisible);
    t.Field("m_dontAllowDelete", &T::dontAllowDelete);
}

}  // namespace game
