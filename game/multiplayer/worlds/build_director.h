#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/net/session/call.h"
#include "engine/net/session/state.h"
#include "game/framework/localization/language_key.h"
#include "game/multiplayer/session/answer_limit.h"
#include "game/multiplayer/session/reliable_data.h"
#include "game/multiplayer/worlds/ghosts.h"
#include "game/multiplayer/worlds/world_peer.h"
#include "game/online/worlds/build_roster_client.h"

namespace game {

class BuildOrders;

// Lets several players build in a world at the same time. All send their changes to the host, which numbers them and tells
// everyone, so that the last change to an object counts everywhere. It sits on the runner of free roam, and does nothing
// outside worlds.
//
// Every peer knows the whole world, so whoever is the next host carries on, and saves what the last one has not. For hosts who
// come from outside, each builder keeps what isn't stored yet: see OwnChanges.
class BuildDirector final : public engine::NetworkBehaviour {
public:
    using PlayerRef = engine::PlayerRef;

    enum class Stage { Waiting, Loading, Ready, Failed };  // state of what was built in earlier sessions

    static inline engine::Ref<BuildDirector> instance;     // nullptr outside of worlds
    static inline std::function<void()> pushPendingEdits;  // sends what the player is changing at the moment

    engine::Net<bool> netHostCommits{this};
    engine::Net<int64_t> netStoredEdit{this};  // the backend has all changes up to this one
    engine::Net<BuildHostStore::Trouble> netTrouble{this};

    BuildOrders& Orders() const;
    Stage CurrentStage() const { return stage_; }
    const std::string& WorldId() const { return peer_->store->worldId; }
    const std::string& OwnerObjectId() const { return peer_->store->ownerObjectId; }
    bool IsOwner(const std::string& userId) const { return !userId.empty() && userId == peer_->store->ownerObjectId; }
    // Whether the host may build everywhere, as the backend says. If not, nobody's changes are kept
    bool HostMayBuild() const;
    bool OwnsPlot(const std::string& userId) const;           // whether the player owns a plot that isn't damaged
    const PlotArea* PlotOf(const std::string& userId) const;  // the player's first plot; nullptr: there is none
    // Whether this place lies on a plot that the player owns
    bool MayBuildAt(const std::string& userId, engine::Vec3) const;
    bool OwnsDamagedPlot(const std::string& userId) const;  // players can't build in a damaged plot
    bool FrameIsDamaged() const { return peer_->store->record.Damaged().contains(std::string(WorldRecord::kFrame)); }
    bool IsTooLarge() const { return peer_->store->isTooLarge; }  // what is left out counts as damaged
    int DamagedFrameRevision() const { return peer_->store->damagedFrameRevision; }
    bool AnyPlotDamaged() const { return !peer_->store->record.Damaged().empty(); }
    const std::vector<std::string>& LostPlots() const { return peer_->store->lostPlots; }

    // Why what is built isn't stored at the moment, and what the player can do. Empty: all is well
    std::string WhyUnsaved() const;

    static LanguageKey OutsidePlot() {
        return {"menu_multiplayer_freeroam_build_outside_plot", "You can build on your own plot only."};
    }

    engine::Task<> Reconstruct();  // call it when the world's level has loaded
    void PushChanges(WorldTrees);  // what the player has built here, as the scene has just given it
    const WorldRecord& Record() const { return peer_->store->record; }
    void Build(WorldTrees changes) { peer_->Build(std::move(changes)); }  // changes that no scene shows yet

    // Shows the others what the player is moving right now.
    void SendGhost(const std::string& prop, engine::Vec3 position, engine::Quat rotation, engine::Vec3 scale) {
        rpcBuildGhost_(prop, position, rotation, scale);
    }
    void SendGhostEnd() { rpcBuildGhostEnd_(); }

    engine::Task<> StoreAll();  // call it before the world is put back: has everybody's last changes stored, if that can be

