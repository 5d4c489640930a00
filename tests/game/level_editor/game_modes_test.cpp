#include "engine/physics/body.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/sprite/label.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/event_panels.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/entities/selection_operations.h"
#include "game/editor/inspector/entity_sections.h"
#include "game/editor/inspector/gamemode_layer_filter.h"
#include "game/editor/play_mode.h"
#include "game/levels/gamemodes/point_to_point_data.h"
#include "game/levels/gamemodes/rumble_data.h"
#include "game/levels/objects/course/lava.h"
#include "game/levels/objects/level.h"
#include "game/levels/objects/moving/flipper.h"
#include "game/levels/objects/signs/text_signs.h"
#include "game/modes/editor/level_lists.h"
#include "game/modes/editor/play_mode_button_helper.h"
#include "game/modes/editor/unready_modes.h"
#include "game/modes/levels/challenge_runner.h"
#include "game/modes/levels/drag_race_runner.h"
#include "game/modes/levels/dragrace_data.h"
#include "game/modes/levels/floor_is_lava_runner.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/modes/levels/rumble_runner.h"
#include "game/modes/levels/rumble_score.h"
#include "game/modes/levels/simple_runners.h"
#include "game/modes/match/players_level.h"
#include "game/shell/pause_menu.h"
#include "game/shell/prizes.h"
#include "game/shell/timers.h"
#include "tests/engine/core/logged.h"
#include "tests/game/level_editor/editor_fixture.h"
#include "tests/game/tour_step.h"

namespace game {
namespace {

using Phase = Run::Phase;

class GameModesTest : public EditorTest {
protected:
    template <class T> static T& The() { return *Find::First<T>(Inactive::Include); }

