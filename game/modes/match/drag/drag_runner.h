#pragma once

#include <algorithm>
#include <array>
#include <optional>

#include "game/modes/match/drag/witness.h"
#include "game/modes/match/runner_base.h"
#include "game/run/drag/gate_guide.h"
#include "game/run/drag_start.h"
#include "game/run/run.h"
#include "game/screens/rooms/drag_board.h"

namespace game {
struct ReplayStanding;

class NetworkTruck;
class PopupDialog;
class UIDrag;

enum class DragEventPhase { None, Gathering, Intro, HeatIntro, Staging, Racing, HeatResult, Bracket, Results, Holding };

struct DragEntrant {
    engine::PlayerRef player;
    engine::NetText<16> account = {};  // account and driver's name identify an entrant who comes back
    engine::NetText<32> driver = {}, truck = {};
    int awayTick = 0;  // since when they are gone; 0: they are here
};

// A drag race of up to eight, two at a time, until each place is decided. The host leads through the heats; whoever races
// measures their own times, from the tick at which the host lets it go green. Everybody else watches.
// Source files: drag_runner.cpp (each peer), drag_show.cpp (what they see of it), drag_host.cpp (what the host decides),
// drag_replay.cpp.
class MultiplayerDragRaceManager final : public MultiplayerGamemodeRunnerBase, public IRunMode {
public:
    void OnUpdate() override;
    void OnPhysics() override;
    static void Describe(engine::Type<MultiplayerDragRaceManager>&);

    // Events of the player's own run
    void OnCountdown(Run&) override;
    void OnGo(Run&) override;
    void OnRun(Run&) override;
    void OnOver(Run&, End) override;
    void OnMenu(Run&, PauseMenuAction) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;
    std::optional<RunPlace::Pose> RespawnPlace(Run&) override;
    void OnRespawned(Run&) override;
    double Now() const override { return SessionTime(); }

private:
    using PlayerRef = engine::PlayerRef;
    using Sender = engine::Sender;
    using Self = MultiplayerDragRaceManager;
    using Phase = DragEventPhase;
    static constexpr int kNobody = -1;
    static constexpr double kResultsSkip = 6;  // seconds: then the host may end the results
    static constexpr double kHeatIntro = 12;   // seconds that a heat waits for racers who are here

    void InitializeMultiplayerGamemode(Level&) override;
    void InitializeOnPlayersLevel() override;
    void DeinitializeMultiplayerGamemode() override;
    EventInfoType ArenaEvent() const override { return EventInfoType::Drag; }

    // A copy of the bracket, to read or to work on.
    struct Copy {
        std::array<DragLane, 2 * DragBracket::MaxHeats> lanes;
        std::array<int, DragBracket::MaxHeats> winners;
        DragBracket bracket;
    };
    std::unique_ptr<Copy> Read() const;
    std::unique_ptr<Copy> Witnessed() const;  // the copy with the results that this game has seen itself
    void Write(const Copy&);

    // drag_host.cpp
    void Decide() override;
    bool HasBegun() const override { return netPhase_ != Phase::None; }
    void SeedEvent();
    bool HasNewcomer() const;
    void Enter(Phase, double seconds);
    void ContinueRound(int round);
    void BeginHeat(int heat);
    void EndHeat();
    void EnterResults();
    void HoldOrForfeit(int lanes);
    void WatchPresence();
    void TickRacing();
    void TickHolding();
    void AddFlags(int lanes, LaneFlags);
    int AwayLanes() const;
    int LanesInPlay() const;
    int MissingLanes() const;  // lanes in play whose racers are away
    int HoldVoters() const;    // a bit for each entrant who may say that they go on without the missing ones
    void FollowTrucks();
    float Progress(int lane) const;   // 0 to 1
    bool HasLeft(int entrant) const;  // and not only lost the line for a moment
    bool IsHere(int entrant) const;
    bool IsHere(PlayerRef) const;
    double RaceSeconds() const;
    void TakeReady(Sender, engine::NetText<32> truck);
    void TakeLaneReady(Sender, int run, int lane);
    void TakeVote(Sender, int run);
    void TakeReport(Sender, int run, int lane, int reactionMs, int elapsedMs, uint8_t flags);
    void SkipResults(Sender);

    // drag_replay.cpp
    void BeginHeatReplay();
    void EndHeatReplay();
    std::vector<ReplayStanding> HeatStandings() const;

    // drag_runner.cpp
    void BeginRun();
    void PrepareTruck(int lane);
    void TickRacer();
    void Finished(float seconds);
    void ShowLead();
    bool IsDecided() const {  // whether the present heat is decided
        return netPhase_ == Phase::HeatResult || netPhase_ == Phase::Bracket || netPhase_ == Phase::Results;
    }
    bool Races() const { return run_ && !gaveUp_; }
    void AskToVote();
    void HearTrucks();
    void Report();
    void WatchRacers();
    void TellReady();
    DragLine& Line(int lane) const;
    int EntrantOf(PlayerRef) const;  // 0: the player only watches
    int LocalLane() const;           // the lane of this game's player in the present heat, or kNobody
    NetworkTruck* TruckIn(int lane) const;
    double SecondsTo(int tick) const;

