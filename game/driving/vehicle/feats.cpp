#include "game/driving/vehicle/feats.h"

#include "game/data/store/achievements.h"
#include "game/driving/vehicle/truck_root.h"

namespace game {

void ReportFeat(const TruckRoot& truck, std::string_view achievement) {
    if (truck.player && !truck.isRemoteProxy && !truck.replayDriven) Database::ReportAchievement(achievement);
}

}  // namespace game
