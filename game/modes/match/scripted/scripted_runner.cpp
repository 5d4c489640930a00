#include "game/modes/match/scripted/scripted_runner.h"

#include <algorithm>
#include <cmath>

#include "engine/net/session/session.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/framework/localization/language.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/modes/levels/scripted/scripted_runner.h"
#include "game/modes/match/match_replay.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/replay/session/replay_session.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/mod_system.h"
#include "game/run/scripts/trucks.h"
#include "game/screens/rooms/match_spectator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Runner = ScriptedMultiplayerRunner;

Runner::ScriptedMultiplayerRunner() = default;
Runner::~ScriptedMultiplayerRunner() = default;

// ---- From the level's opening to its end

void Runner::InitializeOnPlayersLevel() {
    if (!ParentsGate::IsOpen()) return ParentsGate::TurnAway();
    data_ = Find::First<ScriptedModeData>(Inactive::Include);
    places_ = Find::First<ScriptedGameModeRunner>(Inactive::Include);
    entry_ = data_ ? data_->ModeToPlay() : nullptr;
    if (!entry_ || !places_) return State_GoToLobby(true, "Returning to lobby...");
    places_->Mode().ShowOnlyItsObjects();
    DynamicPropResetter::InvokeResetAll(false);

    Match::host = this;
    view_.emplace(*this, HudLimits::Multiplayer());
    ui_.emplace(*this, ScriptUiLink::Ends{
                           .truckOf = [this](PlayerRef player) -> Truck {
                               const int slot = SlotOf(player);
                               return slot < 0 ? nullptr : seen_[std::size_t(slot)].object.Get();
                           },
                           .slotOf = [this](PlayerRef player) { return SlotOf(player); },
                           .slotOfTruck = [this](Truck truck) { return SlotOf(truck); },
                           .send =
                               [this](const MirrorInput& input) {
                                   if (Network() && !IsMine())
                                       rpcUiInput_(input.id, uint8_t(input.kind), input.number, input.real, input.text);
                               },
                           .askForAll = [this] { rpcUiResync_(); },
                           .images = [this](std::string_view id, std::string_view path) { return ImageOf(id, path); }});
    world_.Begin();
    ListenToCourse();
    PlayOnInMenu([this](bool open) { menuOpen_ = open; });
}

void Runner::DeinitializeMultiplayerGamemode() {
    ReplaySession::Discard();
    StopScripts();
    course_.clear();
    for (Seen& seen : seen_) {
        if (seen.object) Trucks::LocalSetGravityScale(seen.object.Get(), 1);
        seen = {};
    }
    TruckInput::ResetAll();
    StopWatching();
    run_.reset();
    ui_.reset();
    world_.End();
    view_.reset();
    if (Match::host == this) Match::host = nullptr;
}

void Runner::OnUpdate() {
    MultiplayerGamemodeRunnerBase::OnUpdate();
    if (Network()) gate_.Update(*this);
    if (!Network() || !IsReady() || !view_) return;
    if (!IsMine()) StopScripts();  // another peer is the host now
    FindTrucks();
    if (netStage_ != ScriptedStage::NONE) TakePart();
    UpdateTrucks();
    if (!LetHostDecide()) return;
    world_.Update();
    ui_->Update();
    ShowCountdown();
    hud_.Update(*view_);
    Record();
    if (netStage_ == ScriptedStage::RESULTS) ShowWinner();
    if (run_) run_->Update();
}

void Runner::OnLateUpdate() {
    if (view_) view_->Tick();
    if (view_ && Network()) TellTaps();
}

// ---- The player's own part