    static void WaitFor(const GameModeRunnerBase& runner, Phase phase) {
        for (int frame = 0; frame < 4500 && runner.CurrentPhase() != phase; frame++) {
            if (auto* flight = Find::First<CameraFlight>()) flight->Complete();
            Frame();
        }
        if (runner.CurrentPhase() != phase) throw Error("The run does not get there");
    }
    static void Play(GameModeRunnerBase& runner) {
        The<PlayModeButtonHelper>().Play(runner, runner.GetPlayModes().front());
        WaitFor(runner, Phase::Running);
    }
    template <class Panel> static void GoOn() {
        for (int frame = 0; frame < 300 && !Find::First<Panel>(); frame++) Frame();
        Frame();
        Find::First<Panel>()->screenButton->clicked.Raise();
        Run(0.1);
    }
    static void PassDownTheStrip(const GameModeRunnerBase& runner) {
        for (float z = -60; z < 90 && runner.CurrentPhase() != Phase::Over; z += 3) Truck().MoveTo({-10, 2, z}, {}), Frame();
    }
    static void PutTruckAt(Vec3 place) {
        Truck().MoveToGround(place, {});
        Run(0.3);
    }
};

TEST_F(GameModesTest, TrucksOfAMatchStandBesideEachOtherHoweverFewPlacesTheLevelHas) {
    Open(Template("Empty Field"));
    The<FreestyleData>().playerCount = 1;
    const auto& places = FurnishForFreestyle()->spawnPoints;
    ASSERT_EQ(places.size(), 8u);
    for (std::size_t i = 0; i < places.size(); i++)
        for (std::size_t j = 0; j < i; j++)
            EXPECT_GT(Distance(places[i]->Position(), places[j]->Position()), 6) << i << " " << j;
}

TEST_F(GameModesTest, EveryModeIsDrivenAndRestartedAndLeavesTheLevelAsItWas) {
    Open(Template("Stunt Park"));
    for (GameModeRunnerBase* runner : GameModeRunnerBase::All()) {
        if (runner->GetPlayModes().empty()) continue;  // modes without play modes only record lines
        SCOPED_TRACE(runner->GamemodeTag());
        The<GameModesData>().Show(runner->Mode());
        Run(0.1);
        if (!runner->GetPlayModes().front().enabled) continue;  // this mode needs more than being switched on
        const Bytes before = Save();
        complaints_.clear();
        Play(*runner);
        Body& crate = *Named("Stack of Crates")->Get<Body>(Where::Below);
        const Vec3 placed = crate.GetTransform().Position();
        Run(0.1);
        crate.SetVelocity({0, 9, 9});
        Run(0.5);
        EXPECT_GT(Distance(crate.GetTransform().Position(), placed), 1);

        runner->Restart();
        WaitFor(*runner, Phase::Running);
        EXPECT_LT(Distance(crate.GetTransform().Position(), placed), 0.1f);
        Run(0.1);
        crate.SetVelocity({0, 9, 9});
        Run(0.3);

        RuntimeEditorPlayMode::ExitPlayMode();
        Run(0.1);
        EXPECT_LT(Distance(crate.GetTransform().Position(), placed), 0.001f);
        EXPECT_FALSE(Find::First<TruckRoot>());
        EXPECT_EQ(Time::Scale(), 0);
        EXPECT_TRUE(Save() == before);
        EXPECT_EQ(complaints_, std::vector<std::string>());
    }
}

TEST_F(GameModesTest, EveryPropOutlastsDeletionAndATestDrive) {
    Open(Template("Empty Field"));
    complaints_.clear();
    int placed = 0;
    for (const auto& entry : Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list) {
        SCOPED_TRACE(entry->DisplayName());
        const Ref prop = &SceneObjectUtils::InstantiateProp(entry->asset);
        prop->SetName(fmt::format("{} {}", entry->DisplayName(), placed));
        prop->GetTransform().SetPosition({float(placed % 12) * 80 - 440, 1, float(placed / 12) * 80});
        placed++;
        Selection::SelectObjects(std::array{prop.Get()});
        Frame(), Frame();
        const auto before = SerializationHelper::SaveDataToPropertyMaps(*prop);
        const std::string name = prop->Name();
        SelectionOperations::DestroySelectedObjects();
        Frame();
        UndoManager::Undo();
        Frame();
        ASSERT_TRUE(Named(name));
        EXPECT_EQ(ToJson(SerializationHelper::SaveDataToPropertyMaps(*Named(name))), ToJson(before));
    }
    const auto built = Listing();
    Play(The<FreeroamGameModeRunner>());
    Run(2);
    RuntimeEditorPlayMode::ExitPlayMode();
    Run(0.1);
    EXPECT_EQ(Differences(Listing(), built), std::vector<std::string>());
    EXPECT_EQ(complaints_, std::vector<std::string>());
}

TEST_F(GameModesTest, AGroupIsThereOnlyInItsModesAndMarkersOnlyWhileTheirModeIsEnabled) {
    Open(Template("Rumble Pit"));
    Selection::SelectObjects(std::array{Named("Plateau")});
    SelectionOperations::CreateNamedGroup("Stage");
    Frame();
    Named("Stage")->Get<GroupInspectorControl>()->showFreeroam = false;
    The<GameModesData>().Show(The<ChallengeData>());
    UndoManager::Undo();
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());

    Play(The<FreeroamGameModeRunner>());
    EXPECT_FALSE(Named("Plateau")->ActiveInHierarchy());
    RuntimeEditorPlayMode::ExitPlayMode();
    EXPECT_TRUE(Named("Plateau")->ActiveInHierarchy());
    EXPECT_FALSE(Named("Challenge Start")->ActiveInHierarchy());

    // The layer is hidden in the editor, but the object still exists in its game modes.
    GamemodeLayerFilter::Show(GamemodeLayer::Freeroam);
    EXPECT_FALSE(Named("Plateau")->ActiveInHierarchy());
    Play(The<RumbleGameModeRunner>());
    EXPECT_TRUE(Named("Plateau")->ActiveInHierarchy());
    RuntimeEditorPlayMode::ExitPlayMode();
    EXPECT_FALSE(Named("Plateau")->ActiveInHierarchy());
    GamemodeLayerFilter::Show(GamemodeLayer::All);
    EXPECT_TRUE(Named("Plateau")->ActiveInHierarchy());

