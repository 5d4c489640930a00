#pragma once

#include <string>

#include "engine/core/date_time.h"

namespace engine {
template <class T> class Type;
}

// What the save store keeps, and the catalogue's championships: plain records. The game knows them by their short names.
namespace game::GameEntities {

// The base of all records. Those that refer to others hold their OID, so the others are stored first.
struct Info {
    int oid = 0;                // positive and unique among records of the same type; 0: not stored yet
    engine::DateTime modified;  // UTC, when it was last stored

    // names the thing that the record is about, for the log and for look-ups
    std::string UniqueKey() const { return std::to_string(oid); }

    static void Describe(engine::Type<Info>&);
};

}  // namespace game::GameEntities

namespace game {
using namespace GameEntities;
}
