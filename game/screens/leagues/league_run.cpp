#include "game/screens/leagues/league_run.h"

namespace game {

std::shared_ptr<PublishedLevel> LeagueRun::Event::Level() const {
    return revision ? (*revision)["level"].As<PublishedLevel>() : nullptr;
}

const LeagueRun::Event* LeagueRun::Next() const {
    return (unlocksNextLevel || isTest) && std::size_t(index) + 1 < events.size() ? &events[std::size_t(index) + 1]
                                                                                  : nullptr;
}

std::shared_ptr<const LeagueRun> LeagueRun::AtNext() const {
    auto next = std::make_shared<LeagueRun>(*this);
    next->index++;
    next->unlocksNextLevel = true;
    return next;
}

}  // namespace game
