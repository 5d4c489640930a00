// Friends build at random in one world, all on one machine, with a real backend. One does so in a real scene, with the editor,
// and drives through loose things in between. Two have a plot each, and one of these lies.
// They come, leave and crash, their lines break, the host changes and hangs, plots and rights change, and the server loses calls,
// refuses them or puts the world back to an older state. Half an hour passes each second. After each storm, all must see the same
// world, with everything that somebody has built and nobody has deleted, and nobody has changed more than they may.
//
//     WORLD_SEED=7 WORLD_MINUTES=120 build/release/tests/test_game --gtest_filter='WorldFriends*'
#include <ranges>

#include "engine/net/parse/command.h"
#include "engine/net/parse/signed_in.h"
#include "engine/net/web.h"
#include "game/multiplayer/worlds/restoring.h"
#include "game/online/worlds/build_plot_client.h"
#include "tests/game/multiplayer/friends_session.h"
#include "tests/game/multiplayer/lies.h"
#include "tests/game/multiplayer/world_server.h"

using namespace engine;

namespace game {
namespace {

class WorldFriends : public FriendsTest {
protected:
    static constexpr TreeId kPlots = 3;  // their numbers are 1 to 3

    explicit WorldFriends(bool hasServer = true) : FriendsTest(hasServer) {}

    void SetUp() override {
        FriendsTest::SetUp();
        for (int i = 1; i <= kFriends; i++) friends_.emplace_back(i, random_);
        friends_[0].scene = std::make_unique<SceneBuilder>(int(seed_), random_);
        for (Friend* const owner : {&friends_[kFriends - 2], &friends_[kFriends - 1]}) {
            owner->buildsEverywhere = false;
            if (!backend_) continue;
            Register(owner->account);
            owner->account = ParseAccountAPI::User()->Id();
        }
        if (backend_) LogIn("Anna");
        for (TreeId id = 500; id < 510; id++)
            level_.push_back({.id = id, .objects = Things(id, "the level's", {float(id) * 10 - 5000, 0, 5})}),
                made_.insert(id);
        const auto store = Join();
        for (TreeId id = 1; id <= kPlots; id++)
            store->record.Commit({{.id = id, .objects = PlotFor(id, id < kPlots ? Owner(id) : ""), .brought = {id}}});
        ASSERT_TRUE(Await(store->Save()));
    }
    const std::string& Owner(TreeId plot) const { return friends_[std::size_t(kFriends - plot)].account; }
    static std::shared_ptr<SavedEntityCollection> PlotFor(TreeId id, const std::string& user) {
        return Plot(id, fmt::format("plot{}", id), {40.f * float(id), 0, 0}, user);
    }

    // ---- What happens

    struct Deed {
        const char* name;
        int often;
        void (WorldFriends::*happens)();
        bool needsServer = false;
    };
    static const std::vector<Deed> kDeeds;
    void Play(double minutes);

    void SomethingHappens() {
        int all = 0;
        const auto often = [&](const Deed& deed) { return deed.needsServer && !backend_ ? 0 : deed.often; };
        for (const Deed& deed : kDeeds) all += often(deed);
        int which = int(random_() % unsigned(all));
        auto deed = kDeeds.begin();
        while ((which -= often(*deed)) >= 0) deed++;
        Tell("{}, host {}", deed->name, host_.number);
        (this->*deed->happens)();
    }

    void OneCrashes() { Crash(Any()); }
    void TheHostCrashes() {
        if (Friend* const host = Host()) Crash(*host);
    }
    void OneLeaves() { Leave(Any()); }
    void AllLeave() {
        for (Friend& one : friends_) Leave(one);
    }
    void SomeCome() {
        for (Friend& one : friends_)
            if (OneIn(2)) Come(one);
    }
    void OneHangs() { Any().hangsUntil = now_ + 1 + random_() % 12; }
    void ALineBreaks() {
        constexpr double kPatience = 3;
        const double seconds = 1 + random_() % 15;
        Friend& one = Any();
        if (!one.peer || one.isCutOffUntil > now_) return;
        one.isCutOffUntil = now_ + seconds;
        if (seconds > kPatience) one.dropsAt = now_ + kPatience;
    }
    void ADiskIsFull() {
        Friend& one = Any();
        if (!one.diskIsFullSince) one.diskIsFullSince = now_;
    }
    void DisksHaveRoom() {
        for (Friend& one : friends_) one.diskIsFullSince = 0;
    }
    void TheServerIsInTrouble() { server_ = Server(1 + random_() % 3); }
    void TheServerIsWell() { server_ = Server::Well; }

