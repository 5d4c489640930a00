#include "game/replay/director/filming/film_set.h"

#include "game/framework/util/words.h"
#include "game/replay/director/chance.h"
#include "game/replay/director/filming/sight.h"

namespace game::directing {

FilmSet::FilmSet(const ReplayRecording& recording, const Lens& lens, Vec3 cameraAt)
    : footage(recording), lens(lens), arena(footage, cameraAt), parked(ParkedTrucks()) {
    for (int truck = 0; truck < footage.TruckCount(); truck++)
        if (recording.trucks[truck].isPlayer) focusTruck = truck;
    const std::string mode = InCapitals(recording.meta.gameMode);
    racing = mode.contains("DRAG") || mode.contains("RACE") || recording.PositionAt(focusTruck, recording.Duration()) > 0;
    salt = float(StableHash(recording.meta.id) & 0xFFFF) * 0.0137f;
    FindFlights();
}

FilmSet FilmSet::ForRound(const ReplayRecording& round) const {
    FilmSet set = *this;
    set.footage = Footage(round);
    set.television = {};
    const auto player = std::ranges::find_if(round.trucks, &ReplayTruck::isPlayer);
    set.focusTruck = player == round.trucks.end() ? 0 : int(player - round.trucks.begin());
    set.FindFlights();
    return set;
}

void FilmSet::FindFlights() {
    flights.clear();
    for (int truck = 0; truck < footage.TruckCount(); truck++) FindAir(footage, truck, flights);
}

}  // namespace game::directing
