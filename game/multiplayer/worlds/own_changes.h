#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "engine/assets/files.h"
#include "engine/core/path.h"
#include "game/editor/scopes/world_record.h"

namespace game {

// What this player has built in a world, as long as the backend may not have it.
//
// A change is on its way until the host has told everybody, and is sent again meanwhile, or waits until it can be sent. After
// that all see it, but the host may vanish before it is stored. So the builder's game keeps it until the host says that it is
// stored, and hands it to the next host otherwise. All this is on the disk, too, in case the game ends. What the disk has no room
// for stays in memory when the player leaves, and is written as soon as there is room.
class OwnChanges {
public:
    using Write = std::function<void(const engine::Path&, engine::Span)>;  // any thread. Throws if the disk is full

    OwnChanges(std::string worldId, std::string account, Write = &engine::Files::Replace);

    struct Change {
        WorldTree tree;
        WorldTrees before = {};  // states that were sent earlier. The host's answer may be to one of them
        bool hasWaited = false;  // since an earlier host or session: what others have changed meanwhile counts more
        double refusedAt = 0;    // seconds. 0: the host hasn't refused it
    };
    const std::map<TreeId, Change>& OnTheirWay() const { return onTheirWay_; }
    WorldTrees TreesOnTheirWay() const;
    bool IsEmpty() const { return onTheirWay_.empty() && told_.empty(); }

    // What the player has just built. Completes the changes, and returns trees that stay as the others see them after all
    std::set<TreeId> Add(WorldTrees& changes, const WorldRecord&);
    void Forget(TreeId change);
    void Told(const WorldTree& change, const WorldRecord&);  // all know it
    // What the player has newly made stays here, and what they have deleted and taken back. All else is as the others see it
    void Refused(const WorldTree& change, const WorldRecord&);
    // A host who hasn't heard yet of what somebody else has made takes it for new, and for this player's. Once the others have it, it
    // is as they see it, if `waiting` has it for no other reason. Returns the trees that may look different
    std::set<TreeId> LeaveWhatOthersHave(const WorldRecord&, const std::set<TreeId>& waiting);
    void Stored(const WorldRecord&, int64_t edit);  // the backend has all edits up to this one
    void HostHasChanged(const WorldRecord&);        // the new host may lack what isn't stored

    // What waits since the player was here last. `restores`: how often the world was put back to an older state. False:
    // it was put back since, and something was left out for that.
    bool TakeUp(const WorldRecord&, int restores);

    std::set<TreeId> unseen;  // changes that this player's scene may not show, since they come from the disk

    void Keep(const WorldRecord&, int restores);     // call it each frame: writes what has changed, a little later
    void KeepNow(const WorldRecord&, int restores);  // the player leaves
    bool IsDiskFull() const;                         // what the disk lacks is lost if the game ends before it is stored

private:
    // Which objects the player has put into a tree or taken out. What it looks like is in the record, with what others have
    // changed.
    struct Moves {
        std::set<TreeId> brought, took;
    };

    struct Disk;

    static void Repeat(const Moves& told, const WorldRecord&, WorldTree& into);
    std::string FileName(int restores) const;
    bool DropEarlierLives(const std::string& present) const;
    WorldTrees All(const WorldRecord&) const;
    void Join(const WorldTree& waited, const WorldRecord&);
    void Stay(const std::set<TreeId>& objects);
    void DropEmpty();

    std::string worldId_, account_;
    std::map<TreeId, Change> onTheirWay_;
    std::map<TreeId, Moves> told_;
    std::set<TreeId> made_;  // by this player in this session, or put back after it was deleted
    std::shared_ptr<Disk> disk_;
    bool isOnDisk_ = true;
    double nextWrite_ = 0;
};

}  // namespace game
