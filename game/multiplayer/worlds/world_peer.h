#pragma once

#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "engine/net/session/ids.h"
#include "game/multiplayer/worlds/host_store.h"
#include "game/multiplayer/worlds/own_changes.h"

namespace game {

// One player's part in building a world together: what their game tells the others, and makes of what it hears. It knows neither
// scene nor session, so a test can have many. BuildDirector connects it with both, and finds out who may do what.
class WorldPeer {
public:
    using PlayerRef = engine::PlayerRef;

    enum class Kind {  // of a message. The numbers travel
        Submitted,     // to the host, by a builder
        Told,          // by the host
        Corrected,     // to one player, whose state or change the host doesn't share
        CaughtUp,  // to a player who has just joined, after all earlier changes. A separate call could arrive before them
        Waited,    // submitted, but built under an earlier host: what others have changed since counts more
        Asked,     // whether a new host has what the last one told. Only the trees' numbers and edits
    };

    struct Session {
        PlayerRef me, host;
        bool hostBuilds = false;  // everywhere. Otherwise nothing counts that the host says of the world
        int64_t storedEdit = 0;   // as the host says: the backend has all changes up to this one
        bool iBuild = false;      // everywhere

        bool Leads() const { return me == host && hostBuilds; }
        bool IsWithoutBuilder() const { return me == host && !hostBuilds; }  // nobody here may lead the world
    };

    // Why the others can't have a change yet. It stays with its builder, whose game keeps it.
    enum class Waits { TooLarge, NoRoom, Refused };

    struct Links {
        std::function<bool(PlayerRef to, WorldTrees, Kind)> send;  // nobody: to all others. False: it couldn't be sent
        std::function<void(const WorldTree& own)> onRefused;
        std::function<void()> onLeftOut;  // the world was put back to an older state, so what had waited isn't in it
                                          // Called when something waits for such a reason, and nothing has before
        std::function<void(const WorldTree& own, Waits)> onHeldBack = [](const WorldTree&, Waits) {};
        WorldRecord::WhereIs whereIs = [](const std::string&) { return std::nullopt; };
        std::size_t largest = std::numeric_limits<std::size_t>::max();  // bytes of a tree that can be sent
        OwnChanges::Write write = &engine::Files::Replace;              // to the player's disk
    };

    struct Builder {  // who sends a change
        PlayerRef player;
        std::string userId;
        bool mayBuildEverywhere = false, isHalted = false;
    };

    WorldPeer(std::shared_ptr<BuildHostStore>, const std::string& account, Links);
    ~WorldPeer() { store->onLearned = nullptr; }

    const std::shared_ptr<BuildHostStore> store;
    std::set<TreeId> toShow;  // what may look different from what the player sees
    bool caughtUp = false;    // has heard all that was built in this session before the player came

    const OwnChanges& Own() const { return own_; }
    const std::map<TreeId, Waits>& HeldBack() const { return heldBack_; }
    bool HasToShow() const { return !toShow.empty() || (MayBuild() && !own_.unseen.empty()); }
    WorldTrees TakeToShow();  // as the player's scene should show them
    const Session& Now() const { return session_; }
    bool MayBuild() const;        // everywhere, or on a plot. What waits is shown only to those who can remove it
    void Update(const Session&);  // each frame, once the world is loaded
    void KeepNow();               // what isn't stored, on this player's disk
    void End();                   // the session is over for this player

    void Build(WorldTrees changes);  // what this player has just built
    // From the host, if they may build everywhere. `sum`: of all that the host has; 0: more is coming
    void Hear(const WorldTrees&, Kind, int sum);
    int Sum() const { return int(store->record.Sum() >> 42) + 1; }
    void Judge(const Builder&, WorldTrees changes, Kind, const WorldRecord::WhereIs&);  // on the host: submitted changes
    void Answer(PlayerRef from, const WorldTrees& asked);                               // on the host
    // What was built in this session, except for edits up to `stored`: the newcomer has read these from the backend
    void TellAll(PlayerRef newcomer, int64_t stored = 0);

private:
    void HideWhatWaits();
    void ShowWhereItCameFrom(const WorldTree& own);
    void NoteNewHost();
    void TakeUp();
    void HandIn(const std::set<TreeId>& changes);
    void HandInAll();
    std::optional<Waits> WhyNotYet(const WorldTree&, const WorldTrees& sent) const;
    void HoldBack(WorldTrees&);
    void LeaveWhatOthersHave();
    void ShowWhatIsOver();
    void ShowAsBefore(TreeId);
    void CommitOwn(const WorldTrees& own, const WorldTrees& fresh, const WorldTrees& waited);
    void Commit(const WorldTrees&);
    WorldTrees TellResult(const WorldTrees& changes, const std::set<TreeId>& changed);  // returns what it has told
    bool HasCausedTooMuch(PlayerRef) const;
    void CountFor(PlayerRef, const WorldTrees& sent, int listeners);
    void AskForAll();
    void Show(const WorldTrees&);

    const std::string account_;
    const Links links_;
    OwnChanges own_;
    Session session_;
    std::map<TreeId, Waits> heldBack_;
    std::set<TreeId> unanswered_;            // own changes that were on their way in the last frame
    std::set<TreeId> later_;                 // to be shown once the host has answered what this player has built
    std::set<TreeId> touched_;               // trees that were changed in this session. Players who join later may lack them
    std::map<PlayerRef, double> busyUntil_;  // with what the host sends because of each player
    bool tookUp_ = false;
    double sendAgainAt_ = 0;
    double askAt_ = 0, patience_ = 6;  // when to ask since the host has something else. 0: all is equal
};

}  // namespace game