void Runner::TakePart() {
    const int slot = LocalSlot();
    NetworkPlayer* const own = NetworkPlayer::local.Get();
    // "Away" until the host has seen who is back
    if (slot < 0 || netParticipants_[slot].Has(Participant::Away) || netParticipants_[slot].Has(Participant::Waits))
        return Watch();
    StopWatching();
    if (!own || !own->Network()) return;
    const RunPlace::Pose start = places_->SpawnPose(slot, Count());
    if (!own->Truck()) return own->SpawnTruck(start.position + Vec3::Up(), start.rotation);
    TruckRoot* const truck = NetworkTruck::LocalCarController();
    if (!run_ && truck && own->Truck()->IsTruckBuilt()) {
        RunPlace place{.start = start};
        data_->ValidateCameraPositions();
        for (const CameraProperties& camera : data_->TVCameraPositions()) place.tvCameras.push_back(camera.position);
        run_.emplace(*this, Rules::ScriptedMatch(), std::move(place), truck);
        run_->Begin();
        UIPause::HideRestart();
        own->Truck()->netInitialPositionSet = true;
    }
    if (run_) run_->Hold(menuOpen_ || !netRunning_ || netParticipants_[slot].Has(Participant::Eliminated));
}

// Lets players who come late, or come back, watch until a round begins. They see one truck at a time, and choose which.
void Runner::Watch() {
    if (!spectator_) {
        spectator_ = &MatchSpectator::Begin(true, [this] { swaps_ = true; });
        toldLastRound_.reset();
    }
    if (const bool isLast = IsLastRound(); std::exchange(toldLastRound_, isLast) != isLast)
        spectator_->ShowNote(isLast ? MatchSpectator::NextMatch()
                                    : LanguageKey("mp_late_next_round", "YOU PLAY FROM THE NEXT ROUND ON"));
    TruckRoot *first = nullptr, *after = nullptr;
    bool isThere = false;
    int drivers = 0;
    for (int slot = 0; slot < ParticipantCap; slot++) {
        const NetworkTruck* const truck = TruckOf(slot);
        if (!truck || !truck->carController->isInit || netParticipants_[slot].Has(Participant::Eliminated)) continue;
        TruckRoot* const one = truck->carController.Get();
        drivers++;
        if (!first) first = one;
        if (isThere && !after) after = one;
        isThere |= one == spectator_->Watched();
    }
    spectator_->OfferOthers(drivers > 1);
    const bool swaps = std::exchange(swaps_, false);
    if (!first || (isThere && !swaps)) return;
    TruckRoot& next = after ? *after : *first;
    std::vector<Vec3> cameras;
    data_->ValidateCameraPositions();
    for (const CameraProperties& camera : data_->TVCameraPositions()) cameras.push_back(camera.position);
    spectator_->Watch(next, cameras);
    const NetworkId heard = next.Get<NetworkTruck>()->ownerEntityId;
    FusionUtility::instance->InitializeSelectiveTruckEngines({&heard, 1});
}

// Some modes don't say how many rounds there are. Those without rounds stay at round 0.
bool Runner::IsLastRound() const {
    if (netStage_ != ScriptedStage::PLAYING) return netStage_ == ScriptedStage::RESULTS;
    return netRoundCount_ > 0 ? netRound_ >= netRoundCount_ : netRound_ == 0;
}

void Runner::OnMenu(Run&, PauseMenuAction action) {
    if (action == PauseMenuAction::MainMenu || action == PauseMenuAction::EndRun) MultiplayerSpinner::LeaveSession();
}
PauseLoss Runner::WouldLose(Run&, PauseMenuAction) { return MultiplayerSpinner::LossOfMatch(); }

void Runner::OnRespawned(Run&) {
    if (const int slot = LocalSlot(); slot >= 0) Tell(slot, TruckEvent::Respawn, 0, 0, "");
}

// ---- What the player sees

void Runner::ShowCountdown() {
    const int second = netCountdownEndTick_ ? int(std::ceil(SecondsTo(netCountdownEndTick_))) : 0;
    if (second == shownSecond_) return;
    const int before = std::exchange(shownSecond_, second);
    if (second > 0) {
        view_->Banner(std::to_string(second), 1, nullptr);
        SoundManager::Play("TAP");
    } else if (before && netRunning_) view_->Banner(Language::GetTranslation({"mp_drag_go", "GO!"}), 1, nullptr);
    else if (!netCountdownEndTick_) return;
    else shownSecond_ = before;  // "GO!" comes only with the host's start signal
}