    for (const bool there : {false, true}) {
        Enter<GameModeCommunityPlay>(level, there ? "RUMBLE" : "FREEROAM");
        Run(0.5);
        EXPECT_EQ(Named("Plateau")->ActiveInHierarchy(), there);
    }
}

TEST_F(GameModesTest, WhoFallsOffTheLevelIsPutBackToItsStart) {
    Open(Template("Stunt Park"));
    Play(The<FreestyleGameModeRunner>());
    const Vec3 start = Truck().GetTransform().Position();
    Truck().MoveTo({0, -70, 0}, {});
    Run(1);
    EXPECT_LT(Distance(Truck().GetTransform().Position(), start), 8);
}

TEST_F(GameModesTest, LavaSendsTheTruckBackToItsCheckpointAndCostsAStar) {
    Open(Template("Lava Run"));
    auto& runner = The<FloorIsLavaGameModeRunner>();
    Play(runner);
    const Vec3 checkpoint = Named("Checkpoint")->GetTransform().Position();
    PutTruckAt(checkpoint);
    PutTruckAt({60, 0, 0});
    Run(2);
    EXPECT_LT(Distance(Truck().GetTransform().Position(), checkpoint), 4);

    PutTruckAt(Named("Finish")->GetTransform().Position());
    EXPECT_EQ(runner.CurrentPhase(), Phase::Over);
    EXPECT_EQ(runner.Stars(), 2);

    Answer("Again");
    WaitFor(runner, Phase::Running);
    PutTruckAt(Named("Finish")->GetTransform().Position());
    EXPECT_EQ(runner.Stars(), 3) << "the last try counts no more";
    Answer("Again");
    WaitFor(runner, Phase::Running);
    PutTruckAt({60, 0, 0});
    Run(2);
    EXPECT_LT(Distance(Truck().GetTransform().Position(), Named("Start")->GetTransform().Position()), 4);
    RuntimeEditorPlayMode::ExitPlayMode();
    EXPECT_FALSE(RuntimeEditorPlayMode::IsPlayModeActive());
}

TEST_F(GameModesTest, LiftsOverLavaStartFromTheSamePlaceInEachTry) {
    Open(Template("Lava Run"));
    SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/Stunts/lift"));
    Frame();
    auto& runner = The<FloorIsLavaGameModeRunner>();
    const auto& lift = The<ObstacleFlipperController>();
    The<PlayModeButtonHelper>().Play(runner, runner.GetPlayModes().front());
    Run(1.5);  // the driver watches the flight over the course, which a second try leaves out
    WaitFor(runner, Phase::Running);
    const float first = lift.Clock();
    runner.Restart();
    WaitFor(runner, Phase::Running);
    EXPECT_NEAR(lift.Clock(), first, 0.1f);
}

TEST_F(GameModesTest, ARunIsLostOnceTheLavaCoversWhereATruckWouldGoBackTo) {
    Open(Template("Lava Run"));
    auto& runner = The<FloorIsLavaGameModeRunner>();
    Play(runner);
    The<FloorIsLavaData>().lava->lava->SetPosition({0, 5, 0});
    PutTruckAt({60, 0, 0});
    Run(2);
    EXPECT_EQ(runner.CurrentPhase(), Phase::Over);
    EXPECT_EQ(runner.Stars(), 0);
    EXPECT_TRUE(Shows("THE LAVA GOT YOU"));

    Answer("Again");
    WaitFor(runner, Phase::Running);
    UITimerCountDown::Instance()->Subtract(1000);
    WaitFor(runner, Phase::Over);
    Run(0.3);
    EXPECT_TRUE(Shows("TIME UP"));
}

TEST_F(GameModesTest, ACourseThatStartsInItsFinishIsNotOfferedAndTheMakerReadsWhy) {
    Open(Template("Lava Run"));
    SceneObject& start = *Named("Start");
    const auto before = TransformState::Create(start.GetTransform());
    start.GetTransform().SetPosition(Named("Finish")->GetTransform().Position());
    UndoManager::PushAction(TransformModificationCommand::Create(start, before));
    UndoManager::Undo(), UndoManager::Redo();
    EXPECT_FALSE(The<FloorIsLavaGameModeRunner>().GetPlayModes().front().enabled);
    EXPECT_TRUE(UnreadyModes().starts_with("Finish trigger is overlapping"));
    UndoManager::Undo();
    EXPECT_EQ(UnreadyModes(), "");

    start.GetTransform().SetPosition({5000, 3, 0});
    UndoManager::PushAction(TransformModificationCommand::Create(start, before));
    UndoManager::Undo(), UndoManager::Redo();
    EXPECT_EQ(UnreadyModes(), "Spawn is outside the play area.");

    // a typed number: nothing was dragged, and nothing undone
    start.GetTransform().SetPosition({0, 3, -60});
    UndoManager::PushAction(TransformModificationCommand::Create(start, before));
    Run(0.1);
    EXPECT_TRUE(The<FloorIsLavaGameModeRunner>().GetPlayModes().front().enabled);
}

TEST_F(GameModesTest, ACourseOverNothingButLavaIsNotReady) {
    Open(Template("Empty Field"));
    The<GameModesData>().Show(The<FloorIsLavaData>());
    Run(0.1);
    EXPECT_TRUE(UnreadyModes().starts_with("Floor Is Lava: Nothing leads over the lava"));
    SceneObject& slab = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/Blocks/platform"));
    slab.GetTransform().SetPosition({0, 2, 5});
    Frame();
    EXPECT_EQ(UnreadyModes(), "");
}

TEST_F(GameModesTest, AStartIsClosedOnlyWhereNothingMayHelpATruckOut) {
    Open(Template("Empty Field"));
    The<GameModesData>().Show(The<FreeroamData>());
    const Vec3 start = The<FreeroamData>().spawn->Position();
    const auto put = [&](const char* path, Vec3 aside, float turn = 0) {
        Transform& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(path)).GetTransform();
        prop.SetPose({start.x + aside.x, 0, start.z + aside.z}, Quat::Euler({0, turn, 0}));
        Frame();
        return &prop.GetObject();
    };
    put("Props/Blocks/wall", {0, 0, -4}), put("Props/Blocks/wall", {-4, 0, 0}, 90), put("Props/Blocks/wall", {4, 0, 0}, 90);
    EXPECT_EQ(UnreadyModes(), "") << "one side is open";
    put("Props/Blocks/wall", {0, 0, 4});
    EXPECT_TRUE(UnreadyModes().starts_with("Free Roam: Walls stand")) << UnreadyModes();
    for (const char* help : {"Props/Ramps/kicker_small", "Props/Crushables/bus", "Props/Stunts/falling_gate"}) {
        SceneObject* const prop = put(help, {0, 0, 2});
        EXPECT_EQ(UnreadyModes(), "") << help;
        DestroyNow(prop);
    }
}

