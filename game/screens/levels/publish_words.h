#pragma once

#include <string>

#include "game/levels/files/local_levels.h"

namespace game {

// What a player has written in the form for publishing a level, a game mode or a mod. It waits on this machine until that is
// uploaded, however the form was closed.
struct PublishWords {
    std::string name, description, note = {}, tags = {};
    bool isPrivate = false;
    // Its own, before the player wrote these. What they haven't changed follows the level or script, should another machine change
    // it.
    std::string nameBefore = {}, descriptionBefore = {}, tagsBefore = {};
    bool wasPrivate = false;

    // Those that wait under this key, where they differ from the thing's own.
    static PublishWords Of(const std::string& key, PublishWords own);
    void KeepAs(const std::string& key) const;
    static void Forget(const std::string& key);

    static std::string KeyFor(const PublishedLevel&);  // may change when the level is uploaded for the first time
    static std::string KeyForScript(const std::string& id);

    bool operator==(const PublishWords&) const = default;
    static void Describe(engine::Type<PublishWords>&);
};

}  // namespace game
