#pragma once

#include "game/replay/recording/replay_recording.h"
#include "game/shell/game_mode_base.h"

namespace game {

// Watches a replay from the library: loads its arena, builds its trucks, and hands them to the session. When the viewer is
// left, or something is missing, it goes to the main menu.
class GameModeReplay final : public GameModeBase {
public:
    explicit GameModeReplay(ReplayRecording::Shared);

    bool UsesAiTextureMips() const override { return true; }
    engine::Task<> Open(GameModeMachine&) override;
    void Loaded(GameModeMachine&) override;
    void ManualUpdate(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

private:
    using Places = std::vector<engine::Vec3>;  // of the cameras beside the track

    engine::Task<Places> LoadBuiltinLevel();
    engine::Task<Places> LoadCommunityLevel();
    void SpawnTrucks(const Places&);
    void Fail(const std::exception_ptr&) const;
    static void ReturnToMenu();

    const ReplayRecording::Shared recording_;
    bool community_ = false, ready_ = false, started_ = false;
};

}  // namespace game