TEST_F(GameModesTest, ADragRaceWithoutLanesIsNotListedAmongTheModesOfALevel) {
    Open(Template("Empty Field"));
    const auto has = [](std::string_view tag) {
        const auto tags = LocalLevels::ModesOf(*Editor().DraftLevel());
        return std::ranges::count(tags, tag) > 0;
    };
    The<DragraceData>().SetGameModeEnabled(true);
    The<FreeroamData>().SetGameModeEnabled(true);
    const auto level = std::make_shared<PublishedLevel>();
    level->SetName("Mine");
    LocalLevels::Save(*level, Save());
    Open(level);
    Editor().OnSaveButtonPressed();
    Run(0.2);
    EXPECT_TRUE(has("FREEROAM"));
    EXPECT_FALSE(has("DRAGRACE"));
    EXPECT_TRUE(Shows("Drag Race: It needs a racing line for both lanes."));
    Answer("OK");

    ASSERT_EQ(LocalLevels::All().size(), 1u);
    LevelLists::ChooseLevelToEdit();
    Answer("Delete a level...");
    Answer("Mine");
    Answer("Delete");
    EXPECT_TRUE(LocalLevels::All().empty());
}

TEST_F(GameModesTest, InARumbleOnlyThoseInTheZoneScoreAndComputersGoThere) {
    Open(Template("Rumble Pit"));
    The<RumbleData>().matchDuration = 90;
    auto& runner = The<RumbleGameModeRunner>();
    Play(runner);
    Run(6);
    const auto& display = The<UIRumbleScore>();
    EXPECT_NEAR(UITimerCountDown::Instance()->CurrentTime(), 84, 2);
    EXPECT_EQ(display.zoneStatusText->Text(), "GET TO THE ZONE!");
    TrickMachine& tricks = *Truck().trickController;
    tricks.Tricking(*tricks.tricks[3], 500);
    EXPECT_EQ(runner.ScoreOf(Truck()), 0);
    EXPECT_TRUE(std::ranges::any_of(Generator::Trucks::Spawned(),
                                    [&](const auto& truck) { return truck && runner.ScoreOf(*truck) > 0; }));
    for (const auto& truck : Generator::Trucks::Spawned()) EXPECT_TRUE(truck->trickController->IsEnabled());
    PutTruckAt({0, 5, -20});
    Run(1);
    EXPECT_GE(runner.ScoreOf(Truck()), 10);
    EXPECT_NEAR(std::atof(display.playerScores[0]->Text().c_str()), runner.ScoreOf(Truck()), 2);
    EXPECT_EQ(display.zoneStatusText->Text(), "IN ZONE - EARNING POINTS!");
    UITimerCountDown::Instance()->Subtract(1000);
    WaitFor(runner, Phase::Over);
}

