#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "engine/core/random.h"

namespace game {

// Words like "thing12". Whoever works on something adds a new one, so a later state has all words of an earlier one.
using ThingWords = std::set<std::string>;
ThingWords ThingsIn(std::string_view text);

// Leagues, game modes and packs of props, as players make them during a month: with the game's own screens.
class MonthsUploads {
public:
    struct Means {
        engine::Random& chance;
        std::function<std::string()> newThing;
        std::function<void(int frames)> pass;
    };
    explicit MonthsUploads(Means means) : means_(std::move(means)) {}

    struct Change {
        ThingWords things = {};   // in the new state. None: it is gone
        std::string given = {};   // the player has given up all other states with this thing
        bool isKeptHere = true;   // this machine has a copy, for a server that loses it
        bool isOnlyOpen = false;  // it wasn't saved yet
    };
    using Changed = std::optional<Change>;  // nothing: the game has said nothing of the kind

    Changed WorkOnLeague();
    std::string WriteMode();  // needs the open editor, as the next two do. Gives its id
    Changed UploadMode();
    Changed ExportPack();
    Changed ChangePack();  // renames or deletes one

    void NoteReplaced() { hasReplaced_ = true; }  // the player has chosen to replace what another machine has saved

private:
    bool AnswersYes() { return means_.chance.Range(0, 2) == 0; }
    void AddLevelToLeague();

    Means means_;
    bool hasReplaced_ = false;
    std::string openLeague_;  // the id of the one that is being edited. Empty: a new one
};

}  // namespace game
