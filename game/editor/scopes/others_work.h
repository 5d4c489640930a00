#pragma once

#include <set>
#include <string>

#include "game/editor/scopes/thing.h"

namespace game {

// What others have done to objects that players have made, for this player's undo steps: these must not undo it.
//
// The steps are asked one after the other, the last first. Others may only have taken back what a step has done, as the host does
// if it refuses it. That step is over then, but the steps before it find all as they have left it: `Settle` takes such work out.
class OthersWork {
public:
    struct Move {
        engine::Mat4 before, after;
        engine::Mat4 inGroup;  // the pose that it has in its group now
    };

    OthersWork(WorldTrees before, WorldTrees after);

    bool HasDeleted(ObjectId id) const { return gone_.contains(TreeId(id)); }
    bool HasPutBack(ObjectId id) const { return back_.contains(TreeId(id)); }  // what this player had deleted
    bool HasChanged(ObjectId id, const std::string& aspect) const { return changed_.contains({TreeId(id), aspect}); }
    bool HasChanged(ObjectId) const;           // by itself, and not only what lies below it
    std::set<ObjectId> Below(ObjectId) const;  // what they have changed or put in below it
    const Move* MoveOf(ObjectId) const;        // also if it has only gone along with its group. nullptr: it is where it was
    const Thing* Now(ObjectId) const;          // as they have it. nullptr: they have done nothing with it

    // Whether what a step has done to this aspect still stands. `isAsLeft`: the others have it as the step has left it.
    // `isAsBefore`: as it was before the step
    bool Keeps(ObjectId id, const std::string& aspect, bool isAsLeft, bool isAsBefore) {
        if (!HasChanged(id, aspect)) return true;
        if (isAsLeft || isAsBefore) Settle(id, aspect);
        return isAsLeft;
    }
    void Settle(ObjectId id, const std::string& aspect) { changed_.erase({TreeId(id), aspect}); }
    void SettleMove(ObjectId);     // with all that has gone along
    void SettleOrigin(ObjectId);   // of a group whose members have stayed where they were
    void SettlePutBack(ObjectId);  // with all that hangs on it

private:
    bool IsBelow(TreeId, TreeId top) const;

    const WorldTrees trees_;
    const Things now_;
    Aspects changed_;
    std::set<TreeId> gone_, back_;
    std::map<TreeId, Move> moved_;
};

}  // namespace game
