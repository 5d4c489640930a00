#include "game/data/records/profile.h"

#include <algorithm>

#include "engine/types/type.h"

using namespace engine;

namespace game::GameEntities {

void Profile::AddCash(int val) {
    constexpr int64_t kLeast = std::numeric_limits<int>::min(), kMost = std::numeric_limits<int>::max();
    cash_ = int(std::clamp(int64_t(cash_) + val, kLeast, kMost));
}

void Profile::Describe(Type<Profile>& t) {
    t.Name("GameEntities.Profile").Base<Info>();
    t.Field("name", &Profile::name);
    t.Field("_cash", &Profile::cash_);
    t.Field("truck", &Profile::truck);
    t.Field("level", &Profile::level);
    t.Field("championship", &Profile::championship);
    t.Field("latestTruckSeenVersion", &Profile::latestTruckSeenVersion);
}

void SystemProperty::Describe(Type<SystemProperty>& t) {
    t.Name("GameEntities.SystemProperty").Base<Info>();
    t.Field("type", &SystemProperty::type);
    t.Field("valString", &SystemProperty::valString);
    t.Field("valInt", &SystemProperty::valInt);
    t.Field("valFloat", &SystemProperty::valFloat);
    t.Field("valBool", &SystemProperty::valBool);
}

void SystemEvent::Describe(Type<SystemEvent>& t) {
    t.Name("GameEntities.SystemEvent").Base<Info>();
    t.Field("evt", &SystemEvent::evt);
    t.Field("details", &SystemEvent::details);
    t.Field("id", &SystemEvent::id);
    t.Field("created", &SystemEvent::created);
}

}  // namespace game::GameEntities
