#include "game/data/livery/worn_livery.h"

#include "engine/types/type.h"
#include "game/framework/saving/serialization_helper.h"

using namespace engine;

namespace game {

void WornLivery::Describe(Type<WornLivery>& t) {
    t.Name("WornLivery").Base<Behaviour>();
    t.Field("eventObjectId", &WornLivery::eventObjectId).With(Saveable{"eventObjectId"});
    t.Field("liveryTruckName", &WornLivery::liveryTruckName).With(Saveable{"liveryTruckName"});
}

}  // namespace game
