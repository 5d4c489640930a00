#include "engine/assets/assets.h"
#include "engine/scene/find.h"
#include "game/modes/roam/freeroam_events.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

using Phase = FreeroamEventPhase;
using Type = FreeroamEventType;

// Runs an event from its announcement to the pause after it, with players but without trucks. The first player is the host.
class PhasesTest : public EngineTest {
protected:
    PhasesTest() : EngineTest({.content = {"content", "tests/game/roam/content"}, .pictures = false, .firstScene = false}) {}
    ~PhasesTest() override {
        for (const Ref<NetworkSession>& session : sessions_)
            if (session) session->End().Forget();
    }

    void Enter(int players) {
        for (int i = 0; i < players; i++) {
            sessions_.emplace_back(&SceneObject::Create("Session").Add<NetworkSession>());
            for (const auto start = sessions_.back()->Start({.name = "roam"}); !start.Done();) Frame();
            if (i == 0) id_ = sessions_[0]->Spawn(*Assets::Load<SceneObject>("Events"), {}).Id();
            Run(0.2);
        }
        Events(0).HostSetBotFill(0);
        Next(Phase::Idle);
    }
    FreeroamEvents& Events(std::size_t player) { return *sessions_[player]->Find(id_)->Get<FreeroamEvents>(); }

    void JoinAll() {
        for (std::size_t i = 0; i < sessions_.size(); i++) Events(i).JoinActiveEvent();
        Run(0.2);
    }
    // Ends the present phase, and waits until all players know the next one.
    void Next(Phase wanted) {
        for (const auto& session : sessions_)
            if (session && session->Running()) session->Find(id_)->Get<FreeroamEvents>()->HostSetPhaseSeconds(0);
        Run(0.3);
        for (std::size_t i = 0; i < sessions_.size(); i++)
            if (sessions_[i] && sessions_[i]->Running()) EXPECT_EQ(Events(i).Phase(), wanted) << "player " << i;
    }
    void Leave(std::size_t player) {
        sessions_[player]->End().Forget();
        Run(0.3);
    }

    std::vector<Ref<NetworkSession>> sessions_;
    NetworkId id_;
};

TEST_F(PhasesTest, WithoutAnybodyItIsCalledOff) {
    Enter(1);
    Events(0).HostPlaceEvent(Type::KingOfTheHill, {});
    Next(Phase::Joining);
    Next(Phase::Cooldown);
    EXPECT_FALSE(Events(0).TryGetEventWinner());
    Next(Phase::Idle);
}

TEST_F(PhasesTest, OnePlaysAloneButNotWhatNeedsARival) {
    Enter(1);
    FreeroamEvents& events = Events(0);
    events.HostPlaceEvent(Type::Tag, {});
    EXPECT_EQ(events.Phase(), Phase::Idle);

    events.HostPlaceEvent(Type::KingOfTheHill, {});
    Next(Phase::Joining);
    events.JoinActiveEvent();
    Next(Phase::Countdown);
    EXPECT_TRUE(events.EventTeleportLocked());
    Next(Phase::Active);
    Next(Phase::Results);
    EXPECT_FALSE(events.LocalIsWinner()) << "nobody wins with nothing done";
    Next(Phase::Cooldown);
}

TEST_F(PhasesTest, WhoDrawsSharesThePlace) {
    Enter(3);
    Events(0).HostPlaceEvent(Type::MoneyDropFrenzy, {});
    Next(Phase::Joining);
    for (std::size_t i = 0; i < 3; i++) Events(i).JoinActiveEvent();
    Next(Phase::Countdown);
    Next(Phase::Active);
    for (const std::size_t i : {1, 2}) {
        EventParticipant ahead = *Events(0).TryGetParticipant(Events(i).LocalSlot());
        ahead.score = ahead.standing = 5;
        Events(0).SetParticipant(Events(i).LocalSlot(), ahead);
    }
    Next(Phase::Results);
    EXPECT_FALSE(Events(0).LocalIsWinner());
    EXPECT_TRUE(Events(1).LocalIsWinner() && Events(2).LocalIsWinner());
}