void Runner::ShowWinner() {
    if (std::exchange(winnerShown_, true)) return;
    const std::string winner = SlotName(netWinnerSlot_);
    const LanguageKey text =
        winner.empty() ? LanguageKey("custom_mode_draw", "DRAW") : LanguageKey("custom_mode_wins", "{0} WINS").With(winner);
    view_->Banner(Language::GetTranslation(text), float(SecondsTo(netNextStepTick_)), nullptr);
    view_->Scoreboard(true);
    PayPrize(0);  // these modes have none, but now the player knows how the match has ended
}

void Runner::Record() {
    if (netStage_ == ScriptedStage::PLAYING && netRunning_ && run_ && !std::exchange(recorded_, true)) {
        const auto trucks = NetworkEntity::GetTrucks();
        MatchReplay::Begin("Scripted", nullptr, std::vector<NetworkTruck*>(trucks.begin(), trucks.end()));
        ReplaySession::SetModeName(entry_->name);
        ReplaySession::SetScore([this](TruckRoot& truck) {
            return Network() ? std::optional(Points(&truck.GetObject())) : std::nullopt;  // the line may be lost
        });
    }
    if (netStage_ != ScriptedStage::RESULTS || !ReplaySession::IsRecording()) return;
    ReplaySession::SetResult(PlaceOf(LocalSlot()), Count(), 0, false);
    ReplaySession::EndMatch();
}

// 0 for none, as after a draw. Modes only say who wins, so the others are ranked by their points.
int Runner::PlaceOf(int slot) const {
    if (slot < 0 || SlotName(netWinnerSlot_).empty()) return 0;
    if (slot == netWinnerSlot_) return 1;
    int place = 2;
    for (int other = 0; other < ParticipantCap; other++)
        place += other != netWinnerSlot_ && netParticipants_[other].points > netParticipants_[slot].points;
    return place;
}

// Images are never sent, since each player has the level, and in it the files of its scripts.
std::shared_ptr<const SvgDocument> Runner::ImageOf(std::string_view entryId, std::string_view path) const {
    const ScriptEntryPtr entry = data_ ? data_->Find(std::string(entryId)) : nullptr;
    const auto file = entry ? entry->files.find(path) : TextMap::const_iterator();
    if (!entry || file == entry->files.end()) return nullptr;
    return std::make_shared<SvgDocument>(SvgDocument::Parse(file->second));
}

// ---- Who is who

int Runner::Count() const {
    int count = 0;
    for (const Participant& one : netParticipants_) count += !one.IsEmpty();
    return count;
}

int Runner::SlotOf(PlayerRef player) const {
    for (int slot = 0; player && slot < ParticipantCap; slot++)
        if (netParticipants_[slot].player == player) return slot;
    return -1;
}

int Runner::SlotOf(Truck truck) const {
    const TruckRoot* const car = Trucks::Car(truck);
    for (int slot = 0; car && slot < ParticipantCap; slot++)
        if (seen_[std::size_t(slot)].object.Get() == &car->GetObject()) return slot;
    return -1;
}

int Runner::LocalSlot() const { return Network() ? SlotOf(Network()->Session().Local()) : -1; }

// A player's name. It is made safe, since scripts put it into texts with markup.
std::string Runner::SlotName(int slot) const {
    std::string name = slot < 0 || slot >= ParticipantCap ? "" : netParticipants_[slot].name.Text();
    std::ranges::replace(name, '<', '(');
    std::ranges::replace(name, '>', ')');
    return name;
}

void Runner::ShowBannerTo(int slot, const std::string& text, float seconds) {
    if (slot == LocalSlot()) return ShowOwnBanner(text, seconds);
    if (const PlayerRef player = netParticipants_[slot].player) rpcBanner_.Send(player, text, seconds);
}

void Runner::ShowOwnBanner(std::string text, float seconds) {
    if (view_) view_->Banner(text, std::clamp(seconds, 0.f, 3600.f), nullptr);
}

void Runner::Describe(Type<Runner>& t) {
    t.Name("MultiplayerFusion.ScriptedMultiplayerRunner").Base<MultiplayerGamemodeRunnerBase>();
}

}  // namespace game
