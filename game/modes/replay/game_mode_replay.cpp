#include "game/modes/replay/game_mode_replay.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/career_event.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/modes/levels/game_mode_runner_base.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/library/surroundings.h"
#include "game/replay/library/sync.h"
#include "game/replay/library/waiting.h"
#include "game/replay/session/built_truck.h"
#include "game/replay/session/replay_session.h"
#include "game/run/player_truck.h"
#include "game/screens/replay/library_dialog.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/go_to.h"

using namespace engine;

namespace game {

static const GoTo::Leads kReplay{
    GoTo::Replay, [](ReplayRecording::Shared recording) { return std::make_shared<GameModeReplay>(std::move(recording)); }};

static constexpr double kRevisionTimeout = 30;  // seconds
static constexpr const char* kNoPlayer = "The replay's player truck could not be rebuilt.";

static std::optional<EventInfoType> EventNamed(std::string_view name) {
    if (name == "Drag") return EventInfoType::Drag;
    if (name == "Freestyle") return EventInfoType::Freestyle;
    if (name == "SideBySide") return EventInfoType::SideBySide;
    return {};
}

GameModeReplay::GameModeReplay(ReplayRecording::Shared recording)
    : GameModeBase("GameModeReplay"), recording_(std::move(recording)) {}

// The switch of modes shows no picture here, and an older revision of a level may take long to arrive.
Task<> GameModeReplay::Open(GameModeMachine&) {
    const auto spinner = DialogUtil::ShowSpinner({"LOADING...", "LOADING..."});
    try {
        co_await ReplaySurroundings::BringPaintBack(recording_);
        auto loading = recording_->meta.levelKind == "community" ? LoadCommunityLevel() : LoadBuiltinLevel();
        SpawnTrucks(co_await std::move(loading));
        ready_ = true;
    } catch (const Cancelled&) {
        spinner->Dispose();
        throw;
    } catch (const std::exception&) {
        Fail(std::current_exception());
    }
    spinner->Dispose();
}

// Which trucks stood at the side was not recorded. These are drawn by the replay's id, so it is always the same ones.
static std::vector<TruckAsset*> Parked(const ReplayRecording& recording) {
    constexpr std::size_t kParked = 11;
    std::vector<TruckAsset*> all = DatabaseAssets::AllTrucks, parked;
    Random dice(int(ReplayLevelManifest::Hash(recording.meta.id)));
    while (!all.empty() && parked.size() < kParked) {
        const auto one = all.begin() + dice.Range(0, int(all.size()));
        if (!std::ranges::count(recording.trucks, (*one)->displayName, &ReplayTruck::name)) parked.push_back(*one);
        all.erase(one);
    }
    return parked;
}

// Some races were driven before there were cars behind the finish. Hides those if the scene then matches the recording.
static void ClearAsRecorded(const ReplayRecording& recording) {
    const auto matches = [&] { return ReplayLevelManifest::Capture().fingerprint == recording.level->fingerprint; };
    const auto show = [cars = Find::ByTag("vehicles")](bool shown) {
        for (SceneObject* car : cars) car->SetActive(shown);
    };
    if (!recording.level || matches()) return;
    show(false);
    if (!matches()) show(true);
}

Task<GameModeReplay::Places> GameModeReplay::LoadBuiltinLevel() {
    const ReplayMeta& meta = recording_->meta;
    const auto asset = std::ranges::find(Database::Levels(), meta.levelKey, &LevelAsset::prefab);
    const std::optional<EventInfoType> event = EventNamed(meta.gameMode);
    if (meta.levelKind != "builtin" || asset == Database::Levels().end() || !event)
        throw Error(fmt::format("Replay level {}:{} ({}) can't be loaded.", meta.levelKind, meta.levelKey, meta.gameMode));

    LevelAsset::current = &*asset;
    const Ref<Level> level = co_await OpenArena(asset->prefab, "GameMode" + meta.gameMode);
    if (event == EventInfoType::SideBySide) {  // the race itself swaps the scene like this before each heat
        co_await Scenes::Unload(Scenes::Find(asset->prefab + "_drag"));
        co_await Scenes::Load(asset->prefab + "_sidebyside", LoadMode::Add);
    }
    level->Initialise(*event, false, true);
    if (event != EventInfoType::SideBySide) level->ShowLineup(Parked(*recording_));
    ClearAsRecorded(*recording_);
    Places cameras;
    for (const Ref<Transform>& place : level->levelCameras) cameras.push_back(place->Position());
    co_return cameras;
}

static Task<std::shared_ptr<Revision>> RecordedRevision(ReplayMeta meta) {
    if (meta.publishedLevelId.empty() || meta.revisionId.empty())
        throw Error("Replay " + meta.id + " has no community level revision.");
    const CancelSource patience({}, kRevisionTimeout);
    const auto revisions = co_await Revision::GetById(meta.publishedLevelId, meta.revisionId, patience.Token());
    if (!revisions.Success()) std::rethrow_exception(revisions.Exception());
    for (const auto& revision : revisions.Value())
        if (revision->Id() == meta.revisionId) co_return revision;
    throw Error("Revision " + meta.revisionId + " of level " + meta.publishedLevelId + " is not available.");
}

// The level as it is now. Levels on this machine have no revisions, so the viewer tells what has changed since the
// recording.
static LevelPtr LocalLevel(const std::string& id) {
    for (const auto& levels : {LocalLevels::All(), LocalLevels::Templates()})
        for (const LevelPtr& level : levels)
            if (LocalLevels::IdOf(*level) == id) return level;
    return nullptr;
}

// The level as it was then, if it was kept with the replay or the server still has it.
static Task<Response<Bytes>> FetchRecordedLevel(ReplayRecording::Shared recording) {
    const ReplayMeta& meta = recording->meta;
    const ReplayLibrary::WaitingRun* const waiting = ReplayLibrary::FindWaiting(meta.id);
    if (waiting && waiting->level) co_return *waiting->level->content;
    const auto row = ReplayLibrary::FindAnybodys(meta.id);
    if (auto kept = co_await ReplaySurroundings::LevelOf(row.value_or(StoredReplay()))) co_return *std::move(kept);
    if (const LevelPtr local = LocalLevel(meta.publishedLevelId)) co_return co_await FetchLevelBytes(local, true);
    try {
        co_return co_await FetchLevelBytes(std::make_shared<PublishedLevel>(), true, co_await RecordedRevision(meta));
    } catch (const Error&) {
        co_return std::current_exception();
    }
}

Task<GameModeReplay::Places> GameModeReplay::LoadCommunityLevel() {
    const ReplayMeta& meta = recording_->meta;
    community_ = true;
    const Response<> built = co_await GameModeCommunityPlay::BuildLevel([this] { return FetchRecordedLevel(recording_); });
    if (!built.Success()) std::rethrow_exception(built.Exception());
    ReplayLibrary::KeepPlacedLevel(*recording_);
    co_await NextPhysicsStep();

    const auto runners = GameModeRunnerBase::All();
    const auto runner = std::ranges::find(runners, meta.gameMode, &GameModeRunnerBase::RecordedMode);
    if (runner == runners.end()) throw Error("No community game mode records as '" + meta.gameMode + "'.");
    (*runner)->Mode().ShowOnlyItsObjects();
    (*runner)->Mode().ValidateCameraPositions();
    Places cameras;
    for (const auto& camera : (*runner)->Mode().TVCameraPositions()) cameras.push_back(camera.position);
    co_return cameras;
}

void GameModeReplay::SpawnTrucks(const Places& cameras) {
    std::vector<TruckRoot*> trucks;
    for (int i = 0; recording_->HasTruck(i); i++) {
        trucks.push_back(&BuildTruck(*recording_, i, false));
        trucks.back()->Initialise(false, community_ ? nullptr : LevelAsset::current);
    }
    if (recording_->PlayerTruck() < 0) throw Error(kNoPlayer);
    TruckRoot& player = *trucks[recording_->PlayerTruck()];
    ThrowShadow(player);
    SettingsGame::CreateCameras(player, cameras, false);
    Generator::Cameras::EnableCamera("Follow");
    if (const int missing = recording_->Bind(trucks))
        Log::Warning(fmt::format("[Replay] {0} recorded objects are missing from {1}.", missing, recording_->meta.levelKey));
}

// Tells which of the player's own pictures and songs are missing. They are stored only on the machine on which the film was
// cut.
static void TellWhatIsMissing(const ReplayEdit& edit) {
    const int missing = ImportedMedia::MissingIn(edit);
    if (missing == 0) return;
    DialogUtil::ShowInfoDialog(
        LanguageKey("replay_media_missing",
                    "Pictures or songs of your own that this film uses aren't on this machine: {0}. It "
                    "plays without them.")
            .With(missing));
}

void GameModeReplay::Loaded(GameModeMachine&) {
    if (!ready_) return;
    if (ReplaySession::Open(recording_)) TellWhatIsMissing(recording_->meta.edit);
    else Fail(std::make_exception_ptr(Error(kNoPlayer)));
}

void GameModeReplay::ManualUpdate(GameModeMachine&) {
    if (!std::exchange(started_, ReplaySession::IsWatching()) || started_) return;
    ReplaySession::Discard();
    ReturnToMenu();
}

Task<> GameModeReplay::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    ReplaySession::Discard();
    ReplayLibrary::SyncInBackground();  // of several changes to an edit, only the first was sent by itself
    Generator::Timers::ClearAll();
    CloseArena(typeName);
    if (community_) co_await LevelEditorScene::Close();
}

void GameModeReplay::Fail(const std::exception_ptr& why) const {
    DialogUtil::ShowReportableError({"replay_load_failed", "Couldn't load the replay."}, why,
                                    "Replay " + recording_->meta.id + " on " + recording_->meta.levelKey, &ReturnToMenu);
}

void GameModeReplay::ReturnToMenu() {
    if (!Lifecycle::Playing()) return;  // the dialog also closes when the program ends, and then no menu must be loaded
    ReplayLibraryDialog::reopenOnMenu = true;
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModeMainMenu>(Database::profile->truck));
}

}  // namespace game
