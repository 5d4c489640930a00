#include "game/data/records/championship.h"

#include "engine/types/type.h"

using namespace engine;

namespace game::GameEntities {

ChampionshipResults::ChampionshipResults(int championship)
    : started(DateTime::Now().Local()), finished(DateTime::Largest()), championship(championship) {}

void ChampionshipResults::Describe(Type<ChampionshipResults>& t) {
    t.Name("GameEntities.ChampionshipResults").Base<Info>();
    t.Field("nextEvent", &ChampionshipResults::nextEvent);
    t.Field("started", &ChampionshipResults::started);
    t.Field("finished", &ChampionshipResults::finished);
    t.Field("championship", &ChampionshipResults::championship);
    t.Field("truck", &ChampionshipResults::truck);
    t.Field("eventTrophies", &ChampionshipResults::eventTrophies);
}

void ChampionshipEntrant::Describe(Type<ChampionshipEntrant>& t) {
    t.Name("GameEntities.ChampionshipEntrant").Base<Info>();
    t.Field("results", &ChampionshipEntrant::results);
    t.Field("truck", &ChampionshipEntrant::truck);
    t.Field("points", &ChampionshipEntrant::points);
    t.Field("lastPlace", &ChampionshipEntrant::lastPlace);
    t.Field("isPlayer", &ChampionshipEntrant::isPlayer);
    t.Field("difficulty", &ChampionshipEntrant::difficulty);
    t.Field("prevDifficulty", &ChampionshipEntrant::prevDifficulty);
}

void ChampionshipProgress::Describe(Type<ChampionshipProgress>& t) {
    t.Name("GameEntities.ChampionshipProgress").Base<Info>();
    t.Field("championship", &ChampionshipProgress::championship);
    t.Field("events", &ChampionshipProgress::events);
}

}  // namespace game::GameEntities
