#include "game/multiplayer/rooms/gamemodes.h"

#include <algorithm>

#include "game/shell/services/game_config.h"

namespace game {

int MultiplayerGamemodeData::MaxPlayersFor(int levelPlayers) const {
    constexpr int LegacyLevelPlayers = 4;  // every level has room for this many players
    return levelCapsPlayers ? std::min(maxPlayers, std::max(levelPlayers, LegacyLevelPlayers)) : maxPlayers;
}

bool MultiplayerGamemodeData::IsUnlocked() const { return !*featureKey || GameConfig::IsFeatureEnabled(featureKey, true); }

namespace FusionGamemodes {

static constexpr MultiplayerGamemodeData kAll[] = {
    {"freestyle", "FREESTYLE", "Multiplayer/FreestyleRunner", 8, "FREESTYLE", true, true},
    {"dragrace", "DRAG RACE", "Multiplayer/DragRaceRunner", 8, "DRAGRACE", true, false, "dragRaceMatches"},
    {"scripted", "CUSTOM MODE", "Multiplayer/ScriptedRunner", 8, "SCRIPTED", false, false, "communityGameModes"},
};

std::span<const MultiplayerGamemodeData> All() { return kAll; }

const MultiplayerGamemodeData& Get(std::string_view key) {
    const auto found = std::ranges::find(kAll, key, &MultiplayerGamemodeData::key);
    return found == std::end(kAll) ? kAll[0] : *found;
}

}  // namespace FusionGamemodes
}  // namespace game
