#include "game/multiplayer/worlds/world_peer.h"

#include <algorithm>
#include <limits>
#include <ranges>

#include "engine/core/time.h"
#include "game/editor/scopes/tree_changes.h"

using namespace engine;

namespace game {

static constexpr double kSendAgain = 6, kPatience = 6;  // seconds

// A relay throws out whoever sends too much, and a changed game could have the host do so: by asking for everything, or by changing
// large things again and again. So each player without more rights has the host send so much a second, and so many seconds of it at
// once. To tell everybody costs as much as to tell eight.
static constexpr double kBytesASecond = 250'000, kAtOnce = 20;
static constexpr int kEverybody = 8;

WorldPeer::WorldPeer(std::shared_ptr<BuildHostStore> world, const std::string& account, Links links)
    : store(std::move(world)), account_(account), links_(std::move(links)), own_(store->worldId, account, links_.write) {
    store->onLearned = [this](const WorldTrees& trees) {
        Show(trees);
        if (session_.Leads()) links_.send({}, trees, Kind::Told);
    };
}

void WorldPeer::KeepNow() {
    if (!store->restores) return;
    TakeUp();
    own_.KeepNow(store->record, *store->restores);
}

// Comes before anything is kept, since that would take the place of what has waited.
void WorldPeer::TakeUp() {
    if (std::exchange(tookUp_, true)) return;
    if (!own_.TakeUp(store->record, *store->restores)) links_.onLeftOut();
    sendAgainAt_ = 0;
}

void WorldPeer::End() {
    store->onLearned = nullptr;
    KeepNow();
}

void WorldPeer::Update(const Session& session) {
    const Session before = std::exchange(session_, session);
    store->record.player = session.me.number;
    if (before.host && before.host != session.host && session.me != session.host) NoteNewHost();
    if (session.Leads() && !before.Leads()) {
        const WorldTrees back = store->record.PutBack();
        Show(back);
        store->TakeOver();
        links_.send({}, back, Kind::Told);  // also if that is nothing, so that the others compare
    }
    if (session.Leads()) caughtUp = true;
    else if (session.hostBuilds) store->storedEdit = std::max(store->storedEdit, session.storedEdit);
    if (caughtUp || session.IsWithoutBuilder()) TakeUp();
    if (!MayBuild()) HideWhatWaits();
    own_.Stored(store->record, store->storedEdit);
    if (tookUp_) own_.Keep(store->record, *store->restores);
    if (session.Leads() && !before.Leads()) sendAgainAt_ = 0;
    ShowWhatIsOver();
    if (own_.OnTheirWay().empty()) heldBack_.clear();
    else if (Time::Unscaled() >= sendAgainAt_) HandInAll();
    if (session.Leads()) store->Tick();
    else if (askAt_ && session.hostBuilds && Time::Unscaled() >= askAt_) AskForAll();
}

void WorldPeer::Show(const WorldTrees& trees) {
    for (const WorldTree& tree : trees) touched_.insert(tree.id), toShow.insert(tree.id);
}

// ---- When not all have the same
// A new host who was here has all that the last one told. One who comes from outside has only what was stored. And who joins
// while something is being stored may miss it.

void WorldPeer::NoteNewHost() {
    own_.HostHasChanged(store->record);
    sendAgainAt_ = 0;
}

// Names all trees, in parts. Each begins with the last one of the part before, so that the host finds what lies between.
void WorldPeer::AskForAll() {
    constexpr std::size_t kPart = 500;
    patience_ *= 2;
    askAt_ = Time::Unscaled() + patience_;
    WorldTrees all{{.id = std::numeric_limits<TreeId>::min()}};
    for (const auto& [id, tree] : store->record.Trees())
        if (store->record.IsWorkOfPlayers(tree)) all.push_back({.id = id, .edit = tree.edit});
    all.push_back({.id = std::numeric_limits<TreeId>::max()});
    for (std::size_t first = 0; first + 1 < all.size(); first += kPart - 1) {
        const auto part = all.begin() + std::ptrdiff_t(first);
        links_.send(session_.host, {part, part + std::min(kPart, all.size() - first)}, Kind::Asked);
    }
}

bool WorldPeer::HasCausedTooMuch(PlayerRef player) const {
    const auto until = busyUntil_.find(player);
    return until != busyUntil_.end() && until->second - Time::Unscaled() > kAtOnce;
}

void WorldPeer::CountFor(PlayerRef player, const WorldTrees& sent, int listeners) {
    double& until = busyUntil_[player];
    until = std::max(until, Time::Unscaled()) + double(Pack(sent).ToBytes().size()) * listeners / kBytesASecond;
}

void WorldPeer::Answer(PlayerRef from, const WorldTrees& asked) {
    if (!session_.Leads() || asked.empty() || HasCausedTooMuch(from)) return;
    WorldTrees different;
    const auto& trees = store->record.Trees();
    std::map<TreeId, int64_t> theirs;
    for (const WorldTree& tree : asked) theirs[tree.id] = tree.edit;
    for (const auto& [id, edit] : theirs)
        if (const WorldTree* const known = store->record.Find(id); edit && (!known || known->edit != edit))
            different.push_back(known ? *known : WorldTree{.id = id});
    for (auto tree = trees.lower_bound(theirs.begin()->first); tree != trees.end(); ++tree) {
        if (tree->first > theirs.rbegin()->first) break;
        if (store->record.IsWorkOfPlayers(tree->second) && !theirs.contains(tree->first)) different.push_back(tree->second);
    }
    CountFor(from, different, 1);
    links_.send(from, std::move(different), Kind::Corrected);
}

// ---- What this player builds

void WorldPeer::Build(WorldTrees changes) {
    for (const TreeId id : own_.Add(changes, store->record)) toShow.insert(id);
    std::set<TreeId> now;
    for (const WorldTree& change : changes) now.insert(change.id);
    for (const auto& [id, why] : heldBack_) now.insert(id);  // this may make room for them
    HandIn(now);
}

void WorldPeer::HandInAll() {
    std::set<TreeId> all;
    for (const auto& [id, change] : own_.OnTheirWay()) all.insert(id);
    HandIn(all);
}

// Sends the changes to the host, or commits them if this player leads.
void WorldPeer::HandIn(const std::set<TreeId>& changes) {
    sendAgainAt_ = Time::Unscaled() + kSendAgain;
    if (session_.IsWithoutBuilder()) return;
    LeaveWhatOthersHave();
    WorldTrees own = own_.TreesOnTheirWay();
    HoldBack(own);
    // Also what goes into a tree that was sent before isn't deleted: the host may refuse that one.
    WorldTrees sent = WithoutMoves(own), fresh, waited;
    for (WorldTrees* const trees : {&own, &sent})
        std::erase_if(*trees, [&](const WorldTree& tree) { return !changes.contains(tree.id); });
    for (WorldTree& tree : sent) (own_.OnTheirWay().at(tree.id).hasWaited ? waited : fresh).push_back(std::move(tree));
    if (session_.Leads()) return CommitOwn(own, fresh, waited);
    if (!fresh.empty()) links_.send(session_.host, std::move(fresh), Kind::Submitted);
    if (!waited.empty()) links_.send(session_.host, std::move(waited), Kind::Waited);
}

void WorldPeer::CommitOwn(const WorldTrees& own, const WorldTrees& fresh, const WorldTrees& waited) {
    if (!fresh.empty()) Commit(fresh);
    WorldTrees today;
    for (const WorldTree& tree : waited) std::ranges::move(store->record.OfToday(tree), std::back_inserter(today));
    if (!today.empty()) Commit(today);
    for (const WorldTree& tree : own) {
        toShow.insert(tree.id);
        const auto change = own_.OnTheirWay().find(tree.id);
        if (change == own_.OnTheirWay().end()) continue;  // it went into another tree, and that one was told before
        const bool hasWaited = change->second.hasWaited;
        own_.Forget(tree.id);
        if (!hasWaited) own_.Told(tree, store->record);
    }
    for (const WorldTree& tree : today) own_.Told(tree, store->record);
}

bool WorldPeer::MayBuild() const {
    return session_.iBuild || std::ranges::count(store->record.Plots(), account_, &PlotArea::assignedUserId) > 0;
}

// Somebody else may get the plot, or a road may go there, so whoever has lost it sees what the others see.
void WorldPeer::HideWhatWaits() {
    for (const auto& [id, change] : own_.OnTheirWay()) {
        if (!own_.unseen.insert(id).second) continue;
        toShow.insert(id);
        ShowWhereItCameFrom(change.tree);
    }
}

// For the others, what this player has put into a tree may still stand elsewhere.
void WorldPeer::ShowWhereItCameFrom(const WorldTree& own) {
    for (const TreeId object : own.brought)
        if (const TreeId in = store->record.TreeOf(object)) toShow.insert(in);
}

// While a change is on its way, its trees stay as this player has them. However that ends, they may look different then, and so may
// others' work that has waited for it.
void WorldPeer::ShowWhatIsOver() {
    const std::size_t before = unanswered_.size();
    std::erase_if(unanswered_, [&](TreeId id) {
        const bool isOver = !own_.OnTheirWay().contains(id);
        if (isOver) toShow.insert(id);
        return isOver;
    });
    if (unanswered_.size() < before) toShow.merge(later_);
    for (const auto& [id, change] : own_.OnTheirWay()) unanswered_.insert(id);
}

void WorldPeer::LeaveWhatOthersHave() {
    const auto waiting = std::views::keys(heldBack_);
    if (!waiting.empty()) toShow.merge(own_.LeaveWhatOthersHave(store->record, {waiting.begin(), waiting.end()}));
}

std::optional<WorldPeer::Waits> WorldPeer::WhyNotYet(const WorldTree& own, const WorldTrees& sent) const {
    constexpr double kAskAgain = 60;  // seconds after a refusal
    if (own.objects && Pack({own}).ToBytes().size() > links_.largest) return Waits::TooLarge;
    if (session_.iBuild) return {};
    const WorldRecord::Refusal why = store->record.Refuses(account_, own, links_.whereIs, sent);
    if (why == WorldRecord::Refusal::NoRoom) return Waits::NoRoom;
    // The host may know more than this game. So it decides, and is asked again when its reason may be gone.
    const double refusedAt = own_.OnTheirWay().at(own.id).refusedAt;
    const bool isForbidden = why != WorldRecord::Refusal::None || Time::Unscaled() < refusedAt + kAskAgain;
    return refusedAt && isForbidden ? std::optional(Waits::Refused) : std::nullopt;
}

// Takes out what the others can't have yet: it stays as its builder sees it. If it got objects from another tree, that one's
// change stays here, too.
void WorldPeer::HoldBack(WorldTrees& own) {
    const std::map<TreeId, Waits> before = std::exchange(heldBack_, {});
    std::set<Waits> known;
    for (const auto& [id, why] : before) known.insert(why);
    WorldTrees sent;
    std::ranges::partition(own, [](const WorldTree& change) { return !change.objects; });  // deletions make room
    for (const WorldTree& tree : own) {
        const std::optional<Waits> why = WhyNotYet(tree, sent);
        if (why) heldBack_.emplace(tree.id, *why);
        else sent.push_back(tree);
        const bool isNews = why && known.insert(*why).second && !own_.OnTheirWay().at(tree.id).hasWaited;
        if (isNews) links_.onHeldBack(tree, *why);
    }
    for (const WorldTree& tree : TakeOut(own, [&](const WorldTree& tree) { return heldBack_.contains(tree.id); }))
        heldBack_.try_emplace(tree.id, heldBack_.begin()->second);
}

// Own changes are in the scene already, except those that come from the disk. Of these, what others have changed since counts
// more.
WorldTrees WorldPeer::TakeToShow() {
    WorldTrees trees;
    const auto addPresent = [&](TreeId id) {
        const WorldTree* const known = store->record.Find(id);
        trees.push_back(known ? *known : WorldTree{.id = id});
    };
    const std::set<TreeId> unseen = MayBuild() ? std::exchange(own_.unseen, {}) : std::set<TreeId>();
    for (const auto& [id, change] : own_.OnTheirWay())
        if (unseen.contains(id)) ShowWhereItCameFrom(change.tree);
    // If others take something out of a group that this player has just changed or put elsewhere, it stays there until the host has
    // answered. It would leave the player's scene otherwise, which looks as if they had deleted what hangs on it.
    std::set<TreeId> ownNow;
    for (const auto& [id, change] : own_.OnTheirWay())
        if (!own_.unseen.contains(id) && !unseen.contains(id))
            for (const TreeId object : change.tree.Objects()) ownNow.insert(object);
    const auto takesOwn = [&](TreeId id) {
        const WorldTree* const known = ownNow.empty() ? nullptr : store->record.Find(id);
        return known && std::ranges::any_of(known->Objects(), [&](TreeId object) { return ownNow.contains(object); });
    };
    toShow.merge(later_);
    later_.clear();
    // The scene asks which of the trees with one thing is newer.
    const std::set<TreeId> wanted = store->record.WithTwins(std::exchange(toShow, {}));
    for (const TreeId id : wanted)
        if (own_.OnTheirWay().contains(id) && !own_.unseen.contains(id)) continue;
        else if (takesOwn(id)) later_.insert(id);
        else addPresent(id);
    for (const TreeId id : unseen) {
        const auto own = own_.OnTheirWay().find(id);
        if (own == own_.OnTheirWay().end()) continue;
        WorldTrees today;
        for (const WorldTree& tree : store->record.OfToday(own->second.tree))
            std::ranges::move(store->record.WithoutWhatLeft(tree), std::back_inserter(today));
        if (!std::ranges::count(today, id, &WorldTree::id)) addPresent(id);
        std::ranges::move(today, std::back_inserter(trees));
    }
    return trees;
}

// The host has answered for this tree already, but then it still looked as if something had left it.
void WorldPeer::ShowAsBefore(TreeId id) {
    toShow.insert(id);
    const auto found = own_.OnTheirWay().find(id);
    if (found == own_.OnTheirWay().end()) return;
    const WorldTree own = found->second.tree;
    if (Includes(*store->record.Find(id), own)) own_.Told(own, store->record);
}

// Called on all peers but the host.
void WorldPeer::Hear(const WorldTrees& trees, Kind kind, int sum) {
    for (const WorldTree& tree : trees) {
        if (kind == Kind::Corrected) store->record.Correct(tree);
        else store->record.Apply(tree);
        touched_.insert(tree.id);
        const auto found = own_.OnTheirWay().find(tree.id);
        if (found != own_.OnTheirWay().end()) {
            const WorldTree own = found->second.tree;
            if (heldBack_.contains(tree.id)) continue;  // this is no answer, since nothing was sent
            if (Includes(tree, own)) own_.Told(own, store->record);
            else if (kind == Kind::Corrected) {
                if (!found->second.hasWaited) links_.onRefused(own);
                own_.Refused(own, store->record);
                // what was to be moved goes back to where it was
                for (const TreeId object : own.brought)
                    if (const TreeId in = store->record.TreeOf(object)) ShowAsBefore(in);
            } else continue;  // the player has changed it again, and that is on its way
        }
        toShow.insert(tree.id);
    }
    LeaveWhatOthersHave();
    caughtUp |= kind == Kind::CaughtUp;
    if (sum == Sum()) askAt_ = 0, patience_ = kPatience, store->record.Agree();
    else if (sum && !askAt_) askAt_ = Time::Unscaled() + patience_;  // builders hand in their changes first
}

// ---- On the host

void WorldPeer::Commit(const WorldTrees& changes) {
    std::set<TreeId> changed;
    for (const WorldTree& tree : store->record.Commit(changes)) changed.insert(tree.id);
    TellResult(changes, changed);
}

// Tells everybody, the builders too, since it may differ from what they have.
WorldTrees WorldPeer::TellResult(const WorldTrees& changes, const std::set<TreeId>& changed) {
    WorldTrees all;
    for (const TreeId id : changed) all.push_back(*store->record.Find(id));
    Show(all);
    for (const WorldTree& change : changes) toShow.insert(change.id);
    store->Changed();
    links_.send({}, all, Kind::Told);
    return all;
}

// A player who gets no answer sends the changes again.
void WorldPeer::Judge(const Builder& builder, WorldTrees changes, Kind kind, const WorldRecord::WhereIs& whereIs) {
    if (!session_.Leads() || (!builder.mayBuildEverywhere && HasCausedTooMuch(builder.player))) return;
    WorldRecord& record = store->record;
    WorldTrees accepted, told, corrected;
    std::set<TreeId> changed;
    // Deletions first: they make room. Each change is made before the next one is judged.
    std::ranges::partition(changes, [](const WorldTree& change) { return !change.objects; });
    for (const WorldTree& change : changes) {
        const WorldTree* const present = record.Find(change.id);
        if (present && Includes(*present, change)) told.push_back(*present);
        else if (!builder.isHalted)
            for (const WorldTree& some : kind == Kind::Waited ? record.OfToday(change) : WorldTrees{change}) {
                if (!builder.mayBuildEverywhere &&
                    record.Refuses(builder.userId, some, whereIs) != WorldRecord::Refusal::None)
                    continue;
                for (const WorldTree& tree : record.Commit({some})) changed.insert(tree.id);
                accepted.push_back(some);
            }
    }
    const WorldTrees all = accepted.empty() ? WorldTrees() : TellResult(accepted, changed);
    for (const WorldTree& change : changes) {
        const WorldTree* const present = record.Find(change.id);
        if (!builder.isHalted && (!present || !Includes(*present, change)))
            corrected.push_back(present ? *present : WorldTree{.id = change.id});
    }
    if (!builder.mayBuildEverywhere) {
        CountFor(builder.player, all, kEverybody);
        for (const WorldTrees& answer : {told, corrected}) CountFor(builder.player, answer, 1);
    }
    if (!told.empty()) links_.send(builder.player, told, Kind::Told);
    if (!corrected.empty()) links_.send(builder.player, corrected, Kind::Corrected);
}

void WorldPeer::TellAll(PlayerRef newcomer, int64_t stored) {
    if (HasCausedTooMuch(newcomer)) return;
    WorldTrees changes;
    for (const TreeId id : touched_)
        if (const WorldTree& tree = *store->record.Find(id); tree.edit > stored) changes.push_back(tree);
    CountFor(newcomer, changes, 1);
    if (links_.send(newcomer, changes, Kind::Told)) links_.send(newcomer, {}, Kind::CaughtUp);
}

}  // namespace game
