#pragma once

#include <functional>
#include <string>

#include "game/driving/failures/truck_failure.h"

namespace engine::ui::doc {
class Element;
}

// Tells drivers in a few words what has just broken on their truck: each failure once, two rows at most.
namespace game::TruckFailureFeed {

void Report(TruckFailureId, int point, int stage);  // if there is no feed on the screen, the next one shows the failure
void NotifyRepaired();
void Prewarm();

// Builds the feed inside an element, in place of any earlier one. What it gives takes this feed away again.
std::function<void()> Mount(engine::ui::doc::Element& host);

std::string Describe(TruckFailureId, int point, int stage);  // "FL wheel loose"; empty for an unknown kind

}  // namespace game::TruckFailureFeed
