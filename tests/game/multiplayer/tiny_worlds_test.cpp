// A machine plays thousands of tiny worlds: two builders, three plots, some ten things, no server and no clock. Anna owns the
// world, Ben has one plot and sometimes lies. They build without knowing what the other does, plots change under them, games
// crash between two saves, and Anna puts the world back. After each step, everything must stand where it may, and in one file.
//
// Each world is one number. These play a million of them, and number 17 alone, with each step told:
//     TINY_WORLDS=1000000 build/release/tests/test_game --gtest_filter='TinyWorlds*'
//     TINY_WORLD=17 build/release/tests/test_game --gtest_filter='TinyWorlds*'
#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "game/editor/scopes/earlier_state.h"
#include "tests/game/multiplayer/lies.h"

using namespace engine;

namespace game {
namespace {

using Ids = std::set<TreeId>;

constexpr TreeId kPlots = 3;  // their numbers are 1 to 3
const char* const kBen = "ben";

// Two groups in a third one, each with a drum: enough for two players to put one into the other.
std::shared_ptr<SavedEntityCollection> GroupsInAGroup(TreeId id, Vec3 position) {
    auto objects = Things(id, "built group", position);
    objects->entities[0].data = std::make_shared<EntityGroupRestorationData>();
    objects->entities[0].data->objectName = "built group", objects->entities[0].data->localPosition = position;
    for (int i = 1; i <= 4; i++) {
        SavedEntity entity = Things(id + i, "built thing", {float(i), 0, 0})->entities[0];
        if (i <= 2) entity.data = std::make_shared<EntityGroupRestorationData>();
        entity.data->objectName = i <= 2 ? "built group" : "built thing";
        entity.parentIndex = i <= 2 ? 0 : i - 2;
        objects->entities.push_back(std::move(entity));
        objects->runtimeIdentifiers.push_back(ObjectId(id + i));
    }
    return objects;
}

class TinyWorld {
public:
    TinyWorld(unsigned number, bool tells) : tells_(tells), random_(number), anna_(1, random_), ben_(2, random_) {
        for (TreeId id = 1; id <= kPlots; id++) plots_[id] = {.place = {float(id) * 40 - 20, 0, 0}};
        plots_[1].user = kBen;
        for (TreeId id = 1; id <= kPlots; id++) Define(id);
        const TreeId group = 3'000'000;
        Commit({ChangeBetween({}, {.id = group, .objects = GroupsInAGroup(group, Somewhere())})});
    }

    // What went wrong; empty: nothing
    std::string Play() {
        for (int step = 0; step < 12; step++) {
            const unsigned what = random_() % 12;
            if (what < 5) BuildTogether();
            else if (what < 7) Lie();
            else if (what < 9) ChangeAPlot();
            else if (what < 10) Save(int(random_() % 4));
            else if (what < 11) Save(), checkpoint_ = files_;
            else if (!checkpoint_.empty()) Restore();
            Check();
            if (!fault_.empty()) return fmt::format("step {}: {}", step, fault_);
        }
        return "";
    }

private:
    struct Plot {
        Vec3 place;
        std::string user = {};
        float width = 40;
        int most = 20;
    };

    template <class... T> void Tell(fmt::format_string<T...> text, T&&... values) {
        if (tells_) std::printf("%s\n", fmt::format(text, std::forward<T>(values)...).c_str());
    }
    template <class... T> void Fail(fmt::format_string<T...> text, T&&... values) {
        if (fault_.empty()) fault_ = fmt::format(text, std::forward<T>(values)...);
    }
    Vec3 Somewhere() { return {float(random_() % 120), 0, 0}; }

    // ---- Building

    void BuildTogether() {
        WorldTrees annas, bens;
        for (auto& [one, changes] : {std::pair(&anna_, &annas), std::pair(&ben_, &bens)}) {
            one->Look(record_);
            for (int i = int(random_() % 3); i >= 0; i--) one->Change();
            *changes = Unpack(Pack(WithoutMoves(one->Push())));
        }
        Commit(annas);
        CommitBens(bens);
    }