    // ---- Plots and rights

    // One who builds everywhere moves a plot, changes its size or limit, gives it to somebody else, deletes it, or makes it anew.
    void APlotChanges() {
        const TreeId id = 1 + TreeId(random_() % kPlots);
        Friend* const one = TrustedBuilder();
        if (!one) return;
        const WorldTree* const known = one->peer->store->record.Find(id);
        const WorldTree before = known ? *known : WorldTree{.id = id};
        one->peer->Build({ChangeBetween(before.objects ? before : WorldTree(), AnotherPlot(before))});
    }
    Friend* TrustedBuilder() {  // nullptr: there is none
        const auto found = std::ranges::find_if(friends_, [](const Friend& one) {
            return one.IsHere() && one.peer->caughtUp && one.buildsEverywhere && !one.scene;
        });
        return found == friends_.end() ? nullptr : &*found;
    }
    WorldTree AnotherPlot(const WorldTree& before) {
        if (!before.objects) return {.id = before.id, .objects = PlotFor(before.id, Owner(1 + TreeId(random_() % 2)))};
        auto objects = std::make_shared<SavedEntityCollection>(*before.objects);
        SavedEntity& plot = objects->entities[0];
        PropertyMap& values = plot.propertyMaps[std::string(PlotData::kDataGuid)];
        switch (random_() % 6) {
            case 0: return {.id = before.id};
            case 1: values["plotWidth"] = Value(float(5 + random_() % 60)); break;
            case 2: values["maxObjects"] = Value(int(1 + random_() % 60)); break;
            case 3: values["assignedUserId"] = Value(OneIn(4) ? "" : Owner(1 + TreeId(random_() % 2))); break;
            default: plot.data = CopyOf(*plot.data); plot.data->localPosition = {float(random_() % 100), 0, 0};
        }
        return {.id = before.id, .objects = std::move(objects)};
    }
    void APlotIsRecovered() { Await(BuildPlotClient::RecoverAsync(world_, fmt::format("plot{}", 1 + random_() % kPlots))); }

    void OneIsHalted() { Any().isHaltedUntil = now_ + 5 + random_() % 20; }
    void OneIsBanned() {
        Friend& one = Any();
        Leave(one);
        one.isBannedUntil = now_ + 5 + random_() % 30;
    }
    void OneIsNotTrusted() { friends_[random_() % (kFriends - 2)].buildsEverywhere = false; }
    void AllAreTrusted() {
        for (int i = 0; i < kFriends - 2; i++) friends_[std::size_t(i)].buildsEverywhere = true;
    }

    // ---- Lies

    Friend& Liar() { return friends_[kFriends - 1]; }
    void AFriendLies() {
        Friend& liar = Liar();
        if (!liar.IsHere() || !host_ || host_ == liar.me) return;
        for (int i = 0; i < 20; i++)
            Send(liar, host_, {RandomLie(liar.peer->store->record, random_, lies_)},
                 OneIn(2) ? Kind::Submitted : Kind::Waited);
    }
    void Judge(Friend& host, Message message) override {
        const Friend& builder = friends_[std::size_t(message.from.number - 1)];
        if (builder.buildsEverywhere) return FriendsTest::Judge(host, std::move(message));
        const WorldRecord before = host.peer->store->record;
        FriendsTest::Judge(host, std::move(message));
        const WorldRecord& after = host.peer->store->record;
        EXPECT_EQ(Overreach(before, after, builder.account), "");
        if (builder.me != Liar().me) return;
        // What stood on their plot was theirs to delete, or to make an empty group of, which goes.
        const Looks now = LooksOf(after);
        for (const auto& [id, look] : LooksOf(before))
            if (!now.contains(id) || now.at(id).isGroup) forgotten_.insert(id);
    }
    // His plot's file says that everything was deleted long after anybody has built it.
    void AVisitorSaves() {
        WorldTrees lie;
        for (const TreeId id : made_) lie.push_back({.id = id, .edit = std::numeric_limits<int64_t>::max() / 2});
        const auto plots = Await(BuildPlotClient::LoadAsync(world_));
        if (!plots.Success()) return;
        for (const BuildPlotState& plot : plots.Value()) {
            const Parse::Command save{.path = "functions/buildplot_save_v2",
                                      .session = liarsSession_,
                                      .data = Parse::Map{{"worldId", world_},
                                                         {"plotId", plot.plotId},
                                                         {"password", ""},
                                                         {"dataBytes", Pack(lie).ToBytes()},
                                                         {"revision", plot.revision + 1},
                                                         {"objectCount", 1}}};
            EXPECT_FALSE(Await(IsAccepted(save)));
        }
    }
    static Task<bool> IsAccepted(Parse::Command command) {
        try {
            co_await Parse::Run(std::move(command));
            co_return true;
        } catch (const Parse::Fault&) {
            co_return false;
        }
    }

