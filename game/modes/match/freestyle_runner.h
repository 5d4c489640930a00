#pragma once

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "game/modes/match/runner_base.h"
#include "game/multiplayer/session/player_text.h"
#include "game/run/run.h"

namespace game {

class FreestyleEntryShowcase;
class FreestylePodiumShowcase;
class MultiplayerMatchBoard;
class NetworkPlayer;
class NetworkTruck;

enum class FreestyleState {
    NONE,
    FREESTYLE_INIT,
    RUN_INIT_STATE,
    RUN_INIT_CLIENT,
    RUN,
    RUN_SKIP,
    RUN_END,
    FREESTYLE_RESULTS
};
enum class FreestyleRunMode : uint8_t { TurnByTurn, Tandem, TandemGhost };

// A player who was there when the match began. The seat keeps their score while they are away. When they come back, their
// account identifies them.
struct FreestyleSeat {
    engine::PlayerRef player;
    engine::NetText<16> account;
    engine::NetText<32> name;
    // hasRun: their turn is over. isSecond: they lost the connection in their turn, and get another one
    bool hasRun = false, isSecond = false;
    bool fellSilent = false;  // their line or their game broke, so they may be on their way back. Who leaves says so
    bool hasLeft = false;     // for good, before the match was over: no place, no prize
    int score = 0;
    int awayTick = 0;                        // when the player went away; 0: they are here
    float longestJump = 0, highestJump = 0;  // metres
    int bestMultiplier = 0;

    // Turn by turn, whether the others wait for this player before the match ends
    bool IsAwaited() const { return !hasRun && !hasLeft && fellSilent; }
    bool operator==(const FreestyleSeat&) const = default;
};

// Tricks for points: all at once, or one after the other while the rest watch. The host says whose turn it is and when it
// starts; each drives their own run by their own clock, and says when it is over. So nobody waits for who is gone.
// Source files: freestyle_runner.cpp (each player's side), freestyle_host.cpp (what the host decides), freestyle_shows.cpp
// (what is staged between turns and after the last).
class MultiplayerFreestyleRunner final : public MultiplayerGamemodeRunnerBase, public IRunMode {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<MultiplayerFreestyleRunner>&);

    // Events of the player's own run
    void OnCountdown(Run&) override;
    void OnGo(Run&) override;
    void OnOver(Run&, End) override;
    void OnMenu(Run&, PauseMenuAction) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;
    void OnRespawned(Run&) override;
    double Now() const override { return SessionTime(); }

private:
    using PlayerRef = engine::PlayerRef;

    void InitializeMultiplayerGamemode(Level&) override;
    void InitializeOnPlayersLevel() override;
    void DeinitializeMultiplayerGamemode() override;

    // freestyle_host.cpp
    void Decide() override;
    bool HasBegun() const override { return netState_ != FreestyleState::NONE; }
    void SeedSeats();
    void GiveSeatsBack();
    void GiveUpSeats();
    void GiveUp(int seat);
    void RemoveLeftovers(PlayerRef) const;
    void BankSeats();
    void Step(FreestyleState, double seconds);  // `seconds`: how long the state may last
    void NextTurn();
    void StartRun();
    void TakeLeftTrucksAside();
    bool AreDriversReady() const;
    bool AreRunsOver() const;
    void EndRun();
    bool AwaitsDriver();
    void EnterResults();
    void SkipResults(engine::Sender);

    // Limited, since the host could send any number
    int SeatCount() const { return std::clamp(netSeatCount_.Get(), 0, kMostSeats); }
    int SeatOf(PlayerRef) const;  // -1: none
    // A seat with the score that the driver's own truck has reported to this game. Prizes depend on it, whatever the host
    // says.
    FreestyleSeat SeatAt(int) const;
    std::optional<int> ToldScore(const FreestyleSeat&) const;  // the score that the driver's own truck reports
    void HearScores();
    bool Drives(const FreestyleSeat&) const;  // whether it is this player's turn
    bool IsHere(PlayerRef) const;
    int RunSeconds() const;
    RunRules Rules() const;

    void BeginTurn();
    void PlaceOwnTruck(int seat);
    void TellStart();
    void LimitOvertime();
    void TellClock();  // tells everybody who watches how much time the driver has left
    void HearOvertime(PlayerRef, bool begins);
    void HearPause(PlayerRef, bool paused);
    bool CanBeWatched(const FreestyleSeat&) const;
    void HearDrivers();
    void WatchSomebody();
    int NextSeat() const;            // -1: nobody
    std::string NextDriver() const;  // empty: nobody
    std::string WhyAllWait() const;  // empty: nobody does
    void ShowClocks();
    void LetTrucksPass();
    void Record();  // the whole match, also what they watch
    void ShowRanking();
    void ShowResults();
    std::vector<int> Ranked() const;  // seats, the best first. In the results only of those who stayed
    int Competitors() const;          // players among whom the prizes are shared
    static NetworkTruck* TruckOf(PlayerRef);

    // freestyle_shows.cpp: each peer stages these shows by itself
    void CoverArena();
    void IntroduceTrucks();
    bool IsPodiumReady();
    void StartPodium();
    void HideTrucks();
    void ShowStats() const;
    void EndShows();

    static constexpr int kMostSeats = 8;
    static constexpr int kShortestTest = 10, kLongestTest = 60;  // seconds
    static constexpr double kBeforeStart = 4;                    // seconds from the last introduction

    engine::Net<FreestyleState> netState_{this};
    engine::Net<FreestyleRunMode> netRunMode_{this};
    engine::NetArray<FreestyleSeat, kMostSeats> netSeats_{this};
    engine::Net<int> netSeatCount_{this};
    engine::Net<PlayerRef> netActivePlayer_{this};  // the player whose turn it is; nobody: all drive at once
    engine::Net<int> netTestSeconds_{this};         // how long a run lasts while the host tests; 0: as always
    engine::Net<int> netTurnAttempt_{this};         // counts turns
    engine::Net<int> netRunStartTick_{this};        // 0: not yet known
    engine::Net<int> netNextStepTick_{this};        // the host goes on then, whoever is still missing
    engine::Remote<> rpcSkipResults_{this, engine::From::Anyone, engine::To::Authority,
                                     &MultiplayerFreestyleRunner::SkipResults};

    engine::Ref<engine::SceneObject> playerDataTemplate_;
    std::optional<Run> run_;
    engine::Ref<MultiplayerMatchBoard> board_;
    engine::Ref<UILightSimple> lights_;
    std::array<engine::NetworkId, kMostSeats> heard_;  // trucks whose engines can be heard on this machine
    // Scores that this game has heard itself. Nothing: the player drove before this one joined
    std::array<std::optional<int>, kMostSeats> scores_;
    engine::Subscription othersPause_, ownOvertime_, ownOvertimeEnds_, overtime_;
    engine::Ref<engine::SceneObject> cover_;  // the black screen between turns
    engine::Ref<FreestyleEntryShowcase> introduction_;
    engine::Ref<FreestylePodiumShowcase> podium_;
    std::pair<int, int> shownTurn_{0, -1};  // the turn that was shown last, and its seat
    std::optional<int> toldNext_;           // the seat that was announced as the next
    // How many trucks there were when all were last told to pass through each other, and when they were last hidden.
    int passing_ = 0, hidden_ = 0;
    double nextRanking_ = 0;  // real time
    bool swaps_ = false, told_ = false, lit_ = false, introduced_ = false, displaysHidden_ = false, recorded_ = false,
         celebrated_ = false;
    std::optional<int> earned_;
    std::optional<double> podiumBy_;  // real time at which the podium is shown, whoever's truck is missing
};

}  // namespace game
