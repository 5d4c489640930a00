#include <gtest/gtest.h>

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

std::shared_ptr<SavedEntityCollection> Things(const std::string& name, Vec3 position, int children = 0) {
    auto objects = std::make_shared<SavedEntityCollection>();
    for (int i = 0; i <= children; i++) {
        SavedEntity& entity = objects->entities.emplace_back();
        entity.parentIndex = i ? 0 : -1;
        entity.data = std::make_shared<PropEntityRestorationData>();
        auto& data = const_cast<EntityRestoreData&>(*entity.data);
        data.objectName = name;
        data.localPosition = i ? Vec3{0, 1, 0} : position;
    }
    return objects;
}

std::shared_ptr<SavedEntityCollection> Plot(const std::string& id, Vec3 position, std::string user = {}, int most = 200) {
    auto objects = Things("Build Plot", position);
    objects->entities[0].propertyMaps[std::string(PlotData::kDataGuid)] = {
        {"plotId", Value(id)},      {"plotWidth", Value(40.f)},      {"plotHeight", Value(20.f)},
        {"plotDepth", Value(40.f)}, {"assignedUserId", Value(user)}, {"maxObjects", Value(most)}};
    return objects;
}

void Build(WorldRecord& record, TreeId id, std::shared_ptr<SavedEntityCollection> objects) {
    record.Apply({id, record.NextEdit(), std::move(objects)});
}

TEST(WorldRecord, AThingLiesInOnePlotOnlyWithAllThatHangsOnIt) {
    WorldRecord record;
    Build(record, 1, Plot("b", {0, 0, 0}));
    Build(record, 2, Plot("a", {40, 0, 0}, {}, 3));
    Build(record, 3, Things("on the border", {20, 0, 0}, 1));
    Build(record, 4, Things("more than fits", {21, 0, 0}, 1));
    Build(record, 5, Things("outside", {0, 0, 80}));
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
        return record.MayChange(user, {.id = id, .objects = std::move(objects)}, nowhere);
    };
    Build(record, 1, Plot("a", {0, 0, 0}, "ben", 3));
    Build(record, 2, Things("somebody's", {100, 0, 0}));
    Build(record, 3, Things("ben's", {1, 0, 0}));
    EXPECT_TRUE(may("ben", 9, Things("new", {20, 9, -20}, 1)));
    EXPECT_FALSE(may("ben", 9, Things("too many", {0, 0, 0}, 2)));
    EXPECT_FALSE(may("ben", 9, Things("outside", {20.1f, 0, 0})));
    EXPECT_FALSE(may("ben", 9, Plot("mine", {0, 0, 0}, "ben")));
    EXPECT_FALSE(may("ben", 2, Things("taken", {0, 0, 0})));
    EXPECT_FALSE(may("ben", 1, nullptr));
    EXPECT_TRUE(may("ben", 3, nullptr));
    EXPECT_FALSE(may("carl", 3, nullptr));
    EXPECT_FALSE(may("", 3, nullptr));
}

TEST(WorldRecord, NothingComesBackToWhomItsDeletionIsNews) {
    WorldRecord record;
    Build(record, 1, Things("ramp", {}));
    const int64_t before = record.Find(1)->edit;
    const WorldTree moved{.id = 1, .edit = before, .objects = Things("ramp", {9, 0, 0})};
    EXPECT_FALSE(record.ComesTooLate(moved));
    Build(record, 1, nullptr);
    EXPECT_TRUE(record.ComesTooLate(moved));
    EXPECT_FALSE(record.ComesTooLate({.id = 1, .edit = record.Find(1)->edit, .objects = moved.objects}));
}

class WorldFile : public OnlineTest {};

TEST_F(WorldFile, WhatIsNoWorldIsRefused) {
    SceneEditData level = Pack({{.id = 1, .edit = 2, .objects = Things("a", {}, 1)}});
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

    using World = std::map<TreeId, std::string>;  // what stands there, as bytes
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

// One in four calls to the backend gets lost on its way there, and one in eight on its way back.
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
            else if (id % 25 == 0) Build(host->record, id, Plot("plot" + std::to_string(id), place));
            else Build(host->record, id, Things(std::to_string(random()), place, int(random() % 3)));
            host->Changed();
            if (edit == 200) saving = host->Save();
            if (one(50)) Frame();
        }
        if (!one(5)) {
            Await(*std::move(saving));
            continue;
        }
        // The host leaves in the middle of a save. Another player, who has seen all of it, goes on.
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
