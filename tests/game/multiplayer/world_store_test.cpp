#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <random>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/threads.h"
#include "engine/net/web.h"
#include "engine/types/codec.h"
#include "game/editor/entity_data/pose_data.h"
#include "game/editor/scopes/earlier_state.h"
#include "game/editor/scopes/plot_data.h"
#include "game/editor/scopes/typed_pose.h"
#include "game/multiplayer/worlds/host_store.h"
#include "game/multiplayer/worlds/own_changes.h"
#include "game/multiplayer/worlds/stored_files.h"
#include "game/multiplayer/worlds/world_peer.h"
#include "game/online/backend/registration.h"
#include "game/online/worlds/build_plot_client.h"
#include "game/online/worlds/build_world_client.h"
#include "tests/engine/core/logged.h"
#include "tests/game/multiplayer/random_builder.h"
#include "tests/game/multiplayer/world_test.h"

using namespace engine;

namespace game {
namespace {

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
    const auto in = [&](const char* scope) {
        std::set<TreeId> ids;
        for (const WorldTree& tree : record.ToStore(scope))
            if (tree.objects) ids.insert(tree.id);
        return ids;
    };
    EXPECT_EQ(in("a"), std::set<TreeId>{3});
    EXPECT_EQ(in(""), (std::set<TreeId>{1, 2, 4, 5}));
    Build(record, 2, nullptr);
    EXPECT_EQ(in("b"), std::set<TreeId>{3}) << "what stood on a plot outlasts it";
}

TEST(WorldRecord, APlayerBuildsOnHisPlotAlone) {
    WorldRecord record;
    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    const auto may = [&](const char* user, TreeId id, std::shared_ptr<SavedEntityCollection> objects) {
        WorldTree change{.id = id, .objects = std::move(objects)};
        if (!change.objects) change.took = {id};
        return record.Refuses(user, change, nowhere) == kNone;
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
    EXPECT_EQ(record.Refuses("ben", fourth, nowhere, {{.id = 3, .took = {3}}, second, third}), kNone);
}

TEST(WorldRecord, WhoeverIsOverALoweredLimitCanClearUp) {
    WorldRecord record;
    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben"));
    for (TreeId id = 2; id < 8; id++) Build(record, id, Things(id, "ramp", {float(id), 0, 0}));
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben", 3));
    for (TreeId id = 2; id < 8; id++) {
        EXPECT_EQ(record.Refuses("ben", {.id = id, .took = {id}}, nowhere), kNone);
        EXPECT_EQ(record.Refuses("ben", {.id = id, .objects = Things(id, "ramp", {0, 0, 9})}, nowhere), kNone);
        EXPECT_EQ(record.Refuses("carl", {.id = id, .took = {id}}, nowhere), kElsewhere);
    }
    EXPECT_EQ(record.Refuses("ben", {.id = 9, .objects = Things(9, "one more", {})}, nowhere), kNoRoom);
}

TEST(WorldRecord, WhatWouldStandCountsNotWhatWasSent) {
    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    WorldRecord record;
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben"));
    // Anna has hung a ramp on Ben's drum that lies outside of his plot.
    auto group = Things(2, "drum", {15, 0, 0}, 1);
    Place(group->entities[1], Mat4::Pose({50, 0, 0}, {}));
    Build(record, 2, group);
    const auto refuses = [&](WorldTree change) { return record.Refuses("ben", change, nowhere); };

    auto renamed = std::make_shared<SavedEntityCollection>(*group);
    renamed->entities[0].data = CopyOf(*renamed->entities[0].data), renamed->entities[0].data->objectName = "barrel";
    EXPECT_EQ(refuses({.id = 2, .objects = renamed}), kNone) << "it stays where it is";
    EXPECT_EQ(refuses({.id = 2, .took = {2}}), kNone) << "hers stays there alone";
    EXPECT_EQ(refuses({.id = 2, .objects = Things(2, "drum", {0, 0, 0})}), kElsewhere) << "hers would come along";

    // Games show the pose that was typed, also to what hangs on the ramp.
    const auto shown = [&](const char* typed, Vec3 value) {
        auto ramp = Things(9, "ramp", {10, 0, 0}, 1);
        Place(ramp->entities[1], Mat4::Pose({-15, 0, 0}, {}));
        ramp->entities[0].propertyMaps[TransformData::kDataGuid] = {{typed, Value(value)}};
        return refuses({.id = 9, .objects = ramp, .brought = {9, 1'000'000'009}});
    };
    EXPECT_EQ(shown("positionData", {10, 0, 0}), kNone);
    EXPECT_EQ(shown("positionData", {1000, 0, 0}), kElsewhere);
    EXPECT_EQ(shown("rotationData", {0, 0, 0}), kNone);
    EXPECT_EQ(shown("rotationData", {0, 180, 0}), kElsewhere);
    EXPECT_EQ(shown("scaleData", {1, 1, 1}), kNone);
    EXPECT_EQ(shown("scaleData", {5, 1, 1}), kElsewhere);
    EXPECT_EQ(shown("scaleData", {1, 5000, 1}), kElsewhere);

    // Below a hundred others, things would stand by themselves, far from where the file has them.
    const auto chain = [&](int length) {
        auto tower = Things(9, "ramp", {10, 0, 0}, length);
        std::set<TreeId> all;
        for (int i = 0; i <= length; i++) {
            all.insert(9 + i * 1'000'000'000LL);
            if (i) tower->entities[i].parentIndex = i - 1, Place(tower->entities[i], Mat4());
        }
        return refuses({.id = 9, .objects = tower, .brought = all});
    };
    EXPECT_EQ(chain(20), kNone);
    EXPECT_EQ(chain(110), kNoRoom);
}

TEST(WorldRecord, APlotsEdgeBelongsToOnePlot) {
    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    WorldRecord record;
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben", 3));
    Build(record, 2, Plot(2, "b", {-40, 0, 0}, "carl"));
    const auto build = [&](TreeId id, float x) {
        const WorldTree ramp{.id = id, .objects = Things(id, "ramp", {x, 0, 0}), .brought = {id}};
        const WorldRecord::Refusal why = record.Refuses("ben", ramp, nowhere);
        if (why == kNone) record.Commit({ramp});
        return why;
    };
    for (TreeId id = 3; id < 6; id++) EXPECT_EQ(build(id, 20.005f), kNone);
    EXPECT_EQ(build(6, 20.005f), kNoRoom) << "what stands there counts, too";
    EXPECT_EQ(record.ToStore("a").size(), 3u);
    EXPECT_EQ(record.Refuses("ben", {.id = 3, .took = {3}}, nowhere), kNone) << "and its builder can take it away";
    EXPECT_EQ(build(7, -20.005f), kElsewhere) << "this would take Carl's room";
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
    record.Commit({{.id = 1, .took = {1}}});
    EXPECT_NE(record.Sum(), open({}).Sum()) << "or whoever has missed this would never ask";
    record.Commit({{.id = 2, .objects = Things(2, "ramp", {60, 0, 0})},
                   {.id = 9, .objects = Plot(9, "a", {0, 0, 0}, "ben"), .brought = {9}}});

    WorldRecord next = open({{"", record.ToStore("")}});
    EXPECT_FALSE(next.Find(1)->objects);
    EXPECT_EQ(next.Find(2)->Position(), Vec3(60, 0, 0));
    EXPECT_TRUE(next.IsAsInLevel(*next.Find(3)));
    EXPECT_EQ(next.ToStore("").size(), 3u) << "or what was deleted would be back the day after";

    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    EXPECT_EQ(next.Refuses("ben", {.id = 3, .took = {3}}, nowhere), kElsewhere);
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

// Each save may be the last, so a file may still have a shelf with a book, and another one the shelf in a later place.
TEST(WorldRecord, WhatHungOnACopyStandsAloneAndCanBeMoved) {
    auto house = Things(10, "house", {}, 2);
    house->runtimeIdentifiers = {10, 11, 12};
    house->entities[2].parentIndex = 1;
    auto yard = Things(20, "yard", {50, 0, 0}, 1);
    yard->runtimeIdentifiers = {20, 11};
    WorldRecord record;
    record.Read({{"", {{10, 1, house}}}, {"a", {{20, 2, yard}}}});
    EXPECT_EQ(record.TreeOf(11), 20);
    EXPECT_EQ(record.TreeOf(12), 12);
    record.Commit({{.id = 10, .took = {10}}});
    record.Commit({{.id = 12, .objects = Things(12, "book", {9, 0, 0}), .brought = {12}}});
    EXPECT_EQ(record.Find(12)->Position(), Vec3(9, 0, 0));
}

TEST(WorldRecord, AThingStandsInItsGroupThoughItsOldPlaceIsHeardOfLater) {
    WorldRecord record;
    auto group = Things(2, "group", {}, 1);
    group->runtimeIdentifiers[1] = 1;
    record.Apply({2, 3, group});
    record.Apply({1, 1, Things(1, "ramp", {})});
    record.Apply({1, 2, nullptr});
    EXPECT_EQ(record.TreeOf(1), 2);
}

TEST(WorldRecord, WhatIsLeftOfAStretchedGroupIsShownAsLargeAsBefore) {
    auto group = Things(1, "group", {}, 1);
    Place(group->entities[0], Mat4::Pose({}, {}, {3, 1, 3}));
    group->entities[1].propertyMaps[kTypedPose] = {{"scaleData", Value(Vec3::One())}};
    const WorldTree left = Without({.id = 1, .objects = group}, {1}).front();
    EXPECT_NEAR(Length(ShownPose(left.objects->entities[0], Mat4()).Vector(Vec3::Right())), 3, 0.001f);
}

// A ramp goes into a group, and the host who knows that is cut off. The next one doesn't, and changes the group.
struct MoveThatOneHostHasMissed {
    WorldRecord before, moved, next;

    explicit MoveThatOneHostHasMissed(bool isDeleted = false) {
        before.Commit({{.id = 1, .objects = Things(1, "ramp", {}), .brought = {1}},
                       {.id = 2, .objects = Things(2, "group", {50, 0, 0}), .brought = {2}}});
        moved = next = before;
        auto both = Things(2, "group", {50, 0, 0}, 1);
        both->runtimeIdentifiers[1] = 1;
        moved.Commit({{.id = 2, .objects = both, .brought = {1}}, {.id = 1, .took = {1}}});
        for (int i = 0; i < 3; i++) next.Commit({{.id = 2, .objects = Things(2, "group", {60.f + float(i), 0, 0})}});
        if (isDeleted) next.Commit({{.id = 1, .took = {1}}});
    }
};

TEST(WorldRecord, WhatOneHostHasMovedStandsThoughAnotherHasChangedItsGroupUnawares) {
    for (const bool isDeleted : {false, true}) {
        const MoveThatOneHostHasMissed hosts(isDeleted);
        for (const auto& [reader, writer] : {std::pair(hosts.moved, hosts.next), std::pair(hosts.next, hosts.moved)}) {
            WorldRecord record = reader;
            record.Read({{"", writer.ToStore("")}}, {""});
            EXPECT_EQ(record.TreeOf(1), isDeleted ? 0 : 2);
            EXPECT_EQ(record.Find(2)->Position(), Vec3(62, 0, 0));
        }
    }
}

class WorldFile : public OnlineTest {};

// A world with a plot from 0 to 40 m, and things on it and beside it, some days ago and now.
TEST_F(WorldFile, NobodyOnAPlotMakesWhatOthersCanNotRead) {
    const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
    WorldRecord record;
    Build(record, 1, Plot(1, "a", {0, 0, 0}, "ben"));
    auto greedy = Things(2, "drum", {});
    for (int part = 0; part < 500; part++)
        for (char key = 'a'; key < 'z'; key++) greedy->entities[0].propertyMaps[std::to_string(part)][{key}] = Value(true);
    const Bytes file = Pack({{.id = 2, .objects = greedy}}).ToBytes();
    EXPECT_THROW(FromAuto<SceneEditData>(file, {.memory = std::ssize(file) * kMemoryPerByte}), FormatError);
    EXPECT_EQ(record.Refuses("ben", {.id = 2, .objects = greedy, .brought = {2}}, nowhere), kNoRoom);

    // Each part can be sent, but nobody could be told of both together.
    const auto signs = [](TreeId second) {
        auto group = Things(3, "drum", {}, 1);
        group->runtimeIdentifiers[1] = ObjectId(second);
        group->entities[1].propertyMaps["sign"] = {{"text", Value(std::string(200'000, 'x'))}};
        return WorldTree{.id = 3, .objects = group, .brought = {second}, .changed = Aspects()};
    };
    WorldTree first = signs(4);
    first.brought.insert(3);
    EXPECT_EQ(record.Refuses("ben", first, nowhere), kNone);
    record.Commit({first});
    EXPECT_EQ(record.Refuses("ben", signs(5), nowhere), kNoRoom);
}

TEST_F(WorldFile, PuttingAWorldBackLosesNothingOnPlots) {
    const auto ramp = [](TreeId id, float x) {
        return WorldTree{.id = id, .objects = Things(id, "ramp", {x, 0, 0}), .brought = {id}};
    };
    const auto plotAt = [](float x, int most = 200) {
        return WorldTree{.id = 1, .objects = Plot(1, "a", {x, 0, 0}, "ben", most)};
    };
    const auto gone = [](TreeId id) { return WorldTree{.id = id, .took = {id}}; };
    constexpr float kOnPlot = 10, kOutside = 100;
    struct Case {
        const char* since;
        WorldTrees before, changes;
        std::map<TreeId, float> stands;  // afterwards, and where
    };
    const Case cases[] = {
        {"the plot was moved", {ramp(5, kOnPlot)}, {plotAt(200), ramp(6, kOnPlot)}, {{5, kOnPlot}, {6, kOnPlot}}},
        {"its limit was lowered", {ramp(5, 1), ramp(6, 2), ramp(7, 3)}, {plotAt(20, 1)}, {{5, 1}, {6, 2}, {7, 3}}},
        {"it was dragged off", {ramp(5, kOnPlot)}, {ramp(5, kOutside)}, {{5, kOnPlot}}},
        {"it was dragged on", {ramp(5, kOutside)}, {ramp(5, kOnPlot)}, {{5, kOnPlot}}},
        {"it was moved on open ground", {ramp(5, kOutside)}, {ramp(5, kOutside + 50)}, {{5, kOutside}}},
        {"some were deleted", {ramp(5, kOnPlot), ramp(6, kOutside)}, {gone(5), gone(6)}, {{6, kOutside}}},
        {"some were built", {}, {ramp(5, kOnPlot), ramp(6, kOutside)}, {{5, kOnPlot}}},
        {"the plot was deleted, and all on it", {ramp(5, kOnPlot)}, {gone(1), gone(5)}, {{5, kOnPlot}}},
    };
    for (const auto& [since, before, changes, stands] : cases) {
        WorldRecord then;
        then.Commit({plotAt(20)});
        then.Commit(before);
        WorldRecord now = then;
        for (const WorldTree& change : changes) now.Commit({change});
        now.Commit(ChangesTo(Restored(now, then, then.LastEdit()), now));
        std::map<TreeId, float> found;
        for (const auto& [id, tree] : now.Trees())
            if (tree.objects && id != 1) found[id] = tree.Position().x;
        EXPECT_EQ(found, stands) << since;
        ASSERT_EQ(now.Plots().size(), 1u) << since;
        EXPECT_EQ(now.Plots()[0].position.x, 20) << since;
        EXPECT_EQ(now.Plots()[0].maxObjects, 200) << since;
    }
}

TEST_F(WorldFile, WhateverSeveralGroupAtOnceStandsOnceAlsoWhenSomeIsRefused) {
    std::mt19937 random(15);  // this one also groups two things within each other at once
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
                if (random() % 8 == 0) {  // the change is refused
                    for (const TreeId id : change.brought)
                        if (!record.TreeOf(id)) builder.deleted.insert(id);
                    continue;
                }
                everBuilt.insert(change.brought.begin(), change.brought.end());
                record.Commit({change});
            }
        }
        std::multiset<TreeId> standing;
        for (const auto& [id, tree] : record.Trees())
            for (const TreeId object : tree.Objects()) standing.insert(object);
        for (const TreeId id : everBuilt) {
            ASSERT_LE(standing.count(id), 1) << "round " << round;
            const bool isDeleted = std::ranges::any_of(
                builders, [&](const Builder& one) { return one.deleted.contains(id) || one.groups.contains(id); });
            ASSERT_TRUE(standing.contains(id) || isDeleted) << "object " << id << " is lost in round " << round;
        }
    }
    EXPECT_GT(everBuilt.size(), 200);
}

TEST_F(WorldFile, WhateverIsSavedAsAWholeOrAddedTheFilesAreTheWorld) {
    std::mt19937 random(3);
    WorldRecord record;
    Build(record, 1, Plot(1, "a", {20, 0, 0}));
    Build(record, 2, Plot(2, "b", {60, 0, 0}, {}, 9));
    Builder builder(1, random);
    WorldRecord::Files files;
    for (int round = 0; round < 200; round++) {
        builder.Look(record);
        for (int i = 0; i < 8; i++) builder.Change();
        record.Commit(builder.Push());
        const bool allWell = random() % 3 == 0;
        for (int turn = 0; turn < 4; turn++)
            for (const std::string& scope : record.Unsaved()) {
                if (!allWell && random() % 3 == 0) continue;  // the save fails
                const WorldTrees all = record.ToStore(scope), changes = record.ToAdd(scope);
                const bool isWhole = random() % 4 == 0;
                files[scope] = isWhole ? all : WorldRecord::Together(files[scope], changes);
                isWhole ? record.NoteStored(scope, all) : record.NoteAdded(scope, changes);
            }
        if (!allWell) continue;
        ASSERT_TRUE(record.Unsaved().empty()) << "round " << round;
        WorldRecord next;
        next.Read(files);
        for (const auto& [id, tree] : record.Trees()) {
            const WorldTree* const read = next.Find(id);
            ASSERT_EQ(tree.objects ? tree : WorldTree{.id = id}, read ? *read : WorldTree{.id = id}) << "round " << round;
        }
    }
    EXPECT_GT(record.Trees().size(), 200);
}

TEST(WorldRecord, WhatIsInNoFileIsSavedAgainAndWhatWasDeletedStaysSo) {
    WorldRecord record;
    for (TreeId id = 1; id < 4; id++) Build(record, id, Things(id, "ramp", {}));
    const WorldTrees older = record.ToStore("");
    Build(record, 4, Things(4, "tower", {}));
    record.Commit({{.id = 1, .took = {1}}});
    record.NoteStored("", record.ToStore(""));
    // The server went back to a backup.
    record.Read({{"", older}});
    EXPECT_TRUE(record.Find(4)->objects && !record.Find(1)->objects);
    EXPECT_EQ(record.ToAdd("").size(), 2u);
}

TEST_F(WorldFile, WhatWaitedInAGroupIsThereThoughItsBuilderHasChangedThatAgainBefore) {
    WorldRecord record;
    auto group = Things(1, "group", {}, 1), shelf = Things(2, "shelf", {}, 1);
    record.Commit({{.id = 2, .objects = shelf, .brought = {2, 1'000'000'002}}});
    record.Commit({{.id = 1, .objects = group, .brought = {1, 1'000'000'001}}});
    const auto with = [](const SavedEntityCollection& objects, ObjectId one) {
        auto more = std::make_shared<SavedEntityCollection>(objects);
        more->entities.push_back(objects.entities.back());
        more->runtimeIdentifiers.push_back(one);
        return more;
    };
    // A ramp goes from the shelf into the group, and the builder leaves at once.
    OwnChanges last("world", "ben");
    WorldTrees changes{{.id = 1, .objects = with(*group, 1'000'000'002), .brought = {1'000'000'002}},
                       {.id = 2, .objects = Things(2, "shelf", {}), .took = {1'000'000'002}}};
    last.Add(changes, record);
    last.KeepNow(record, 0);

    OwnChanges own("world", "ben");
    changes = {{.id = 1, .objects = with(*group, 9), .brought = {9}}};
    own.Add(changes, record);
    own.TakeUp(record, 0);
    for (const auto& [id, change] : own.OnTheirWay()) record.Commit({change.tree});
    for (const TreeId ramp : {9, 1'000'000'002}) EXPECT_EQ(record.TreeOf(ramp), 1) << ramp;
}

// The host may refuse to put the thing elsewhere, so the group's own change may never say that it is gone.
TEST_F(WorldFile, WhatWasTakenOutOfAGroupIsNotDeletedByTheNextChangeOfIt) {
    std::set<TreeId> gone;
    const auto send = [&](PlayerRef, const WorldTrees& trees, WorldPeer::Kind) {
        for (const WorldTree& tree : trees) gone.insert(tree.took.begin(), tree.took.end());
        return true;
    };
    WorldPeer peer(std::make_shared<BuildHostStore>("world"), "ben",
                   {.send = send, .onRefused = [](auto&) {}, .onLeftOut = [] {}});
    constexpr TreeId kRamp = 1'000'000'001;
    Build(peer.store->record, 1, Things(1, "group", {}, 1));
    peer.Update({.me = PlayerRef{1}, .host = PlayerRef{2}, .hostBuilds = true, .iBuild = true});
    peer.Build({{.id = 1, .objects = Things(1, "group", {}), .took = {kRamp}},
                {.id = kRamp, .objects = Things(kRamp, "ramp", {}), .brought = {kRamp}}});
    peer.Build({{.id = 1, .objects = Things(1, "group", {9, 0, 0})}});
    EXPECT_TRUE(gone.empty());
}

TEST_F(WorldFile, AFriendDoesNotFillTheWorldWithFewThings) {
    WorldRecord record;
    Build(record, 1, Plot(1, "a", {}, "ben"));
    TreeId id = 2;
    for (WorldRecord::Refusal why = kNone; why == kNone && id < 200; id++) {
        auto objects = Things(id, "sign", {});
        objects->entities[0].propertyMaps["sign"] = {{"text", Value(std::string(250'000, 'x'))}};
        const WorldTree change{.id = id, .objects = objects, .brought = {id}};
        why = record.Refuses("ben", change, [](const std::string&) { return std::nullopt; });
        if (why == kNone) record.Commit({change});
        else EXPECT_EQ(why, kNoRoom);
    }
    EXPECT_NEAR(int(id), 42, 3) << "the server takes 12 MB";
}

TEST_F(WorldFile, AWorldThatIsTooLargeOpensWithoutItsLargestFiles) {
    frameSleep_ = std::chrono::milliseconds(5);
    const Logged expected;
    const std::string address = "https://files.test";
    Web::Trust(address);
    std::map<std::string, Bytes> files;
    const Subscription server =
        Web::Answer([&](const WebRequest& request) { return std::optional(WebReply{.body = files.at(request.url)}); });
    const auto store = [&](const char* name, const WorldTrees& trees) {
        const std::string url = address + "/" + name;
        files[url] = Pack(trees).ToBytes();
        return StoredFile{.url = url, .additions = {}};
    };
    // A server that lies names a file of this machine.
    const Path ofPlayer = Application::Info().persistent / "mine.world";
    Files::Replace(ofPlayer, Pack({{.id = 9, .objects = Things(9, "ramp", {})}}).ToBytes());
    const auto drum = [](TreeId id, const Value& value) {
        auto objects = Things(id, "drum", {});
        objects->entities[0].propertyMaps["paint"] = {{"data", value}};
        return WorldTrees{{.id = id, .edit = id, .objects = objects}};
    };
    const auto letters = [](std::size_t megabytes) { return Value(std::string(megabytes << 20, 'x')); };
    const auto read = Await(ReadStored({{"", store("frame", drum(1, letters(36)))},
                                        {"large", store("large", drum(2, letters(5)))},
                                        {"larger", store("larger", drum(3, letters(30)))},
                                        {"lie", store("lie", drum(4, Value(std::vector<std::string>(100'000))))},
                                        {"mine", {.url = "file://" + ofPlayer.string(), .additions = {}}}}));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->tooLarge, std::set<std::string>{"larger"})
        << "the frame has the plots, which the owner may want to take away";
    EXPECT_EQ(read->damaged, (std::set<std::string>{"lie", "mine"})) << "the lie would take 32 times its size";
    ASSERT_EQ(read->files.size(), 2);

    // What is built on such a plot is stored, but not there.
    WorldRecord record;
    record.SetDamaged({"larger"});
    record.Commit({{.id = 1, .objects = Plot(1, "larger", {}), .brought = {1}}});
    record.Commit({{.id = 5, .objects = Things(5, "ramp", {}), .brought = {5}}});
    EXPECT_EQ(record.Unsaved(), std::set<std::string>{""});
    EXPECT_EQ(record.ToStore("").size(), 2);
}

TEST_F(WorldFile, WhatTheDiskHadNoRoomForIsWrittenOnceItHas) {
    const Logged expected;
    const Path folder = Application::Info().persistent / "Worlds";
    std::filesystem::remove_all(folder);
    Files::Replace(folder, Bytes(1));  // so nothing can be written below it
    const WorldRecord record;
    WorldTrees changes{{.id = 1, .objects = Things(1, "ramp", {}), .brought = {1}}};
    OwnChanges own("world", "ben"), next("world", "ben");
    own.Add(changes, record);
    own.Keep(record, 0);
    Workers::Join();
    EXPECT_TRUE(own.IsDiskFull());
    std::filesystem::remove(folder);
    own.KeepNow(record, 0);
    EXPECT_FALSE(own.IsDiskFull());
    next.TakeUp(record, 0);
    EXPECT_EQ(next.OnTheirWay().size(), 1u);
}

TEST_F(WorldFile, AWorldWhoseIdIsAPathTouchesNoOtherFile) {
    const Logged expected;
    const Path precious = Application::Info().persistent / "precious.txt";
    const auto read = [&] { return std::string(AsText(Files::Read(precious).value_or(Bytes()))); };
    Files::Replace(precious, AsBytes("mine"));
    const WorldRecord record;
    WorldTrees changes{{.id = 1, .objects = Things(1, "ramp", {}), .brought = {1}}};
    OwnChanges own(std::string("../precious.txt\0", 16), "ben");
    EXPECT_TRUE(own.TakeUp(record, 0));
    own.Add(changes, record);
    own.KeepNow(record, 0);
    EXPECT_EQ(read(), "mine");
    own.Forget(changes[0].id);
    own.KeepNow(record, 0);  // nothing is left to keep, so its file goes
    EXPECT_EQ(read(), "mine");
}

TEST_F(WorldFile, AMoveThatHasWaitedCountsThoughTheOldPlaceWasChangedLaterThanTheNewOne) {
    WorldRecord record;
    record.Commit({{.id = 1, .objects = Things(1, "group", {}), .brought = {1}}});
    record.Commit({{.id = 2, .objects = Things(2, "ramp", {}), .brought = {2}}});
    auto both = Things(1, "group", {}, 1);
    both->runtimeIdentifiers[1] = 2;
    WorldTrees changes{{.id = 1, .objects = both, .brought = {2}}, {.id = 2, .took = {2}}}, waited;
    OwnChanges last("world", "ben"), own("world", "ben");
    last.Add(changes, record);
    last.KeepNow(record, 0);
    own.TakeUp(record, 0);
    for (const auto& [id, change] : own.OnTheirWay()) waited.push_back(change.tree);
    for (const WorldTree& tree : WithoutMoves(waited)) record.Commit(record.OfToday(tree));
    EXPECT_EQ(record.TreeOf(2), 1);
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

using WorldStore = WorldTest;

TEST_F(WorldStore, AChangeCostsWhatItIsInALargeWorldToo) {
    auto host = Join();
    constexpr TreeId kThings = 10'000;
    for (TreeId id = 1; id <= kThings; id++) Build(host->record, id, Things(id, "ramp", {float(id), 0, 0}));
    host->Changed();
    ASSERT_TRUE(Await(host->Save()));
    std::size_t sent = 0;
    const Subscription line = Web::Answer([&](const WebRequest& request) -> std::optional<WebReply> {
        sent += request.body.size();
        return std::nullopt;
    });
    for (int i = 1; i <= 10; i++) {
        Build(host->record, kThings + i, Things(kThings + i, "new", {float(i), 9, 0}));
        host->Changed();
        ASSERT_TRUE(Await(host->Save()));
    }
    EXPECT_LT(sent / 10, 1500);
    EXPECT_TRUE(IsSame(Seen(Join()->record), Seen(host->record)));
}

TEST_F(WorldStore, APlotThatCannotBeReadStaysAsItIsUntilItIsTakenAway) {
    const Logged expected;
    auto first = Join();
    Build(first->record, 1, Plot(1, "a", {}));
    Build(first->record, 2, Things(2, "ramp", {}));
    ASSERT_TRUE(Await(first->Save()));
    const auto plots = [&] { return Await(BuildPlotClient::LoadAsync(world_)).Value(); };
    const int spoiled = plots().at(0).revision + 1;
    ASSERT_EQ(Await(BuildPlotClient::SaveAsync(world_, "a", Bytes(9), spoiled, 1)).revision, spoiled);

    auto host = Join();
    EXPECT_EQ(host->record.Damaged(), std::set<std::string>{"a"});
    Build(host->record, 3, Things(3, "drum", {1, 0, 0}));
    host->Changed();
    ASSERT_TRUE(Await(host->Save()));
    EXPECT_EQ(plots().at(0).revision, spoiled);
    EXPECT_EQ(Join()->record.TreeOf(3), 3) << "what is built there now is stored";

    Build(host->record, 1, nullptr);
    host->Changed();
    ASSERT_TRUE(Await(host->Save()));
    EXPECT_TRUE(plots().empty());
}

TEST_F(WorldStore, WhoeverHasLostTheirPlotByARestoreIsNamed) {
    auto host = Join();
    Build(host->record, 1, Plot(1, "a", {}, ParseAccountAPI::User()->Id()));
    ASSERT_TRUE(Await(host->Save()));
    EXPECT_TRUE(Join()->lostPlots.empty());

    WorldRecord before;
    Build(before, 1, Plot(1, "a", {}));
    const int revision = Await(BuildWorldClient::LoadStateAsync(world_)).Value().revision;
    Await(BuildWorldClient::SaveStateAsync(world_, Pack(before.ToStore("")).ToBytes(), revision + 1)).Throw();
    EXPECT_EQ(Join()->lostPlots, std::vector<std::string>{"Anna"});
}

TEST_F(WorldStore, OneLostAnswerIsNoNewsButLongSilenceIs) {
    for (const bool isSilent : {false, true}) {
        auto host = Join();
        const Subscription line = Web::Answer([](const WebRequest& request) -> std::optional<WebReply> {
            if (!request.url.contains("State")) return std::nullopt;
            return WebReply{.end = WebEnd::NoAnswer, .status = 0};
        });
        Build(host->record, 1, Things(1, "ramp", {}));
        auto saving = host->Save();
        if (isSilent) {
            Loop::Step(12), host->Tick();
            EXPECT_EQ(host->trouble, BuildHostStore::Trouble::NoAnswer) << "while the call still waits";
        }
        EXPECT_FALSE(Await(std::move(saving)));
        EXPECT_EQ(host->trouble, isSilent ? BuildHostStore::Trouble::NoAnswer : BuildHostStore::Trouble::None);
    }
}

TEST_F(WorldStore, BuildersReadWhyNothingIsSavedAndThenAllIs) {
    using enum BuildHostStore::Trouble;
    constexpr std::string_view kFull = R"({"code":155,"error":"The server is full."})";
    auto host = Join();
    bool isFull = true, isWell = false;
    const Subscription line = Web::Answer([&](const WebRequest& request) -> std::optional<WebReply> {
        if (isWell || !request.url.contains("State")) return std::nullopt;
        if (!isFull) return WebReply{.end = WebEnd::NoAnswer, .status = 0};
        const Span body = AsBytes(kFull);
        return WebReply{.end = WebEnd::ErrorStatus, .status = 429, .body = {body.begin(), body.end()}};
    });
    Build(host->record, 1, Things(1, "ramp", {}));
    EXPECT_FALSE(Await(host->Save()));
    EXPECT_EQ(host->trouble, NoRoom);
    isFull = false;
    EXPECT_FALSE(Await(host->Save()));
    EXPECT_EQ(host->trouble, NoAnswer);
    EXPECT_LT(host->storedEdit, host->record.LastEdit());
    isWell = true;
    while (!Await(host->Save())) {
    }
    EXPECT_EQ(host->trouble, None);
    EXPECT_EQ(host->storedEdit, host->record.LastEdit());
    EXPECT_TRUE(IsSame(Seen(Join()->record), Seen(host->record)));
}

class WorldOnOwnDisk : public WorldTest {
protected:
    WorldOnOwnDisk() : WorldTest("tests/server/backend/pretended_disk.js") {}
};

TEST_F(WorldOnOwnDisk, BuildersReadWhatTheServerAnswers) {
    using enum BuildHostStore::Trouble;
    const Logged expected;
    auto host = Join();
    TreeId next = 1;
    const auto saves = [&](WorldTree tree) {
        host->record.Apply({tree.id, host->record.NextEdit(), std::move(tree.objects)});
        host->Changed();
        return Await(host->Save());
    };
    ASSERT_TRUE(saves({.id = next, .objects = Plot(next, "a", {})}));
    for (const auto& [disk, trouble] : {std::pair("full", NoRoom), std::pair("small", ShareFull)})
        for (const float x : {0.0f, 500.0f}) {  // on the plot, and elsewhere
            for (const bool isNew : {false, true}) {
                if (isNew) host = Join();
                Files::Replace(backend_->folder / disk, Bytes(1));
                next++;
                EXPECT_FALSE(saves({.id = next, .objects = Things(next, "ramp", {x, 0, 0})}));
                EXPECT_EQ(host->trouble, trouble) << disk << " " << x << " " << isNew;
                std::filesystem::remove(backend_->folder / disk);
                EXPECT_TRUE(Await(host->Save()));
                EXPECT_EQ(host->trouble, None);
            }
        }
    ASSERT_TRUE(Await(ParseAccountAPI::RegisterNewUserAsync("ben@example.org", "Ben", "hunter2", false)).Success());
    next++;
    EXPECT_FALSE(saves({.id = next, .objects = Things(next, "ramp", {})}));
    EXPECT_EQ(host->trouble, NotAllowed);
}

TEST_F(WorldStore, ANewHostSoonSeesWhatTheLastOneSavesLate) {
    const auto last = Join(), next = Join();
    next->TakeOver();
    Await(next->Save());
    Build(last->record, 1, Things(1, "ramp", {}));
    ASSERT_TRUE(Await(last->Save()));
    for (int i = 0; i < 5; i++) Loop::Step(6), next->Tick();
    Await(next->Save());
    EXPECT_TRUE(next->record.TreeOf(1));
}

TEST_F(WorldStore, AMoveOutlastsAHostWhoHadNotHeardOfIt) {
    const MoveThatOneHostHasMissed hosts;
    const PlayerRef me{1}, cutOff{2}, next{3};
    WorldPeer peer(Join(), "Anna", {.send = [](auto...) { return true; }, .onRefused = [](auto&) {}, .onLeftOut = [] {}});
    const auto hear = [&](PlayerRef host, const WorldRecord& from) {
        peer.Update({.me = me, .host = host, .hostBuilds = true});
        WorldTrees told;
        for (const auto& [id, tree] : from.Trees()) told.push_back(tree);
        peer.Hear(told, WorldPeer::Kind::CaughtUp, int(from.Sum() >> 42) + 1);
    };
    hear(cutOff, hosts.moved);
    hear(next, hosts.next);
    peer.Update({.me = me, .host = me, .hostBuilds = true});
    EXPECT_EQ(peer.store->record.TreeOf(1), 2);
}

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
    EXPECT_TRUE(IsSame(Seen(Join()->record), expected));
}

}  // namespace
}  // namespace game
