// What holds in each tour. A mistake often shows where the tour that passes by looks for something else.
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/ui/event_system.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/modes/roam/freeroam_events.h"

using namespace engine;

namespace game {
namespace {

// ---- Who presses the throttle in free roam drives, unless they see why not

bool IsHeldForNothing(const TruckRoot& truck) {
    const auto* const driver = dynamic_cast<const InputiPhone*>(truck.inputController.get());
    return truck.player && !truck.isRemoteProxy && driver && driver->rawThrottle > 0 && !driver->allowInput &&
           driver->pullsUp;
}

std::string ThrottleDrives(std::string_view) {
    constexpr double kMoment = 2;  // seconds
    static double since = -1;
    const FreeroamEvents* const events = FreeroamEvents::current.Get();
    const bool sees = !events || events->Phase() == FreeroamEventPhase::Countdown || !ScreenIsFree() ||
                      RuntimeSceneEditor::IsRunning() || Find::First<RuntimeDroneCamera>();
    const auto trucks = Find::All<TruckRoot>();
    if (sees || std::ranges::none_of(trucks, [](const TruckRoot* truck) { return IsHeldForNothing(*truck); })) since = -1;
    else if (since < 0) since = Time::Now();
    return since >= 0 && Time::Now() - since > kMoment
               ? "The throttle is pressed, and nothing lies over the game, but the truck doesn't drive"
               : "";
}

// ---- Escape leaves a text field, and opens nothing beneath it

std::string EscapeOnlyLeavesField(std::string_view line) {
    static std::vector<Ref<UXMLDialog>> before;
    static bool wasWriting = false;
    std::vector<Ref<UXMLDialog>> now;
    for (UXMLDialog* dialog : Find::All<UXMLDialog>()) now.emplace_back(dialog);
    const bool opened =
        std::ranges::any_of(now, [&](const auto& dialog) { return std::ranges::count(before, dialog) == 0; });
    before = std::move(now);
    return std::exchange(wasWriting, ui::EventSystem::IsEditingText()) && line == "keys Escape" && opened
               ? "Escape has left the text field, and opened something else as well"
               : "";
}

const TourRule throttle{&ThrottleDrives}, escape{&EscapeOnlyLeavesField};

}  // namespace
}  // namespace game
