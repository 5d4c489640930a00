#include "game/run/drag/knockout.h"

#include "engine/render/camera.h"
#include "engine/scene/transform.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/cameras/camera_static.h"
#include "game/driving/factory/cameras.h"
#include "game/run/drag/invented_runs.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

// Texts by the round that comes next.
static constexpr const char* kNext[] = {"", "QUARTER FINAL", "SEMI FINAL", "FINAL"};
static constexpr const char* kAgainSideBySide[] = {"", "RESTARTING QUARTER FINALS...", "RESTARTING SEMI FINALS...",
                                                   "RESTARTING FINALS..."};

static Task<> Announce(std::string text) {
    const Promise<> seen;
    Generator::UI::Info(text, [seen] { seen.TrySet(); });
    co_await seen;
}

Knockout::Knockout(Host& host, Fixture given, const LevelAsset& level, const TruckAsset& player)
    : fixture(std::move(given)), host_(host), level_(level), player_(player.oid) {}

Task<> Knockout::Play(bool look) {
    using enum FixtureRoundType;
    if (fixture.Round() != Qualify) host_.OnRoundClosed(fixture);
    for (;; look = false) {
        const FixtureRoundType round = fixture.Round();
        const std::vector<Fixture> closed = co_await Race(InventHeats(fixture, level_).value(), look);
        if (round == Qualify) co_await host_.ShowQualifying(closed.front());
        for (const Fixture& each : closed) host_.OnRoundClosed(each);
        co_await host_.ShowBracket();
        if (fixture.Round() == Finished) co_return;
        co_await Announce(kNext[std::to_underlying(fixture.Round())]);
    }
}

// Also removes the race's cameras. Until the next race has its own, a still camera shows what was seen last.
void Knockout::ClearHeat() {
    using Generator::Cameras;
    const Camera* const last = heat ? Cameras::CurrentRenderCamera() : nullptr;
    if (!last) return heat.reset();
    const float fieldOfView = last->FieldOfView();
    const Vec3 position = last->GetTransform().Position();
    const Quat rotation = last->GetTransform().Rotation();
    heat.reset();

    static constexpr const char* kName = "Between Races";
    Cameras::CreateStatic(kName, *GameModeMachine::Instance(), nullptr, fieldOfView, false)
        .GetTransform()
        .SetPose(position, rotation);
    Cameras::EnableCamera(kName);
}

// Repeats a race until the player accepts the result. Returns the fixture as it is after each round that ends with it.
Task<std::vector<Fixture>> Knockout::Race(Fixture::Pair pair, bool look) {
    for (;; look = false) {
        co_await host_.ResetLevel();
        ClearHeat();
        co_await NextFrame();  // the old trucks and displays exist until the frame ends
        const Promise<> over;
        Heat::Setting setting = host_.NextHeat(pair, look);
        setting.onOver = [over] { over.TrySet(); };
        heat.emplace(std::move(setting), pair);
        heat->Begin();
        co_await over;

        const bool mayRetry = !heat->Result().Won() && !heat->WasGivenUp() && fixture.Round() != FixtureRoundType::Qualify;
        std::vector<Fixture> closed;
        const auto [player, opponent] = heat->Runs();
        if (mayRetry) fixture.KeepTimeOfLost(player, opponent);
        else closed = CloseRounds();
        const bool again = co_await host_.ShowHeat(*heat, mayRetry);
        if (!again) co_return closed.empty() ? CloseRounds() : closed;
        co_await Announce(fixture.isDragRace ? "RESTARTING ROUND" : kAgainSideBySide[std::to_underlying(fixture.Round())]);
    }
}

// The player's race also decides the others of its round, and if the player is out, all rounds after that.
std::vector<Fixture> Knockout::CloseRounds() {
    const FixtureRoundType round = fixture.Round();
    const auto [player, opponent] = heat->Runs();
    fixture.SetPair(player, opponent);
    host_.OnRaced(fixture);
    if (fixture.Round() == round) InventHeats(fixture, level_);
    host_.OnJudged(fixture.NextRoundContains(player_));
    std::vector<Fixture> closed{fixture};
    while (fixture.Round() != FixtureRoundType::Finished && !fixture.NextRoundContains(player_)) {
        InventHeats(fixture, level_);
        closed.push_back(fixture);
    }
    if (fixture.Round() == FixtureRoundType::Finished) host_.OnDecided(fixture);
    return closed;
}

PauseLoss Knockout::WouldLose(PauseMenuAction action, bool onlyOnce) const {
    using enum FixtureRoundType;
    const bool givesUp = action == PauseMenuAction::EndRun;
    // whoever has finished only ends the wait for the opponent
    if (fixture.Round() == Finished || (givesUp && heat && heat->HasFinished())) return {};
    const bool hasWon = fixture.Round() != (fixture.isDragRace ? Qualify : SemiFinal1);
    if (!hasWon && heat && heat->HasFinished())
        return {.question = {"drag_leave_finished", "The result of this race is lost."}};
    if (!hasWon && !(givesUp && onlyOnce)) return {};
    if (givesUp) return {.question = {"drag_end_run", "Give up this race? It counts as lost."}};
    return {.question = {"drag_leave_event", "You lose the rounds that you have won in this event."}};
}

void Knockout::ManualUpdate() {
    if (heat) heat->ManualUpdate();
}

void Knockout::ManualFixedUpdate() {
    if (heat) heat->ManualFixedUpdate();
}

}  // namespace game
