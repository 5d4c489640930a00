#include "game/framework/ui/input/hands.h"

#include <algorithm>

#include "engine/input/action.h"
#include "engine/input/input.h"

using namespace engine;

namespace game {

struct Way {
    Vec2 direction;
    Key keys[3];  // the first is on the directional pad

    std::span<const Key> Of(Hands::Sticks which) const {
        return std::span(keys).first(which == Hands::Sticks::All ? std::size(keys) : 1);
    }
};
static constexpr Way kWays[] = {{{-1, 0}, {Key::PadLeft, Key::LeftArrow, Key::A}},
                                {{1, 0}, {Key::PadRight, Key::RightArrow, Key::D}},
                                {{0, 1}, {Key::PadUp, Key::UpArrow, Key::W}},
                                {{0, -1}, {Key::PadDown, Key::DownArrow, Key::S}}};

static bool Has(std::span<const Key> held, Key key) { return std::ranges::find(held, key) != held.end(); }

bool Hands::Hold(Key key) {
    return std::ranges::any_of(Device::All(), [key](const auto& device) {
        if (const auto* const keyboard = dynamic_cast<const Keyboard*>(device.get())) return Has(keyboard->Now(), key);
        const auto* const pad = dynamic_cast<const Pad*>(device.get());
        return pad && Has(pad->Now().buttons, key);
    });
}

bool Hands::Presses(Key button) {
    constexpr float kUpright = 0.5f;
    const bool isLeft = button == Key::PadLeftStick, isStick = isLeft || button == Key::PadRightStick;
    return Input::Pressed(button) && (!isStick || Length(PadStick(isLeft ? Stick::Left : Stick::Right)) < kUpright);
}

Vec2 Hands::PadStick(Stick which) {
    constexpr float kRests = 0.2f;
    const auto [across, up] =
        which == Stick::Left ? std::pair(PadAxis::LeftX, PadAxis::LeftY) : std::pair(PadAxis::RightX, PadAxis::RightY);
    for (const auto& device : Device::All())
        if (const auto* const pad = dynamic_cast<const Pad*>(device.get()))
            if (const Vec2 stick{pad->Now()[across], pad->Now()[up]}; Length(stick) > kRests) return stick;
    return {};
}

Vec2 Hands::AnyStick(Sticks which) {
    Vec2 way = which == Sticks::Cross ? Vec2() : PadStick();
    for (const Way& one : kWays)
        if (std::ranges::any_of(one.Of(which), &Hold)) way += one.direction;
    return Length(way) > 1 ? Normalise(way) : way;
}

bool Hands::AnyWayIsHeld() {
    constexpr float kRests = 0.4f;  // worn sticks don't return to 0
    const Vec2 stick = PadStick();
    return std::max(std::abs(stick.x), std::abs(stick.y)) > kRests ||
           std::ranges::any_of(kWays, [](const Way& way) { return std::ranges::any_of(way.keys, &Hold); });
}

void Hands::TakeSticks(Sticks which) {
    if (which != Sticks::Cross)
        for (const PadAxis axis : {PadAxis::LeftX, PadAxis::LeftY}) Input::Consume(axis);
    for (const Way& way : kWays)
        for (const Key key : way.Of(which)) Input::Cover(key);
}

}  // namespace game
