// Friends build at random in one world, all on one machine, with a real backend. One does so in a real scene, with the editor,
// and drives through loose things in between. Two may build on their own plots only.
// They come, leave and crash, their lines break, the host changes and hangs, and the server loses calls, refuses them or puts
// the world back to an older state. After each storm, all must see the same world, with everything that somebody has built and
// nobody has deleted.
//
//     WORLD_SEED=7 WORLD_MINUTES=120 build/release/tests/test_game --gtest_filter='WorldFriends*'
#include <fmt/ranges.h>

#include <deque>

#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/web.h"
#include "game/multiplayer/worlds/world_peer.h"
#include "game/online/worlds/build_plot_client.h"
#include "tests/game/multiplayer/random_builder.h"
#include "tests/game/multiplayer/scene_builder.h"
#include "tests/game/multiplayer/world_test.h"

using namespace engine;

namespace game {
namespace {

using Kind = WorldPeer::Kind;

int Setting(const char* name, int usual) {
    const char* const value = std::getenv(name);
    return value ? std::atoi(value) : usual;
}

struct Message {
    double due;
    PlayerRef from;
    Kind kind;
    WorldTrees trees;
    int sum;
};

struct Friend {
    Friend(int number, std::mt19937& random)
        : me{number}, account("friend" + std::to_string(number)), builder(number, random), delay(random() % 4 ? 0.1 : 0.6) {}

    bool IsHere() const { return peer && !loads; }

    PlayerRef me;
    std::string account;
    bool ownsPlot = false;  // and may build nowhere else
    Builder builder;
    std::unique_ptr<SceneBuilder> scene = {};  // of the one who has it
    double delay;                              // seconds that messages take
    std::unique_ptr<WorldPeer> peer;
    std::shared_ptr<bool> loads;  // nullptr: it has loaded. True: it still does
    std::deque<Message> inbox;
    double hangsUntil = 0, buildsAt = 0, asksAt = 0;
    double isCutOffUntil = 0;  // their line is broken. They build on, and know nothing of the others
    double dropsAt = 0;        // when their game gives up the session, and later joins it anew. 0: never
    PlayerRef host;            // as they have heard last
    int64_t storedEdit = 0;
    std::vector<std::pair<double, TreeId>> made;  // and when
};

class WorldFriends : public WorldTest {
protected:
    static constexpr int kFriends = 8;

    void SetUp() override {
        WorldTest::SetUp();
        for (int i = 1; i <= kFriends; i++) friends_.emplace_back(i, random_);
        friends_[0].scene = std::make_unique<SceneBuilder>(int(seed_), random_);
        const auto store = Join();
        for (int i = 1; i <= 2; i++) {
            Friend& owner = friends_[std::size_t(kFriends - i)];
            ASSERT_TRUE(
                Await(ParseAccountAPI::RegisterNewUserAsync(owner.account + "@example.org", owner.account, "hunter2", false))
                    .Success());
            owner.ownsPlot = true, owner.account = ParseAccountAPI::User()->Id();
            store->record.Apply(
                {i, store->record.NextEdit(), Plot(i, owner.account, {40.f * float(i), 0, 0}, owner.account)});
        }
        ASSERT_TRUE(Await(ParseAccountAPI::LogInAsync("Anna", "hunter2", false)).Success());
        ASSERT_TRUE(Await(store->Save()));
    }

    bool OneIn(int count) { return random_() % count == 0; }
    Friend& Any() { return friends_[random_() % kFriends]; }
    Friend* Host() {
        for (Friend& one : friends_)
            if (one.me == host_ && one.peer) return &one;
        return nullptr;
    }

    // ---- Coming and going

