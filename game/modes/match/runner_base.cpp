#include "game/modes/match/runner_base.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/session/session.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/files/load_failure.h"
#include "game/levels/objects/level.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/modes/match/cash_prizes.h"
#include "game/multiplayer/chat/text_chat.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/entities/player_data.h"
#include "game/multiplayer/props/damage_sync.h"
#include "game/multiplayer/props/pushed_props.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/scenes/scene_list.h"
#include "game/multiplayer/scenes/scene_loader.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_session_info.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/screens/rooms/match_spectator.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

using Base = MultiplayerGamemodeRunnerBase;

static constexpr std::string_view kLevelIsGone = "The level is gone";  // the reason for leaving that all players read
static constexpr double kOthersLeaveFirst = 0.5, kReturnGrace = 25;    // seconds

static int RoomScene() {
    return MultiplayerRoomManager::SessionText("SessionVisibility") == "MATCHMAKING" ? MultiplayerScene::Matchmaking
                                                                                     : MultiplayerScene::Lobby;
}

void Base::OnSpawned() {
    returning_ = current && current != this;  // a session has only one match at a time, whatever its host says
    if (!returning_) current = this;
    // kept apart from the room's scene, which is unloaded
    GetTransform().SetParent(&FusionUtility::instance->GetTransform(), Keep::World);
}

double Base::SessionTime() const { return Network()->Session().Tick() * Network()->Session().TickSeconds(); }

std::vector<PlayerRef> Base::PlayersHere() const {
    const NetworkSession& session = Network()->Session();
    std::vector<PlayerRef> here;
    for (const PlayerRef player : session.Players())
        if (!session.IsAbsent(player)) here.push_back(player);
    return here;
}

// What players leave behind comes into the host's hands a little after they have gone.
void Base::RemoveLeftTrucks(const std::function<bool(PlayerRef)>& kept) {
    if (Time::Unscaled() < nextSweep_) return;
    nextSweep_ = Time::Unscaled() + 1;
    const List<PlayerRef> here = Network()->Session().Players();
    std::vector<Ref<NetworkObject>> left;
    for (const NetworkTruck* truck : Find::All<NetworkTruck>()) {
        const PlayerRef owner = truck->Network() && truck->IsMine() ? truck->ownerPlayerRef.Get() : PlayerRef();
        if (!owner) continue;
        if (truck->IsSuperseded() || (!std::ranges::count(here, owner) && !kept(owner))) left.emplace_back(truck->Network());
    }
    for (const auto& object : left) Network()->Session().Despawn(*object);
}

int Base::PayPrize(int cash) const { return MultiplayerCashPrizes::Award(Network()->Session(), Network()->Id(), cash); }

void Base::State_LetWatchersIn(bool open) {
    if (IsMine() && RoomScene() == MultiplayerScene::Lobby)
        FusionSessionInfo::Current()->ManageSessionStatus(open ? "OPEN" : "CLOSED");
}

void Base::State_RestoreLevel() {
    if (IsMine()) netRestoredTick_ = Network()->Session().Tick();
}

// Puts the level back to its start when the host has done so. Latecomers do it as well, and then hear what has happened
// since.
void Base::FollowRestoring() {
    const int tick = netRestoredTick_;
    if (std::exchange(restored_, tick) == tick || tick > Network()->Session().Tick() + Network()->Session().Ticks(1)) return;
    PushedProps::Restore(tick);
    if (auto* const dents = Get<NetworkDamageSync>()) dents->Restore(tick);
}

// ---- To the level

void Base::State_PreInit() {
    if (!IsMine()) return;
    FusionSessionInfo::Current()->MarkMatchLoading();
    netMechanicalFailures_ = MechanicalFailures::Enabled(MechanicalFailureScope::Multiplayer);
    rpcPreInit_();
    LoadSelectedLevel();
}

void Base::PreInit() {
    if (!returning_ && !ready_) MultiplayerSpinner::ShowSpinner({"Loading Match...", "Loading Match..."});
}

