#include "game/editor/catalog/other_names.h"

#include <utility>

namespace game {

static constexpr std::pair<std::string_view, std::string_view> kOtherNames[] = {
    {"Arrow", "sign"},
    {"Bale", "straw"},
    {"Ball", "rolls moving moves"},
    {"Barrier", "block wall"},
    {"Beacon", "light"},
    {"Big Wheel", "ferris fair turns moving moves"},
    {"Blimp", "airship flies moving moves"},
    {"Bus", "vehicle"},
    {"Can", "tin"},
    {"Carousel", "merry go round roundabout fair turns moving moves"},
    {"Cars", "wreck crushed scrap junk vehicle"},
    {"Confetti", "party"},
    {"Cone", "pylon"},
    {"Crate", "box"},
    {"Drum", "barrel keg"},
    {"Dust Devil", "tornado whirlwind moving moves"},
    {"Falling", "moving moves"},
    {"Fence", "barrier"},
    {"Fireworks", "rocket"},
    {"Flame", "fire"},
    {"Flipper", "moving moves pinball"},
    {"Glass", "window"},
    {"Grandstand", "audience crowd spectators seats tribune stadium"},
    {"Grass", "plant bush"},
    {"Helicopter", "flies moving moves"},
    {"Jump", "ramp kicker"},
    {"Kicker", "ramp jump"},
    {"Lava", "fire"},
    {"Letters", "text word"},
    {"Lift", "elevator moving moves"},
    {"Light", "lamp"},
    {"Moles", "moving moves"},
    {"Mower", "moving moves"},
    {"Pendulum", "swings moving moves wrecking"},
    {"Pipe", "ramp"},
    {"Rail", "barrier"},
    {"Ramp", "jump kicker"},
    {"Respawn", "checkpoint spawn"},
    {"Road", "street track"},
    {"Runaway Car", "vehicle wreck moving moves"},
    {"Seesaw", "tips moving moves"},
    {"Sinking", "moving moves"},
    {"Smoke", "fog"},
    {"Steel Girders", "beam"},
    {"Step Up", "ramp jump"},
    {"Strobe", "disco party"},
    {"Swing", "swings moving moves"},
    {"Table Top", "ramp jump"},
    {"Toilet", "loo"},
    {"Tyre", "tire wheel"},
    {"Video", "screen display"},
    {"Water Filler", "pool pond lake river"},
    {"Zone", "area trigger"},
};

std::string OtherNames(std::string_view name) {
    std::string others;
    for (const auto& [word, also] : kOtherNames)
        if (name.contains(word)) others += " " + std::string(also);
    return others;
}

}  // namespace game
