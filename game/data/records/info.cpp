#include "game/data/records/info.h"

#include "engine/types/type.h"

using namespace engine;

namespace game::GameEntities {

void Info::Describe(Type<Info>& t) {
    t.Name("GameEntities.Info");
    t.Field("OID", &Info::oid);
    t.Field("Modified", &Info::modified);
}

}  // namespace game::GameEntities
