#pragma once

#include "game/run/scripts/match_host.h"
#include "game/scripting/host/ui/surface.h"
#include "game/scripting/scene/mod_runtime.h"

namespace KRB::Scripting {

// The game's answers to what the script runtime asks of its host. The entries it is asked about are ScriptEntry.
class HostServices final : public SceneModding::IModHost,
                           public SceneModding::IScriptLevelObjects,
                           public SceneModding::IScriptAssetCatalog,
                           public SceneModding::IScriptReservedInput,
                           public VYRGames::Scripting::Ui::IScriptUiArea {
public:
    using Object = engine::SceneObject;

    HostServices();

    std::optional<std::string> Problem(const Modding::IModEntry&) override;
    Object* ResolveObject(const std::string& stored) override;
    engine::Task<engine::Ref<Object>> LoadPrefabAsync(std::string key, engine::Ref<engine::Transform> parent,
                                                      std::string name) override;
    void ShowProblem(const Modding::ModProblem&) override;

    bool IsLevelObject(const engine::Transform&) const override;
    std::vector<Object*> LevelObjects() const override;
    bool IsHandle(const Object&) const override;

    bool Loaded() const override { return true; }
    std::vector<std::string> KeysNamed(const std::string& path, bool folder) const override;
    Object* Instantiate(const std::string& key, engine::Transform& parent, const std::string& name) override;

    const std::set<engine::Key>& Keys() const override { return PauseKeys; }
    const std::set<std::string>& Buttons() const override { return PauseButtons; }
    bool IsReservedPoint(engine::Vec2 screenPoint) const override;

    std::span<const engine::Rect> Reserved() const override;

private:
    mutable std::vector<engine::Rect> reserved_;
    mutable double reservedAt_ = -1;
    std::set<engine::Key> PauseKeys{engine::Key::Escape};
    const std::set<std::string> PauseButtons{"pause", "pauseIOS", "cancel", "cancelIOS"};
};

}  // namespace KRB::Scripting
