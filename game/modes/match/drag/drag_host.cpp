// What the host of a drag race decides, from networked state alone: whoever takes over goes on from there.
#include <algorithm>
#include <bit>

#include "engine/core/random.h"
#include "engine/net/session/session.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/util/chance.h"
#include "game/levels/objects/level.h"
#include "game/modes/match/drag/drag_runner.h"
#include "game/modes/match/last_match.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

using Runner = MultiplayerDragRaceManager;
using enum DragEventPhase;

// Seconds.
static constexpr double kGathering = 20, kIntro = 7, kHeatIntroLeast = 5, kStage = 1.4, kAmbers = 1.5;
static constexpr double kRace = 60, kPlayersRace = 200, kSlowest = 8 /* m/s */, kFinishGrace = 4, kHeatResult = 5,
                        kBracket = 6, kChampion = 5, kResults = 20, kRejoin = 120;
static constexpr int kMostHolds = 2;

// ---- The bracket as plain arrays

std::unique_ptr<Runner::Copy> Runner::Read() const {
    auto copy = std::make_unique<Copy>();
    for (int i = 0; i < netLanes_.size(); i++) copy->lanes[std::size_t(i)] = LaneAt(i);
    for (int i = 0; i < netWinners_.size(); i++) copy->winners[std::size_t(i)] = WinnerOf(i);
    const int size = netBracketSize_;
    copy->bracket = {copy->lanes, copy->winners, size == 4 || size == 8 ? size : 2};
    return copy;
}

std::unique_ptr<Runner::Copy> Runner::Witnessed() const {
    auto copy = Read();
    witness_.Correct(copy->bracket, IsDecided() ? kNobody : Heat());
    return copy;
}

void Runner::Write(const Copy& copy) {
    for (int i = 0; i < netLanes_.size(); i++) netLanes_.Set(i, copy.lanes[std::size_t(i)]);
    for (int i = 0; i < netWinners_.size(); i++) netWinners_.Set(i, copy.winners[std::size_t(i)]);
}

// ---- From phase to phase

void Runner::Enter(Phase phase, double seconds) {
    const NetworkSession& session = Network()->Session();
    netPhaseStartTick_ = session.Tick();
    netPhaseEndTick_ = session.Tick() + session.Ticks(seconds);
    netPhase_ = phase;
}

void Runner::Decide() {
    const NetworkSession& session = Network()->Session();
    const int tick = session.Tick();
    const bool isOver = tick >= netPhaseEndTick_;
    if (netPhase_ != None) WatchPresence(), RemoveLeftTrucks([](PlayerRef) { return false; });
    if ((netPhase_ == Gathering || netPhase_ == Intro) && HasNewcomer()) return SeedEvent();
    switch (netPhase_) {
        case None: return SeedEvent();
        case Gathering: {
            bool ready = true;
            for (int i = 0; i < EntrantCount(); i++) ready &= (netReadyMask_ >> i & 1) || !IsHere(i + 1);
            if (isOver || ready) Enter(Intro, kIntro);
            return;
        }
        case Intro:
            if (isOver) ContinueRound(0);
            return;
        case HeatIntro:
            if (const int away = AwayLanes()) return HoldOrForfeit(away);
            if (netLaneReadyMask_ == 3 && tick >= netPhaseStartTick_ + session.Ticks(kHeatIntroLeast)) {
                netStageTick_ = tick;
                netGreenTick_ = tick + session.Ticks(kStage + kAmbers + Random::Shared().Range(0.8f, 1.6f));
                return Enter(Staging, (netGreenTick_ - tick) * session.TickSeconds());
            }
            if (isOver) HoldOrForfeit(3 & ~netLaneReadyMask_);
            return;
        case Staging:
            if (const int away = AwayLanes()) return HoldOrForfeit(away);
            if (isOver) Enter(Racing, RaceSeconds());
            return;
        case Racing: return TickRacing();
        case HeatResult:
            if (isOver) ContinueRound(Read()->bracket.RoundOf(Heat()));
            return;
        case Bracket:
            if (!isOver) return;
            return WinnerOf(Heat()) ? EnterResults() : BeginHeat(Heat());
        case Holding: return TickHolding();
        case Results:
            if (isOver) State_GoToLobby(false, "Returning to lobby...");
            return;
    }
    State_GoToLobby(true, "Returning to lobby...");  // an unknown phase, which only a changed game can have left behind
}

