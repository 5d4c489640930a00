#include "game/qa/multiplayer/roam_hands.h"

#include <cmath>

#include "engine/input/device.h"
#include "game/qa/driving/driver_pad.h"

using namespace engine;

namespace game {

RoamHands::RoamHands(bool controller) {
    if (!controller) keyboard_ = Keyboard::Add("DriverKeyboard");
}

RoamHands::~RoamHands() {
    if (keyboard_) keyboard_->Remove();
    else DriverPad().Queue({});
}

void RoamHands::Do(const BotPilot::Pedals& pedals, bool inEvent, float seconds) {
    constexpr float kActsEvery = 1.5f, kPressed = 0.15f;
    sinceAction_ = sinceAction_ > kActsEvery ? 0 : sinceAction_ + seconds;
    const bool acts = inEvent && sinceAction_ < kPressed;
    if (!keyboard_) {
        PadState state;
        state.axes[int(PadAxis::LeftX)] = pedals.steering;
        state.axes[int(PadAxis::RightTrigger)] = pedals.brake ? 0 : pedals.throttle;
        state.axes[int(PadAxis::LeftTrigger)] = pedals.brake ? 1 : 0;
        if (acts) state.buttons.push_back(Key::PadA);
        if (pedals.rescue) state.buttons.push_back(Key::PadX);
        return DriverPad().Queue(state);
    }
    // from here on a pedal or the steering counts as a pressed key, which knows no half
    constexpr float kTurns = 0.25f, kGoes = 0.3f;
    List<Key> down;
    if (pedals.brake) down.push_back(Key::S);
    else if (pedals.throttle > kGoes) down.push_back(Key::W);
    if (std::abs(pedals.steering) > kTurns) down.push_back(pedals.steering < 0 ? Key::A : Key::D);
    if (acts) down.push_back(Key::Space);
    if (pedals.rescue) down.push_back(Key::R);
    keyboard_->Queue(down);
}

}  // namespace game