TEST_F(GameModesTest, OnlyLanesWithALineAreOfferedAndALineIsReplacedOnlyAfterAQuestion) {
    Open(Template("Drag Strip"));
    auto& race = The<DragraceData>();
    race.racingDatas[0]->CleanupEmptyLine();
    EXPECT_EQ(race.SetSpawnPoint(0), race.racingDatas[1].Get());
    EXPECT_FALSE(race.SetSpawnPoint(1));
    EXPECT_FALSE(The<DragRaceGameModeRunner>().GetPlayModes().at(0).enabled);
    const Bytes oneLine = Save();

    race.CopyFirstRacingLine(1, 0, true);
    EXPECT_EQ(race.ConditionAmountCallback(), 2);
    race.CopyFirstRacingLine(1, 0, false);
    Run(0.2);
    EXPECT_TRUE(Shows("copy Raceline 2 to Raceline 1"));
    Answer("Cancel");
    UndoManager::Undo();
    Run(0.1);
    EXPECT_TRUE(Save() == oneLine);

    race.CopyFirstRacingLine(0, 1, true);
    Run(0.2);
    EXPECT_TRUE(Shows("There is no Raceline to mirror from"));

    const auto bend = [&](int lane) {
        const auto& points = race.racingDatas[lane]->splineRecorder->spline.controlPoints;
        return points.at(points.size() / 2).x - points.front().x;
    };
    auto& points = race.racingDatas[1]->splineRecorder->spline.controlPoints;
    points.at(points.size() / 2).x += 4;
    race.CopyFirstRacingLine(1, 0, true);
    EXPECT_NEAR(bend(0), -bend(1), 0.2f);

    const auto offersSecond = [&] { return RecordOf<DragraceData>().Find("secondLineSetUp")->Get(Value(&race)); };
    EXPECT_EQ(offersSecond(), false);
    race.racingDatas[1]->CleanupEmptyLine();
    EXPECT_EQ(offersSecond(), true) << "the first line is there, and the second one is still to be made";
}

TEST_F(GameModesTest, ADragRaceIsNotReadyWhileSomethingStandsOnALine) {
    Open(Template("Drag Strip"));
    The<GameModesData>().Show(The<DragraceData>());
    ASSERT_EQ(UnreadyModes(), "");
    const Vec3 onLine = The<DragraceData>().racingDatas[1]->RacingLine()->nodes.at(5).position;
    const auto with = [&](const char* path, Vec3 aside) {
        SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(path));
        prop.SetName("Thing");
        prop.GetTransform().SetPosition({onLine.x + aside.x, 0, onLine.z + aside.z});
        Frame();
        const std::string unready = UnreadyModes();
        DestroyNow(&prop);
        Frame();
        return unready;
    };
    EXPECT_EQ(with("Props/Obstacles/container", {}),
              "Drag Race: \"Thing\" stands on racing line 2. Move it, or make that line anew.");
    EXPECT_EQ(with("Props/Obstacles/container", {9, 0, 0}), "") << "beside it";
    for (const char* passable :
         {"Props/Ramps/backflip", "Props/Stunts/loop", "Props/Stunts/falling_gate", "Props/Stunts/berm",
          "Props/Crushables/glass_pane", "Props/Crushables/bus", "Props/Blocks/gap_shaper"})
        EXPECT_EQ(with(passable, {}), "") << passable;
    for (float north = -60; north < 60; north += 5) {
        const float aside = north - onLine.z;
        EXPECT_NE(with("Props/Blocks/wall", {0, 0, aside}), "") << "a wall, also on the slopes of ramps, " << north;
    }
}

