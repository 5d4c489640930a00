#include "game/screens/leagues/league_run.h"

#include <algorithm>

#include "game/online/levels/store_calls.h"
#include "game/screens/leagues/league_facts.h"

using namespace engine;

namespace game {

std::shared_ptr<PublishedLevel> LeagueRun::Event::Level() const {
    return revision ? (*revision)["level"].As<PublishedLevel>() : nullptr;
}

std::vector<LeagueRun::Event> LeagueRun::EventsOf(const Parse::Map& league) {
    std::vector<Event> events;
    const auto &modes = league["gameModes"].List(), &places = league["levelIndexes"].List();
    const std::vector<std::string> held = TextsOf(league["revisionIds"]);
    for (std::size_t i = 0; const Parse::Data& each : league["revisions"].List()) {
        Event& event = events.emplace_back();
        event.revision = each.As<Revision>();
        event.isHeld = event.revision && std::ranges::count(held, event.revision->Id());
        event.mode = i < modes.size() ? modes[i].Text() : "";
        event.place = i < places.size() ? GetInt(places[i]) : int(i);
        if (const auto level = event.Level()) event.mode = ResolveLevelGameMode(*level, event.mode);
        i++;
    }
    return events;
}

const LeagueRun::Event* LeagueRun::Next() const {
    if (!unlocksNextLevel && !isTest) return nullptr;
    const auto next =
        std::find_if(events.begin() + index + 1, events.end(), [](const Event& event) { return event.Level() != nullptr; });
    return next == events.end() ? nullptr : &*next;
}

std::shared_ptr<const LeagueRun> LeagueRun::AtNext() const {
    auto next = std::make_shared<LeagueRun>(*this);
    next->index = int(Next() - events.data());
    next->unlocksNextLevel = true;
    return next;
}

}  // namespace game
