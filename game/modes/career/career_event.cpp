#include "game/modes/career/career_event.h"

#include <fmt/format.h>
#include <algorithm>
#include <cmath>

#include "engine/assets/preferences.h"
#include "engine/render/light.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/tween.h"
#include "game/data/store/achievements.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/util/scoring.h"
#include "game/levels/objects/level.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/screens/menus/confirm_dialog.h"
#include "game/screens/post_run/post_run_screen.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

// ---- Before the start

const LevelAsset& CareerLevel(int oid) {
    if (const LevelAsset* const level = Database::Level(oid)) return *level;
    throw ArgumentError("There is no level " + std::to_string(oid), "level");
}

Task<Ref<Level>> OpenArena(std::string prefab, std::string modeType) {
    Level* const level = Level::In(co_await Generator::Levels::Create(prefab, modeType));
    if (!level) throw Error("The arena " + prefab + " has no level");
    co_return level;
}

static RunPlace::Pose PoseOf(const Transform& at) { return {at.Position(), at.Rotation()}; }

RunPlace::Pose StartingCamera(const Level& level, std::size_t i) { return PoseOf(*level.startingCamerasStartPoint.at(i)); }

Task<> Glide(std::string name, Ref<Level> level, RunPlace::Pose from, RunPlace::Pose to, float delay) {
    Generator::Cameras::Remove(name);  // the camera of the last view
    Transform& camera = Generator::Cameras::CreateStatic(name, *level, nullptr, 70, false).GetTransform();
    camera.SetPose(from.position, from.rotation);
    Generator::Cameras::EnableCamera(name);
    const Promise<> arrived;
    const ui::TweenOptions options{.seconds = level->startingCameraSpeed, .ease = ui::Ease::Linear, .delay = delay};
    ui::MoveTo(camera, to.position, options);
    ui::TurnTo(camera, to.rotation, options, [arrived] { arrived.TrySet(); });
    co_await arrived;
}

RunPlace::Pose Beside(const RunPlace::Pose& truck, Vec3 aside) {
    const Light* const sun = Lighting::Sun();
    if (sun && Dot(truck.rotation * Vec3::Right(), sun->GetTransform().Forward()) > 0) aside.x *= -1;
    const Vec3 way = truck.rotation * aside;
    return {truck.position + way, Quat::Look(Vec3{0, 1.6f, 0} - way)};
}

Task<> LookRound(Ref<Level> level) {
    for (const std::size_t i : {0, 1})
        co_await Glide(fmt::format("Pan {}", i + 1), level, StartingCamera(*level, i),
                       PoseOf(*level->startingCamerasEndPoint.at(i + 2)), i == 0 ? 1 : 0);
}

Task<> LookAtPlayer(Ref<Level> level) {
    co_await Glide("Pan 1", level, StartingCamera(*level, 0), PoseOf(*level->startingCamerasEndPoint.at(2)), 1);
    const TruckRoot* const player = Generator::Trucks::playerTruck.Get();
    const auto truck = RunPlace::Pose::On(player ? player->GetTransform() : *level->freestyleStartPosition);
    co_await Glide("Pan 2", level, Beside(truck, {7.5f, 2.6f, 10}), Beside(truck, {4, 1.3f, 6.8f}), 0);
}

// ---- The end

void Pay(const Winnings& winnings, UIEndScreen& endScreen, std::string_view gamemode) {
    endScreen.Expect(winnings);
    Database::SaveTogether([&] {
        Database::EarnCash(winnings.place.Cash(), "single_event_" + std::string(gamemode));
        Database::EarnCash(winnings.sponsor.Cash(), "singleEvent");
    });
}

void ReportScore(const std::string& leaderboard, int64_t score) {
    GameModeMachine::Instance()->nativePlatform.ReportScore(Scoring::GetKey(leaderboard), score);
}

void CountUp(const std::string& preference) {
    Preferences::Set(preference, Preferences::Int(preference) + 1);
    Preferences::Save();
}

void CheckAchievementsOnFinish(float damage) {
    const int repairCost = int(std::nearbyint(damage * 100) / 100 * 4000);
    if (repairCost == 0) Database::ReportAchievement("FIRSTREPAIR");
    if (repairCost >= 4500) Database::ReportAchievement("FIRSTDAMAGE");
}

std::optional<int> UnlockPrizeLevel(const LevelAsset& level, bool inChampionship) {
    const int prize = level.oid + (inChampionship ? 0 : 1);
    return Database::Level(prize) && Database::SetUnlockedLevel(prize) ? std::optional(prize) : std::nullopt;
}

static constexpr const char* kToldOfLastArena = "TOLD_OF_LAST_ARENA";

static bool IsFirstWinOfLastArena(const UIEndScreen& endScreen) {
    const LevelAsset* const level = LevelAsset::current;
    return endScreen.pos == 1 && !ChampionshipInfo::current && level && level->oid == DatabaseAssets::AllLevels.back().oid &&
           !Preferences::Int(kToldOfLastArena);
}

void LeaveResults(GameModeBase& mode, UIEndScreen& endScreen, std::optional<int> levelUnlocked) {
    const auto leave = [life = mode.CancellationToken()] {
        if (!life.Requested()) BackToMenu();
    };
    if (IsFirstWinOfLastArena(endScreen)) {
        CountUp(kToldOfLastArena);
        endScreen.Finish();
        const LanguageKey done(
            "career_last_arena",
            "You have won the last of {0} arenas: no one has come further!\n\nMore is waiting under PLAY: championships, "
            "leagues, levels that players build, and the players themselves.");
        InfoDialogBuilder::Create(done.With(int(DatabaseAssets::AllLevels.size())))
            .WithDialogCloseCallback(leave)
            .Build(mode.CancellationToken());
        return;
    }
    if (!levelUnlocked) return BackToMenu();
    endScreen.Finish();
    endScreen.SetVisibility(false);
    UIConfirm::LevelUnlocked(*levelUnlocked, leave);
}

void BackToMenu() {
    const ChampionshipInfo* const championship = ChampionshipInfo::current;
    TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    GameModeMachine::Instance()->SetMode(championship ? std::make_shared<GameModeGarage>(championship, truck)
                                                      : std::make_shared<GameModeGarage>(LevelAsset::current, truck));
}

void CloseArena(const std::string& modeType) {
    PostRunScreen::Dismiss();
    if (GameModeMachine::IsPaused()) GameModeMachine::Pause(false);
    UIPause::RemoveDelegate();
    Generator::Trucks::ClearAll();
    Generator::Cameras::ClearAll();
    Generator::Levels::ClearAll();
    Generator::UI::ClearAllFromType(modeType);
}

}  // namespace game
