#include "game/run/drag_start.h"

#include "engine/core/random.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drag/staging_lights.h"
#include "game/driving/input/touch_input.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/clock_texts.h"

using namespace engine;

namespace game {

// Seconds.
static constexpr float kBoostWindow = 0.2f, kSlow = 0.5f, kBoost = 2, kShortestWait = 0.2f, kLongestWait = 0.4f,
                       kFlash = 1.5f;

DragStart::DragStart(TruckRoot& truck, InputiPhone& driver) : truck_(&truck), driver_(driver) {}

DragStart::~DragStart() {
    if (truck_ && truck_->drivetrain) truck_->drivetrain->launchBoost = 0;
}

void DragStart::Green(double now) {
    green_ = now;
    if (reaction_ < 0) return Block(now, Random::Shared().Range(kShortestWait, kLongestWait));
    mayBoost_ = true;
    truck_->drivetrain->SetAllowClutch(true);
}

void DragStart::Block(double now, float seconds) {
    driver_.allowInput = false;
    blockedUntil_ = now + seconds;
}

DragStart::News DragStart::Step(double now, UIDrag& display) {
    const News news = Judge(now);
    switch (news) {
        case News::None: break;
        case News::TooEarly: display.TooEarly(); break;
        case News::Reaction:
            display.DisplaySplit(TimeHelperS::SmmmDot(reaction_), "REACTION");
            display.dragSplits->reaction->SetText(TimeHelperS::SmmmDot(reaction_));
            break;
        case News::Boost:
            display.dragLights->Flash(kFlash);
            display.dragLights->React(true);
            break;
        case News::Slow: display.dragLights->React(false); break;
    }
    return news;
}

DragStart::News DragStart::Judge(double now) {
    if (blockedUntil_ && now >= *blockedUntil_) {
        driver_.allowInput = true;
        blockedUntil_.reset();
    }
    if (boostUntil_ && now >= *boostUntil_) {
        truck_->drivetrain->launchBoost = 0;
        boostUntil_.reset();
    }
    if (driver_.rawThrottle > 0 && reaction_ == 0) {
        reaction_ = green_ ? float(now - *green_) : -1;
        // the boost comes with the next step, if the driver has reacted in time
        mayBoost_ = mayBoost_ && reaction_ <= kBoostWindow;
        return green_ ? News::Reaction : News::TooEarly;
    }
    if (mayBoost_ && driver_.throttle > 0) {
        mayBoost_ = false;
        truck_->drivetrain->launchBoost = 1;
        boostUntil_ = now + kBoost;
        return News::Boost;
    }
    if (mayBoost_ && now > *green_ + kBoostWindow) mayBoost_ = false;
    if (green_ && now > *green_ + kSlow && !std::exchange(isJudged_, true) && reaction_ == 0) return News::Slow;
    return News::None;
}

}  // namespace game
