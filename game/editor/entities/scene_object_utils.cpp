#include "game/editor/entities/scene_object_utils.h"

#include <fmt/format.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <set>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/physics/joint.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/markers.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game::SceneObjectUtils {
namespace {

std::set<std::string> _removedPropGuids;

bool IsRemoved(const AssetProxy& asset) {
    return asset.AssetSourceType() == AssetSource::Addressable && !asset.IsEmpty() &&
           _removedPropGuids.contains(asset.assetReference->guid);
}

void LogMissing(const AssetProxy& asset, std::string_view debugName) {
    if (asset.AssetSourceType() == AssetSource::Resource)
        Log::Error("Failed to instantiate prop from resource path " + asset.assetResourcePath + ". Load returned null.");
    else if (!asset.IsEmpty())
        Log::Error(fmt::format("Failed to instantiate {} (name: {}). Was a serializable prop removed from the game?",
                               asset.ToString(), debugName.empty() ? "unspecified" : debugName));
}

// Moves to the root those entities below the object that are wanted, each with all that is below it, and gives them.
template <class T, class F> std::vector<T*> Release(SceneObject& obj, F wanted) {
    std::vector<T*> released;
    for (RuntimeEntityBase* child : SerializationHelper::GetChildEntities(obj, false, Inactive::Include, true)) {
        auto* const entity = dynamic_cast<T*>(child);
        if (!entity || !wanted(*entity) || !entity->GetTransform().IsUnder(obj.GetTransform())) continue;
        UndoManager::PushAction(EntityReparentedCommand::Reparent(entity->GetObject(), nullptr));
        released.push_back(entity);
    }
    return released;
}

void HandleChildrenOfDestroyTarget(SceneObject& obj) {
    Release<RuntimeEditableEntity>(obj, [](const RuntimeEditableEntity& child) { return !child.EntityCanBeDeleted(); });
    if (RuntimeEditableEntity::GetPredefinedObjectIdOrNull(&obj)) return;  // this object's link covers all objects below it
    for (auto* child :
         Release<RuntimeEditableEntity>(obj, [](const RuntimeEditableEntity& child) { return child.IsPredefinedObject(); }))
        child->DeleteEntity(true);
    // Without its link a deleted object would be back at the next load.
    Release<DeletedObjectLink>(obj, [](const DeletedObjectLink&) { return true; });
}

}  // namespace

SceneObject& InstantiateProp(const AssetProxy& asset, Transform* parent, std::string_view debugName) {
    if (IsRemoved(asset)) return SceneObject::Create("Instantiated Ignored Prop");
    const std::string path = asset.TemplatePath();
    const SceneObject* const original = path.empty() ? nullptr : Assets::Load<SceneObject>(path);
    if (!original) {
        LogMissing(asset, debugName);
        return CreateErrorCubeObject(asset, parent, debugName);
    }
    SceneObject& prop = Instantiate(*original, parent);
    if (auto* entity = prop.Get<RuntimeEditableEntity>()) entity->assetProxy = asset;
    return prop;
}

Task<Ref<SceneObject>> InstantiatePropAsync(AssetProxy asset, Ref<Transform> parent, std::string debugName) {
    if (std::string path = asset.TemplatePath(); !path.empty()) co_await Assets::LoadLater<SceneObject>(std::move(path));
    co_return &InstantiateProp(asset, parent.Get(), debugName);
}

SceneObject& CreateErrorCubeObject(const AssetProxy& asset, Transform* parent, std::string_view debugName) {
    const auto deferred = RuntimeEditorEvents::DeferCallbacks();
    SceneObject& cube = Assets::Instantiate("RuntimeEditor/missing_prop", parent);
    cube.SetName("Missing Prop");
    for (auto* label : cube.GetAll<ui::canvas::Label>(Where::Below)) label->text = debugName;
    cube.Get<RuntimeEditableEntity>()->assetProxy = asset;
    return cube;
}

void RegisterRemovedPropGuid(std::string guid) { _removedPropGuids.insert(std::move(guid)); }

void DestroyObject(SceneObject* obj, bool selectReplacementObjects) {
    if (!obj) return;
    auto* const entity = obj->Get<RuntimeEditableEntity>();
    if (entity && !entity->EntityCanBeDeleted()) return;

    const auto step = UndoManager::BeginAggregationScope();
    HandleChildrenOfDestroyTarget(*obj);
    SceneObject* replacement = nullptr;
    if (entity) {
        if (DeletedObjectLink* link = entity->DeleteEntity(true)) replacement = &link->GetObject();
    } else if (auto* link = obj->Get<DeletedObjectLink>()) replacement = link->RestoreDeletedObject();
    else DestroyNow(obj);
    if (replacement && selectReplacementObjects) Selection::AddToSelection(replacement);
}

void RenameObject(SceneObject* obj, std::string_view name, bool pushUndoCommand) {
    if (!obj) return;
    std::string oldName = obj->Name();
    obj->SetName(SanitizeName(name));
    auto* const entity = obj->Get<RuntimeEntityBase>();
    if (!entity || obj->Name() == oldName) return;
    RuntimeEditorEvents::NotifyEntityRenamed(entity);
    if (pushUndoCommand) UndoManager::PushAction(ObjectRenameCommand::Create(*obj, std::move(oldName)));
}

std::string SanitizeName(std::string_view name) {
    std::string kept;
    for (int32_t next = 0; next < std::ssize(name);) {
        const int32_t start = next;
        UChar32 letter;
        U8_NEXT(name.data(), next, int32_t(name.size()), letter);
        if (letter < 0) continue;
        if (U_GET_GC_MASK(letter) & (U_GC_L_MASK | U_GC_N_MASK) || u_isUWhiteSpace(letter) || letter == '_' || letter == '-')
            kept += name.substr(start, next - start);
    }
    return kept;
}

void ResetObjectPosition(SceneObject& obj) {
    for (Joint* joint : obj.GetAll<Joint>(Where::Below))
        if (!joint->Connected()) joint->SetConnectedAnchor(joint->GetTransform().PointToWorld(joint->Anchor()));
}

}  // namespace game::SceneObjectUtils