    // drag_show.cpp
    void Watch();
    void Show();
    void ShowPhase();  // called once for each phase
    void ShowLive();   // each frame
    void ShowBracket(const Copy&, int liveHeat, bool animate);
    void ShowHeatResult(const Copy&);
    void PayOnceDecided(const Copy&);
    std::size_t OwnPlace(std::size_t told, const Copy&) const;
    void ShowResults(const Copy&);
    void ShowTree(bool stands);
    void ShowRace();
    void ShowWhoIsAway();
    std::string DriverOf(int entrant) const, TruckNameOf(int entrant) const;
    std::string RoundName(const Copy&, int heat) const;
    std::string HeatText(const Copy&, int heat) const;
    std::string ChipText(const Copy&) const;
    DragBoard::SlotView SlotOf(int entrant, int winner, bool isFirstRound) const;
    DragBoard::RacerView RacerIn(int lane) const;
    DragBoard::TreeLights LightsOf(int lane) const;
    DragBoard::LaneLiveView TimesOf(int lane);

    // The state, within its bounds whatever the host says.
    int EntrantCount() const { return std::clamp(netEntrantCount_.Get(), 0, DragBracket::MaxEntrants); }
    int Heat() const { return std::clamp(netHeat_.Get(), 0, DragBracket::MaxHeats - 1); }
    DragLane LaneAt(int place) const;
    int WinnerOf(int heat) const;
    int HeatWinner() const;  // winner of the present heat, as far as this game has heard

    engine::Net<Phase> netPhase_{this};
    engine::NetArray<DragEntrant, DragBracket::MaxEntrants> netEntrants_{this};
    engine::NetArray<DragLane, 2 * DragBracket::MaxHeats> netLanes_{this};
    engine::NetArray<int, DragBracket::MaxHeats> netWinners_{this};
    engine::Net<int> netEntrantCount_{this}, netBracketSize_{this};
    // netHeatRun_ counts all starts, also when a heat is raced again.
    engine::Net<int> netHeat_{this}, netHeatRun_{this}, netHeatHolds_{this}, netHoldVotes_{this};
    engine::Net<int> netPhaseStartTick_{this}, netPhaseEndTick_{this};
    engine::Net<int> netStageTick_{this}, netGreenTick_{this}, netFirstFinishTick_{this};  // 0: not yet
    engine::Net<int> netReadyMask_{this}, netLaneReadyMask_{this};

    using From = engine::From;
    using To = engine::To;
    engine::Remote<engine::NetText<32>> rpcClientReady_{this, From::Anyone, To::Authority, &Self::TakeReady};
    engine::Remote<int, int> rpcLaneReady_{this, From::Anyone, To::All, &Self::TakeLaneReady};
    engine::Remote<int> rpcVoteContinue_{this, From::Anyone, To::Authority, &Self::TakeVote};
    engine::Remote<int, int, int, int, uint8_t> rpcReportLane_{this, From::Anyone, To::All, &Self::TakeReport};
    engine::Remote<> rpcSkipResults_{this, From::Anyone, To::Authority, &Self::SkipResults};

    // ---- On this peer
    engine::Ref<DragBoard> board_;
    engine::Ref<PopupDialog> question_;  // whether to go on without those who are missing
    std::optional<Run> run_;
    std::optional<DragStart> start_;
    std::optional<GateGuide> guide_;  // from green until the player has finished
    engine::Ref<UIDrag> display_;
    int shownRun_ = 0, endedRun_ = 0, lane_ = kNobody;
    bool gaveUp_ = false, hasFinishedHere_ = false;  // in any race of this match
    std::array<engine::NetworkId, 2> heard_;         // trucks whose engines can be heard on this machine
    double pressed_ = 0, green_ = 0, nextLead_ = 0;  // game time
    double nextReady_ = 0, nextReport_ = 0;          // real time
    std::optional<double> haltAt_;
    DragLane own_;                     // the player's own lane, as this machine has measured it
    std::array<float, 2> along_ = {};  // metres that the trucks have come
    DragWitness witness_;
    std::array<PlayerRef, 2> racers_;  // the players who drive in the present heat
    std::array<std::string, DragBracket::MaxEntrants>
        drivers_;  // names of those who have raced: a host could swap them later
    struct Shown {
        Phase phase = Phase::None;
        int heat = 0, run = 0, entrant = 0, decided = 0, missing = 0;
        int introduced = 0;  // a bit for each whose truck the bracket names

        bool operator==(const Shown&) const = default;
    } shown_;
    struct Split {              // points of a lane at which the time is shown for a moment
        std::vector<float> at;  // shares of the track
        std::size_t next = 0;
        int heldMs = 0;
        double until = 0;  // real time
    };
    std::array<Split, 2> splits_;
    bool treeStands_ = false, paused_ = false;
    std::optional<int> knownAway_;  // who was away in the last frame, a bit for each entrant
    int toldAway_ = 0;              // of these, the players whose loss the board has announced
    std::optional<int> earned_;
    std::string replayEvent_;  // the same for all heats, so that their replays belong together
    int replayRound_ = 0;
};

}  // namespace game