// Whether there is a player without a place. Games often stand still for a moment as a match begins, so players still get
// one until the first race.
bool Runner::HasNewcomer() const {
    return EntrantCount() < netEntrants_.size() &&
           std::ranges::any_of(
               PlayersHere(), [&](PlayerRef player) { return !EntrantOf(player) && NetworkPlayer::GetPlayer(player); });
}

void Runner::SeedEvent() {
    std::vector<PlayerRef> players = PlayersHere();
    std::ranges::shuffle(players, NewChance());
    int count = 0;
    for (const PlayerRef player : players) {
        const NetworkPlayer* const one = NetworkPlayer::GetPlayer(player);
        if (one && count < netEntrants_.size())
            netEntrants_.Set(count++, {player, one->Account(), NetworkEntity::KnownNameOr(one, "Player")});
    }
    if (!count) return;  // no player has arrived yet
    netEntrantCount_ = count;
    netReadyMask_ = 0;
    netBracketSize_ = DragBracket::SizeFor(count);
    const auto copy = Read();
    copy->bracket.Seed(count);
    Write(*copy);
    FusionSessionInfo::Current()->MarkMatchPlaying();
    State_LetWatchersIn(true);
    Enter(Gathering, kGathering);
}

// Begins the next heat of this round or of a later one. The bracket is shown before it, unless the introduction has just
// done that. If there is no heat left, the race is decided.
void Runner::ContinueRound(int round) {
    const auto copy = Read();
    DragBracket& bracket = copy->bracket;
    int next = bracket.NextHeat(round);
    if (next >= 0 && netPhase_ == Intro) return BeginHeat(next);
    while (next < 0 && ++round < bracket.RoundCount()) {
        bracket.FillRound(round);
        next = bracket.NextHeat(round);
    }
    Write(*copy);
    // no heat is left; if none was raced at all, there is no champion to show
    if (next < 0) return netHeatRun_ ? Enter(Bracket, kChampion) : EnterResults();
    netHeat_ = next;
    netHeatHolds_ = 0;
    Enter(Bracket, kBracket);
}

void Runner::BeginHeat(int heat) {
    netHeat_ = heat;
    if (++netHeatRun_ > 1) State_RestoreLevel();
    netLaneReadyMask_ = 0;
    netStageTick_ = netGreenTick_ = netFirstFinishTick_ = 0;
    for (int lane = 0; lane < 2; lane++) netLanes_.Set(2 * heat + lane, {LaneAt(2 * heat + lane).entrant});
    if (const int away = AwayLanes()) return HoldOrForfeit(away);
    Enter(HeatIntro, kHeatIntro);
}

void Runner::EndHeat() {
    const auto copy = Read();
    copy->bracket.Decide(Heat(), Progress(0), Progress(1));
    Write(*copy);
    netHeatHolds_ = 0;
    Enter(HeatResult, kHeatResult);
}

void Runner::EnterResults() {
    Enter(Results, kResults);
    std::vector<LastMatch::Place> places;
    for (const int entrant : Read()->bracket.Placings(EntrantCount())) {
        const DragEntrant one = netEntrants_[entrant - 1];
        places.push_back({one.account, one.driver, one.awayTick, int(places.size()) + 1});
    }
    LastMatch::current->State_Keep(*Network(), places, true);
    FusionSessionInfo::Current()->MarkResults();
    State_LetWatchersIn(false);
}

// ---- A race

double Runner::RaceSeconds() const {
    return std::max(LevelDelivery::IsPlayersLevel() ? kPlayersRace : kRace,
                    double(std::max(Line(0).TrackLength(), Line(1).TrackLength())) / kSlowest);
}

void Runner::TickRacing() {
    const NetworkSession& session = Network()->Session();
    const int tick = session.Tick();
    AddFlags(AwayLanes(), LaneFlags::Forfeit);
    const bool isLate =
        tick >= netPhaseEndTick_ || (netFirstFinishTick_ && tick >= netFirstFinishTick_ + session.Ticks(kFinishGrace));
    bool done = true;
    for (int lane = 0; lane < 2; lane++) {
        const DragLane one = LaneAt(2 * Heat() + lane);
        if (!one.IsIn() || one.Has(LaneFlags::Finished | LaneFlags::Dnf)) continue;
        if (isLate) AddFlags(1 << lane, LaneFlags::Dnf);
        else if (!HasLeft(LaneAt(2 * Heat() + 1 - lane).entrant)) done = false;  // else there is nobody left to race against
    }
    if (done) EndHeat();
}

