#include "game/modes/match/freestyle_runner.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/physics/collider.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/scene/physics_helper.h"
#include "game/levels/objects/level.h"
#include "game/modes/match/match_replay.h"
#include "game/modes/match/players_level.h"
#include "game/multiplayer/chat/text_chat.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/entities/player_data.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/replay/session/replay_session.h"
#include "game/run/player_truck.h"
#include "game/screens/rooms/match_board.h"
#include "game/screens/rooms/match_spectator.h"
#include "game/shell/jukebox.h"
#include "game/shell/pause_menu.h"
#include "game/shell/prizes.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

using Runner = MultiplayerFreestyleRunner;

static NetworkFreestylePlayerData* OwnData() {
    return dynamic_cast<NetworkFreestylePlayerData*>(NetworkGamemodePlayerData::local.Get());
}

static constexpr double kGreenAfter = 2.5, kLightsGone = 2;  // seconds from the first light to green; and after green
static constexpr double kMostOvertime = 30;                  // seconds
static constexpr int kCountedDown = 10;                      // the seconds that are counted down at the end of a run

NetworkTruck* Runner::TruckOf(PlayerRef player) {
    const NetworkPlayer* const one = NetworkPlayer::GetPlayer(player);
    return one ? one->Truck() : nullptr;
}

RunRules Runner::Rules() const {
    RunRules rules = game::Rules::Match(netRunMode_ != FreestyleRunMode::TurnByTurn);
    if (netTestSeconds_) rules.seconds = std::clamp(netTestSeconds_.Get(), kShortestTest, kLongestTest);
    return rules;
}
int Runner::RunSeconds() const { return Rules().seconds; }

void Runner::InitializeMultiplayerGamemode(Level&) {
    board_ = &Assets::Instantiate<MultiplayerMatchBoard>("UI/MultiplayerMatchBoard");
    board_->onLeave = &MultiplayerSpinner::AskToLeave;
    if (FusionLauncher::sessionKind == FusionLauncher::SessionKind::Matchmaking)
        board_->onNextMatch = [] {
            FusionLauncher::menuBegins = FusionLauncher::MenuBegins::WithRandomMatch;
            MultiplayerSpinner::LeaveSession();
        };
    board_->onContinue = [this] { rpcSkipResults_(); };
    Network()->Session().Spawn(*playerDataTemplate_, {}, {}, Network()->Session().Local());
    PlayOnInMenu([this](bool open) {
        if (run_) run_->Hold(open);
        if (NetworkFreestylePlayerData* const data = OwnData()) data->SetPaused(open && run_ && run_->Running());
    });
    ownOvertime_ = UITrick::onOvertime.Add([this] {
        LimitOvertime();
        if (NetworkFreestylePlayerData* const data = OwnData()) data->SetOvertime(true);
    });
    ownOvertimeEnds_ = UITrick::onEndOvertime.Add([] {
        if (NetworkFreestylePlayerData* const data = OwnData()) data->SetOvertime(false);
    });
    overtime_ = NetworkFreestylePlayerData::onOvertimeChanged.Add(
        [this](PlayerRef player, bool begins) { HearOvertime(player, begins); });
    othersPause_ =
        NetworkFreestylePlayerData::onPauseChanged.Add([this](PlayerRef player, bool paused) { HearPause(player, paused); });
}

void Runner::InitializeOnPlayersLevel() { PlayOnPlayersLevel(FurnishForFreestyle()); }

void Runner::DeinitializeMultiplayerGamemode() {
    for (Subscription* each : {&othersPause_, &ownOvertime_, &ownOvertimeEnds_, &overtime_}) each->End();
    ReplaySession::Discard();
    EndShows();
    StopWatching();
    run_.reset();
    if (board_) Destroy(&board_->GetObject());
    board_ = nullptr;
}

