#pragma once

#include <functional>

#include "game/levels/files/local_levels.h"
#include "game/modes/levels/game_mode_runner_base.h"
#include "game/shell/game_mode_base.h"

namespace game {

// Plays a level that somebody built, in one of its game modes: builds it in the editor's scene, and hands it to the runner
// with that tag. A level that cannot be played is explained, and leads back to the main menu.
class GameModeCommunityPlay : public GameModeBase {
public:
    // Without a revision, it plays the one that was published last.
    GameModeCommunityPlay(LevelPtr publishedLevel, std::string gameModeTag,
                          GameModeRunnerBase::Parameters gameModeParams = nullptr,
                          std::shared_ptr<Revision> revision = nullptr);

    bool UsesAiTextureMips() const override { return true; }
    engine::Task<> Open(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

    // Opens the editor's scene and puts the level there. Whoever calls it closes that scene, also after a failure.
    static engine::Task<Response<>> BuildLevel(std::function<engine::Task<Response<engine::Bytes>>()> fetch);
    static engine::Task<> PlaceLevel(engine::Bytes);  // in the active scene. Throws FormatError

private:
    void StartRunner();
    virtual void OnRunEnded(GameModeRunnerBase::CloseMode);
    static void Fail(const Response<>&, const std::string& details);

    LevelPtr publishedLevel_;
    std::shared_ptr<Revision> revision_;
    std::string gameModeTag_;
    GameModeRunnerBase::Parameters gameModeParams_;
    engine::Ref<GameModeRunnerBase> runner_;
    engine::Subscription ended_, restarted_;
};

}  // namespace game