void Runner::AddFlags(int lanes, LaneFlags flags) {
    for (int lane = 0; lane < 2; lane++)
        if (lanes >> lane & 1) {
            DragLane one = LaneAt(2 * Heat() + lane);
            one.flags = one.flags | flags;
            netLanes_.Set(2 * Heat() + lane, one);
        }
}

// Measures how far each truck has come. It is looked for near its last place on the lane, so that short cuts gain nothing.
void Runner::FollowTrucks() {
    constexpr float kWindow = 20;  // metres
    if (netPhase_ == Staging) along_ = {};
    for (int lane = 0; netPhase_ == Racing && lane < 2; lane++)
        if (const NetworkTruck* const truck = TruckIn(lane)) {
            float& along = along_[std::size_t(lane)];
            const Vec3 place = truck->GetTransform().Position();
            along = Line(lane).racingLine->Path().GetPointOnSpline(place, along, kWindow, kWindow).distanceAlong;
        }
}

float Runner::Progress(int lane) const {
    const float length = Line(lane).racingLine->Path().Length();
    return TruckIn(lane) && length > 0 ? along_[std::size_t(lane)] / length : 0;
}

int Runner::LanesInPlay() const { return int(LaneAt(2 * Heat()).IsIn()) | int(LaneAt(2 * Heat() + 1).IsIn()) << 1; }

int Runner::AwayLanes() const {
    int away = 0;
    for (int lane = 0; lane < 2; lane++)
        if (const DragLane one = LaneAt(2 * Heat() + lane); one.IsIn() && !IsHere(one.entrant)) away |= 1 << lane;
    return away;
}

// ---- Who is missing

int Runner::MissingLanes() const { return LanesInPlay() & ~netLaneReadyMask_; }

int Runner::HoldVoters() const {
    int voters = 0;
    for (int i = 0; i < EntrantCount(); i++) voters |= int(IsHere(i + 1)) << i;
    for (int lane = 0; lane < 2; lane++)
        if (MissingLanes() >> lane & 1) voters &= ~(1 << (LaneAt(2 * Heat() + lane).entrant - 1));
    return voters;
}

bool Runner::HasLeft(int entrant) const {
    return entrant >= 1 && !std::ranges::count(Network()->Session().Players(), netEntrants_[entrant - 1].player);
}
bool Runner::IsHere(int entrant) const {
    return entrant >= 1 && entrant <= EntrantCount() && IsHere(netEntrants_[entrant - 1].player);
}

bool Runner::IsHere(PlayerRef player) const {
    const NetworkSession& session = Network()->Session();
    return std::ranges::count(session.Players(), player) > 0 && !session.IsAbsent(player);
}

void Runner::WatchPresence() {
    for (int i = 0; i < EntrantCount(); i++) {
        DragEntrant one = netEntrants_[i];
        const NetworkPlayer* const other = NetworkPlayer::GetPlayer(one.player);
        if (other && other->HasNumberOf(one.account, one.driver))
            one.player = NetworkPlayer::NobodyAt(i), netEntrants_.Set(i, one);
        if (IsHere(i + 1)) {
            if (one.awayTick) one.awayTick = 0, netEntrants_.Set(i, one);
            continue;
        }
        if (!one.awayTick) one.awayTick = Network()->Session().Tick(), netEntrants_.Set(i, one);
        for (const NetworkPlayer* player : NetworkEntity::Players())  // the driver may be back under another player number
            if (player->IsOwnedByPlayer() && !EntrantOf(player->InputAuth()) && player->Account() == one.account.Text() &&
                NetworkEntity::KnownNameOr(player, "Player") == one.driver.Text()) {
                one.player = player->InputAuth();
                netEntrants_.Set(i, one);
                break;
            }
    }
}

// Waits for a missing racer, but only for a limited time, twice in a heat at most, and not for one who was given up before.
void Runner::HoldOrForfeit(int lanes) {
    const NetworkSession& session = Network()->Session();
    int deadline = 0;
    for (int lane = 0; lane < 2; lane++) {
        if (!(lanes >> lane & 1)) continue;
        const int entrant = LaneAt(2 * Heat() + lane).entrant;
        if (entrant < 1) continue;
        const int since = netEntrants_[entrant - 1].awayTick;
        bool wasGivenUp = false;
        for (const DragLane& other : netLanes_) wasGivenUp |= other.entrant == entrant && other.Has(LaneFlags::Forfeit);
        if (!wasGivenUp) deadline = std::max(deadline, (since ? since : session.Tick()) + session.Ticks(kRejoin));
    }
    if (netHeatHolds_ >= kMostHolds || deadline <= session.Tick()) {
        AddFlags(lanes, LaneFlags::Forfeit);
        return EndHeat();
    }
    ++netHeatHolds_;
    netHoldVotes_ = 0;
    netLaneReadyMask_ = netLaneReadyMask_ & ~lanes;
    Enter(Holding, (deadline - session.Tick()) * session.TickSeconds());
}

