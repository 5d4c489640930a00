// Short cuts through a freestyle run, for tours that are not about driving.
//     leave seconds 2      the clock, which must be running, has so much left
//     bank points 500000   the player has scored so much
//     open combo 4000      a combo of so many points is running, and not landed yet
//     lose overtime 1      whoever drives earns overtime twice and loses their combo. With 1 the clock must have 30 seconds
//                          more, and keep them
//     give up              ends the player's race in a match from the menu, if there is one
//     short run 3          in that arena: off the start, over a car, through the results and into the garage
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/qa/driving/player_truck.h"
#include "game/shell/pause_menu.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {
namespace {

int Number(const std::vector<std::string>& words) {
    if (words.size() != 1) throw ArgumentError("Say one number");
    return std::stoi(words[0]);
}

Task<> LeaveSeconds(std::vector<std::string> words) {
    UITimerCountDown* const clock = UITimerCountDown::Instance();
    if (!clock || clock->Stopped()) throw Error("No clock is running");
    clock->Subtract(clock->CurrentTime() - Number(words));
    co_return;
}

Task<> BankPoints(std::vector<std::string> words) {
    TrickMachine& tricks = *PlayerTruck().trickController;
    tricks.total = Number(words);
    tricks.stuckTricks++;
    if (UITrick* display = UITrick::Instance()) display->ForceUpdate();
    co_return;
}

Task<> OpenCombo(std::vector<std::string> words) {
    TrickMachine& tricks = *PlayerTruck().trickController;
    tricks.score = Number(words), tricks.multiplier = 1;
    tricks.SetLastTrick();
    co_return;
}

Task<> LoseOvertime(std::vector<std::string> words) {
    const bool keeps = Number(words);
    UITimerCountDown* const clock = UITimerCountDown::Instance();
    if (!UITrick::Instance() || !clock || clock->Stopped()) co_return;  // this player doesn't drive
    TrickMachine& tricks = *PlayerTruck().trickController;
    tricks.overtimeFuel = 1;
    tricks.isOvertime = true;
    const int before = clock->TargetTime();
    for (int i = 0; i < 2; i++) tricks.overtime.Raise();
    if (const int more = clock->TargetTime() - before; keeps && more > 31)
        throw Error("Overtime has added " + std::to_string(more) + " seconds");
    const int target = clock->TargetTime();
    co_await GameSeconds(1);
    tricks.overtimeGained = tricks.score = 1;
    tricks.CancelTrick();
    co_await GameSeconds(1);
    if ((clock->TargetTime() == target) != keeps)
        throw Error("The clock went from " + std::to_string(target) + " to " + std::to_string(clock->TargetTime()));
}

Task<> GiveUp(std::vector<std::string>) {
    if (!UIPause::IsPausable() || !UIPause::OffersEndRun()) co_return;  // players who only watch can pause, too
    const std::pair<const char*, std::vector<std::string>> steps[] = {
        {"keys", {"Escape"}}, {"wait", {"0.5"}}, {"tap", {"END RUN"}}, {"wait", {"0.5"}}, {"tap", {"END RUN"}}};
    for (const auto& [name, arguments] : steps) co_await TourStep::Find(name)->run(arguments);
}

Task<> ShortRun(std::vector<std::string> words) {
    const std::pair<const char*, std::vector<std::string>> steps[] = {
        {"enter mode", {"GameModeFreestyle", std::to_string(Number(words))}},
        {"pad", {"PadA"}},
        {"place car", {"8"}},
        {"press", {"throttle"}},
        {"wait", {"6"}},
        {"release", {"throttle"}},
        {"leave seconds", {"0"}},
        {"wait", {"1.5"}},
        {"pad", {"PadA"}},
        {"wait", {"0.2"}},
        {"pad", {"PadA"}},
        {"expect mode", {"GameModeGarage"}},
    };
    for (const auto& [name, arguments] : steps) co_await TourStep::Find(name)->run(arguments);
}

const TourStep shortRun{"short run", &ShortRun}, leaveSeconds{"leave seconds", &LeaveSeconds},
    bankPoints{"bank points", &BankPoints}, openCombo{"open combo", &OpenCombo},
    loseOvertime{"lose overtime", &LoseOvertime}, giveUp{"give up", &GiveUp};

}  // namespace
}  // namespace game
