#pragma once

#include <optional>
#include <set>
#include <string>

#include "engine/core/path.h"
#include "engine/net/web.h"

namespace game {

// What players have had painted during a month. The servers there paint nothing, so this answers for them: they know each picture by
// its id, which is also what it shows.
class MonthPictures {
public:
    static void Paint(const std::string& key);  // it is new on this machine. Keys are those of the file cache
    static std::optional<engine::WebReply> Answer(const engine::WebRequest&);
    // Nobody looks at a picture for weeks, and the system empties the folder that it may empty. Call it while the game is closed.
    static void PassWeeks(const engine::Path& machine);

    // All pictures that the player's things show are on their machine, at the latest once they have been signed in for a while. Each
    // machine has one of these, which is copied with its folder.
    void Check(const std::set<std::string>& keys, bool hasLine);

private:
    std::set<std::string> here_;  // what the machine has had
};

}  // namespace game
