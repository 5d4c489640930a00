#include "game/data/records/info.h"

#include "engine/types/type.h"

using namespace engine;

namespace GameEntities {

void Info::Describe(Type<Info>& t) {
    t.Name("GameEntities.Info");
    t.Field("OID", &Info::OID);
    t.Field("Modified", &Info::Modified);
}

}  // namespace GameEntities