void Runner::TickHolding() {
    netLaneReadyMask_ = netLaneReadyMask_ & ~AwayLanes();
    const auto voters = unsigned(HoldVoters());
    const int votes = std::popcount(voters & unsigned(netHoldVotes_.Get()));
    const bool timedOut = Network()->Session().Tick() >= netPhaseEndTick_;
    switch (DragBracket::DecideHold(LanesInPlay(), netLaneReadyMask_, votes, std::popcount(voters), timedOut)) {
        case DragBracket::HoldVerdict::Wait: return;
        case DragBracket::HoldVerdict::Resume: return BeginHeat(Heat());
        case DragBracket::HoldVerdict::Forfeit: AddFlags(MissingLanes(), LaneFlags::Forfeit); return EndHeat();
    }
}

// ---- What players say. It counts for themselves alone

void Runner::TakeReady(Sender sender, NetText<32> truck) {
    const int entrant = EntrantOf(sender.player);
    if (!entrant) return;
    DragEntrant one = netEntrants_[entrant - 1];
    one.truck = truck;
    netEntrants_.Set(entrant - 1, one);
    netReadyMask_ = netReadyMask_ | 1 << (entrant - 1);
}

void Runner::TakeLaneReady(Sender sender, int run, int lane) {
    const bool waits = netPhase_ == HeatIntro || netPhase_ == Holding;
    if ((lane != 0 && lane != 1) || run != netHeatRun_ || !waits || !EntrantOf(sender.player) ||
        LaneAt(2 * Heat() + lane).entrant != EntrantOf(sender.player))
        return;
    witness_.HearReady(lane, Network()->Session().Tick());
    if (IsMine()) netLaneReadyMask_ = netLaneReadyMask_ | 1 << lane;
}

void Runner::TakeVote(Sender sender, int run) {
    const int entrant = EntrantOf(sender.player);
    if (entrant && run == netHeatRun_ && netPhase_ == Holding) netHoldVotes_ = netHoldVotes_ | 1 << (entrant - 1);
}

// Racers report their own runs. All games hear it, and the host decides by it.
void Runner::TakeReport(Sender sender, int run, int lane, int reactionMs, int elapsedMs, uint8_t told) {
    constexpr LaneFlags kOwn = LaneFlags::Foul | LaneFlags::Finished | LaneFlags::Reacted | LaneFlags::Forfeit;
    constexpr int kLongest = 3'600'000;
    if ((lane != 0 && lane != 1) || run != netHeatRun_ || (netPhase_ != Staging && netPhase_ != Racing)) return;
    const DragLane known = LaneAt(2 * Heat() + lane);
    if (known.entrant < 1 || sender.player != racers_[std::size_t(lane)]) return;
    DragLane one{known.entrant, std::clamp(reactionMs, -kLongest, kLongest), std::clamp(elapsedMs, 0, kLongest),
                 LaneFlags(told) & kOwn};
    witness_.Hear(Heat(), lane, one);
    if (!IsMine() || known.entrant != EntrantOf(sender.player) || !known.IsIn() || known.Has(LaneFlags::Dnf)) return;
    if (one.Has(LaneFlags::Finished) && netPhase_ != Racing) return;  // reports of a finish before green are ignored
    // Who ends a run after the rival has left the match has won it. If both give up, nobody has.
    if (const DragLane rival = LaneAt(2 * Heat() + 1 - lane);
        one.Has(LaneFlags::Forfeit) && !rival.IsIn() && !IsHere(rival.entrant))
        one.flags = LaneFlags::Dnf;
    if (one.Has(LaneFlags::Finished) && !netFirstFinishTick_) netFirstFinishTick_ = Network()->Session().Tick();
    netLanes_.Set(2 * Heat() + lane, one);
}

void Runner::SkipResults(Sender sender) {
    const NetworkSession& session = Network()->Session();
    if (netPhase_ == Results && sender.player == Network()->StateAuthority() &&
        session.Tick() >= netPhaseStartTick_ + session.Ticks(kResultsSkip))
        State_GoToLobby(false, "Returning to lobby...");
}

}  // namespace game