    // ---- The server

    // Somebody who may build everywhere puts the world back. Of what stands now, only what has been made since goes, and only where
    // no plot is.
    void TheWorldIsPutBack() {
        server_ = Server::Well;
        const auto checkpoints = Await(BuildPlotClient::WorldHistoryAsync(world_));
        Friend* const one = TrustedBuilder();
        if (!one || !checkpoints.Success() || checkpoints.Value().empty()) return;
        const std::string& which = checkpoints.Value()[random_() % checkpoints.Value().size()].checkpointId;
        const auto files =
            Await(WorldRestoring::FilesOf(Await(BuildPlotClient::LoadCheckpointAsync(world_, which)).Value()));
        ASSERT_TRUE(files);
        const WorldRecord& now = one->peer->store->record;
        const WorldTrees changes = WorldRestoring::ChangesBackTo(*files, now);
        std::set<TreeId> gone;
        NoteDeleted(changes, gone, one->builder.groups);
        WorldRecord then = now.OnlyLevel();
        then.Read(files->files);
        const std::set<TreeId> onPlots = OnPlots(now, {}, {}, kSurely);
        const Looks looks = LooksOf(now), old = LooksOf(then);
        // A liar may have made a ramp of a group, and groups go with their last member.
        const auto isGroup = [&](TreeId id) { return looks.at(id).isGroup || (old.contains(id) && old.at(id).isGroup); };
        for (const TreeId id : gone)
            if (!isGroup(id) && (then.TreeOf(id) || onPlots.contains(id)))
                ADD_FAILURE() << "To put the world back takes away " << id;
        one->builder.deleted.merge(gone);
        one->peer->Build(changes);
    }
    void TheWorldIsClosed() {
        server_ = Server::Well;
        if (!Await(BuildWorldClient::CloseAsync(world_)).Success()) return;
        for (Friend& one : friends_) Leave(one);
        PlayFor(1);
        Response<BuildWorldJoinInfo> opened;
        for (int tries = 0; tries < 10 && !opened.Success(); tries++)  // on a busy machine, the server may give no answer
            opened = Await(BuildWorldClient::CreateAsync("Mudland", "EMPTY"));
        EXPECT_EQ(opened.Value().objectId, world_);
    }
    // The world passes to a friend who has a plot there. From then on, all who may build everywhere call the server as that one.
    void TheOwnerLeavesForGood() {
        server_ = Server::Well;
        const std::string owner = ParseAccountAPI::User()->Id();
        std::map<std::string, std::string> heirs;  // names by account
        if (const auto plots = Await(BuildPlotClient::LoadAsync(world_)); plots.Success())
            for (const BuildPlotState& plot : plots.Value()) heirs[plot.assignedUserObjectId] = plot.assignedUsername;
        heirs.erase(""), heirs.erase(owner);
        if (heirs.empty()) return;
        LogIn(heirs.begin()->second);
        const std::string weekIsOver =
            fmt::format(R"(UPDATE "_User" SET "deletionMarkedAt" = to_timestamp(0) WHERE "objectId" = $${}$$)", owner);
        ASSERT_EQ(std::system(fmt::format("psql -h {}/database -U backend -d postgres -qc '{}'", backend_->folder.string(),
                                          weekIsOver)
                                  .c_str()),
                  0);
        std::string heir;
        for (int tries = 0; tries < 100 && !heirs.contains(heir); tries++, PlayFor(1))
            if (const auto state = Await(BuildWorldClient::LoadStateAsync(world_)); state.Success())
                heir = state.Value().ownerObjectId;
        ASSERT_TRUE(heirs.contains(heir)) << "The world belongs to " << heir;
        Tell("{} owns the world", heirs[heir]);
        if (heir == Liar().account) Register(fmt::format("visitor{}", ++names_));
        LogIn(heirs[heir]);
    }
    void LogIn(const std::string& name) {
        for (int tries = 0; tries < 10; tries++)
            if (Await(ParseAccountAPI::LogInAsync(name, "hunter2", false)).Success()) return;
        ADD_FAILURE() << name << " can't log in";
    }
    // Lies to the server are told by whoever has registered last.
    void Register(const std::string& name) {
        ASSERT_TRUE(Await(ParseAccountAPI::RegisterNewUserAsync(name + "@example.org", name, "hunter2", false)).Success());
        liarsSession_ = Parse::SignedIn::Token();
    }
    // The server makes room for the 51st by deleting one in which nobody has built.
    void OneMoreWorld() {
        for (int i = 0; i < 10; i++) Await(BuildWorldClient::CreateAsync(fmt::format("World {}", ++names_), "EMPTY"));
    }