TEST_F(GameModesTest, InADragEventEachPropHitCostsASecondAndOnlyAQualifiedPlayerGoesOn) {
    Open(Template("Drag Strip"));
    auto& runner = The<DragRaceGameModeRunner>();
    Play(runner);
    const double start = Time::Now();
    Truck().MoveTo({0, 3, -50}, {});  // onto a cone
    Run(2);
    Do("pass gates", {"2"});
    Truck().MoveTo({-10, 2, -60}, {});
    Run(0.4);
    const auto& place = UIDrag::Instance()->dragSplits->position;
    EXPECT_EQ(place->Text(), "2nd");
    Do("pass gates", {"1"});
    EXPECT_EQ(place->Text(), "1st") << "by the times, though the other truck was ahead a moment ago";
    const float driven = float(Time::Now() - start);
    WaitFor(runner, Phase::Over);
    const HeatResult::Side& player = runner.CurrentHeat()->Result().player;
    EXPECT_EQ(player.outcome, HeatResult::Outcome::Timed);
    EXPECT_NEAR(player.total, driven + 1, 0.3);

    GoOn<EndDragModeRaceUI>();
    EXPECT_TRUE(Find::First<EndDragModeQualifyUI>()->qualified->GetObject().ActiveInHierarchy());
    EXPECT_FALSE(Find::First<EndDragModeQualifyUI>()->didnotqualify->GetObject().ActiveInHierarchy());
    GoOn<EndDragModeQualifyUI>();
    EXPECT_EQ(Find::First<EndDragModeRoundUI>()->items.size(), 8);
    GoOn<EndDragModeRoundUI>();
    WaitFor(runner, Phase::Running);

    runner.Restart();  // a new event, in which the player doesn't move
    WaitFor(runner, Phase::Over);
    GoOn<EndDragModeRaceUI>();
    EXPECT_FALSE(Find::First<EndDragModeQualifyUI>()->qualified->GetObject().ActiveInHierarchy());
    GoOn<EndDragModeQualifyUI>();
    EXPECT_EQ(Find::First<EndDragModeRoundUI>()->items.size(), 8 + 4 + 2 + 1);
    GoOn<EndDragModeRoundUI>();
    Run(0.3);
    EXPECT_TRUE(Shows("FINISHED"));
}

TEST_F(GameModesTest, AChallengeWithoutZonesMeasuresEverywhere) {
    Open(Template("Empty Field"));
    The<GameModesData>().Show(The<ChallengeData>());
    The<ChallengeData>().durationSeconds = 45;
    Play(The<ChallengeGameModeRunner>());
    EXPECT_NEAR(UITimerCountDown::Instance()->CurrentTime(), 45, 2);
    Truck().MoveTo({0, 12, 0}, {});
    Run(0.3);
    EXPECT_NEAR(The<ChallengeGameModeRunner>().Measured(), 12, 1);

    The<ChallengeGameModeRunner>().Restart();
    WaitFor(The<ChallengeGameModeRunner>(), Phase::Running);
    EXPECT_LT(The<ChallengeGameModeRunner>().Measured(), 5) << "the last try counts no more";
}

TEST_F(GameModesTest, SignsShowTheScoreOfAChallengeOnlyWhileItIsDriven) {
    Open(Template("Empty Field"));
    The<GameModesData>().Show(The<ChallengeData>());
    SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/Signs/text"));
    Frame();
    auto& sign = The<Text2DData>();
    sign.text = "Jump!", sign.challengeRole = ChallengeDisplayRole::Score;
    sign.ApplyPropertyChanges();
    auto& runner = The<ChallengeGameModeRunner>();
    Play(runner);
    Run(0.2);
    EXPECT_NE(sign.text, "Jump!");
    runner.Stop();
    EXPECT_EQ(sign.text, "Jump!");
}

TEST_F(GameModesTest, APublishedLevelPaysForTheTimeOfEachRunThatScored) {
    const Logged expected;  // no server takes the score
    Open(Template("Stunt Park"));
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());
    const struct {
        int points;
        std::string leaves;  // by this button of the menu, and never sees the results
    } runs[] = {{1000, ""}, {1000, "MAIN MENU"}, {1000, "RESTART RUN"}, {0, ""}};
    for (const auto& [points, leaves] : runs) {
        SCOPED_TRACE(fmt::format("{} {}", points, leaves));
        const std::string own = level->Id();
        Enter<GameModeCommunityPlay>(level, "FREESTYLE");
        auto& runner = The<FreestyleGameModeRunner>();
        WaitFor(runner, Phase::Running);
        level->SetId("published");
        Run(5);
        Truck().trickController->total = points;
        const int cash = Database::profile->cash();
        if (!leaves.empty()) {
            UIPause::SetPaused(true);
            Run(0.5);
            Do("tap", {leaves});
            Run(0.5);
            Do("tap", {leaves});  // the game asks first
        } else {
            UITimerCountDown::Instance()->Subtract(1000);
            WaitFor(runner, Phase::Over);
        }
        EXPECT_NEAR(Database::profile->cash() - cash, points ? Prizes::ForPlayersLevel(5).Cash() : 0, 100);
        level->SetId(own);
    }
}