void Runner::OnUpdate() {
    MultiplayerGamemodeRunnerBase::OnUpdate();
    if (!LetHostDecide() || netState_ == FreestyleState::NONE) return;
    // The seat counts too, since players who come back get it a little later.
    const std::pair turn(netTurnAttempt_.Get(), SeatOf(Network()->Session().Local()));
    if (std::exchange(shownTurn_, turn) != turn) BeginTurn();
    IntroduceTrucks();
    TellStart();
    LetTrucksPass();
    HearDrivers();
    if (run_) run_->Update();
    TellClock();
    HearScores();
    Record();
    ShowRanking();
    if (netState_ == FreestyleState::FREESTYLE_RESULTS) return StopWatching(), ShowResults();
    if (!introduction_ && (!run_ || run_->CurrentPhase() == Run::Phase::Over)) WatchSomebody();
}

// ---- One's own run

void Runner::BeginTurn() {
    StopWatching();
    board_->ShowNote("");
    run_.reset();
    lights_ = nullptr;
    told_ = lit_ = introduced_ = false;
    CoverArena();
    for (int i = 0; netRunMode_ == FreestyleRunMode::TurnByTurn && i < SeatCount(); i++)
        if (Drives(netSeats_[i])) scores_[std::size_t(i)].reset();  // a second turn begins at nothing
    const int seat = SeatOf(Network()->Session().Local());
    if (seat < 0) return;  // this player came later, and only watches
    PlaceOwnTruck(seat);
    if (!Drives(netSeats_[seat]) || netState_ == FreestyleState::FREESTYLE_RESULTS) return;
    if (NetworkFreestylePlayerData* const data = OwnData()) data->SetRunFinished(false), data->SetRunEnd(0);
    const Level& level = LoadedLevel();
    run_.emplace(*this, Rules(),
                 RunPlace{.start = RunPlace::Pose::On(*level.spawnPoints[std::size_t(seat) % level.spawnPoints.size()]),
                          .arenaCameras = level.levelCameras.front()->Parent()},
                 NetworkTruck::LocalCarController());
    run_->Begin();
    Jukebox::SetVolume(Jukebox::kEventVolume);
    UIPause::HideRestart();
    if (TrickMachine* const tricks = NetworkTruck::local->carController->trickController.get();
        tricks && !netSeats_[seat].score) {  // clears points that are left over from a lost turn
        tricks->total = tricks->score = 0;
        NetworkTruck::local->SetNetworkedTrickStats();
    }
}

void Runner::PlaceOwnTruck(int seat) {
    NetworkPlayer& own = *NetworkPlayer::local;
    const auto& places = LoadedLevel().spawnPoints;
    const Transform& place = *places[std::size_t(seat) % places.size()];
    if (NetworkTruck* const truck = own.Truck(); !truck) own.SpawnTruck(place);
    else if (truck->carController->isInit)  // moves the truck out of the way of the present driver
        truck->MoveViaController(place.Position() + Vec3::Up(), Heading(place), false, true);
    if (NetworkTruck* const truck = own.Truck()) truck->netInitialPositionSet = true;
}

void Runner::OnCountdown(Run& run) {
    lights_ = &run.CreateDisplay<UILightSimple>("ui_lights");
    lights_->PlaceOverLeftButtons();
}

void Runner::TellStart() {
    if (!run_ || !netRunStartTick_) return;
    const double start = netRunStartTick_ * Network()->Session().TickSeconds();
    if (!std::exchange(told_, true)) run_->GoAt(start);
    if (lit_ || !lights_ || Now() < start - kGreenAfter) return;
    lit_ = true;
    if (Now() < start) lights_->Show(0, 0);
}

void Runner::OnGo(Run& run) {
    // the seat may have been lost while the player was away
    if (const int seat = SeatOf(Network()->Session().Local()); seat >= 0) {
        run.Truck().trickController->total = netSeats_[seat].score;
        run.Tricks()->ForceUpdate();
    }
    run.Truck().trickController->overtimeStays = netRunMode_ == FreestyleRunMode::TurnByTurn;
    if (lights_) lights_->Hide(UILightSimple::kStayGreen, 1.5f);
    NetworkTruck::local->ToggleSetTrickStats(true);
}