    void Come(Friend& one) {
        if (log_) std::printf("%.1f: %d comes\n", now_, one.me.number);
        const WorldPeer::Links links{.send = [this, &one](PlayerRef to, WorldTrees trees,
                                                          Kind kind) { return Send(one, to, std::move(trees), kind); },
                                     .onRefused = [this, &one](const WorldTree& own) { Refuse(one, own); },
                                     .onLeftOut = [] {}};
        one.peer = std::make_unique<WorldPeer>(std::make_shared<BuildHostStore>(world_), one.account, links);
        one.builder.LeaveEditor();
        one.loads = std::make_shared<bool>(true), one.host = {};
        Load(one.peer->store, one.loads).Forget();
        one.inbox.clear();
    }
    static Task<> Load(std::shared_ptr<BuildHostStore> store, std::shared_ptr<bool> loads) {
        while (co_await store->Load() != BuildHostStore::Outcome::Loaded && !store->isOutdated) co_await NextFrame();
        *loads = false;
    }
    void Crash(Friend& one) {
        if (!one.peer) return;
        if (log_) std::printf("%.1f: %d crashes\n", now_, one.me.number);
        Workers::Join();                     // on a busy machine, the test's seconds are shorter than the disk's
        one.peer->store->isOutdated = true;  // so that nothing more is sent
        const auto waits = [own = one.peer->Own().OnTheirWay()](TreeId id) {
            return std::ranges::any_of(own,
                                       [&](const auto& each) { return std::ranges::count(each.second.tree.Objects(), id); });
        };
        for (const auto& [time, id] : one.made)
            if (now_ - time < 1.5 || (waits(id) && !IsSeenByOthers(one, id))) forgotten_.insert(id);
        if (one.scene) one.scene->Leave();
        one.peer.reset();
    }
    // The owner of a plot has tried to build elsewhere, and reads so.
    void Refuse(Friend& one, const WorldTree& own) {
        if (!one.ownsPlot) return;
        for (const auto& [time, id] : one.made)
            if (own.brought.contains(id)) forgotten_.insert(id);
        for (const TreeId id : own.took) one.builder.deleted.erase(id);
    }
    // On a busy machine, friends may take long to enter the world, and one builds there alone.
    bool IsSeenByOthers(const Friend& builder, TreeId id) const {
        return std::ranges::any_of(friends_, [&](const Friend& one) {
            return &one != &builder && one.IsHere() && one.peer->store->record.TreeOf(id);
        });
    }
    void Leave(Friend& one) {
        if (!one.peer) return;
        if (log_) std::printf("%.1f: %d leaves\n", now_, one.me.number);
        if (one.scene && one.scene->IsEditing()) Submit(one, one.scene->Drive());
        if (one.scene) one.scene->Leave();
        if (one.me == host_) one.peer->store->Flush().Forget();
        one.peer->End();
        one.peer.reset();
    }

    // ---- The session

    bool Send(Friend& from, PlayerRef to, const WorldTrees& trees, Kind kind) {
        for (Friend& one : friends_) {
            if (!one.peer || one.me == from.me || (to && one.me != to)) continue;
            if (one.dropsAt || from.dropsAt) continue;
            const double last = one.inbox.empty() ? 0 : one.inbox.back().due;
            const double sent = std::max({now_, one.isCutOffUntil, from.isCutOffUntil});
            const double repeated = OneIn(10) ? 0.7 : 0;  // a packet was lost, and all others wait for it
            one.inbox.push_back({std::max(last, sent + from.delay + one.delay + repeated), from.me, kind,
                                 Unpack(SceneEditData::FromBytes(Pack(trees).ToBytes())), from.peer->Sum()});
        }
        return true;
    }

    // As the relay does: those who may build everywhere lead as soon as they are there.
    void ChooseHost() {
        const auto rank = [&](const Friend& one) {
            const double silence = std::max(one.hangsUntil, one.isCutOffUntil) - now_;
            if (!one.IsHere() || silence > (one.me == host_ ? 3 : 0)) return 0;
            return (one.ownsPlot ? 1 : 3) + (one.me == host_);
        };
        const Friend& best = *std::ranges::max_element(friends_, {}, rank);
        host_ = rank(best) ? best.me : PlayerRef();
    }

