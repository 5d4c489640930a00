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

    bool IsStill(const TruckRoot&) const;  // the truck is as it was
    void Restore(int truckOID) const;      // in the save store, where new paint is saved as soon as it is there

private:
    std::string snapshotHash_;
    std::string liveryEventId_, name_;
    std::optional<engine::Bytes> reward_;
};

}  // namespace game
