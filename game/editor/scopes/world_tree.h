#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "game/editor/saving/scene_edit_data.h"

namespace game {

using TreeId = int64_t;  // the number of an object, for life: on top of a tree or somewhere in a group. 0: none
using Aspects = std::set<std::pair<TreeId, std::string>>;  // of objects: see tree_changes.h

// What is changed, sent and stored as one: an object without a parent, with all that lies below it.
struct WorldTree {
    TreeId id = 0;     // the id of the topmost object
    int64_t edit = 0;  // if two trees have the same id, the higher edit counts
    // The objects with their numbers; nullptr: the tree was deleted
    std::shared_ptr<const SavedEntityCollection> objects = {};

    // For a change: the objects that its builder has put into the tree or taken out. All other differences from the present
    // state are somebody else's work, which the builder hasn't received yet.
    std::set<TreeId> brought = {}, took = {};
    // For a change: what its builder has changed about the other objects. Nothing: all that differs
    std::optional<Aspects> changed = {};

    engine::Vec3 Position() const;
    std::vector<TreeId> Objects() const;      // the ids of its objects, the topmost first
    bool operator==(const WorldTree&) const;  // whether they look alike, whatever their edits are
};
using WorldTrees = std::vector<WorldTree>;

// Objects of the scene have a number that every machine works out in the same way. Objects that players make have positive
// numbers.
TreeId NumberOfPredefined(std::string_view predefinedObjectId);
// the number of the link that stands in place of such an object after it was deleted
TreeId NumberOfDeleted(std::string_view predefinedObjectId);

// Packs the trees for the network and for files, in the format of a level whose objects keep their numbers.
SceneEditData Pack(const WorldTrees&);
WorldTrees Unpack(const SceneEditData&);  // throws FormatError
// Games refuse files that take more memory than so many times their length. What people build takes 7
inline constexpr int64_t kMemoryPerByte = 12;
inline constexpr std::size_t kLargestTree = 255'000;  // bytes. Others can't be told of more at once
// Whether the others can be told of it, and can read a file that has many like this.
bool CanBeShared(const WorldTree&);
WorldTrees Split(const SavedEntityCollection&);

// Numbers for the objects of the level that a world was made from. They are equal on every machine. Objects that a later
// version of the level changes get other numbers.
std::vector<ObjectId> NumbersOfLevel(const SavedEntityCollection&);

// The tree without some of its objects. What was attached to one of them stays where it is, as a tree of its own. A group
// that has lost its last member disappears.
WorldTrees Without(const WorldTree&, const std::set<TreeId>& gone);

// Takes the refused changes out of `changes`. If a refused tree got objects from another one, that tree's change goes too:
// otherwise the objects would be lost.
WorldTrees TakeOut(WorldTrees& changes, const std::function<bool(const WorldTree&)>& isRefused);

// Leaves out what went from one tree into another: it is gone from the first only when the other is accepted.
WorldTrees WithoutMoves(WorldTrees changes);

engine::Mat4 PoseOf(const SavedEntity&);  // as seen from its parent
void Place(SavedEntity&, const engine::Mat4&);
void Turn(SavedEntity&, const SavedEntity& as);  // as seen from their parents, like Resize
void Resize(SavedEntity&, const SavedEntity& as);
std::vector<engine::Mat4> PosesOf(const SavedEntityCollection&);  // the pose of each object in the world

std::shared_ptr<EntityRestoreData> CopyOf(const EntityRestoreData&);  // records share their data, so it must not be changed

}  // namespace game