    void Hear(Friend& one, Message message) {
        const bool leads = one.me == one.host;
        switch (message.kind) {
            case Kind::Submitted:
            case Kind::Waited:
                if (leads) Judge(one, std::move(message));
                break;
            case Kind::Asked: one.peer->Answer(message.from, message.trees); break;
            default:
                if (message.from == one.host && !leads) one.peer->Hear(message.trees, message.kind, message.sum);
        }
    }
    void Judge(Friend& host, Message message) {
        const Friend& builder = friends_[std::size_t(message.from.number - 1)];
        host.peer->Judge({builder.me, builder.account, !builder.ownsPlot, false}, std::move(message.trees), message.kind,
                         [](const std::string&) { return std::nullopt; });
    }

    void Play(Friend& one) {
        if (!one.peer) return;
        if (one.loads && !*one.loads) {
            one.loads.reset();
            if (one.scene) one.scene->Enter(*one.peer);
        }
        if (!one.IsHere() || one.hangsUntil > now_ || !host_) return;
        if (one.isCutOffUntil <= now_ || !one.host) one.host = host_, one.storedEdit = Host()->peer->store->storedEdit;
        const bool hostBuilds = !friends_[std::size_t(one.host.number - 1)].ownsPlot;
        one.peer->Update({one.me, one.host, hostBuilds, one.storedEdit});
        while (!one.inbox.empty() && one.inbox.front().due <= now_) {
            Message next = std::move(one.inbox.front());
            one.inbox.pop_front();
            Hear(one, std::move(next));
        }
        if (!one.peer->caughtUp && now_ >= one.asksAt && one.isCutOffUntil <= now_ && hostBuilds) {
            one.asksAt = now_ + 5;
            Host()->peer->TellAll(one.me);
        }
        if (one.scene) one.scene->Show(*one.peer);
        if (one.peer->caughtUp && now_ >= one.buildsAt) {
            one.buildsAt = now_ + 2.5 + random_() % 5;
            if (one.scene) BuildInScene(one);
            else if (!isQuiet_) Build(one);
        }
    }

    void Build(Friend& one) {
        WorldTrees own;
        for (const auto& [id, change] : one.peer->Own().OnTheirWay()) own.push_back(change.tree);
        one.builder.Look(one.peer->store->record, own);
        for (int i = int(random_() % 4); i >= 0; i--) one.builder.Change();
        Submit(one, one.builder.Push());
    }
    // What is changed here is only sent the next time, so the others' changes come in between.
    void BuildInScene(Friend& one) {
        SceneBuilder& scene = *one.scene;
        if (!scene.IsEditing()) {
            scene.KnockThingsAbout();
            if (isQuiet_ || OneIn(3)) scene.Edit();
            return;
        }
        const bool drives = !isQuiet_ && OneIn(8);
        Submit(one, drives ? scene.Drive() : scene.Push());
        one.peer->toShow.merge(BuildSceneScopes::TakePassedOver());
        if (!drives && !isQuiet_)
            for (int i = int(random_() % 4); i >= 0; i--) scene.Change();
    }
    // What is gone from one tree and stands in no other was deleted.
    static void NoteDeleted(const WorldTrees& changes, std::set<TreeId>& deleted, std::set<TreeId>& groups) {
        for (const WorldTree& change : changes) deleted.insert(change.took.begin(), change.took.end());
        for (const WorldTree& change : changes)
            for (const TreeId id : change.Objects()) deleted.erase(id);
        for (const WorldTree& change : changes)
            for (int i = 0; change.objects && i < change.objects->EntityCount(); i++)
                if (dynamic_cast<const EntityGroupRestorationData*>(change.objects->entities[std::size_t(i)].data.get()))
                    groups.insert(change.Objects()[std::size_t(i)]);
    }
    void Submit(Friend& one, WorldTrees changes) {
        if (changes.empty()) return;
        if (one.scene) NoteDeleted(changes, one.builder.deleted, one.builder.groups);
        for (const WorldTree& change : changes)
            for (const TreeId id : change.brought)
                if (made_.insert(id).second || !one.peer->store->record.TreeOf(id)) one.made.emplace_back(now_, id);
        if (log_)
            for (const WorldTree& change : changes)
                std::printf("%.1f: %d builds %s: %s, brought %s, took %s\n", now_, one.me.number,
                            fmt::format("{}", change.id).c_str(),
                            fmt::format("{}", fmt::join(change.Objects(), "+")).c_str(),
                            fmt::format("{}", fmt::join(change.brought, "+")).c_str(),
                            fmt::format("{}", fmt::join(change.took, "+")).c_str());
        one.peer->Build(std::move(changes));
    }

