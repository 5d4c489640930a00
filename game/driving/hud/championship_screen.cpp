#include "game/driving/hud/championship_screen.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/counters.h"

using namespace engine;

namespace game {

// ---- Standings

void UIChampionshipLadder::Write(std::size_t row, std::string name, std::string score, Colour colour) {
    names[row]->text = std::move(name);
    points[row]->text = std::move(score);
    names[row]->colour = points[row]->colour = colour;
}

void UIChampionshipLadder::UpdateLadder(std::span<const GameEntities::ChampionshipEntrant> entrants, int maxEntries) {
    if (names.empty() || points.empty()) return Log::Warning("UIChampionshipLadder: Names or Points arrays not assigned!");
    ClearLadder();
    const std::size_t shown = std::min({names.size(), points.size(), entrants.size(), std::size_t(std::max(maxEntries, 0))});
    for (std::size_t row = 0; row < shown; row++) {
        const auto& entrant = entrants[row];
        const TruckAsset* const truck = Database::Truck(entrant.truck);
        Write(row, truck ? truck->displayName : "", std::to_string(entrant.points),
              entrant.isPlayer ? playerColor : normalColor);
    }
}

void UIChampionshipLadder::ClearLadder() {
    for (std::size_t row = 0; row < std::min(names.size(), points.size()); row++) Write(row, "", "", normalColor);
}

void UIChampionshipLadder::SetVisible(bool visible) { GetObject().SetActive(visible); }

void UIChampionshipLadder::Describe(Type<UIChampionshipLadder>& t) {
    t.Name("UIChampionshipLadder").Base<Behaviour>();
    t.Field("names", &UIChampionshipLadder::names);
    t.Field("points", &UIChampionshipLadder::points);
    t.Field("playerColor", &UIChampionshipLadder::playerColor);
    t.Field("normalColor", &UIChampionshipLadder::normalColor);
}

// ---- Trophies

void UITrophy::Hide() {
    for (const auto& trophy : trophies) trophy->SetActive(false);
}

void UITrophy::Set(int val) {
    Hide();
    if (val >= 0 && val < std::ssize(trophies)) return trophies[std::size_t(val)]->SetActive(true);
    Log::Warning(fmt::format("[X] UITrophy.Set out-of-range trophy value {} (max {})", val, std::ssize(trophies) - 1));
}

void UITrophy::Describe(Type<UITrophy>& t) {
    t.Name("UITrophy").Base<Behaviour>();
    t.Field("trophies", &UITrophy::trophies);
}

// ---- The screen

void UIChampionshipProgress::Describe(Type<UIChampionshipProgress>& t) {
    using T = UIChampionshipProgress;
    t.Name("UIChampionshipProgress").Base<Menu>();
    t.Field("ladder", &T::ladder);
    t.Field("progressLadder", &T::progressLadder);
    t.Field("eventProgress", &T::eventProgress);
    t.Field("eventName", &T::eventName);
    t.Field("eventType", &T::eventType);
    t.Field("event1stPlace", &T::event1stPlace);
    t.Field("eventDisplay", &T::eventDisplay);
    t.Field("mechanicalFailures", &T::mechanicalFailures);
    t.Field("race", &T::race);
    t.Field("back", &T::back);
    t.Field("endChampionship", &T::endChampionship);
    t.Field("endLadder", &T::endLadder);
    t.Field("championshipLogo", &T::championshipLogo);
    t.Field("trophies", &T::trophies);
    t.Field("position", &T::position);
    t.Field("winnings", &T::winnings);
    t.Field("cash", &T::cash);
    t.Field("endScreen", &T::endScreen);
}

}  // namespace game