// Players who take turns keep their overtime until they respawn, even if its flame dies down.
void Runner::OnRespawned(Run& run) { run.Truck().trickController->StopOvertime(); }

void Runner::OnOver(Run& run, End) {
    NetworkTruck& truck = *NetworkTruck::local;
    truck.ToggleSetTrickStats(false);
    truck.SetNetworkedTrickStats();
    run.Tricks()->SetVisibility(false);
    if (NetworkFreestylePlayerData* const data = OwnData()) data->SetOvertime(false), data->SetRunFinished(true);
}

// Overtime adds 30 seconds at most, however often the player wins it.
void Runner::LimitOvertime() {
    if (!run_ || !run_->Running()) return;
    const double end = netRunStartTick_ * Network()->Session().TickSeconds() + RunSeconds() + kMostOvertime;
    UITimerCountDown& clock = *run_->Tricks()->timer;
    // Not CurrentTimeFloat(), which only learns in the next frame what this overtime has added
    const double left = clock.startedTime + clock.TargetTime() - Time::Now();
    if (const double beyond = left - (end - Now()); beyond >= 1) clock.Subtract(int(beyond));
}

// Tells the others when the player's time will be up: only the player's own clock knows.
void Runner::TellClock() {
    NetworkFreestylePlayerData* const data = OwnData();
    if (!data || !run_ || !run_->Running()) return;
    const NetworkSession& session = Network()->Session();
    const int end = std::max(session.Tick() + session.Ticks(run_->Tricks()->timer->CurrentTimeFloat()), 1);
    if (std::abs(end - data->RunEndTick()) > session.Ticks(0.3)) data->SetRunEnd(end);
}

void Runner::OnMenu(Run& run, PauseMenuAction action) {
    if (action == PauseMenuAction::EndRun) run.GiveUp();
    if (action == PauseMenuAction::MainMenu) MultiplayerSpinner::LeaveSession();
}

PauseLoss Runner::WouldLose(Run& run, PauseMenuAction action) {
    if (action == PauseMenuAction::MainMenu) return MultiplayerSpinner::LossOfMatch();
    if (action != PauseMenuAction::EndRun) return {};
    const TrickMachine& tricks = *run.Truck().trickController;
    const LanguageKey loses("mp_end_run_combo",
                            "End your run? You lose the {0} points of the combo that you haven't landed yet, and only watch "
                            "until the others are done.");
    if (const int64_t combo = int64_t(tricks.score) * tricks.multiplier; run.Running() && combo > 0)
        return {.question = loses.With(FormatNumber(combo, "N0"))};
    return {.question = {"mp_end_run", "End your run? You keep its points, but only watch until the others are done."}};
}

// Trucks never collide in this mode. Checked again whenever their number changes, since players may come back.
void Runner::LetTrucksPass() {
    if (netRunMode_ != FreestyleRunMode::TandemGhost) return;
    const auto trucks = NetworkEntity::GetTrucks();
    const auto ready =
        int(std::ranges::count_if(trucks, [](const NetworkTruck* truck) { return truck->carController->isInit; }));
    if (std::exchange(passing_, ready) == ready) return;
    std::vector<std::vector<Ref<Collider>>> all;
    for (const NetworkTruck* truck : trucks) {
        auto& colliders = all.emplace_back();
        for (Collider* collider : truck->GetAll<Collider>(Where::Below)) colliders.emplace_back(collider);
    }
    for (std::size_t i = 0; i < all.size(); i++)
        for (std::size_t j = i + 1; j < all.size(); j++) PhysicsHelper::IgnoreCollisions(all[i], all[j], true);
}

// ---- The others