    void Step() {
        Frame();
        std::this_thread::sleep_for(frameSleep_);
        now_ = Time::Unscaled();
        for (Friend& one : friends_) {
            if (one.dropsAt && now_ >= one.dropsAt) Leave(one);
            if (one.dropsAt && now_ >= one.isCutOffUntil) one.dropsAt = 0, Come(one);
        }
        ChooseHost();
        for (Friend& one : friends_) Play(one);
    }
    void PlayFor(double seconds) {
        for (const double end = now_ + seconds; now_ < end;) Step();
    }

    // ---- What goes wrong

    void SomethingHappens() {
        const unsigned what = random_() % 9;
        if (log_) std::printf("%.1f: %u, host %d\n", now_, what, host_.number);
        switch (what) {
            case 0: return Crash(Any());
            case 1: return Leave(Any());
            case 2:
                if (Friend* const host = Host()) Crash(*host);
                return;
            case 3: Any().hangsUntil = now_ + 1 + random_() % 12; return;
            case 4: server_ = Server(random_() % 4); return;
            case 5: server_ = Server::Well; return;
            case 6: return CutOff(Any(), 1 + random_() % 15);
            default:
                for (Friend& one : friends_)
                    if (!one.peer && OneIn(2)) Come(one);
        }
    }

    void CutOff(Friend& one, double seconds) {
        constexpr double kPatience = 3;
        if (!one.peer || one.isCutOffUntil > now_) return;
        one.isCutOffUntil = now_ + seconds;
        if (seconds > kPatience) one.dropsAt = now_ + kPatience;
    }

    // The owner puts the world back. Everybody leaves, and what was built since stays out.
    void Restore() {
        server_ = Server::Well;
        const auto checkpoints = Await(BuildPlotClient::WorldHistoryAsync(world_));
        if (checkpoints.Value().empty()) return;
        const auto& one = checkpoints.Value()[random_() % checkpoints.Value().size()];
        if (!Await(BuildPlotClient::WorldRestoreFrameAsync(world_, one.checkpointId)).Success()) return;
        std::vector<std::weak_ptr<BuildHostStore>> stores;
        for (Friend& friendly : friends_) {
            if (!friendly.peer) continue;
            stores.push_back(friendly.peer->store);
            friendly.peer->store->isOutdated = true;
            Leave(friendly);
        }
        // What is on its way to a plot still counts, since plots keep what stands on them.
        while (!std::ranges::all_of(stores, &std::weak_ptr<BuildHostStore>::expired)) Step();
        const auto store = Join();
        undone_.clear();
        for (const TreeId id : made_)
            if (!store->record.TreeOf(id)) undone_.insert(id);
    }

    enum class Server { Well, LosesCalls, Refuses, IsSilent };

    std::optional<WebReply> Answer(const WebRequest& request) {
        constexpr std::string_view kFull = R"({"code":155,"error":"That was all for today."})";
        if (passes_ || server_ == Server::Well || !request.url.contains("/functions/")) return std::nullopt;
        if (server_ == Server::IsSilent || OneIn(4)) return WebReply{.end = WebEnd::NoAnswer, .status = 0};
        if (server_ == Server::Refuses && request.url.contains("State")) {
            const Span body = AsBytes(kFull);
            return WebReply{.end = WebEnd::ErrorStatus, .status = 429, .body = {body.begin(), body.end()}};
        }
        if (!OneIn(8)) return std::nullopt;
        passes_ = true;
        unheard_.push_back(Web::Send(request));
        passes_ = false;
        return WebReply{.end = WebEnd::NoAnswer, .status = 0};
    }

    // ---- Afterwards

