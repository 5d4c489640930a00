#include "game/data/records/truck_asset.h"

namespace game {

bool TruckAsset::IsNew(const Version& seenVersion) const {
    return addedVersion.CompareTo(Version()) != 0 && seenVersion.CompareTo(addedVersion) < 0;
}

}  // namespace game