    void Commit(const WorldTrees& changes) {
        Tell("Anna changes {}", Names(changes));
        const Looks before = LooksOf(record_);
        record_.Commit(changes);
        const Looks after = LooksOf(record_);
        Ids deleted, brought;
        for (const WorldTree& change : changes) {
            deleted.insert(change.took.begin(), change.took.end());
            brought.insert(change.brought.begin(), change.brought.end());
        }
        for (const auto& [id, look] : before)
            if (!after.contains(id) && !deleted.contains(id) && !look.isGroup) Fail("{} is lost", id);
        for (const TreeId id : brought)
            if (!after.contains(id)) Fail("{} was built, and is lost", id);
    }

    // As the host does with what somebody has sent who may build on their own plot alone.
    void CommitBens(WorldTrees changes) {
        const auto nowhere = [](const std::string&) { return std::optional<Vec3>(); };
        std::ranges::partition(changes, [](const WorldTree& change) { return !change.objects; });
        for (const WorldTree& change : changes) {
            if (record_.Refuses(kBen, change, nowhere) != WorldRecord::Refusal::None) continue;
            Tell("Ben changes {}", Names({change}));
            const WorldRecord before = record_;
            record_.Commit({change});
            if (const std::string what = Overreach(before, record_, kBen); !what.empty()) Fail("{}", what);
        }
    }
    void Lie() { CommitBens({RandomLie(record_, random_, lies_)}); }

    // ---- Plots

    void Define(TreeId id) {
        const Plot& plot = plots_.at(id);
        auto objects = game::Plot(id, fmt::format("plot{}", id), plot.place, plot.user, plot.most);
        objects->entities[0].propertyMaps[std::string(PlotData::kDataGuid)]["plotWidth"] = Value(plot.width);
        Tell("plot {} lies at {}, {} m wide, with room for {}, for {}", id, plot.place.x, plot.width, plot.most, plot.user);
        Commit({{.id = id, .objects = std::move(objects), .brought = {id}}});
    }
    void ChangeAPlot() {
        const TreeId id = 1 + TreeId(random_() % kPlots);
        Plot& plot = plots_.at(id);
        switch (random_() % 5) {
            case 0: plot.place = Somewhere(); break;
            case 1: plot.width = float(5 + random_() % 60); break;
            case 2: plot.most = 1 + int(random_() % 20); break;
            case 3: plot.user = plot.user.empty() ? kBen : ""; break;
            case 4:
                if (!record_.TreeOf(id)) break;
                Tell("plot {} is deleted", id);
                return Commit({{.id = id, .took = {id}}});
        }
        Define(id);
    }

    // ---- Files

    // `steps`: after so many files the host's game crashes, and somebody else's goes on from what is stored.
    void Save(int steps = 1000) {
        Tell("saves {} files", steps);
        const WorldRecord before = FromFiles();
        for (int turn = 0; turn < 6; turn++) {
            const std::set<std::string> scopes = record_.Unsaved();
            if (scopes.empty()) return;
            for (const std::string& scope : scopes) {
                if (steps-- <= 0) return CheckFiles(before), Inherit();
                SaveOne(scope);
            }
        }
        Fail("Saving never ends");
    }
    void SaveOne(const std::string& scope) {
        const bool isPlot = std::ranges::count(record_.Plots(), scope, &PlotArea::id) > 0;
        if (!scope.empty() && !isPlot && record_.ToStore(scope).empty()) {
            record_.ForgetScope(scope), files_.erase(scope);
        } else if (random_() % 2) {
            const WorldTrees all = record_.ToStore(scope);
            files_[scope] = all, record_.NoteStored(scope, all);
        } else {
            const WorldTrees changes = record_.ToAdd(scope);
            files_[scope] = WorldRecord::Together(files_[scope], changes), record_.NoteAdded(scope, changes);
        }
    }
    // As somebody sees it who comes from outside. Whatever was stored before stands in some file, unless it was deleted.
    WorldRecord FromFiles() const {
        WorldRecord record;
        record.Read(files_, Scopes());
        return record;
    }
    void CheckFiles(const WorldRecord& before) {
        const WorldRecord now = FromFiles();
        for (const auto& [id, look] : LooksOf(before))
            if (!look.isGroup && record_.TreeOf(id) && !now.TreeOf(id)) Fail("{} is in no file any more", id);
    }
    std::set<std::string> Scopes() const {
        std::set<std::string> scopes;
        for (const auto& [scope, file] : files_) scopes.insert(scope);
        return scopes;
    }
    void Inherit() {
        Tell("the host crashes");
        WorldRecord heir;
        for (const auto& [id, tree] : record_.Trees()) heir.Apply(tree);
        heir.Read(files_, Scopes());
        record_ = std::move(heir);
    }

