#include "game/modes/levels/game_mode_community_play.h"

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/physics/physics.h"
#include "engine/types/codec.h"
#include "game/data/store/database.h"
#include "game/editor/play_mode.h"
#include "game/editor/scopes/scene_scopes.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/levels/files/load_failure.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/online/backend/connection.h"
#include "game/online/generation/scene_pictures.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/library/surroundings.h"
#include "game/screens/levels/community_level_play_controller.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/go_to.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

static const GoTo::Leads kPlay{GoTo::PlayersLevel, [](LevelPtr level, std::string mode) {
                                   return std::make_shared<GameModeCommunityPlay>(std::move(level), std::move(mode));
                               }};

// The dialog that calls this also closes when the program ends, and then nothing should load.
static void GoToMainMenu() {
    if (Lifecycle::Playing()) GoTo::MainMenu();
}

GameModeCommunityPlay::GameModeCommunityPlay(LevelPtr publishedLevel, std::string gameModeTag,
                                             GameModeRunnerBase::Parameters gameModeParams,
                                             std::shared_ptr<Revision> revision)
    : GameModeBase("GameModeCommunityPlay"),
      publishedLevel_(std::move(publishedLevel)),
      revision_(std::move(revision)),
      gameModeTag_(std::move(gameModeTag)),
      gameModeParams_(std::move(gameModeParams)) {}

Task<> GameModeCommunityPlay::Open(GameModeMachine&) {
    const auto owner = publishedLevel_->Owner();
    ScenePictures::maker = owner ? owner->Id() : "";
    const Response<> built = co_await BuildLevel([this] { return FetchLevelBytes(publishedLevel_, true, revision_); });
    if (!built.Success())
        co_return Fail(built, "Fetch level data for " + LocalLevels::IdOf(*publishedLevel_) + ", revision " +
                                  (revision_ && !revision_->Id().empty() ? revision_->Id() : "published"));
    co_await NextPhysicsStep();
    StartRunner();
}

Task<Response<>> GameModeCommunityPlay::BuildLevel(std::function<Task<Response<Bytes>>()> fetch) {
    const ScopedSpinner spinner({"Initializing...", "Initializing..."});
    const auto tell = [&spinner](std::string_view message, std::string_view screen) {
        spinner.SetMessage({message, message});
        FirebaseAnalyticsUtility::LogCurrentScreen(screen);
    };
    tell("Initializing...", "initializing");
    ParseUtil::InitializeParse().Forget();
    tell("Preparing scene...", "preparing_scene");
    co_await LevelEditorScene::Open();

    tell("Downloading level data", "downloading_data");
    const auto stopped = Timescale::Set(0);
    const auto fetched = co_await fetch();
    if (!fetched.Success()) co_return fetched.Typeless();

    tell("Loading props", "loading_props");
    try {
        co_await PlaceLevel(fetched.Value());
    } catch (const FormatError&) {
        co_return std::current_exception();
    }
    co_return Response<>::Successful();
}

Task<> GameModeCommunityPlay::PlaceLevel(Bytes bytes) {
    ReplaySurroundings::LevelIsPlaced(bytes);
    SceneEditData level = co_await DeserializeLevel(std::move(bytes));
    co_await At(Stage::End);
    BuildSceneScopes::NumberLevel(level.sceneEntityData);
    co_await std::move(level.sceneEntityData).LoadEntitiesToScene(true);
    Quality::AssignSceneryLayers();
    Physics::Sync();
}

void GameModeCommunityPlay::StartRunner() {
    const auto runners = GameModeRunnerBase::All();
    const auto match = std::ranges::find(runners, gameModeTag_, &GameModeRunnerBase::GamemodeTag);
    if (match == runners.end())
        return Fail(Response<>::Failure(),
                    "No GameModeRunnerBase for tag '" + gameModeTag_ + "'; level " + LocalLevels::IdOf(*publishedLevel_));
    runner_ = *match;
    ended_ = runner_->onEndGamemode.Add([this](GameModeRunnerBase::CloseMode how) { OnRunEnded(how); });
    restarted_ = runner_->onRestartGamemode.Add([] { ReplayGhost::Hold(), RuntimeEditorPlayMode::RestartPlayMode(); });
    try {
        runner_->Initialize(publishedLevel_, gameModeParams_);
    } catch (const std::exception&) {
        // the main menu says what went wrong
        if (CommunityLevelPlayController::pendingGamemodeSelect) return GoToMainMenu();
        Fail(std::current_exception(), "Start '" + gameModeTag_ + "'; level " + LocalLevels::IdOf(*publishedLevel_));
    }
}

void GameModeCommunityPlay::Fail(const Response<>& failure, const std::string& details) {
    DialogUtil::ShowReportableError(LevelLoadFailure(failure.Exception()), failure, details, &GoToMainMenu);
}

void GameModeCommunityPlay::OnRunEnded(GameModeRunnerBase::CloseMode how) {
    using enum GameModeRunnerBase::CloseMode;
    if (how == MainMenu) GoToMainMenu();
    if (how == EndRun) GameModeMachine::Instance()->SetMode(std::make_shared<GameModeGarage>());
}

Task<> GameModeCommunityPlay::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    ended_.End();
    restarted_.End();
    if (runner_) runner_->Stop();
    co_await LevelEditorScene::Close();
}

}  // namespace game
