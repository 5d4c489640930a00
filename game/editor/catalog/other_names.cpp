#include "game/editor/catalog/other_names.h"

#include <utility>

namespace game {

static constexpr std::pair<std::string_view, std::string_view> kOtherNames[] = {
    {"Arrow", "sign"},
    {"Bale", "straw"},
    {"Barrier", "block wall"},
    {"Beacon", "light"},
    {"Bus", "vehicle"},
    {"Can", "tin"},
    {"Carousel", "merry go round roundabout fair moving"},
    {"Cars", "wreck crushed scrap junk vehicle"},
    {"Confetti", "party"},
    {"Cone", "pylon"},
    {"Crate", "box"},
    {"Drum", "barrel keg"},
    {"Dust Devil", "tornado whirlwind"},
    {"Fence", "barrier"},
    {"Fireworks", "rocket"},
    {"Flame", "fire"},
    {"Glass", "window"},
    {"Grandstand", "audience crowd spectators seats tribune stadium"},
    {"Grass", "plant bush"},
    {"Jump", "ramp kicker"},
    {"Kicker", "ramp jump"},
    {"Lava", "fire"},
    {"Letters", "text word"},
    {"Light", "lamp"},
    {"Pipe", "ramp"},
    {"Rail", "barrier"},
    {"Ramp", "jump kicker"},
    {"Respawn", "checkpoint spawn"},
    {"Road", "street track"},
    {"Runaway Car", "vehicle wreck"},
    {"Smoke", "fog"},
    {"Steel Girders", "beam"},
    {"Step Up", "ramp jump"},
    {"Strobe", "disco party"},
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
