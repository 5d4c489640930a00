#pragma once

#include <string>

#include "game/levels/files/local_levels.h"

namespace game {

// What a player has written in the form for publishing a level. It waits on this machine until the level is uploaded, however
// the form was closed.
struct PublishWords {
    std::string name, description, note;
    // The level's own, before the player wrote these. What they haven't changed follows the level, should another machine change it.
    std::string nameBefore = {}, descriptionBefore = {};

    static PublishWords Of(const PublishedLevel&);  // those that wait, or else the level's own
    void KeepFor(const PublishedLevel&) const;

    // The name of their file, which may change when the level is uploaded for the first time.
    static std::string KeyFor(const PublishedLevel&);
    static void Forget(const std::string& key);

    static void Describe(engine::Type<PublishWords>&);
};

}  // namespace game
