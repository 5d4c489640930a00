#pragma once

#include "engine/scene/behaviour.h"
#include "game/scripting/behaviours/behaviour_manager.h"

namespace game {

// Runs the scripts that are attached to single objects, each frame while the game plays. It lasts across scenes.
class ScriptRuntime final : public engine::Behaviour {
public:
    static ScriptRuntime& Create(IScriptObjectHost&, ScriptCompileOptions, std::string injectedFields,
                                 std::function<bool()> isPlaying = {}, ScriptLog = {});
    void Close();

    ScriptBehaviourManager& Manager() { return manager_.value(); }

    void OnUpdate() override;
    void OnApplicationQuit() override { Close(); }
    void OnDestroy() override;

    static void Describe(engine::Type<ScriptRuntime>&);

private:
    std::optional<ScriptBehaviourManager> manager_;
    std::function<bool()> isPlaying_;
};

}  // namespace game
