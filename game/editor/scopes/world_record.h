#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "game/editor/scopes/plot_map.h"

// Everything that players have built in a world, as plain data, independent of scene, session and server. Each peer of a
// session has all of it, and the host stores it.
namespace game {

class WorldRecord {
public:
    static constexpr std::string_view kFrame = "";  // the scope of what lies in no plot, and of the plots themselves
    using WhereIs = std::function<std::optional<engine::Vec3>(const std::string& predefinedObjectId)>;

    const std::map<TreeId, WorldTree>& Trees() const { return trees_; }  // includes deleted trees
    const WorldTree* Find(TreeId) const;                                 // nullptr: nobody ever built it
    TreeId TreeOf(TreeId object) const;                                  // 0: the object was deleted, or never existed
    // These trees, and all that hang together with them by an object that stands in two, since only half of a move has come
    std::set<TreeId> WithTwins(std::set<TreeId> trees) const;
    const std::vector<PlotArea>& Plots() const { return Map().Plots(); }  // sorted by id

    // The level that the world was made from, before all else. Files only store what players have changed of it
    void Begin(WorldTrees level);
    WorldRecord OnlyLevel() const;
    bool IsAsInLevel(const WorldTree& tree) const { return !tree.edit && level_.contains(tree.id); }
    // What all who build together must have in the same state. What was made and deleted again is forgotten one day
    bool IsWorkOfPlayers(const WorldTree& tree) const { return tree.edit && (tree.objects || level_.contains(tree.id)); }
    bool Apply(WorldTree);    // false: the tree that is here is as new
    void Correct(WorldTree);  // replaces a newer one, too

    // If a host hasn't heard of a move, and tells everybody of the group that something went into, that stands nowhere for those
    // who have. Call Agree once all is as the host has it. Who takes over before that puts back what the host's words have taken
    // away. Returns all trees that have changed.
    void Agree() { takenAway_.clear(); }
    WorldTrees PutBack();

    // Takes over one player's changes, and keeps what others have changed meanwhile about other things, or in other ways: see
    // tree_changes.h. Each object is in one place only: where it was put last. Returns all trees that have changed.
    WorldTrees Commit(WorldTrees changes);
    int64_t NextEdit();  // a new number for an edit, higher than all others, even those of earlier sessions
    // Of the player here, in this session. If one host is cut off and another goes on, they never give two states one number
    int player = 0;
    int64_t LastEdit() const { return lastEdit_; }
    uint64_t Sum() const { return sum_; }  // equal records have equal sums
    // A change that has waited with its builder, without what others have changed since. What the builder has newly made stays,
    // even if it was put into a group that others have changed
    WorldTrees OfToday(WorldTree waited) const;
    WorldTrees WithoutWhatLeft(const WorldTree& change) const;  // for others' trees. They may have deleted it, too
    bool IsNew(TreeId object) const;                            // nobody has ever had it, as far as is known here
    // What its builder has made, without the rest. `made`: what counts as that though all have known it, as long as it stands nowhere
    WorldTrees NewIn(const WorldTree& change, const std::set<TreeId>& made = {}) const;

    // Why somebody who builds on their own plots alone may not make this change. What would stand afterwards counts, whatever was
    // sent. `accepted` were accepted before, and are not in here yet. What stands there already may always be moved and taken
    // away, also if the plot's limit was lowered since.
    enum class Refusal { None, Elsewhere, NoRoom };
    Refusal Refuses(const std::string& userId, const WorldTree&, const WhereIs&, const WorldTrees& accepted = {}) const;

    // ---- What is stored. While a tree goes from one scope to another, both files have it, so neither may get lost.
    using Files = std::map<std::string, WorldTrees>;  // the trees of each file, by scope
    // Takes in what is stored, and returns what is new here. `scopes`: all that there are. Those without a file are as before
    WorldTrees Read(const Files&, const std::set<std::string>& scopes = {});
    void ForgetScope(const std::string& scope);
    std::set<std::string> Unsaved() const;  // scopes whose files differ from this
    // Scopes whose files cannot be read. Nobody writes over them, and what is built on such a plot is stored in the frame
    const std::set<std::string>& Damaged() const { return damaged_; }
    void SetDamaged(std::set<std::string> scopes) { damaged_ = std::move(scopes), map_.reset(); }

    // A scope is stored as a whole, or by adding what has changed to its file. In an addition, a tree without an edit is one
    // that the file no longer has.
    WorldTrees ToStore(const std::string& scope) const;
    void NoteStored(const std::string& scope, const WorldTrees&);
    WorldTrees ToAdd(const std::string& scope) const;
    void NoteAdded(const std::string& scope, const WorldTrees&);

    using File = std::map<TreeId, WorldTree>;
    static void Add(File&, const WorldTree& addition);  // in the order of their saves
    static WorldTrees Together(const WorldTrees& whole, const WorldTrees& additions);

private:
    using Wanted = std::vector<const WorldTree*>;  // what a file should hold, sorted by id
    std::map<std::string, Wanted> AllWanted() const;
    void Put(WorldTree);
    TreeId OtherTreeOf(TreeId object) const;
    uint64_t SumOf(const WorldTree&) const;

    // Each adds the trees that it changes to `touched`.
    void CommitOne(const WorldTree& change, std::set<TreeId>& touched);
    void LeaveWhatOthersAttached(const WorldTree& change, bool isElsewhere, std::set<TreeId>& touched);
    void TakeOut(TreeId tree, const std::set<TreeId>& objects, std::set<TreeId>& touched);
    void PutNew(WorldTree, std::set<TreeId>& touched);

    void NoteTakenAway(const WorldTree& by);
    std::map<TreeId, const WorldTree*> StandingInFiles() const;
    WorldTrees PartTwins();
    const PlotMap& Map() const;
    WorldRecord Around(const WorldTree& change) const;
    bool IsTooHeavy(const PlotArea&, const WorldRecord& before, const WorldRecord& after) const;
    bool IsIn(const std::string& scope, TreeId) const;
    bool IsElsewhere(TreeId, const std::string& scope) const;
    struct Past {
        std::string_view scope;
        const WorldTree* tree;
    };
    std::vector<Past> Outdated() const;
    std::map<TreeId, const WorldTree*> Leaving(const std::string& scope, const std::vector<Past>& outdated) const;
    std::set<TreeId> Deleted(const std::string& scope) const;

    std::map<TreeId, WorldTree> trees_, level_;
    std::map<TreeId, TreeId> treeOf_;  // the tree of each object; 0: the object was deleted
    // Trees that may have an object, too, since only one half of a move has come, or the halves in the wrong order
    std::map<TreeId, std::set<TreeId>> doubled_;
    std::map<std::string, File> files_;  // what the backend has
    std::set<std::string> damaged_;
    std::map<TreeId, WorldTree> takenAway_;  // objects that others have moved or deleted, with the tree that each was in
    int64_t lastEdit_ = 0;
    uint64_t sum_ = 0;

    mutable std::optional<PlotMap> map_;  // made when it is asked for
};

}  // namespace game