// Lets the player hear all trucks that are being driven now, and none during the results. A truck that was set up is silent
// by itself.
void Runner::HearDrivers() {
    std::array<NetworkId, kMostSeats> trucks, drivers;
    for (int i = 0; netState_ != FreestyleState::FREESTYLE_RESULTS && i < SeatCount(); i++)
        if (const NetworkTruck* const truck = TruckOf(netSeats_[i].player);
            truck && truck->carController->isInit && Drives(netSeats_[i]))
            trucks[std::size_t(i)] = truck->Network()->Id(), drivers[std::size_t(i)] = truck->ownerEntityId;
    if (std::exchange(heard_, trucks) != trucks) FusionUtility::instance->InitializeSelectiveTruckEngines(drivers);
}

// Announces other players' overtime. The player's own is shown by their own display.
void Runner::HearOvertime(PlayerRef player, bool begins) {
    if (player == Network()->Session().Local() || netRunMode_ != FreestyleRunMode::TurnByTurn ||
        player != netActivePlayer_.Get())
        return;
    if (!begins) {
        Jukebox::SetVolume(Jukebox::kEventVolume);
        return Jukebox::NextTrack();
    }
    Jukebox::Play("OVERTIME");
    Jukebox::Swell(kMostOvertime);
    TaggedEvents::Invoke("FireworkTrigger", "Overtime");
}

void Runner::HearPause(PlayerRef player, bool paused) {
    const NetworkPlayer* const one = NetworkPlayer::GetPlayer(player);
    if (!one || !MultiplayerTextChat::current || player == Network()->Session().Local()) return;
    const std::string name = NetworkEntity::DisplayNameOr(one, "Player");
    const LanguageKey has[] = {{"mp_has_unpaused", "[{0}] has unpaused"}, {"mp_has_paused", "[{0}] has paused"}};
    MultiplayerTextChat::current->WithdrawSystemMessage(Language::GetTranslation(has[!paused].With(name)));
    MultiplayerTextChat::current->DisplaySystemMessage(Language::GetTranslation(has[paused].With(name)));
}

// The score that the driver's truck tells. It may fall when a combo is lost. A player who comes back starts at nothing until
// they drive on with their score.
std::optional<int> Runner::ToldScore(const FreestyleSeat& seat) const {
    const NetworkTruck* const truck = TruckOf(seat.player);
    const auto* const data = NetworkFreestylePlayerData::TryGetData(seat.player);
    if (seat.hasLeft || !truck) return {};
    if (truck->TotalScore() < seat.score && !(data && data->RunEndTick())) return {};
    return truck->TotalScore();
}

// Hears all of them each time, since this game may have stood still while one was driving. Once the places are shown, they stay.
void Runner::HearScores() {
    const bool isRun = netRunStartTick_ && Network()->Session().Tick() >= netRunStartTick_;
    if (!isRun || celebrated_) return;  // before a run, the scores still belong to the last one
    for (int i = 0; i < SeatCount(); i++)
        if (const auto told = ToldScore(SeatAt(i))) scores_[std::size_t(i)] = told;
}

FreestyleSeat Runner::SeatAt(int i) const {
    FreestyleSeat seat = netSeats_[i];
    seat.score = scores_[std::size_t(i)].value_or(seat.score);
    seat.hasLeft &= seat.player != Network()->Session().Local();
    return seat;
}

bool Runner::CanBeWatched(const FreestyleSeat& seat) const {
    const auto* const data = NetworkFreestylePlayerData::TryGetData(seat.player);
    const NetworkTruck* const truck = TruckOf(seat.player);
    return seat.player != Network()->Session().Local() && Drives(seat) && IsHere(seat.player) &&
           !(data && data->RunFinished()) && truck && truck->carController->isInit;
}