TEST_F(PhasesTest, ThreePlayAndItGoesOnWithoutTheHost) {
    Enter(3);
    Events(0).HostPlaceEvent(Type::Tag, {});
    Next(Phase::Joining);
    for (std::size_t i = 0; i < 3; i++) Events(i).JoinActiveEvent();
    Next(Phase::Countdown);
    EXPECT_EQ(Events(2).JoinedCount(), 3);
    Next(Phase::Active);

    Leave(0);
    EXPECT_TRUE(Events(1).IsEventHost());
    EXPECT_EQ(Events(2).Phase(), Phase::Active);
    EventParticipant ahead = *Events(1).TryGetParticipant(Events(2).LocalSlot());
    ahead.aux = ahead.standing = 500;
    Events(1).SetParticipant(Events(2).LocalSlot(), ahead);
    Next(Phase::Results);
    EXPECT_TRUE(Events(2).LocalIsWinner());
    EXPECT_FALSE(Events(1).LocalIsWinner());
    Next(Phase::Cooldown);
}

TEST_F(PhasesTest, NoneBeginsByItselfWhileTheHostChooses) {
    Enter(2);
    NetworkTruck::local = &SceneObject::Create("Truck").Add<NetworkTruck>();
    Events(0).hostIsChoosing = true;
    Next(Phase::Idle);
    Events(0).hostIsChoosing = false;
    Next(Phase::Announce);
}

TEST_F(PhasesTest, TheNextEventBeginsWithNobodyInIt) {
    Enter(2);
    for (int event = 0; event < 2; event++) {
        Events(0).HostPlaceEvent(Type::CaptureTheFlag, {});
        Next(Phase::Joining);
        EXPECT_EQ(Events(1).JoinedCount(), 0);
        JoinAll();
        Next(Phase::Countdown);
        Next(Phase::Active);
        Next(Phase::Results);
        Next(Phase::Cooldown);
        EXPECT_TRUE(Find::All<NetworkEventProp>().empty()) << "its flag is still there";
        Next(Phase::Idle);
    }
}

TEST_F(PhasesTest, WhoLeavesAnEventCountsNowhere) {
    Enter(2);
    Events(0).HostCycleDuration();
    Events(0).HostPlaceEvent(Type::KingOfTheHill, {});
    Next(Phase::Joining);
    JoinAll();
    Next(Phase::Countdown);
    Next(Phase::Active);
    EXPECT_NEAR(Events(1).PhaseSecondsRemaining(), 120, 1) << "2 MINUTES";
    Events(1).LeaveActiveEvent();
    Run(0.3);
    EXPECT_FALSE(Events(1).LocalIsParticipant());
    EXPECT_EQ(Events(0).GetStandingsSnapshot().size(), 1u);
    EXPECT_EQ(Events(0).Phase(), Phase::Active);
}

TEST_F(PhasesTest, EachRoundBeginsAnewAndMostRoundsWin) {
    constexpr int kBestOf3 = 4, kCaptures = 4;  // places in the lists of formats, and of the event's numbers
    Enter(2);
    for (int i = 0; i < kBestOf3; i++) Events(0).HostCycleDuration();
    Events(0).HostPlaceEvent(Type::CaptureTheFlag, {});
    Next(Phase::Joining);
    JoinAll();
    const int winners[] = {1, 0, 1};
    for (int round = 0; round < 3; round++) {
        Next(Phase::Countdown);
        EXPECT_EQ(Events(1).RoundIndex(), round + 1);
        EXPECT_EQ(Events(0).GetModeData(kCaptures), 0) << "left from the last round";
        EXPECT_EQ(Find::All<NetworkEventProp>().size(), 2u) << "one flag, as each of both players sees it";
        Next(Phase::Active);
        Events(0).SetModeData(kCaptures, 3);
        const int slot = Events(std::size_t(winners[round])).LocalSlot();
        EventParticipant ahead = *Events(0).TryGetParticipant(slot);
        EXPECT_EQ(ahead.score, 0);
        ahead.score = 3, ahead.standing = round == 1 ? 9'000'000 : 3'000'000;
        Events(0).SetParticipant(slot, ahead);
    }
    Next(Phase::Results);
    EXPECT_TRUE(Events(1).LocalIsWinner());
    EXPECT_FALSE(Events(0).LocalIsWinner());
}

TEST_F(PhasesTest, WhoeverIsLeftWithoutARivalIsNotSentIntoTheEvent) {
    Enter(3);
    Events(0).HostPlaceEvent(Type::Tag, {});
    Next(Phase::Joining);
    Events(1).JoinActiveEvent();
    Next(Phase::Cooldown);
}

}  // namespace
}  // namespace game
