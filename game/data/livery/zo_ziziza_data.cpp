#include "game/data/livery/zo_ziziza_data.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void ZOZizizaData::Describe(Type<ZOZizizaData>& t) {
    t.Name("ZOZizizaData").Base<Behaviour>();
    t.Field("eventObjectId", &ZOZizizaData::eventObjectId);
    t.Field("liveryTruckName", &ZOZizizaData::liveryTruckName);
}

}  // namespace game