// Watches whoever is driving, or the first of several, until they are done or the player moves on to the next one.
void Runner::WatchSomebody() {
    if (!spectator_) {
        spectator_ = &MatchSpectator::Begin(!run_, [this] { swaps_ = true; });
        toldNext_.reset();
        if (SeatOf(Network()->Session().Local()) < 0) spectator_->ShowNote(MatchSpectator::NextMatch());
    }
    int first = -1, watched = -1, after = -1, drivers = 0;
    for (int i = 0; i < SeatCount(); i++) {
        const FreestyleSeat seat = netSeats_[i];
        if (!CanBeWatched(seat)) continue;
        drivers++;
        if (first < 0) first = i;
        if (watched >= 0 && after < 0) after = i;
        if (TruckOf(seat.player)->carController.Get() == spectator_->Watched()) watched = i;
    }
    spectator_->OfferOthers(drivers > 1);
    if (const int next = NextSeat(); std::exchange(toldNext_, next) != next) spectator_->ShowNextDriver(NextDriver());
    const bool swaps = std::exchange(swaps_, false);
    if (first < 0) return board_->ShowNote(WhyAllWait());
    if (watched >= 0 && !swaps) return;
    const FreestyleSeat next = netSeats_[after >= 0 ? after : first];
    spectator_->Watch(*TruckOf(next.player)->carController, *LoadedLevel().levelCameras.front()->Parent());
    board_->ShowNote(NetworkEntity::DisplayName(next.name.Text()));
}

// Whom the host will choose next, by the same rule.
int Runner::NextSeat() const {
    for (int i = 0; netRunMode_ == FreestyleRunMode::TurnByTurn && i < SeatCount(); i++)
        if (const FreestyleSeat seat = netSeats_[i]; !seat.hasRun && IsHere(seat.player)) return i;
    return -1;
}
std::string Runner::NextDriver() const {
    const int seat = NextSeat();
    return seat < 0 ? "" : NetworkEntity::DisplayName(netSeats_[seat].name.Text());
}

std::string Runner::WhyAllWait() const {
    const int seat = SeatOf(netActivePlayer_);
    if (netRunMode_ != FreestyleRunMode::TurnByTurn || seat < 0 || IsHere(netActivePlayer_)) return "";
    const LanguageKey why = NextDriver().empty() && netSeats_[seat].IsAwaited()
                                ? LanguageKey("mp_player_disconnected_waiting", "{0} disconnected. Waiting...")
                                : LanguageKey("mp_player_skipped", "{0} disconnected. Skipping Turn");
    return Language::GetTranslation(why.With(NetworkEntity::DisplayName(netSeats_[seat].name.Text())));
}

// Shows the clocks of those who are being watched. The player's own clock is on their own display.
void Runner::ShowClocks() {
    const NetworkSession& session = Network()->Session();
    const TruckRoot* const watched = spectator_ ? spectator_->Watched() : nullptr;
    const NetworkTruck* const truck = watched ? watched->Get<NetworkTruck>() : nullptr;
    const bool isThere = truck && truck->Network();  // the truck may have left the match in this frame
    const auto* const data = isThere ? NetworkFreestylePlayerData::TryGetData(truck->driverPlayerRef) : nullptr;
    const bool drives = run_ && run_->Running() && netState_ != FreestyleState::FREESTYLE_RESULTS,
               counts = data && data->RunEndTick() && !data->RunFinished() && netState_ == FreestyleState::RUN;
    double left = -1;
    if (drives) left = run_->Tricks()->timer->CurrentTimeFloat();
    else if (counts)
        left = std::clamp((data->RunEndTick() - double(session.Tick())) * session.TickSeconds(), 0., 2. * RunSeconds());
    const int seconds = int(std::ceil(left));
    board_->ShowClock(drives ? -1 : seconds, counts && data->IsOvertime());
    board_->ShowCountdown(seconds > 0 && seconds <= kCountedDown ? seconds : 0);
}

std::vector<int> Runner::Ranked() const {
    std::vector<int> seats(SeatCount());
    std::iota(seats.begin(), seats.end(), 0);
    if (netState_ == FreestyleState::FREESTYLE_RESULTS) std::erase_if(seats, [&](int seat) { return SeatAt(seat).hasLeft; });
    std::ranges::sort(seats, {}, [&](int i) {
        const FreestyleSeat seat = SeatAt(i);
        return std::tuple(seat.hasLeft, -seat.score, seat.awayTick != 0, i);
    });
    return seats;
}