    void Restore() {
        Save();
        WorldRecord then;
        then.Read(checkpoint_);
        const Looks now = LooksOf(record_), before = LooksOf(then);
        const std::set<TreeId> onPlots = OnPlots(record_, {}, {}, kSurely);
        Tell("Anna puts the world back");
        const int64_t latest = std::ranges::max(checkpoint_.at(""), {}, &WorldTree::edit).edit;
        record_.Commit(ChangesTo(Restored(record_, then, latest), record_));
        for (const auto& [id, look] : now) {
            const auto was = before.find(id);
            const bool mayGo =
                look.isGroup || id <= kPlots || (was == before.end() ? !onPlots.contains(id) : was->second.isGroup);
            if (!mayGo && !record_.TreeOf(id)) Fail("The restore has lost {}", id);
        }
        for (TreeId id = 1; id <= kPlots; id++) Remember(id);
    }
    // A plot is where it was.
    void Remember(TreeId id) {
        for (const PlotArea& area : record_.Plots())
            if (area.id == fmt::format("plot{}", id))
                plots_[id] = {area.position, area.assignedUserId, area.size.x, area.maxObjects};
    }

    // ---- What must always be true

    static std::string Names(const WorldTrees& changes) {
        std::string names;
        for (const WorldTree& change : changes)
            names += fmt::format("{} ({}; brought {}; took {}) ", change.id, fmt::join(change.Objects(), "+"),
                                 fmt::join(change.brought, "+"), fmt::join(change.took, "+"));
        return names;
    }
    void Check() {
        Ids seen;
        for (const auto& [id, tree] : record_.Trees()) {
            if (tree.objects && tree.Objects().front() != id) Fail("{} isn't on top of its tree", id);
            for (std::size_t i = 0; tree.objects && i < tree.objects->entities.size(); i++) {
                if (tree.objects->entities[i].parentIndex >= int(i)) Fail("{} lies in itself", id);
                if (!seen.insert(tree.Objects()[i]).second) Fail("{} stands twice", tree.Objects()[i]);
            }
        }
        if (!record_.Unsaved().empty()) return;
        std::multiset<TreeId> stored;
        for (const auto& [scope, trees] : files_)
            for (const WorldTree& tree : trees)
                for (const TreeId object : tree.Objects()) stored.insert(object);
        for (const TreeId id : seen)
            if (stored.count(id) != 1) Fail("{} is in {} files", id, stored.count(id));
        if (std::ssize(seen) != std::ssize(stored)) Fail("The files have something that isn't there");
    }

    const bool tells_;
    std::mt19937 random_;
    Builder anna_, ben_;
    TreeId lies_ = 9'000'000;
    std::map<TreeId, Plot> plots_;
    WorldRecord record_;
    WorldRecord::Files files_, checkpoint_;
    std::string fault_;
};

TEST(TinyWorlds, NothingIsLostAndNobodyChangesMoreThanTheyMay) {
    const char *const one = std::getenv("TINY_WORLD"), *const count = std::getenv("TINY_WORLDS");
    const int first = one ? std::atoi(one) : 0, last = one ? first : count ? std::atoi(count) : 4000;
    for (int number = first; number <= last && !HasFailure(); number++)
        EXPECT_EQ(TinyWorld(unsigned(number), one).Play(), "") << "in world " << number;
}

}  // namespace
}  // namespace game
