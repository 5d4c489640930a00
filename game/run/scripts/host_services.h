#pragma once

#include "game/run/scripts/match_host.h"
#include "game/scripting/host/ui/surface.h"
#include "game/scripting/scene/mod_runtime.h"

namespace game {

// The game's answers to what the script runtime asks of its host. The entries it is asked about are ScriptEntry.
class HostServices final : public IModHost,
                           public IScriptLevelObjects,
                           public IScriptAssetCatalog,
                           public IScriptReservedInput,
                           public IScriptUiArea {
public:
    using Object = engine::SceneObject;

    HostServices();

    std::optional<std::string> Problem(const IModEntry&) override;
    Object* ResolveObject(const std::string& stored) override;
    engine::Task<engine::Ref<Object>> LoadPrefabAsync(std::string key, engine::Ref<engine::Transform> parent,
                                                      std::string name) override;
    void ShowProblem(const ModProblem&) override;

    bool IsLevelObject(const engine::Transform&) const override;
    std::vector<Object*> LevelObjects() const override;
    bool IsHandle(const Object&) const override;
    std::string HandleAdvice() const override;

    bool Loaded() const override { return true; }
    std::vector<std::string> KeysNamed(const std::string& path, bool folder) const override;
    Object* Instantiate(const std::string& key, engine::Transform& parent, const std::string& name) override;

    const std::set<engine::Key>& Keys() const override { return pauseKeys_; }
    const std::set<std::string>& Buttons() const override { return pauseButtons_; }
    bool IsReservedPoint(engine::Vec2 screenPoint) const override;

    std::span<const engine::Rect> Reserved() const override;

private:
    mutable std::vector<engine::Rect> reserved_;
    mutable double reservedAt_ = -1;
    std::set<engine::Key> pauseKeys_{engine::Key::Escape};
    const std::set<std::string> pauseButtons_{"pause", "pauseIOS", "cancel", "cancelIOS"};
};

}  // namespace game