int Runner::Competitors() const {
    int count = 0;
    for (int i = 0; i < SeatCount(); i++) count += !SeatAt(i).hasLeft;
    return count;
}

void Runner::Record() {
    const double started = netRunStartTick_ * Network()->Session().TickSeconds();
    if (netState_ == FreestyleState::RUN && netRunStartTick_ && Now() >= started && !std::exchange(recorded_, true)) {
        const auto trucks = NetworkEntity::GetTrucks();
        MatchReplay::Begin("Freestyle", &LoadedLevel(), std::vector<NetworkTruck*>(trucks.begin(), trucks.end()));
        ReplaySession::SetClock(
            [this] {
                const double left = netRunStartTick_ * Network()->Session().TickSeconds() + RunSeconds() - Now();
                return left >= 0 && left <= RunSeconds() ? float(left) : NAN;
            },
            true);
    }
    if (netState_ != FreestyleState::FREESTYLE_RESULTS || !ReplaySession::IsRecording()) return;
    const std::vector<int> ranked = Ranked();
    const auto own = std::ranges::find(ranked, SeatOf(Network()->Session().Local()));
    ReplaySession::SetResult(own == ranked.end() ? 0 : int(own - ranked.begin()) + 1, int(ranked.size()), 0, false);
    ReplaySession::EndMatch();
}

void Runner::ShowRanking() {
    constexpr double kEvery = 0.1;  // seconds
    ShowClocks();
    const bool isEnd = netState_ == FreestyleState::FREESTYLE_RESULTS;
    if (Time::Unscaled() < nextRanking_ && (!isEnd || celebrated_)) return;
    nextRanking_ = Time::Unscaled() + kEvery;
    const auto prizes = MultiplayerCashPrizes::ForField(Competitors());
    std::vector<MultiplayerMatchBoard::Row> rows;
    for (const int i : Ranked()) {
        const FreestyleSeat seat = SeatAt(i);
        const NetworkTruck* const truck = TruckOf(seat.player);
        const auto* const data = NetworkFreestylePlayerData::TryGetData(seat.player);
        rows.push_back({.id = i,
                        .name = NetworkEntity::DisplayName(seat.name.Text()),
                        .score = seat.score,
                        .prize = rows.size() < prizes.size() ? prizes[rows.size()] : 0,
                        .multiplier = truck && Drives(seat) ? truck->currentMultiplier : 0,
                        .isLocal = seat.player == Network()->Session().Local(),
                        .isHere = IsHere(seat.player),
                        .isWatched = spectator_ && truck && spectator_->Watched() == truck->carController.Get(),
                        .isOvertime = data && data->IsOvertime()});
    }
    if (isEnd) {
        const auto own = std::ranges::find(rows, true, &MultiplayerMatchBoard::Row::isLocal);
        if (!earned_ && own != rows.end()) earned_ = PayPrize(own->prize);
        if (!celebrated_ && IsPodiumReady()) celebrated_ = true, StartPodium();
    }
    if (run_ && (!netRunStartTick_ || Now() < netRunStartTick_ * Network()->Session().TickSeconds() + kLightsGone))
        rows.clear();  // the start lights take their place
    board_->ShowRanking(std::move(rows));
}

void Runner::ShowResults() {
    if (podium_) HideTrucks();
    const NetworkSession& session = Network()->Session();
    const double left = (double(netNextStepTick_) - session.Tick()) * session.TickSeconds();
    board_->ShowResults(earned_.value_or(0), std::max(0, int(std::ceil(left))), IsMine() && left < 20);
}

void Runner::Describe(Type<Runner>& t) {
    t.Name("MultiplayerFusion.MultiplayerFreestyleRunner").Base<MultiplayerGamemodeRunnerBase>();
    t.Field("playerDataTemplate", &Runner::playerDataTemplate_);
}

}  // namespace game
