#pragma once

#include "game/editor/entities/asset_proxy.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/preset_options.h"

// How the settings of scripts name objects of the level, and props of the catalogue.
namespace game {

class ScriptEntityId final : public BaseInspectableData {
public:
    static constexpr const char* DataGuidConst = "scene_script_entity_id";

    static engine::SceneObject* Resolve(std::string_view reference);  // "p:" and a predefined id, or "e:" and one of these
    static std::string Reference(engine::SceneObject&);  // gives the object an id if it has neither id nor reference
    // Its reference, or "n:" and its name if it has none. Doesn't change the object
    static std::string SharedKey(const engine::SceneObject&);

    std::string DataGuid() const override { return DataGuidConst; }
    static void Describe(engine::Type<ScriptEntityId>&);

    std::string id;
};

// A key is "a:" and a GUID, or "r:" and a path.
namespace PropKeys {

std::vector<std::string> KeysNamed(std::string_view name, bool folder);  // `name`: a key, a path or a name, in any case
std::optional<AssetProxy> ProxyOf(std::string_view key);                 // nothing: scripts can't use this asset
std::vector<std::string> All();

}  // namespace PropKeys

// The props that scripts can use, as a list to choose from. The first has the empty key, and stands for none.
class PropCatalogPresetOptions final : public PresetPropertyOptions {
public:
    static PropCatalogPresetOptions& Create();  // the caller destroys it

    int Count() const override { return int(items_.size()); }
    const PresetPropertyOption& At(int index) const override { return items_.at(std::size_t(index)); }

    static void Describe(engine::Type<PropCatalogPresetOptions>&);

private:
    std::vector<PresetPropertyOption> items_;
};
}  // namespace game
