#pragma once

#include <map>
#include <optional>
#include <string>

#include "engine/core/bytes.h"
#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "game/run/scripts/match_host.h"

namespace game {

// The parts of the game's own display that scripts may change. The numbers are known to scripts.
enum class GameUIPart {
    SteerPad,
    ThrottlePad,
    LeftStick,
    RightStick,
    Camera,
    Respawn,
    RearSteer,
    Clutch,
    Repair,
    Fire,
    Exhaust,
    PatrolLight,
    Arrow,
    DamageIndicator,
    FailureFeed,
    Scoreboard,
    Banner,
    Timer,
    ModeHud,
    StartLights,
};
void Describe(engine::Type<GameUIPart>&);

// How a script wants a part to look. For the arrow and all parts after it, only `hidden` has an effect.
struct GameUIWish {
    bool hidden = false, disabled = false;
    std::optional<engine::Vec2> position;  // place of its centre, in fractions of the screen from the upper left
    float scale = 1, opacity = 1;
    std::optional<engine::Colour> tint;
    std::string icon, label;

    bool operator==(const GameUIWish&) const = default;
};

// Wishes for all players, and for the player of one truck, which come first. The functions that scripts call are declared in
// the registry only.
struct GameUI {
    static std::map<GameUIPart, GameUIWish> WishesFor(Truck);
    static void Tick();      // each frame, after the HUD: shows the wishes for the player of this screen
    static void ResetAll();  // also shows the player's usual HUD again

    // For the screens of other players. The version differs after each change.
    static int Version();
    static engine::Bytes Encode(Truck);     // the wishes for the player of that truck
    static void ApplyRemote(engine::Span);  // replaces all wishes here. Throws FormatError

    static void Describe(engine::Type<GameUI>&);
};

}  // namespace game
