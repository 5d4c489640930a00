#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "game/editor/saving/scene_edit_data.h"

namespace game {

using TreeId = int64_t;  // the number of an object, for life: on top of a tree or somewhere in a group. 0: none

// What is changed, sent and stored as one: an object without a parent, with all that lies below it.
struct WorldTree {
    TreeId id = 0;                                              // that of the object on top
    int64_t edit = 0;                                           // of two with one id the higher counts
    std::shared_ptr<const SavedEntityCollection> objects = {};  // with their numbers. None: it was deleted

    // Of a change: what its builder put into the tree or took out of it. Whatever else tells it from the present state is
    // the work of others, which the builder has not heard of yet.
    std::set<TreeId> brought = {}, took = {};

    engine::Vec3 Position() const;
    std::vector<TreeId> Objects() const;      // itself first
    bool operator==(const WorldTree&) const;  // whether they look alike, whatever their edits are
};
using WorldTrees = std::vector<WorldTree>;

// Objects that came with the scene have a number that everybody works out alike. Those that players make have positive ones.
TreeId NumberOfPredefined(std::string_view predefinedObjectId);
TreeId NumberOfDeleted(std::string_view predefinedObjectId);  // what stands in the place of such an object

// Both for the wire and for files: a level like any other, whose objects know their numbers.
SceneEditData Pack(const WorldTrees&);
WorldTrees Unpack(const SceneEditData&);  // throws FormatError
WorldTrees Split(const SavedEntityCollection&);

// For the objects of the level that a world was made from: alike on every machine, and other ones for what a later version of the
// level changes.
std::vector<ObjectId> NumbersOfLevel(const SavedEntityCollection&);

// What is left when some of its objects are gone. What hung on one of them stands by itself then, where it was; a group that
// has lost its last member goes, too.
WorldTrees Without(const WorldTree&, const std::set<TreeId>& gone);

// Takes out of the changes those that are refused, and with them all that gave something to one of these: without it, that would
// be gone.
WorldTrees TakeOut(WorldTrees& changes, const std::function<bool(const WorldTree&)>& isRefused);

// Leaves out what went from one tree into another: it is gone from the first only when the other is accepted.
WorldTrees WithoutMoves(WorldTrees changes);

std::vector<engine::Mat4> PosesOf(const SavedEntityCollection&);  // of each, in the world

}  // namespace game
