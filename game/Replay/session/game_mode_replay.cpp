#include "game/Replay/session/game_mode_replay.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/scene/transform.h"
#include "game/Replay/session/built_truck.h"
#include "game/Replay/session/replay_session.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/career/career_event.h"
#include "game/levels/career/player_truck.h"
#include "game/levels/objects/level.h"
#include "game/shell/factory/cameras.h"
#include "game/shell/factory/generator.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/modes/game_mode_main_menu.h"

using namespace engine;

namespace game {

static constexpr const char* kNoPlayer = "The replay's player truck could not be rebuilt.";

static std::optional<EventInfoType> EventNamed(std::string_view name) {
    if (name == "Drag") return EventInfoType::Drag;
    if (name == "Freestyle") return EventInfoType::Freestyle;
    if (name == "SideBySide") return EventInfoType::SideBySide;
    return {};
}

GameModeReplay::GameModeReplay(ReplayRecording::Shared recording)
    : GameModeBase("GameModeReplay"), _recording(std::move(recording)) {}

Task<> GameModeReplay::Open(GameModeMachine& machine) {
    co_await GameModeBase::Open(machine);
    try {
        const Ref<Level> level = co_await LoadBuiltinLevel();
        SpawnTrucks(*level);
        _ready = true;
    } catch (const Cancelled&) {
        throw;
    } catch (const std::exception&) {
        Fail(std::current_exception());
    }
}

Task<Ref<Level>> GameModeReplay::LoadBuiltinLevel() {
    const ReplayMeta& meta = _recording->Meta;
    const auto asset = std::ranges::find(Database::Levels(), meta.LevelKey, &LevelAsset::prefab);
    const std::optional<EventInfoType> event = EventNamed(meta.GameMode);
    if (meta.LevelKind != "builtin" || asset == Database::Levels().end() || !event)
        throw Error(fmt::format("Replay level {}:{} ({}) can't be loaded.", meta.LevelKind, meta.LevelKey, meta.GameMode));

    LevelAsset::Current = &*asset;
    const Ref<Level> level = co_await OpenArena(asset->prefab, "GameMode" + meta.GameMode);
    if (event == EventInfoType::SideBySide) {  // as the race itself does before each heat
        co_await Scenes::Unload(Scenes::Find(asset->prefab + "_drag"));
        co_await Scenes::Load(asset->prefab + "_sidebyside", LoadMode::Add);
    }
    level->Initialise(*event, false, true);
    co_return level;
}

void GameModeReplay::SpawnTrucks(Level& level) {
    std::vector<CarController*> trucks;
    for (int i = 0; _recording->HasTruck(i); i++) {
        trucks.push_back(&BuildTruck(*_recording, i, false));
        trucks.back()->Initialise(false, LevelAsset::Current);
    }
    if (_recording->PlayerTruck() < 0) throw Error(kNoPlayer);
    CarController& player = *trucks[_recording->PlayerTruck()];
    ThrowShadow(player);
    SettingsGame::CreateCameras(player, *level.levelCameras.front()->Parent(), false);
    Generator::Cameras::EnableCamera("Follow");
    if (const int missing = _recording->Bind(trucks))
        Log::Warning(fmt::format("[Replay] {0} recorded objects are missing from {1}.", missing, _recording->Meta.LevelKey));
}

void GameModeReplay::Loaded(GameModeMachine&) {
    if (_ready && !ReplaySession::Open(_recording)) Fail(std::make_exception_ptr(Error(kNoPlayer)));
}

void GameModeReplay::ManualUpdate(GameModeMachine&) {
    if (!std::exchange(_started, ReplaySession::IsWatching()) || _started) return;
    ReplaySession::Discard();
    ReturnToMenu();
}

Task<> GameModeReplay::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    ReplaySession::Discard();
    Generator::Timers::ClearAll();
    CloseArena(typeName);
    co_return;
}

void GameModeReplay::Fail(const std::exception_ptr& why) const {
    DialogUtil::ShowReportableError({"replay_load_failed", "Couldn't load the replay."}, why,
                                    "Replay " + _recording->Meta.Id + " on " + _recording->Meta.LevelKey, &ReturnToMenu);
}

void GameModeReplay::ReturnToMenu() {
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModeMainMenu>(Database::profile->truck));
}

}  // namespace game