    static std::string Difference(const WorldRecord& seen, const WorldRecord& stored) {
        std::set<TreeId> ids;
        for (const WorldRecord* record : {&seen, &stored})
            for (const auto& [id, tree] : record->Trees()) ids.insert(id);
        const auto say = [](const WorldTree* tree) {
            return !tree            ? std::string("nothing")
                   : !tree->objects ? fmt::format("deleted at {}", tree->edit)
                                    : fmt::format("{} at {}", fmt::join(tree->Objects(), "+"), tree->edit);
        };
        std::string difference;
        for (const TreeId id : ids) {
            const WorldTree *const one = seen.Find(id), *const other = stored.Find(id);
            if ((one ? *one : WorldTree{.id = id}) == (other ? *other : WorldTree{.id = id})) continue;
            difference += fmt::format("{}: sees {}, stored is {}\n", id, say(one), say(other));
        }
        return difference;
    }

    void ExpectOneWorld() {
        isQuiet_ = true, server_ = Server::Well;
        for (Friend& one : friends_) {
            one.hangsUntil = one.isCutOffUntil = one.dropsAt = 0;
            if (!one.peer) Come(one);
        }
        PlayFor(60);
        const auto store = Join();
        const Standing inScene = StandingInScene(), stored = StandingIn(store->record);
        EXPECT_TRUE(inScene == stored) << game::Difference(inScene, stored)
                                       << ". Only here: " << SceneBuilder::Surplus(store->record);
        for (const auto& [id, tree] : store->record.Trees())
            if (tree.objects)
                for (const Mat4& pose : PosesOf(*tree.objects))
                    EXPECT_LT(std::abs(pose.Point({}).y), 9) << id << " has fallen into the world's files";
        for (const Friend& one : friends_) {
            ASSERT_TRUE(one.IsHere());
            EXPECT_TRUE(one.peer->Own().IsEmpty()) << one.me.number;
            ASSERT_EQ(Difference(one.peer->store->record, store->record), "") << "for friend " << one.me.number;
        }
        std::set<TreeId> deleted;
        for (const Friend& one : friends_)
            for (const auto& gone : {one.builder.deleted, one.builder.groups}) deleted.insert(gone.begin(), gone.end());
        std::multiset<TreeId> standing;
        for (const auto& [id, tree] : store->record.Trees())
            for (const TreeId object : tree.Objects()) standing.insert(object);
        int lost = 0;
        for (const TreeId id : made_) {
            EXPECT_LE(standing.count(id), 1) << id;
            const bool isMissed = !deleted.contains(id) && !forgotten_.contains(id) && !undone_.contains(id);
            if (isMissed && !standing.contains(id)) lost++, ADD_FAILURE() << id << " is lost";
            if (undone_.contains(id) && standing.contains(id)) ADD_FAILURE() << id << " has come back into a restored world";
        }
        ASSERT_EQ(lost, 0);
        isQuiet_ = false;
    }

    const bool log_ = std::getenv("WORLD_LOG");
    const unsigned seed_ = unsigned(Setting("WORLD_SEED", 1));
    std::mt19937 random_{seed_};
    std::deque<Friend> friends_;
    PlayerRef host_;
    double now_ = 0;
    bool isQuiet_ = false;
    std::set<TreeId> made_, forgotten_,
        undone_;  // forgotten: made just before their builder's game crashed, or seen by nobody else
    Server server_ = Server::Well;
    bool passes_ = false;
    std::vector<WebCall> unheard_;
    Subscription line_ = Web::Answer([this](const WebRequest& request) { return Answer(request); });
};

TEST_F(WorldFriends, AllSeeOneWorldWithAllThatTheyHaveBuiltWhateverHappens) {
    const double end = Setting("WORLD_MINUTES", 4) * 60;
    for (Friend& one : friends_) Come(one);
    while (now_ < end) {
        for (int i = 0; i < 12; i++) PlayFor(double(random_() % 10)), SomethingHappens();
        if (OneIn(3)) Restore();
        ExpectOneWorld();
        if (HasFatalFailure()) break;
    }
    std::printf("%zu things in %.0f minutes\n", made_.size(), now_ / 60);
    EXPECT_GT(made_.size(), 20);
}

}  // namespace
}  // namespace game
