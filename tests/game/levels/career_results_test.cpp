// What a run in the career is worth. Each place says the same: the results, the prize, the save and the next arena.
#include "engine/assets/preferences.h"
#include "engine/physics/body.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/championships.h"
#include "game/data/store/levels.h"
#include "game/data/store/truck_damage.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/ui/menu_keys.h"
#include "game/modes/career/championship/game_mode_championship.h"
#include "game/modes/career/game_mode_freestyle.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/run/run_rules.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/pause_menu.h"
#include "game/shell/timers.h"
#include "tests/game/levels/career_fixture.h"
#include "tests/game/tour_step.h"

using namespace engine;

namespace game {

class CareerResultsTest : public CareerModeTest {
protected:
    static void Dent() {
        Truck().Get<DamageTarget>(Where::Below)->DeformMesh({{0, 0.9f, 2}, {0, -1, 0}, {0, -1, 0}, {}, 0.2f});
    }
    // Drives a freestyle run with so many points on the clock's side, a dent, and a combo of 500 that still runs at its end.
    static void Drive(GameModeFreestyle& mode, int points, bool givesUp = false) {
        for (int tenths = 0; tenths < 200 && !mode.run->Running(); tenths++) Run(0.1);
        ASSERT_TRUE(mode.run->Running());
        Run(0.5);  // until the truck stands
        Dent();
        TrickMachine& tricks = *Truck().trickController;
        tricks.total = points, tricks.stuckTricks = 4;
        tricks.TrickStarted(*tricks.tricks[3], true);
        tricks.Tricking(*tricks.tricks[3], 500);
        if (givesUp) return mode.run->GiveUp();
        UITimerCountDown::Instance()->Subtract(UITimerCountDown::Instance()->CurrentTime());
        Run(1.5);
        ASSERT_TRUE(PostRunScreen::IsShowing());
        Press("done-btn");
    }
    // Waits behind the start until the other one has won, and finishes all the same.
    static void LoseRace() {
        Run(26);
        Do("pass gates", {"3"});
        Do("expect text", {"YOU LOST!"});
    }
};

TEST_F(CareerResultsTest, ASingleRunPaysWhatItShowsAndOpensTheNextArenaOnlyToTheWinner) {
    const LevelAsset& arena = *Database::Level(1);
    const struct {
        int points;
        bool givesUp;
        int counts, place;
    } runs[] = {{900'000, true, 0, 12}, {1000, false, 1500, 12}, {900'000, false, 900'500, 1}};
    for (const auto& run : runs) {
        SCOPED_TRACE(run.counts);
        auto& mode = Enter<GameModeFreestyle>(1, true, false);
        const int before = Database::profile->cash();
        Drive(mode, run.points, run.givesUp);
        const UIEndScreen& screen = *UIEndScreen::Instance();
        EXPECT_EQ(screen.cash->Text(), FormatNumber(before, "$#,##0")) << "what was won has yet to fly there";

        const int stuck = run.givesUp ? 4 : 5;
        EXPECT_EQ(Database::profile->cash() - before,
                  Prizes::ForEvent(arena, run.place).Cash() + Prizes::FreestyleSponsor(arena, run.counts, stuck).Cash());
        const auto& rows = screen.positions->item;
        const auto& own = run.place == 1 ? rows.front() : rows.back();
        EXPECT_EQ(own->points->Text(), FormatNumber(run.counts, "N0"));
        EXPECT_EQ(own->cash->Text(), "$" + FormatNumber(Prizes::ForEvent(arena, run.place).Cash(), "N0"));
        EXPECT_EQ(Database::IsLevelUnlocked(*Database::Level(2)), run.place == 1);
        EXPECT_EQ(Database::FindBestFreestyleResult(1)->points, run.counts);
        EXPECT_TRUE(Database::GetTruckDamage(kTruck)) << "the garage has to repair it";
        EXPECT_FALSE(UIPause::OffersEndRun());
    }
}

TEST_F(CareerResultsTest, ADragEventThatIsGivenUpCountsAsTheLastPlace) {
    const LevelAsset& arena = *Database::Level(1);
    const int before = Database::profile->cash();
    Enter<GameModeDrag>(1, true, true);
    Run(0.5);
    Dent();
    Do("pad", {"PadStart"});
    Do("click", {"END RUN"});
    Do("expect text", {"FORFEIT"});
    EXPECT_EQ(Database::profile->cash() - before, Prizes::ForEvent(arena, 12).Cash());
    EXPECT_TRUE(Database::GetTruckDamage(kTruck));
    EXPECT_LT(DragDifficulty::Get(1), 1) << "the others let up";
    for (const char* next : {"DID NOT QUALIFY!", "KNOCKED-OUT", "12th"}) {
        Do("pad", {"PadA"});
        Do("expect text", {next});
    }
    for (int place = 8; const auto& row : UIEndScreen::Instance()->positions->item)
        EXPECT_EQ(row->cash->Text(), "$" + FormatNumber(Prizes::ForEvent(arena, place++).Cash(), "N0"));
}

TEST_F(CareerResultsTest, CarsStandBehindTheFinishOnlyIfThePlayerWantsThem) {
    for (const bool wanted : {true, false}) {
        Enter<GameModeDrag>(1, wanted, true);
        Run(0.5);
        EXPECT_EQ(Find::ByTag("vehicles").size() > 0, wanted);
        Do("pad", {"PadStart"});
        Do("click", {"RESTART RUN"});
        Run(1);
        Settle();
        Run(0.5);
        EXPECT_EQ(Find::ByTag("vehicles").size() > 0, wanted) << "after a restart";
    }
}

TEST_F(CareerResultsTest, ALostRaceKeepsItsTimeAndTheNextTryShowsIt) {
    GameEntities::DragResult drag;  // another kind of race, whose record stands elsewhere
    drag.level = 1, drag.isPlayer = true, drag.splits = {2, 2, 2};
    Database::SetDragScore(drag);
    Enter<GameModeSideBySide>(1, true);
    LoseRace();
    const auto kept = Database::FindBestSideBySideResult(1);
    ASSERT_TRUE(kept);
    Do("pad", {"PadA"});  // TRY AGAIN
    Do("expect no text", {"YOU LOST!"});
    Run(5);
    EXPECT_EQ(UIDrag::Instance()->dragSplits->bestTime->Text(), TimeHelperS::SSmmmDot(kept->Total()));
}

TEST_F(CareerResultsTest, AChampionshipPaysNothingForALostRaceThatIsDrivenAgain) {
    Enter<GameModeChampionship>(std::cref(*Database::Championship(1)), std::nullopt);
    Enter<GameModeDrag>(Database::Events(1).at(0).level, *Database::FindUnfinishedChampionship(1), true);
    EXPECT_EQ(MechanicalFailures::CurrentScope(), MechanicalFailureScope::Championship);
    const Vec3 start = Truck().GetTransform().Position();
    Truck().chassis->SetVelocity({3, 0, 3});  // as if it stood on a slope
    Run(1);
    EXPECT_LT(Distance(Truck().GetTransform().Position(), start), 0.3f) << "the lights are still red";

    Run(5);
    Do("pass gates", {"3"});
    for (const char* next : {"YOU WON!", "QUALIFIED!", "Quarter Final"}) {
        Do("expect text", {next});
        Run(0.3);
        Do("pad", {"PadA"});
    }
    const int cash = Database::profile->cash();
    LoseRace();
    EXPECT_EQ(Database::profile->cash(), cash) << "who closes the game now drives the event anew";
}

TEST_F(CareerResultsTest, OpponentsAreFasterOnceThePlayerHasStoodOnPodiums) {
    std::vector<float> seconds;
    for (const int podiums : {0, 12}) {
        Preferences::Set("TOP_3_WINS", podiums);
        Enter<GameModeDrag>(1, true, true);
        Run(0.5);
        Do("pad", {"PadStart"});
        Do("click", {"END RUN"});
        Do("expect text", {"FORFEIT"});
        Do("pad", {"PadA"});
        Do("expect text", {"DID NOT QUALIFY!"});
        seconds.push_back(std::stof(Find::First<UIEndDragQualify>()->dragItem[0]->seconds->Text()));
    }
    EXPECT_GT(seconds[0], seconds[1] * 1.2f);
}

TEST_F(CareerResultsTest, AChampionshipGoesOnInAnotherTruckAndCountsEachEvent) {
    const ChampionshipInfo& first = *Database::Championship(1);
    Enter<GameModeChampionship>(std::cref(first), std::nullopt);
    ChampionshipResults run = *Database::FindUnfinishedChampionship(1);
    run.nextEvent = 1;
    Database::StoreObject(run);
    constexpr int kOther = 33;
    Database::SetUnlockedTruck(Database::profile->truck = kOther);
    Enter<GameModeChampionship>(std::cref(first), run);
    EXPECT_EQ(Database::FindUnfinishedChampionship(1)->oid, run.oid) << "the same championship";

    const int arena = Database::Events(1).at(1).level;
    auto& freestyle = Enter<GameModeFreestyle>(arena, run, true);
    EXPECT_EQ(MechanicalFailures::CurrentScope(), MechanicalFailureScope::Championship);
    Drive(freestyle, 900'000);
    const ChampionshipResults after = *Database::FindUnfinishedChampionship(1);
    EXPECT_EQ(after.nextEvent, 2);
    EXPECT_EQ(after.eventTrophies.at(1), 3);
    const ChampionshipEntrant leader = Database::FindChampionshipEntrants(run.oid).front();
    EXPECT_EQ(leader.truck, kOther);
    EXPECT_EQ(leader.points, first.points.front());
    EXPECT_FALSE(Database::IsLevelUnlocked(*Database::Level(arena + 1))) << "it opens its own arenas";
}

}  // namespace game
