#include "game/qa/steps/lasting_rule.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/lifecycle.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/menu_keys.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {
namespace {

struct Fault {
    bool (*isThere)();
    const char* says;
    int looksAllowed, looks = 0;  // how often in a row it may be there, and was
};
std::vector<Fault>& All() {
    static std::vector<Fault> all;
    return all;
}
std::string lasting;

// In each frame, since a step can take minutes.
void Look() {
    constexpr double kEvery = 0.1;  // seconds
    static double next = 0;
    if (Time::Unscaled() < next || !Lifecycle::Playing()) return;
    next = Time::Unscaled() + kEvery;
    for (Fault& fault : All()) {
        fault.looks = fault.isThere() ? fault.looks + 1 : 0;
        if (fault.looks == fault.looksAllowed) lasting = fault.says;
    }
}

std::string NothingLasts(std::string_view) {
    static const Subscription& eachFrame = *new Subscription(Loop::Add(Stage::End, 0, &Look));
    (void)eachFrame;
    return std::exchange(lasting, "");
}

const TourRule rule{&NothingLasts};

}  // namespace

LastingRule::LastingRule(bool (*isThere)(), const char* says, int looksAllowed) {
    All().push_back({isThere, says, looksAllowed});
}

const GameModeBase* ModeNow() {
    const GameModeMachine* const machine = GameModeMachine::Instance();
    return machine && !GameModeMachine::loading && !machine->ChangingMode() ? machine->mode.get() : nullptr;
}

const TruckRoot* OwnTruck() {
    const auto all = Find::All<TruckRoot>();
    const auto own =
        std::ranges::find_if(all, [](const TruckRoot* truck) { return truck->player && !truck->isRemoteProxy; });
    return own == all.end() ? nullptr : *own;
}

const InputiPhone* Driver() {
    const TruckRoot* const truck = OwnTruck();
    return truck ? dynamic_cast<const InputiPhone*>(truck->inputController.get()) : nullptr;
}

bool IsDriving() {
    const InputiPhone* const driver = Driver();
    return driver && driver->allowInput && ScreenIsFree() && !UIPause::IsPaused();
}

}  // namespace game
