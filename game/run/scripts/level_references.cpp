#include "game/run/scripts/level_references.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/lifecycle.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/random_id.h"

using namespace engine;

namespace game {
namespace {

void Start() {
    RestorableComponentRegistry::Register(ScriptEntityId::DataGuidConst, RecordOf<ScriptEntityId>());
    static Subscription copied;
    copied = RuntimeEditorEvents::OnEntityDuplicated.Add([](EntityRef copy) {
        if (auto* const marked = copy->Get<ScriptEntityId>()) marked->id.clear();
    });
}
const StartupHook hook{Startup::BeforeFirstScene, &Start};

SpawnableAssets OfferedProps() {
    SpawnableAssets props = Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list;
    std::erase_if(props, [](const auto& prop) { return !prop || prop->disabled || prop->asset.IsEmpty(); });
    return props;
}

std::string KeyOf(const AssetProxy& asset) {
    return asset.AssetSourceType() == AssetSource::Addressable ? "a:" + asset.assetReference->guid
                                                               : "r:" + asset.assetResourcePath;
}

bool Same(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, [](unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); });
}

}  // namespace

SceneObject* ScriptEntityId::Resolve(std::string_view reference) {
    if (reference.size() <= 2) return nullptr;
    const std::string_view id = reference.substr(2);
    if (reference.starts_with("p:")) {
        for (const auto* entity : Find::All<RuntimeEditableEntity>(Inactive::Include))
            if (entity->PredefinedObjectId() == id) return &entity->GetObject();
        return nullptr;
    }
    for (const auto* marked : Find::All<ScriptEntityId>(Inactive::Include))
        if (marked->id == id) return &marked->GetObject();
    return nullptr;
}

std::string ScriptEntityId::Reference(SceneObject& object) {
    if (const auto* entity = object.Get<RuntimeEditableEntity>(); entity && !entity->PredefinedObjectId().empty())
        return "p:" + std::string(entity->PredefinedObjectId());
    ScriptEntityId* const present = object.Get<ScriptEntityId>();
    ScriptEntityId& marked = present ? *present : object.Add<ScriptEntityId>();
    if (marked.id.empty()) marked.id = RandomId(12);
    return "e:" + marked.id;
}

std::string ScriptEntityId::SharedKey(const SceneObject& object) {
    if (const auto* entity = object.Get<RuntimeEditableEntity>(); entity && !entity->PredefinedObjectId().empty())
        return "p:" + std::string(entity->PredefinedObjectId());
    const ScriptEntityId* const marked = object.Get<ScriptEntityId>();
    return marked && !marked->id.empty() ? "e:" + marked->id : "n:" + std::string(object.Name());
}

void ScriptEntityId::Describe(Type<ScriptEntityId>& t) {
    t.Name("KRB.RuntimeEditor.ScriptEntityId").Base<BaseInspectableData>();
    t.Field("m_id", &ScriptEntityId::id).With(Saveable{"id"});
}

std::vector<std::string> PropKeys::KeysNamed(std::string_view name, bool folder) {
    const std::string inFolder = std::string(name.substr(0, name.find_last_not_of('/') + 1)) + "/";
    std::vector<std::string> keys;
    for (const auto& prop : OfferedProps()) {
        const std::string key = KeyOf(prop->asset), path = key.starts_with("r:") ? key.substr(2) : "";
        const bool byPath =
            !path.empty() && (Same(path, name) || (folder && Same(path.substr(0, inFolder.size()), inFolder)));
        const std::string shown = Language::GetRawTranslation(prop->DisplayName());  // in the editor
        if (byPath || Same(key, name) || Same(prop->DisplayName(), name) || Same(shown, name)) keys.push_back(key);
    }
    return keys;
}

std::optional<AssetProxy> PropKeys::ProxyOf(std::string_view key) {
    for (const auto& prop : OfferedProps())
        if (KeyOf(prop->asset) == key) return prop->asset;
    return std::nullopt;
}

std::vector<std::string> PropKeys::All() {
    std::vector<std::string> keys;
    for (const auto& prop : OfferedProps()) keys.push_back(KeyOf(prop->asset));
    return keys;
}

PropCatalogPresetOptions& PropCatalogPresetOptions::Create() {
    auto& options = static_cast<PropCatalogPresetOptions&>(*RecordOf<PropCatalogPresetOptions>().Make());
    options.SetLabel("Props");
    options.items_.push_back({.key = "", .displayName = "-"});
    for (const auto& prop : OfferedProps())
        options.items_.push_back({.key = KeyOf(prop->asset), .displayName = prop->DisplayName(), .hidden = false});
    return options;
}

void PropCatalogPresetOptions::Describe(Type<PropCatalogPresetOptions>& t) {
    t.Name("KRB.RuntimeEditor.PropCatalogPresetOptions").Base<PresetPropertyOptions>();
}

}  // namespace game
