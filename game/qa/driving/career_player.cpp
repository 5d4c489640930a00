// Plays the career by the dice, for whoever looks for faults that come only after hours:
//     play career 7200 seed=7      for two hours of game time; without a seed, another career each time
//     drive about 600 seed=7       only drives, in the freestyle run that has begun
// A career logs a line for each event. With one core, an hour of the game takes some minutes.
#include <fmt/format.h>

#include <memory>
#include <random>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/device.h"
#include "engine/scene/transform.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/racingline/ai/game_ai_state_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/modes/roam/bot_pilot.h"
#include "game/modes/roam/event_mode.h"
#include "game/qa/driving/driver_pad.h"
#include "game/qa/driving/player_truck.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

Task<> Step(const char* name, Words words) { return TourStep::Find(name)->run(std::move(words)); }

constexpr double kLook = 0.1;  // seconds from one decision to the next

// Drives one run: along the lane of a drag race, or about the arena. Now and then the driver isn't paying attention.
class Driver {
public:
    Driver(Random& dice, float dreaminess) : dice_(dice), dreaminess_(dreaminess), truck_(&PlayerTruck()) {
        Level& level = *Level::current;
        if (GameModeMachine::IsIn("GameModeFreestyle")) return;
        lane_ = level.player->racingLine;
        brain_ =
            std::make_unique<GameAIStateMachine>(*truck_, *lane_, *level.competitor->racingLine, AIDriverTuning::Shipped());
    }

    bool Drives(const TruckRoot& truck) const { return truck_.Get() == &truck; }  // a repair gives the player another

    Outputs Decide() {
        if (lane_ && lane_->finished) return {.brake = 1};
        Outputs wanted = brain_ ? brain_->GetOutputs() : Roam();
        if (Time::Now() > wakesAt_ && dice_.Share() < dreaminess_ * kLook) {
            wakesAt_ = Time::Now() + dice_.Range(0.2f, 2.f);
            dream_ = {.accelerator = float(dice_.Range(0, 2)), .steering = dice_.Range(-1.f, 1.f)};
        }
        return Time::Now() < wakesAt_ ? dream_ : wanted;
    }

private:
    Outputs Roam() {
        if (Time::Now() > goalUntil_) {
            goalUntil_ = Time::Now() + 6;
            goal_ = Vec3{dice_.Range(-60.f, 60.f), 0, dice_.Range(-60.f, 60.f)};
        }
        const BotPilot::Pedals pedals = pilot_.Drive(*truck_, BotTarget(goal_).Ramming(), float(kLook));
        return {.accelerator = pedals.brake ? 0 : pedals.throttle,
                .brake = pedals.brake ? 1.f : 0.f,
                .steering = pedals.steering,
                .respawn = pedals.rescue};
    }

    Random& dice_;
    const float dreaminess_;  // how often a second the driver stops paying attention
    Ref<TruckRoot> truck_;
    Ref<RacingLine> lane_;
    std::unique_ptr<GameAIStateMachine> brain_;
    BotPilot pilot_;
    Vec3 goal_;
    double goalUntil_ = 0, wakesAt_ = 0;
    Outputs dream_;
};

class CareerPlayer : public std::enable_shared_from_this<CareerPlayer> {
public:
    explicit CareerPlayer(int seed) : dice_(seed) {}
    ~CareerPlayer() { DriverPad().Queue({}); }

    Task<> Play(double seconds) {
        for (const double end = Time::Unscaled() + seconds; Time::Unscaled() < end;) {
            co_await BeginEvent();
            const double start = Time::Unscaled();
            while (!GameModeMachine::IsIn("GameModeGarage")) {
                if (Time::Unscaled() - start > kLongest) throw Error("The event doesn't end");
                if (IsDriving()) co_await Drive(Time::Now() + kLongest);
                else co_await GoOn();
            }
            Log::Info(fmt::format("[career] {:.0f} s, {} $", Time::Unscaled() - start, Database::profile->cash()));
        }
    }

    // Drives until the run is over, or for so many seconds.
    Task<> DriveAbout(double seconds) {
        for (const double end = Time::Now() + seconds; IsDriving() && Time::Now() < end;) co_await Drive(end);
    }

private:
    static constexpr double kLongest = 3600;  // seconds for one event

    static bool IsDriving() {
        const InputiPhone* const hands = InputiPhone::instance;
        const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
        return hands && hands->allowInput && truck && truck->inputController.get() == hands &&
               !GameModeMachine::IsPaused() && !GameModeMachine::loading;
    }

    // Most are drag races: they have the most to clear away and to build again.
    Task<> BeginEvent() {
        constexpr const char* kEvents[] = {"GameModeDrag", "GameModeDrag", "GameModeSideBySide", "GameModeFreestyle"};
        const std::string event = kEvents[dice_.Range(0, 4)], arena = std::to_string(dice_.Range(1, 41));
        const auto trucks = Database::Trucks();
        const int truck = trucks[std::size_t(dice_.Range(0, int(trucks.size())))]->oid;
        dreaminess_ = dice_.Range(0.f, 0.5f);
        Log::Info(fmt::format("[career] {} in arena {} with truck {}", event, arena, truck));
        co_await Step("own", {"truck", std::to_string(truck)});
        co_await Step("enter mode", {event, arena});
    }

    Task<> Drive(double end) {
        Driver driver(dice_, dreaminess_);
        while (IsDriving() && Time::Now() < end && driver.Drives(PlayerTruck())) {
            const Outputs wanted = driver.Decide();
            PadState pad;
            pad.axes[int(PadAxis::LeftX)] = wanted.steering;
            pad.axes[int(PadAxis::RightTrigger)] = wanted.accelerator;
            pad.axes[int(PadAxis::LeftTrigger)] = wanted.brake;
            if (wanted.respawn) pad.buttons.push_back(Key::PadX);
            DriverPad().Queue(pad);
            for (const double next = Time::Now() + kLook; IsDriving() && Time::Now() < next;) co_await NextFrame();
        }
        DriverPad().Queue({});
    }

    // Answers whatever screen or question comes next. Yes means to try a lost race again.
    Task<> GoOn() {
        co_await Step("pad", {dice_.Share() < 0.8 ? "PadA" : "PadB"});
        for (const double next = Time::Unscaled() + dice_.Range(0.1f, 1.5f); !IsDriving() && Time::Unscaled() < next;)
            co_await NextFrame();
    }

    Random dice_;
    float dreaminess_ = 0.2f;
};

std::shared_ptr<CareerPlayer> PlayerFor(const Words& words) {
    if (words.empty() || words.size() > 2 || (words.size() == 2 && !words[1].starts_with("seed=")))
        throw ArgumentError("Say how many seconds, and perhaps seed=7");
    // Not from the clock, which shows the same in every tour.
    const int seed = words.size() == 2 ? std::stoi(words[1].substr(5)) : int(std::random_device()() % 1'000'000);
    Log::Info(fmt::format("[career] seed={}", seed));
    return std::make_shared<CareerPlayer>(seed);
}

Task<> PlayCareer(Words words) { co_await PlayerFor(words)->Play(NumberIn(words[0])); }
Task<> DriveAbout(Words words) { co_await PlayerFor(words)->DriveAbout(NumberIn(words[0])); }

const TourStep career{"play career", &PlayCareer}, driveAbout{"drive about", &DriveAbout};

}  // namespace
}  // namespace game
