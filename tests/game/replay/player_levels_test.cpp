#include "game/driving/tricks/trick_machine.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/modes/levels/game_mode_community_league.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/modes/levels/game_mode_runner_base.h"
#include "game/modes/replay/game_mode_replay.h"
#include "game/online/generation/scene_pictures.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/session/replay_session.h"
#include "tests/game/level_editor/editor_fixture.h"
#include "tests/game/tour_step.h"

namespace game {
namespace {

class ReplayOfOwnLevelTest : public EditorTest {};

// Leaving is the only end that such a drive has.
TEST_F(ReplayOfOwnLevelTest, AFreeDriveThatIsLeftIsKeptAndBelongsToALeagueOnlyIfItWasDrivenThere) {
    Open(Template("Stunt Park"));
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());
    const auto inLeague = std::make_shared<LeagueRun>();
    inLeague->league = std::make_shared<LevelGroup>();
    inLeague->league->SetAsServer("displayName", "Dusty");
    inLeague->events.emplace_back(std::make_shared<Revision>(), "FREEROAM")
        .revision->SetAsServer("level", Parse::Data(std::static_pointer_cast<Parse::Record>(level)));
    for (const std::string series : {"Dusty", ""}) {
        if (series.empty()) Enter<GameModeCommunityPlay>(level, "FREEROAM");
        else Enter<GameModeCommunityLeague>(inLeague);
        Run(3);
        const std::size_t before = ReplayLibrary::List().size();
        Do("keys", {"Escape"});
        Run(0.5);
        Do("tap", {"MAIN MENU"});
        Settle();
        const auto replays = ReplayLibrary::List();
        ASSERT_EQ(replays.size(), before + 1);
        EXPECT_EQ(ReplayLibrary::Load(replays.at(0)).Value()->meta.seriesName, series);
    }
}

TEST_F(ReplayOfOwnLevelTest, AFreeDriveIsKeptAndPlaysInTheLevelAsItWas) {
    Open(Template("Stunt Park"));
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());
    Enter<GameModeCommunityPlay>(level, "FREEROAM");
    Truck().AddController(std::make_shared<InputNone>());
    Truck().inputController->throttle = 1;
    const CacheEntry wall = FileCache::Get(CacheTier::Temporary, CacheKeys::AiTex("wall"));  // a picture that the level uses
    wall.WriteBytes(Bytes(100));
    ScenePictures::keys.insert(wall.key);
    Run(2);
    const Vec3 reached = Truck().GetTransform().Position();
    Truck().trickController->AddPoints(700);  // points in the last moment, which often end a run
    ASSERT_TRUE(ReplaySession::FinishRun());
    ReplayRecording& driven = *ReplaySession::LastRecording();
    EXPECT_EQ(driven.meta.score, Truck().trickController->total);
    const auto forOthers = ReplayRecording::FromBytes(ReplaySession::DirectedBytes(driven)).Value();
    EXPECT_FALSE(forOthers->meta.edit.cameraRegions.empty()) << "they see it as the director shows it";
    EXPECT_TRUE(driven.meta.edit.IsBlank());
    const auto watch = [] {
        Enter<GameModeMainMenu>();
        Enter<GameModeReplay>(ReplayLibrary::Load(ReplayLibrary::List().at(0)).Value());
        Run(0.1);
        return ReplaySession::Playback();
    };

    ReplayPlayer* player = watch();
    ASSERT_TRUE(player);
    EXPECT_FALSE(player->LevelChanged());
    player->SetTime(player->EndTime());
    EXPECT_LT(Distance(player->Recording().trucks[0].live->GetTransform().Position(), reached), 1);

    Enter<GameModeLevelEditor>(level);
    Named("Stack of Crates")->GetTransform().SetPosition({});
    Instantiate(*Named("Stack of Crates"));
    LocalLevels::Save(*level, Save());
    ASSERT_TRUE(player = watch());
    EXPECT_FALSE(player->LevelChanged());
    std::filesystem::remove_all(LocalLevels::Folder());
    FileCache::Release(wall.key);
    ASSERT_TRUE(player = watch());
    EXPECT_FALSE(player->LevelChanged());
    EXPECT_TRUE(wall.Exists());

    // Levels that no replay needs any more are deleted. A replay from another machine may have no level.
    const ReplayLibrary::StoredReplay replay = ReplayLibrary::List().at(0);
    const CacheEntry kept = FileCache::Get(CacheTier::Persistent, CacheKeys::ReplayLevel(replay.keptLevel));
    EXPECT_TRUE(kept.Exists());
    const auto recording = ReplayLibrary::Load(replay).Value();
    ASSERT_TRUE(ReplayLibrary::Delete(replay).Success());
    EXPECT_FALSE(kept.Exists());
    ASSERT_TRUE(ReplayLibrary::Store(recording, {}).Success());
    EXPECT_FALSE(watch());
    EXPECT_TRUE(Shows("Couldn't load the replay."));
}

}  // namespace
}  // namespace game