    // Call it after the player has closed the world, or put it back to an older state: everybody then asks the backend, and
    // leaves.
    void TellWorldIsOver() { rpcWorldIsOver_(); }
    bool LeaveIfOver(const BuildWorldWord&);

    static void TellWhatIsKept();         // call it when the player chooses to leave: says what waits in their game
    static engine::Task<> FlushIfHost();  // call it before this player leaves: sends what they have built, and saves

    void OnSpawned() override;
    void OnUpdate() override;
    void OnDespawned(bool stillConnected) override;
    static void Describe(engine::Type<BuildDirector>&);

private:
    using From = engine::From;
    using To = engine::To;
    using Kind = WorldPeer::Kind;

    struct Changes {
        Kind kind;
        std::string account;  // the account of the player who made the changes
        WorldTrees trees;
    };

    void Receive(const ReliableDataSet&);
    engine::Task<> ReadAll();
    void JudgeInTurn(PlayerRef from, Changes);
    engine::Task<> JudgeAllOf(PlayerRef from);
    engine::Task<> Judge(PlayerRef from, Changes);
    void KeepOwnWords(WorldTrees&) const;
    LanguageKey PlotIsFull(const WorldTree& own) const;
    void TellHeldBack(const WorldTree& own, WorldPeer::Waits);
    std::string WhyHeldBack() const;
    void TellRefused(const WorldTree& own);
    void TellOnce(const LanguageKey&);
    static void TellLeftOut();
    bool Send(PlayerRef to, WorldTrees, Kind) const;  // if `to` is nobody, it goes to everybody else
    engine::Task<> ShowAll();
    engine::Task<> HandOver();
    engine::Task<> CheckHost();

    void SendChanges(engine::Sender, int64_t stored);
    void HandIn(engine::Sender);

    AnswerLimit answers_;
    engine::Remote<int64_t> rpcAskForChanges_{this, From::Anyone, To::Authority, &BuildDirector::SendChanges};
    engine::Remote<> rpcHandIn_{this, From::Anyone, To::All, &BuildDirector::HandIn};
    engine::Remote<> rpcWorldIsOver_{this, From::Anyone, To::All, &BuildDirector::OnWorldIsOver};
    engine::Remote<std::string, engine::Vec3, engine::Quat, engine::Vec3> rpcBuildGhost_{
        this, From::Anyone, To::Others, &BuildDirector::OnGhost, engine::Delivery::Loose};
    engine::Remote<> rpcBuildGhostEnd_{this, From::Anyone, To::Others, &BuildDirector::OnGhostEnd};

    void OnGhost(engine::Sender from, std::string prop, engine::Vec3 position, engine::Quat rotation, engine::Vec3 scale) {
        if (stage_ == Stage::Ready) ghosts_.Show(from.player, prop, position, rotation, scale);
    }
    void OnGhostEnd(engine::Sender from) { ghosts_.Clear(from.player); }
    void OnWorldIsOver();

    struct Message {
        PlayerRef from;
        Kind kind;
        int sum;
        engine::Bytes bytes;
    };

    std::unique_ptr<WorldPeer> peer_;  // as long as the session is one of a world
    BuildGhostRegistry ghosts_;
    engine::Subscription received_, closing_;
    Stage stage_ = Stage::Waiting;
    std::deque<Message> messages_;
    std::map<PlayerRef, std::deque<Changes>> submitted_;  // changes that wait to be judged, by the player who made them
    bool reading_ = false, showing_ = false, handingOver_ = false, hosts_ = false;
    std::set<std::string> told_;       // messages that are open
    PlayerRef checkedHost_, builder_;  // builder_ is the last other player who has hosted and may build
    bool checkingHost_ = false;
    double nextHostCheck_ = 0;
    double nextRefusal_ = 0;
    double askAgainAt_ = 0, nextHandOver_ = 0;
    int64_t storedBefore_ = 0;  // the backend had all changes up to this one before this player read them
};

}  // namespace game
