#pragma once

#include <span>
#include <string_view>

// Game modes that can be played together.
namespace game {

struct MultiplayerGamemodeData {
    std::string_view key, name;  // such as "freestyle"; what players read
    const char* runner;          // address of the runner's template
    int maxPlayers;
    std::string_view onLevels = {};  // the tag by which players' levels refer to the mode
    bool inArenas = true;            // whether it can be played in the career's arenas, too
    bool levelCapsPlayers = false;   // players' levels say how many can start there
    const char* featureKey = "";     // key by which the backend can switch the mode off; empty: it can't

    bool IsUnlocked() const;
    int MaxPlayersFor(int levelPlayers) const;  // what a player's level allows only counts in modes with levelCapsPlayers
};

namespace FusionGamemodes {
inline constexpr MultiplayerGamemodeData kFreeroam{"freeroam", "FREE ROAM", "Multiplayer/FreeroamRunner",
                                                   16};  // starts without a room in which players gather
std::span<const MultiplayerGamemodeData> All();
const MultiplayerGamemodeData& Get(std::string_view key);  // returns the first mode for an unknown key
}  // namespace FusionGamemodes

// "TURN": one after the other; "TANDEM": all at once; "TANDEM_GHOST": all at once, and trucks pass through each other.
struct RunModeChoice {
    const char *key, *label;
};
inline constexpr RunModeChoice kRunModes[] = {
    {"TANDEM", "TANDEM"}, {"TURN", "TURN-BY-TURN"}, {"TANDEM_GHOST", "TANDEM GHOST"}};

}  // namespace game
