#pragma once

#include "game/levels/objects/course/mode_options.h"

namespace game {
class PublishedLevel;

// Says whose run would drive beside the player, and lets the player ask for it if there is one.
class GhostModeOptions final : public ModeOptions {
public:
    bool ghost = false, available = false;
    std::string rival;                 // the rival's name, or the reason why there is none
    std::function<void()> onRendered;  // `available` and `rival` have changed

    static std::string BoardMode(std::string gamemodeTag);  // the mode's name on leaderboards

    void Show(const PublishedLevel&, const std::string& gamemodeTag);
    void Render(bool available, std::string rival);

    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    static void Describe(engine::Type<GhostModeOptions>&);

private:
    engine::Task<> FindRival(std::string level, std::string mode);

    engine::Task<> search_;  // replaced by each new search, which ends the old one
};

}  // namespace game
