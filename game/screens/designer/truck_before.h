#pragma once

#include <optional>
#include <string>

#include "engine/core/bytes.h"

namespace game {

class TruckRoot;

// How a truck was when the player came into the designer: to tell whether it has changed since, and to bring it back.
class TruckBefore {
public:
    void Remember(const TruckRoot&);
    void Forget() { *this = {}; }

    bool IsStill(const TruckRoot&) const;  // true: the truck hasn't changed since
    void Restore(int truckOID) const;      // restores the truck in the save store, since new paint is saved at once

private:
    std::string snapshotHash_;
    std::string liveryEventId_, name_;
    std::optional<engine::Bytes> reward_;
};

}  // namespace game