TEST_F(GameModesTest, APublishedDragEventPaysForAllItsRaces) {
    const Logged expected;  // no server takes the time
    Open(Template("Drag Strip"));
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());
    const std::string own = level->Id();
    Enter<GameModeCommunityPlay>(level, "DRAGRACE");
    auto& runner = The<DragRaceGameModeRunner>();
    WaitFor(runner, Phase::Running);
    level->SetId("published");
    const double first = Time::Now();
    Run(8);
    PassDownTheStrip(runner);
    WaitFor(runner, Phase::Over);
    const double seconds = Time::Now() - first + 5;
    GoOn<EndDragModeRaceUI>();
    GoOn<EndDragModeQualifyUI>();
    GoOn<EndDragModeRoundUI>();
    WaitFor(runner, Phase::Running);
    Run(5);
    const int cash = Database::profile->cash();
    UIPause::SetPaused(true);
    Run(0.5);
    Do("tap", {"MAIN MENU"});
    Do("expect text", {"You lose the rounds that you have won in this event."});
    Run(0.5);
    Do("tap", {"MAIN MENU"});
    EXPECT_NEAR(Database::profile->cash() - cash, Prizes::ForPlayersLevel(seconds).Cash(), 100);
    level->SetId(own);
}

TEST_F(GameModesTest, CameraListsGrowWithTheirCountsWithinBounds) {
    Open(Template("Empty Field"));
    auto& mode = The<FreestyleData>();
    mode.tvCameraCount = 2'000'000'000, mode.panCount = 3;
    mode.ValidateCameraPositions();
    ASSERT_EQ(mode.TVCameraPositions().size(), 12);
    EXPECT_EQ(mode.TVCameraPositions()[5].label, "Camera 6");
    EXPECT_EQ(mode.cameraPans.at(2).points[0].position, (Vec3{-10, 0, 0}));
    mode.tvCameraCount = 4;
    mode.ValidateCameraPositions();
    EXPECT_EQ(mode.tvCameraPositions.size(), 12);
}

TEST_F(GameModesTest, ASavedLevelIsPlayedInTheModeOfItsTagOrExplained) {
    Open(Template("Lava Run"));
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());

    Enter<GameModeCommunityPlay>(level, "FLOORISLAVA");
    WaitFor(The<FloorIsLavaGameModeRunner>(), Phase::Running);
    EXPECT_FALSE(RuntimeSceneEditor::IsRunning());
    PutTruckAt(Named("Finish")->GetTransform().Position());
    EXPECT_EQ(The<FloorIsLavaGameModeRunner>().Stars(), 3);
    Press("done-btn");  // in the screen for the photo
    Answer("Done");
    Settle();
    EXPECT_EQ(ModeName(), "GameModeGarage");

    Enter<GameModeCommunityPlay>(level, "floorislava");
    Run(0.3);
    EXPECT_TRUE(Shows("Failed to load level"));
    EXPECT_EQ(Time::Scale(), 1);
    Run(0.5);
    Do("keys", {"Escape"});
    Run(0.5);
    Settle();
    EXPECT_EQ(ModeName(), "GameModeMainMenu");
}

TEST_F(GameModesTest, ALevelThatIsDamagedSaysSoInsteadOfBlamingTheConnection) {
    Open(Template("Lava Run"));
    const auto level = std::make_shared<PublishedLevel>();
    LocalLevels::Save(*level, Save());
    Files::Replace(Files::In(LocalLevels::Folder(), LocalLevels::IdOf(*level) + ".bytes"), AsBytes("no level"));
    Enter<GameModeCommunityPlay>(level, "FLOORISLAVA");
    Run(0.3);
    EXPECT_TRUE(Shows("its file is damaged"));
}

}  // namespace
}  // namespace game