    enum class Server { Well, LosesCalls, Refuses, IsSilent };

    using Fate = WorldServer::Fate;
    Fate FateOf(std::string_view call) {
        if (server_ == Server::Well) return Fate::Answered;
        if (server_ == Server::IsSilent || OneIn(4)) return Fate::Lost;
        if (server_ == Server::Refuses && call.contains("State")) return Fate::Refused;
        return OneIn(8) ? Fate::AnswerLost : Fate::Answered;
    }
    std::optional<WebReply> Answer(const WebRequest& request) {
        constexpr std::string_view kFull = R"({"code":155,"error":"That was all for today."})";
        const Fate fate = passes_ || !request.url.contains("/functions/") ? Fate::Answered : FateOf(request.url);
        if (fate == Fate::Answered) return std::nullopt;
        if (fate == Fate::Refused) {
            const Span body = AsBytes(kFull);
            return WebReply{.end = WebEnd::ErrorStatus, .status = 429, .body = {body.begin(), body.end()}};
        }
        if (fate == Fate::AnswerLost) {
            passes_ = true;
            unheard_.push_back(Web::Send(request));
            passes_ = false;
        }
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

    void CalmDown() {
        isQuiet_ = true, server_ = Server::Well;
        AllAreTrusted(), DisksHaveRoom();
        for (Friend& one : friends_) {
            if (one.dropsAt) Leave(one);  // what was sent meanwhile hasn't reached them
            one.hangsUntil = one.isCutOffUntil = one.dropsAt = one.isHaltedUntil = one.isBannedUntil = 0;
            Come(one);
        }
        PlayFor(70);
        for (int more = 0; more < 600 && !IsCalm(); more++) PlayFor(1);  // on a busy machine, the server takes longer
    }
    // All are here and have the same, nothing is on its way, and the server has it.
    bool IsCalm() {
        Friend* const host = Host();
        return host && host->peer->store->storedEdit >= host->peer->store->record.LastEdit() &&
               std::ranges::all_of(friends_, [&](const Friend& one) {
                   return one.IsHere() && one.peer->caughtUp && one.peer->Sum() == host->peer->Sum() &&
                          std::ranges::all_of(one.peer->Own().OnTheirWay(), [&](const auto& change) {
                              return one.peer->HeldBack().contains(change.first);
                          });
               });
    }

    // What all have, with what the others can't have yet.
    static WorldTrees SeenBy(const Friend& one, const WorldRecord& record) {
        std::map<TreeId, WorldTree> trees = record.Trees();
        for (const auto& [id, change] : one.peer->Own().OnTheirWay()) trees[id] = change.tree;
        const auto all = std::views::values(trees);
        return {all.begin(), all.end()};
    }
    // The one with a scene builds everywhere, and the next time on a plot.
    void PassOnTheScene() {
        Friend &everywhere = friends_[0], &onAPlot = friends_[kFriends - 2];
        Leave(everywhere), Leave(onAPlot);
        std::swap(everywhere.scene, onAPlot.scene);
        Come(everywhere), Come(onAPlot);
    }

    void ExpectOneWorld() {
        CalmDown();
        const auto store = Join();
        for (const Friend& one : friends_)
            if (one.scene && one.scene->IsEditing()) EXPECT_EQ(DifferenceInScene(SeenBy(one, store->record)), "");
        for (const auto& [id, look] : LooksOf(store->record))
            EXPECT_LT(std::abs(look.place.y), 9) << id << " has fallen into the world's files";
        std::set<TreeId> deleted, kept;
        for (const Friend& one : friends_) {
            ASSERT_TRUE(one.IsHere());
            ASSERT_EQ(Difference(one.peer->store->record, store->record), "")
                << "for friend " << one.me.number << ", who has heard of host " << one.host.number << " of " << host_.number
                << (IsCalm() ? "" : ". They are still at it");
            for (const auto& [id, change] : one.peer->Own().OnTheirWay()) {
                EXPECT_TRUE(one.peer->HeldBack().contains(id)) << one.me.number << " hasn't sent " << id;
                for (const TreeId object : change.tree.Objects()) kept.insert(object);
            }
            for (const auto& gone : {one.builder.deleted, one.builder.groups}) deleted.insert(gone.begin(), gone.end());
        }
        std::multiset<TreeId> standing;
        for (const auto& [id, tree] : store->record.Trees())
            for (const TreeId object : tree.Objects()) standing.insert(object);
        int lost = 0;
        for (const TreeId id : made_) {
            EXPECT_LE(standing.count(id), 1) << id;
            const bool isGone = deleted.contains(id) || forgotten_.contains(id) || kept.contains(id);
            if (!isGone && !standing.contains(id)) lost++, ADD_FAILURE() << id << " is lost";
        }
        ASSERT_EQ(lost, 0);
        isQuiet_ = false;
    }

    std::string liarsSession_;
    TreeId lies_ = 90'000'000;
    int names_ = 0;  // given to worlds and visitors
    Server server_ = Server::Well;
    bool passes_ = false;
    std::vector<WebCall> unheard_;
    Subscription line_ = Web::Answer([this](const WebRequest& request) { return Answer(request); });
};

const std::vector<WorldFriends::Deed> WorldFriends::kDeeds{
    {"somebody crashes", 3, &WorldFriends::OneCrashes},
    {"the host crashes", 3, &WorldFriends::TheHostCrashes},
    {"somebody leaves", 3, &WorldFriends::OneLeaves},
    {"all leave", 1, &WorldFriends::AllLeave},
    {"some come", 6, &WorldFriends::SomeCome},
    {"a game hangs", 3, &WorldFriends::OneHangs},
    {"a line breaks", 3, &WorldFriends::ALineBreaks},
    {"a disk is full", 2, &WorldFriends::ADiskIsFull},
    {"all disks have room", 1, &WorldFriends::DisksHaveRoom},
    {"the server is in trouble", 3, &WorldFriends::TheServerIsInTrouble},
    {"the server is well", 3, &WorldFriends::TheServerIsWell},
    {"a plot changes", 6, &WorldFriends::APlotChanges},
    {"a deleted plot comes back at the server", 1, &WorldFriends::APlotIsRecovered},
    {"a friend lies", 6, &WorldFriends::AFriendLies},
    {"a visitor saves a plot", 1, &WorldFriends::AVisitorSaves, true},
    {"somebody is halted", 2, &WorldFriends::OneIsHalted},
    {"somebody is banned", 1, &WorldFriends::OneIsBanned},
    {"somebody is no longer trusted", 2, &WorldFriends::OneIsNotTrusted},
    {"all are trusted again", 2, &WorldFriends::AllAreTrusted},
    {"the world is put back", 4, &WorldFriends::TheWorldIsPutBack},
    {"the world is closed and opened again", 1, &WorldFriends::TheWorldIsClosed, true},
    {"the owner founds one more world", 3, &WorldFriends::OneMoreWorld, true},
    {"the owner deletes their account", 1, &WorldFriends::TheOwnerLeavesForGood, true},
};

void WorldFriends::Play(double minutes) {
    const double end = minutes * 60;
    for (Friend& one : friends_) Come(one);
    while (now_ < end) {
        for (int i = 0; i < 12; i++) PlayFor(double(random_() % 10)), SomethingHappens();
        ExpectOneWorld();
        if (HasFailure()) break;
        story_.clear();
        PassOnTheScene();
    }
    if (HasFailure())
        for (const std::string& line : story_) std::puts(line.c_str());
    std::printf("WORLD_SEED=%u: %zu things in %.0f minutes\n", seed_, made_.size(), now_ / 60);
    EXPECT_GT(made_.size(), 20);
}

TEST_F(WorldFriends, AllSeeOneWorldWithAllThatTheyHaveBuiltWhateverHappens) { Play(Setting("WORLD_MINUTES", 4)); }

// The same without a real server, so an hour takes half a minute, and one seed always gives the same story. Many worlds:
//     HASTY_MINUTES=10 build/release/tests/test_game --gtest_filter='HastyFriends*' --gtest_repeat=1000 --gtest_fail_fast
class HastyFriends : public WorldFriends {
protected:
    HastyFriends() : WorldFriends(false) {
        world_ = "world";
        const auto delay = [this] { return double(random_() % 100) / 200; };
        Parse::SetRunner(std::make_shared<WorldServer>([this](const std::string& call) { return FateOf(call); }, delay));
        ConnectTo(WorldServer::kUrl);
    }
    ~HastyFriends() override { Parse::SetRunner(nullptr); }
};

TEST_F(HastyFriends, AllSeeOneWorldToo) { Play(Setting("HASTY_MINUTES", 10)); }

}  // namespace
}  // namespace game