void Base::LoadSelectedLevel() {
    const std::string level = MultiplayerRoomManager::SessionText("LevelName");
    const int scene =
        LevelDelivery::IsPlayersLevel() ? MultiplayerScene::LevelEditor : MultiplayerScene::Level(std::atoi(level.c_str()));
    netLevelMark_ = "";
    if (LevelDelivery::IsPlayersLevel()) fetches_ = StartRoutine(FetchPlayersLevel());
    CustomNetworkSceneManager& scenes = *CustomNetworkSceneManager::current;
    if (HasRoom()) scenes.RemoveScene(RoomScene());
    if (!scenes.AddScene(scene)) return State_GoToLobby(true, "Returning to lobby...");
    netSelectedLevelSceneIndex_ = scene;
}

void Base::OnUpdate() {
    delivery_.Update();
    if (IsReady() && !scene_.Valid()) return GoToLobby(true, "Returning to lobby...");  // the host has closed the level
    if (Network() && IsReady()) FollowRestoring();
    const int scene = Network() ? netSelectedLevelSceneIndex_.Get() : 0;
    if (!scene || opening_ || returning_) return;
    if (!FusionUtility::instance->fusionLauncher->Get<CustomSceneLoader>()->Has(scene)) return;
    opening_ = true;
    opens_ = StartRoutine(OpenOrLeave());
}

// ---- What the kinds of matches share

void Base::PlayOnPlayersLevel(Level* furnished) {
    if (!furnished) return State_GoToLobby(true, "Returning to lobby...");
    level_ = furnished;
    InitializeMultiplayerGamemode(*furnished);
}

bool Base::LetHostDecide() {
    if (!Network() || !IsReady()) return false;
    if (IsMine()) Decide();
    return IsReady();
}

void Base::PlayOnInMenu(std::function<void(bool open)> hold) {
    pause_ = UIPause::onPause.Add([hold = std::move(hold)](bool open) {
        if (open) GameModeMachine::Pause(false);
        hold(open);
    });
}

void Base::StopWatching() {
    if (spectator_) spectator_->End();
    spectator_ = nullptr;
}

// ---- Opening the level

// Opens the level. Whatever fails, nobody may be left waiting behind the spinner.
Task<> Base::OpenOrLeave() {
    try {
        co_await OpenLevel();
    } catch (const Cancelled&) {
        throw;
    } catch (const std::exception&) {
        Log::Exception(std::current_exception(), this);
        GiveLevelUp(std::current_exception());
    }
}

void Base::GiveLevelUp(const std::exception_ptr& why) {
    if (IsMine()) return State_GoToLobby(true, "Returning to lobby...");
    DialogUtil::ShowInfoDialog(LevelLoadFailure(why), &MultiplayerSpinner::LeaveSession);
}

Task<> Base::OpenLevel() {
    const Scene scene = Scenes::Find(MultiplayerScene::NameOf(netSelectedLevelSceneIndex_));
    const bool isArena = netSelectedLevelSceneIndex_ != MultiplayerScene::LevelEditor;
    if (!co_await (isArena ? OpenArena(scene) : OpenPlayersLevel(scene))) co_return;
    // Until the host has loaded it, too, there would be nothing to see but black.
    co_await Until([this] { return returning_ || IsMine() || HasBegun(); }, Life());
    if (returning_) co_return;
    scene_ = scene;
    ready_ = true;
    view_.emplace();
    if (NetworkPlayer* const own = NetworkPlayer::local.Get(); own && own->Truck())
        FusionUtility::instance->DespawnTruck(*own);  // removes the truck from the waiting room
    if (!NetworkPlayer::local) FusionUtility::instance->SpawnNetworkPlayer();
    MultiplayerSpinner::CloseSpinner();
    isArena ? InitializeMultiplayerGamemode(*level_) : InitializeOnPlayersLevel();
    if (!IsReady()) co_return;
    PushedProps::Begin();
    if (auto* const dents = Get<NetworkDamageSync>()) dents->Begin();
}

