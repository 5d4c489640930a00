#include "game/modes/editor/saving/export_import_objects_helper.h"

#include "engine/scene/transform.h"
#include "engine/types/codec.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/util/words.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/screens/levels/props/parse_save_props_menu.h"
#include "game/screens/levels/props/prop_browser_controller.h"

using namespace engine;
using namespace game;

namespace game::ExportImportObjectsHelper {
namespace {

using Objects = ParseSavePropsMenu::Objects;

bool IsGroup(const SceneObject& object) {
    const auto* entity = object.Get<RuntimeEditableEntity>();
    return entity && entity->IsEntityGroup();
}

// An object among these that can't be deleted, since it belongs to the scene; objects that hang on such a one can't be
// exported either.
const RuntimeEditableEntity* FindProtected(const Objects& objects) {
    for (const auto& object : objects)
        for (const Where where : {Where::Below, Where::Above})
            for (const auto* entity : object->GetAll<RuntimeEditableEntity>(where, Inactive::Include))
                if (!entity->EntityCanBeDeleted()) return entity;
    return nullptr;
}

Task<> Export(Objects objects) {
    const std::string name = objects.size() == 1 && IsGroup(*objects.front()) ? objects.front()->Name() : "";
    if (const bool signedIn = co_await RequireUser(); signedIn && SceneEditorSaveDataHelper::Instance())
        ParseSavePropsMenu::Create(name, std::move(objects));
}

void CenterGroupOnChildren(Transform& group) {
    Objects children;
    for (Transform* child : group.Children()) children.push_back(&child->GetObject());
    const auto box = SceneEditorCameras::TryGetCombinedBounds(children);
    if (!box) return;
    const Vec3 shift = box->centre - group.Position();
    group.SetPosition(box->centre);
    for (Transform* child : group.Children()) child->SetPosition(child->Position() - shift);
}

// Removes the group around a pack that is a single group itself.
SceneObject& Unwrapped(SceneObject& wrapper) {
    const auto children = wrapper.GetTransform().Children();
    if (children.size() != 1 || !IsGroup(children.front()->GetObject())) return wrapper;
    Transform& inner = *children.front();
    inner.SetParent(nullptr, Keep::World);
    Destroy(&wrapper);
    return inner.GetObject();
}

Task<Response<IFileReader>> Download(CommunityLevelProp::Held pack) {
    if (!pack->Data()) co_return Error("[LEVELEDITOR] Imported object must be of type CommunityLevelProp");
    const ScopedSpinner spinner({"LOADING...", "LOADING..."});
    co_return co_await ParseUtil::ReadFile(*pack->Data(), true, {}, CloudFuncOptions::UseLocalCache);
}

Task<> Import(CommunityLevelProp::Held pack) {
    const Ref<SceneEditorSaveDataHelper> files = SceneEditorSaveDataHelper::Instance();
    const auto file = co_await Download(pack);
    FileEntry first;
    if (IFileReader reader = file.Value(); !reader.Next(first))
        co_return DialogUtil::ShowReportableError({"Failed to import prop. Check your connection and try again."},
                                                  file.Typeless(), "ReadFile for prop " + pack->Id());
    if (!files) co_return;
    const Ref<SceneObject> wrapper = &RuntimeEditableEntity::CreateEntityGroup(false, nullptr, false).GetObject();
    try {
        co_await files->AddModificationsToScene(std::move(first.stream), &wrapper->GetTransform());
    } catch (const FormatError&) {
        Destroy(wrapper.Get());
        co_return DialogUtil::ShowErrorDialog(std::current_exception());
    }
    if (!wrapper) co_return;
    SceneObject& group = Unwrapped(*wrapper);
    const std::string name = pack->Name().empty() ? "Imported Group" : pack->Name();
    if (group.Name() != name) SceneObjectUtils::RenameObject(&group, name, false);
    CenterGroupOnChildren(group.GetTransform());
    Selection::SelectObject(&group);
    UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*group.Get<RuntimeEditableEntity>()));
}

Task<> OpenPropBrowser() {
    if (const bool signedIn = co_await RequireUser(); signedIn)
        PropBrowserController::Create([](CommunityLevelProp::Held pack) { Import(std::move(pack)).Forget(); });
}

}  // namespace

void ExportSelectionToFile() {
    Objects objects;
    for (const auto& object : Selection::SelectedAncestors())
        if (object) objects.push_back(object);
    if (objects.empty()) return DialogUtil::ShowInfoDialog({"No props selected for export", "No props selected for export"});
    if (const auto* entity = FindProtected(objects))
        return DialogUtil::ShowInfoDialog(
            LanguageKey("Can't export '{0}'", "Can't export '{0}'").With(EscapeRichText(entity->Name())));
    Export(std::move(objects)).Forget();
}

void ImportObjectsFromFile() { OpenPropBrowser().Forget(); }

}  // namespace game::ExportImportObjectsHelper
