#pragma once

#include "game/scripting/assistant/request.h"
#include "game/scripting/describe/entry.h"

namespace game {

// One request that has changed a script.
struct AiTurn {
    int id = 0;  // given by the history
    std::string entryId{}, op{}, prompt{}, summary{};
    std::vector<AiAnswer> choices{};              // answers that were given before the script was made
    std::optional<AiSnapshot> before{}, after{};  // no `before`: this turn has made the script
    bool undone = false;
    bool past = false;  // from an earlier session, so it can only be shown
};

// The player's requests, separately for each script. The last one can be undone, then the one before it. A new request
// removes those that were undone.
class AiTurnHistory {
public:
    std::vector<AiTurn> Of(std::string_view entryId) const;
    const AiTurn* Find(int id) const;
    // The last request that isn't undone, even from an earlier session. Null: none
    const AiTurn* LastDone(std::string_view entryId) const;

    int Push(AiTurn);
    bool CanUndo(int id) const;
    bool CanRedo(int id) const;
    // `until`: the script as it is at this moment. The player may have gone on writing, and gets that back later.
    void MarkUndone(int id, bool undone, std::optional<AiSnapshot> until);
    void Rename(std::string_view oldEntryId, const std::string& newEntryId);

    int Revision() const { return revision_; }  // grows with each change

private:
    std::vector<AiTurn> turns_;
    int lastId_ = 0, revision_ = 0;
};

}  // namespace game