Task<bool> Base::OpenArena(Scene scene) {
    const std::string name = MultiplayerScene::NameOf(netSelectedLevelSceneIndex_);
    props_ =
        co_await Scenes::Load(name + (ArenaEvent() == EventInfoType::Freestyle ? "_freestyle" : "_drag"), LoadMode::Add);
    level_ = Level::In(scene);
    if (!level_) {
        Log::Error("[MP][GamemodeRunnerBase] There is no level in " + name);
        GoToLobby(true, "Returning to lobby...");
        co_return false;
    }
    Scenes::SetActive(scene);
    level_->Initialise(ArenaEvent(), false, true);
    co_return true;
}

// ---- To another level

void Base::ChangeLevel(std::string id, std::string name) {
    const int before = netSelectedLevelSceneIndex_;
    if (!IsMine() || !IsReady() || !before) return;
    Network()->Session().SetProperties({{"LevelID", id}, {"LevelName", name}});
    rpcLeaveLevel_(before);
    CustomNetworkSceneManager::current->RemoveScene(before);
    LoadSelectedLevel();
}

// Loads the scene anew even if the next level uses the same one, since somebody may still be opening this one.
void Base::LeaveLevel(int scene) {
    if (returning_ || StaysInWorld()) return;
    MultiplayerSpinner::ShowSpinner({"menu_multiplayer_freeroam_changing_level", "Changing level..."});
    CloseLevel();
    FusionUtility::instance->fusionLauncher->Get<CustomSceneLoader>()->OpenAnew(scene);
    delivery_.Forget();
    opening_ = false;
}

// ---- A level that a player has built

// Only the host needs to have the level, so one that was never published can be played as well. If the host leaves, the next
// one looks for it in the same way. But if the level has changed since, or was never published, players who have it already
// are asked first.
Task<> Base::FetchPlayersLevel() {
    constexpr double kOthersMayHaveIt = 15;  // seconds
    Bytes level = co_await LevelDelivery::Fetch(MultiplayerRoomManager::SessionText("LevelID"));
    const double since = Time::Unscaled();
    while (!netLevelMark_.Get().empty() && LevelDelivery::MarkOf(level) != netLevelMark_.Get().Text() &&
           !delivery_.IsWhole() && Time::Unscaled() - since < kOthersMayHaveIt)
        co_await NextFrame();
    if (!IsMine() || delivery_.IsWhole()) co_return;
    delivery_.Keep(std::move(level));
    if (!delivery_.IsWhole()) co_return State_GoToLobby(true, std::string(kLevelIsGone));
    netLevelMark_ = LevelDelivery::MarkOf(delivery_.Level());
}

void Base::SendLevel(Sender to) { delivery_.SendTo(to.player); }

Task<bool> Base::OpenPlayersLevel(Scene scene) {
    constexpr double kPatience = 40;  // seconds that each host gets
    double begun = Time::Unscaled();
    for (PlayerRef host; !delivery_.IsWhole(); co_await NextFrame()) {
        if (std::exchange(host, Network()->StateAuthority()) != host) begun = Time::Unscaled();
        if (Time::Unscaled() - begun > kPatience) break;
        if (IsMine() && !fetches_.Running()) fetches_ = StartRoutine(FetchPlayersLevel());
        if (const PlayerRef asked = delivery_.NextToAsk(PlayersHere(), netLevelMark_.Get().Text()))
            rpcAskForLevel_.Send(asked);
    }
    try {
        if (!delivery_.IsWhole()) throw FormatError("nobody has sent it");
        Scenes::SetActive(scene);
        co_await GameModeCommunityPlay::PlaceLevel(delivery_.Level());
        delivery_.RememberAsPlayed();
    } catch (const FormatError& error) {
        Log::Warning(std::string("[MP][GamemodeRunnerBase] The level cannot be opened: ") + error.what());
        GiveLevelUp(std::current_exception());
        co_return false;
    }
    co_return true;
}

// ---- Back to the room

// Nobody sends the others out of a world, or to another level: its host may be a visitor for a moment, and lie. A host who can't open
// it leaves alone.
bool Base::StaysInWorld() { return bool(BuildDirector::instance); }

