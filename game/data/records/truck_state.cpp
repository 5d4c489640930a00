#include "game/data/records/truck_state.h"

#include "engine/types/type.h"

using namespace engine;

namespace game::GameEntities {

void Hit::Describe(Type<Hit>& t) {
    t.Name("GameEntities.Hit");
    t.Field("position", &Hit::position);
    t.Field("direction", &Hit::direction);
    t.Field("normal", &Hit::normal);
    t.Field("velocity", &Hit::velocity);
    t.Field("power", &Hit::power);
    t.Field("childId", &Hit::childId);
}

void DamageInfo::Describe(Type<DamageInfo>& t) {
    t.Name("GameEntities.DamageInfo").Base<Info>();
    t.Field("truckOID", &DamageInfo::truckOID);
    t.Field("hits", &DamageInfo::hits);
    t.Field("scrapeStamps", &DamageInfo::scrapeStamps);
    t.Field("failureData", &DamageInfo::failureData);
    t.Field("meshState", &DamageInfo::meshState);
}

void RewardInfo::Describe(Type<RewardInfo>& t) {
    t.Name("GameEntities.RewardInfo").Base<Info>();
    t.Field("truckOID", &RewardInfo::truckOID);
    t.Field("data", &RewardInfo::data);
    t.Field("before", &RewardInfo::before);
}

}  // namespace game::GameEntities
