#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <random>

#include "engine/net/web.h"
#include "engine/types/codec.h"
#include "game/editor/scopes/plot_data.h"
#include "game/multiplayer/worlds/host_store.h"
#include "game/online/backend/registration.h"
#include "game/online/worlds/build_world_client.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

std::shared_ptr<SavedEntityCollection> Things(TreeId id, const std::string& name, Vec3 position, int children = 0) {
    auto objects = std::make_shared<SavedEntityCollection>();
    for (int i = 0; i <= children; i++) {
        objects->runtimeIdentifiers.push_back(ObjectId(id + i * 1'000'000'000LL));
        SavedEntity& entity = objects->entities.emplace_back();
        entity.parentIndex = i ? 0 : -1;
        entity.data = std::make_shared<PropEntityRestorationData>();
        auto& data = const_cast<EntityRestoreData&>(*entity.data);
        data.objectName = name;
        data.localPosition = i ? Vec3{0, 1, 0} : position;
    }
    return objects;
}

std::shared_ptr<SavedEntityCollection> Plot(TreeId number, const std::string& id, Vec3 position, std::string user = {},
                                            int most = 200) {
    auto objects = Things(number, "Build Plot", position);
    objects->entities[0].propertyMaps[std::string(PlotData::kDataGuid)] = {
        {"plotId", Value(id)},      {"plotWidth", Value(40.f)},      {"plotHeight", Value(20.f)},
        {"plotDepth", Value(40.f)}, {"assignedUserId", Value(user)}, {"maxObjects", Value(most)}};
    return objects;
}

void Build(WorldRecord& record, TreeId id, std::shared_ptr<SavedEntityCollection> objects) {
    record.Apply({id, record.NextEdit(), std::move(objects)});
}

constexpr auto kNone = WorldRecord::Refusal::None, kElsewhere = WorldRecord::Refusal::Elsewhere,
               kNoRoom = WorldRecord::Refusal::NoRoom;

TEST(WorldRecord, AThingLiesInOnePlotOnlyWithAllThatHangsOnIt) {
    WorldRecord record;
    Build(record, 1, Plot(1, "b", {0, 0, 0}));
    Build(record, 2, Plot(2, "a", {40, 0, 0}, {}, 3));
    Build(record, 3, Things(3, "on the border", {20, 0, 0}, 1));
    Build(record, 4, Things(4, "more than fits", {21, 0, 0}, 1));
    Build(record, 5, Things(5, "outside", {0, 0, 80}));
    EXPECT_EQ(record.ScopeOf(3), "a");
    EXPECT_EQ(record.ScopeOf(4), "");
    EXPECT_EQ(record.ScopeOf(5), "");
    EXPECT_EQ(record.ScopeOf(1), "");
    Build(record, 2, nullptr);
    EXPECT_EQ(record.ScopeOf(3), "b") << "what stood on a plot outlasts it";
}

TEST(WorldRecord, APlayerBuildsOnHisPlotAlone) {
    WorldRecord record;
    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    const auto may = [&](const char* user, TreeId id, std::shared_ptr<SavedEntityCollection> objects) {
        return record.Refuses(user, {.id = id, .objects = std::move(objects)}, nowhere) == kNone;
    };
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben", 3));
    Build(record, 2, Things(2, "somebody's", {100, 0, 0}));
    Build(record, 3, Things(3, "ben's", {1, 0, 0}));
    EXPECT_TRUE(may("ben", 9, Things(9, "new", {20, 9, -20}, 1)));
    EXPECT_FALSE(may("ben", 9, Things(9, "too many", {0, 0, 0}, 2)));
    EXPECT_FALSE(may("ben", 9, Things(9, "outside", {20.1f, 0, 0})));
    EXPECT_FALSE(may("ben", 9, Plot(9, "mine", {0, 0, 0}, "ben")));
    EXPECT_FALSE(may("ben", 2, Things(2, "taken", {0, 0, 0})));
    EXPECT_FALSE(may("ben", 1, nullptr));
    EXPECT_TRUE(may("ben", 3, nullptr));
    EXPECT_FALSE(may("carl", 3, nullptr));
    EXPECT_FALSE(may("", 3, nullptr));

    const WorldTree second{.id = 9, .objects = Things(9, "second", {2, 0, 0})},
        third{.id = 10, .objects = Things(10, "third", {3, 0, 0})}, fourth{.id = 11, .objects = Things(11, "fourth", {})};
    EXPECT_EQ(record.Refuses("ben", third, nowhere, {second}), kNone);
    EXPECT_EQ(record.Refuses("ben", fourth, nowhere, {second, third}), kNoRoom) << "what comes at once counts together";
    EXPECT_EQ(record.Refuses("ben", fourth, nowhere, {{.id = 3}, second, third}), kNone);
}

TEST(WorldRecord, WhoeverIsOverALoweredLimitCanClearUp) {
    WorldRecord record;
    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben"));
    for (TreeId id = 2; id < 8; id++) Build(record, id, Things(id, "ramp", {float(id), 0, 0}));
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben", 3));
    for (TreeId id = 2; id < 8; id++) {
        EXPECT_EQ(record.Refuses("ben", {.id = id}, nowhere), kNone);
        EXPECT_EQ(record.Refuses("ben", {.id = id, .objects = Things(id, "ramp", {0, 0, 9})}, nowhere), kNone);
        EXPECT_EQ(record.Refuses("carl", {.id = id}, nowhere), kElsewhere);
    }
    EXPECT_EQ(record.Refuses("ben", {.id = 9, .objects = Things(9, "one more", {})}, nowhere), kNoRoom);
}

TEST(WorldRecord, WhatIsChangedOfTheLevelLastsAndTheRestIsInNoFile) {
    const auto open = [](const WorldRecord::Files& files) {
        WorldRecord record;
        record.Begin({{.id = 1, .objects = Things(1, "table", {0, 0, 0})},
                      {.id = 2, .objects = Things(2, "ramp", {50, 0, 0})},
                      {.id = 3, .objects = Things(3, "tower", {90, 0, 0})}});
        record.Read(files);
        return record;
    };
    WorldRecord record = open({});
    EXPECT_TRUE(record.Unsaved().empty());
    record.Commit({{.id = 1, .took = {1}},
                   {.id = 2, .objects = Things(2, "ramp", {60, 0, 0})},
                   {.id = 9, .objects = Plot(9, "a", {0, 0, 0}, "ben"), .brought = {9}}});

    WorldRecord next = open({{"", record.ToStore("")}});
    EXPECT_FALSE(next.Find(1)->objects);
    EXPECT_EQ(next.Find(2)->Position(), Vec3(60, 0, 0));
    EXPECT_TRUE(next.IsAsInLevel(*next.Find(3)));
    EXPECT_EQ(next.ToStore("").size(), 3u) << "or what was deleted would be back the day after";

    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    EXPECT_EQ(next.Refuses("ben", {.id = 3}, nowhere), kElsewhere);
}

TEST(WorldRecord, WhoeverMovesAThingLeavesItDeletedOrGrouped) {
    WorldRecord record;
    record.Commit({{.id = 1, .objects = Things(1, "ramp", {}), .brought = {1}}});
    const WorldTree moved{.id = 1, .objects = Things(1, "ramp", {9, 0, 0})};
    record.Commit({{.id = 1, .took = {1}}});
    EXPECT_TRUE(record.Commit({moved}).empty());
    EXPECT_FALSE(record.Find(1)->objects);
    WorldTree broughtBack = moved;
    broughtBack.brought = {1};
    record.Commit({broughtBack});
    EXPECT_TRUE(record.Find(1)->objects);
}

TEST(WorldRecord, WhatGoesIntoAGroupOfAnotherFileIsInOneOfThemWhateverSaveIsTheLast) {
    WorldRecord record;
    record.Commit({{.id = 1, .objects = Plot(1, "a", {0, 0, 0}), .brought = {1}},
                   {.id = 2, .objects = Things(2, "ramp", {90, 0, 0}), .brought = {2}}});
    const WorldTrees frame = record.ToStore("");
    record.NoteStored("", frame);
    auto group = Things(3, "group", {0, 0, 0}, 1);
    group->runtimeIdentifiers[1] = 2;
    record.Commit({{.id = 3, .objects = group, .brought = {2, 3}}, {.id = 2, .took = {2}}});
    const auto countRamps = [](const WorldRecord::Files& files) {
        WorldRecord next;
        next.Read(files);
        int ramps = 0;
        for (const auto& [id, tree] : next.Trees()) ramps += int(std::ranges::count(tree.Objects(), 2));
        return ramps;
    };
    EXPECT_EQ(countRamps({{"", record.ToStore("")}}), 1) << "only the frame was saved";
    EXPECT_EQ(countRamps({{"", frame}, {"a", record.ToStore("a")}}), 1) << "only the plot was saved";
    record.NoteStored("a", record.ToStore("a"));
    EXPECT_EQ(countRamps({{"", record.ToStore("")}, {"a", record.ToStore("a")}}), 1);
}

// Builders who make random changes, and know only an older state: they move things, group them, ungroup them and delete
// them.
class Builder {
public:
    Builder(int number, std::mt19937& random) : random_(random), next_(number * 1'000'000) {}

    void Look(const WorldRecord& record) {
        parent_.clear();
        for (const auto& [id, tree] : record.Trees()) {
            const std::vector<TreeId> objects = tree.Objects();
            for (std::size_t i = 0; i < objects.size(); i++) {
                const int parent = tree.objects->entities[i].parentIndex;
                parent_[objects[i]] = parent < 0 ? 0 : objects[parent];
            }
        }
        seen_ = Trees();
    }
    void Change() {
        const TreeId one = Any(), other = Any();
        switch (random_() % 6) {
            case 0: parent_[++next_] = 0; break;
            case 1:  // creates a group
                if (one && one != other) parent_[++next_] = 0, parent_[one] = parent_[other] = next_;
                break;
            case 2:
                if (one && other && !IsUnder(other, one)) parent_[one] = other;
                break;
            case 3:
                if (one) parent_[one] = 0;
                break;
            case 4:
                if (one && random_() % 3 == 0) Delete(one);
                break;
            default: moved_.insert(Top(one));
        }
    }
    WorldTrees Push() {
        WorldTrees changes;
        auto now = Trees();
        for (const auto& [id, members] : now) {
            const auto before = seen_.contains(id) ? seen_.at(id) : std::vector<TreeId>();
            if (before == members && !moved_.contains(id)) continue;
            WorldTree& change = changes.emplace_back(WorldTree{.id = id, .objects = Make(members)});
            change.brought = Less(members, before), change.took = Less(before, members);
        }
        for (const auto& [id, members] : seen_)
            if (!now.contains(id)) changes.push_back({.id = id, .took = Less(members, {})});
        seen_ = std::move(now), moved_.clear();
        return changes;
    }
    std::set<TreeId> deleted;

private:
    TreeId Any() { return parent_.empty() ? 0 : std::next(parent_.begin(), random_() % parent_.size())->first; }
    bool IsUnder(TreeId id, TreeId top) const {
        while (id && id != top) id = parent_.at(id);
        return id == top;
    }
    TreeId Top(TreeId id) const {
        while (id && parent_.at(id)) id = parent_.at(id);
        return id;
    }
    void Delete(TreeId top) {
        std::vector<TreeId> gone;
        for (const auto& [id, parent] : parent_)
            if (IsUnder(id, top)) gone.push_back(id);
        for (const TreeId id : gone) parent_.erase(id), deleted.insert(id);
    }
    std::map<TreeId, std::vector<TreeId>> Trees() const {
        std::map<TreeId, std::vector<TreeId>> trees;
        for (const auto& [id, parent] : parent_)
            if (!parent) AddTo(trees[id], id);
        return trees;
    }
    void AddTo(std::vector<TreeId>& tree, TreeId id) const {
        tree.push_back(id);
        for (const auto& [child, parent] : parent_)
            if (parent == id) AddTo(tree, child);
    }
    std::shared_ptr<SavedEntityCollection> Make(const std::vector<TreeId>& members) const {
        auto objects = Things(members[0], "thing", {float(random_() % 100), 0, 0}, int(members.size()) - 1);
        for (std::size_t i = 0; i < members.size(); i++) {
            objects->runtimeIdentifiers[i] = ObjectId(members[i]);
            objects->entities[i].parentIndex =
                i ? int(std::ranges::find(members, parent_.at(members[i])) - members.begin()) : -1;
        }
        return objects;
    }
    static std::set<TreeId> Less(const std::vector<TreeId>& all, const std::vector<TreeId>& some) {
        std::set<TreeId> left(all.begin(), all.end());
        for (const TreeId id : some) left.erase(id);
        return left;
    }

    std::mt19937& random_;
    TreeId next_;
    std::map<TreeId, TreeId> parent_;
    std::map<TreeId, std::vector<TreeId>> seen_;
    std::set<TreeId> moved_;
};

class WorldFile : public OnlineTest {};

TEST_F(WorldFile, WhateverSeveralGroupAtOnceStandsOnceAlsoWhenSomeIsRefused) {
    std::mt19937 random(5);
    WorldRecord record;
    std::deque<Builder> builders;
    for (int i = 1; i <= 3; i++) builders.emplace_back(i, random);
    std::set<TreeId> everBuilt;
    for (int round = 0; round < 60; round++) {
        for (Builder& builder : builders) builder.Look(record);
        for (int push = 0; push < 6; push++) {
            Builder& builder = builders[random() % 3];
            for (int i = 0; i < 4; i++) builder.Change();
            WorldTrees changes = Unpack(SceneEditData::FromBytes(Pack(WithoutMoves(builder.Push())).ToBytes()));
            std::ranges::shuffle(changes, random);
            for (const WorldTree& change : changes) {
                if (random() % 8 == 0) continue;  // the change is refused
                everBuilt.insert(change.brought.begin(), change.brought.end());
                record.Commit({change});
            }
        }
        std::multiset<TreeId> standing;
        for (const auto& [id, tree] : record.Trees())
            for (const TreeId object : tree.Objects()) standing.insert(object);
        for (const TreeId id : everBuilt) {
            ASSERT_LE(standing.count(id), 1) << "round " << round;
            const bool isDeleted =
                std::ranges::any_of(builders, [&](const Builder& one) { return one.deleted.contains(id); });
            ASSERT_TRUE(standing.contains(id) || isDeleted) << "object " << id << " is lost in round " << round;
        }
    }
    EXPECT_GT(everBuilt.size(), 200);
}

TEST_F(WorldFile, WhatIsNoWorldIsRefused) {
    SceneEditData level = Pack({{.id = 1, .edit = 2, .objects = Things(1, "a", {}, 1)}});
    EXPECT_EQ(Unpack(SceneEditData::FromBytes(level.ToBytes())).size(), 1);
    SceneEditData unnumbered = level, unborn = level;
    unnumbered.sceneEntityData.entities[0].propertyMaps.clear();
    unborn.sceneEntityData.entities[1].parentIndex = 7;
    EXPECT_THROW(Unpack(unnumbered), FormatError);
    EXPECT_THROW(Unpack(unborn), FormatError);
}

class WorldStore : public OnlineTest {
protected:
    void SetUp() override {
        frameSleep_ = std::chrono::milliseconds(2);
        ConnectTo(backend_.server.url, backend_.server.id, backend_.server.key);
        ASSERT_TRUE(Await(ParseAccountAPI::RegisterNewUserAsync("anna@example.org", "Anna", "hunter2", false)).Success());
        world_ = Await(BuildWorldClient::CreateAsync("Mudland", "EMPTY")).Value().objectId;
        ASSERT_FALSE(world_.empty());
    }

    using World = std::map<TreeId, std::string>;  // everything in the world, as bytes
    static World Seen(const WorldRecord& record) {
        World seen;
        for (const auto& [id, tree] : record.Trees())
            if (tree.objects) seen[id] = std::string(AsText(ToBinary(*tree.objects)));
        return seen;
    }
    std::shared_ptr<BuildHostStore> Join() {
        auto store = std::make_shared<BuildHostStore>(world_);
        while (Await(store->Load()) != BuildHostStore::Outcome::Loaded) {
        }
        return store;
    }

    Parse::BackendProcess backend_;
    std::string world_;
};

// One in four requests to the backend is lost, and one in eight answers.
TEST_F(WorldStore, NothingIsLostOrDoubledWhateverFails) {
    std::mt19937 random(7);
    const auto one = [&](int in) { return random() % in == 0; };
    bool isBad = true, passes = false;
    std::vector<WebCall> unheard;
    const Subscription line = Web::Answer([&](const WebRequest& request) -> std::optional<WebReply> {
        if (!isBad || passes || !request.url.contains("/functions/")) return std::nullopt;
        if (one(4)) return WebReply{.end = WebEnd::NoAnswer, .status = 0};
        if (!one(8)) return std::nullopt;
        passes = true;
        unheard.push_back(Web::Send(request));
        passes = false;
        return WebReply{.end = WebEnd::NoAnswer, .status = 0};
    });

    auto host = Join();
    TreeId next = 1;
    for (int turn = 0; turn < 12; turn++) {
        std::optional<Task<bool>> saving;
        for (int edit = 0; edit < 250; edit++) {
            const TreeId id = next > 1 && !one(3) ? TreeId(random() % next) + 1 : next++;
            const Vec3 place{float(random() % 100), 0, float(random() % 100)};
            if (one(4)) Build(host->record, id, nullptr);
            else if (id % 25 == 0) Build(host->record, id, Plot(id, "plot" + std::to_string(id), place));
            else Build(host->record, id, Things(id, std::to_string(random()), place, int(random() % 3)));
            host->Changed();
            if (edit == 200) saving = host->Save();
            if (one(50)) Frame();
        }
        if (!one(5)) {
            Await(*std::move(saving));
            continue;
        }
        // The host leaves while a save is running. Another player, who knows the whole state, continues.
        auto heir = Join();
        for (const auto& [id, tree] : host->record.Trees()) heir->record.Apply(tree);
        if (one(2)) std::move(*saving).Forget();
        host = heir;
    }
    isBad = false;
    while (!Await(host->Save())) {
    }
    const World expected = Seen(host->record);
    EXPECT_GT(expected.size(), 200);
    EXPECT_EQ(Seen(Join()->record), expected);
}

}  // namespace
}  // namespace game
