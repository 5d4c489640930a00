#include "game/levels/files/roam_places.h"

#include "game/data/records/level_asset.h"
#include "game/data/store/levels.h"
#include "game/levels/files/local_levels.h"

namespace game {

std::vector<RoamPlace> RoamPlace::All() {
    std::vector<RoamPlace> all;
    for (const LevelAsset& level : Database::Levels()) all.push_back({level.levelName, std::to_string(level.oid), "LEGACY"});
    for (const auto& level : LocalLevels::Templates()) all.push_back({level->Title(), level->Title(), level->Title()});
    for (const auto& level : LocalLevels::Listed())
        all.push_back({level->Title(), level->Title(), LocalLevels::IdOf(*level)});
    return all;
}

}  // namespace game