void Base::State_GoToLobby(bool failed, std::string message) {
    if (!IsMine() || returning_) return;
    StaysInWorld() ? GoToLobby(failed, message) : rpcGoToLobby_(failed, message);
}

void Base::HearGoToLobby(bool failed, std::string message) {
    if (!StaysInWorld()) GoToLobby(failed, std::move(message));
}

void Base::State_Cancel() {
    if (!MayCancel()) return;
    rpcCancel_();
    State_GoToLobby(false, "Returning to lobby...");
}

void Base::HearCancel() {
    const std::string why = Language::GetTranslation({"Host cancelled the match.", "Host cancelled the match."});
    if (returning_ || StaysInWorld()) return;
    if (MultiplayerTextChat::current) MultiplayerTextChat::current->DisplaySystemMessage(why);
    else DialogUtil::ShowInfoDialog(LanguageKey::Raw(why));
}

void Base::GoToLobby(bool failed, std::string message) {
    if (std::exchange(returning_, true)) return;
    Log::Info("[MP][GamemodeRunnerBase][GoToLobby()] " + message);
    if (failed)
        DialogUtil::ShowInfoDialog(message == kLevelIsGone
                                       ? LanguageKey("mp_level_left_with_maker",
                                                     "Nobody in this room has its level any more. EDIT MATCH lets the "
                                                     "host choose another one.")
                                       : LanguageKey("Failed to start match", "Failed to start match"));
    if (!HasRoom()) return MultiplayerSpinner::LeaveSession();
    // Doesn't show the host's text, since the host may be a manipulated game.
    MultiplayerSpinner::ShowSpinner({"Returning to lobby..."});
    try {
        CloseLevel();
    } catch (...) {
        Log::Exception(std::current_exception(), this);  // logged only, since the match must end in any case
    }
    StartRoutine(Cleanup());  // called after OnOver, in which modes stop all their routines
    StartRoutine(ReturnToLobbyFromMatchTimer());
}

// Each player removes their own objects, and the host the rest. If the host leaves meanwhile, the next one does that.
void Base::CloseLevel() {
    opens_.Stop();
    pause_.End();
    try {
        if (std::exchange(ready_, false)) DeinitializeMultiplayerGamemode();
    } catch (...) {
        Log::Exception(std::current_exception(), this);  // logged only, since the rest must be removed in any case
    }
    restored_ = 0;
    PushedProps::End();
    if (auto* const dents = Get<NetworkDamageSync>()) dents->End();
    view_.reset();
    level_ = nullptr;
    NetworkGamemodePlayerData::Despawn();
    if (NetworkPlayer* const own = NetworkPlayer::local.Get(); own && own->Network() && own->Truck())
        FusionUtility::instance->DespawnTruck(*own);
    Generator::Cameras::ClearAll();
    if (const Scene home = Scenes::Find("Game"); home.IsLoaded()) Scenes::SetActive(home);
    if (props_.Valid()) Scenes::Unload(std::exchange(props_, {})).Forget();
}

Task<> Base::Cleanup() {
    co_await RealSeconds(kOthersLeaveFirst, Life());
    co_await Until([this] { return IsMine(); }, Life());
    CustomNetworkSceneManager& scenes = *CustomNetworkSceneManager::current;
    scenes.RemoveScene(netSelectedLevelSceneIndex_);
    FusionSessionInfo::Current()->ResetRoomState();
    scenes.AddScene(RoomScene());
    Network()->Session().Despawn(*Network());
}

Task<> Base::ReturnToLobbyFromMatchTimer() {
    co_await RealSeconds(kReturnGrace, Life());
    FusionUtility::instance->fusionLauncher->LeaveSession();
    DialogUtil::ShowInfoDialog({"mp_failed_return_lobby", "Failed to return to lobby."});
}

void Base::OnDespawned(bool) {
    StopRoutines();
    if (current == this) current = nullptr;
    if (!std::exchange(returning_, true)) CloseLevel();
}

void Base::Describe(Type<Base>& t) { t.Name("MultiplayerFusion.MultiplayerGamemodeRunnerBase").Base<NetworkBehaviour>(); }

}  // namespace game
