#pragma once

#include <set>
#include <string>

#include "game/editor/scopes/world_tree.h"

// Several players may change one tree within seconds, none of them knowing what the others do. These put all of it together.
//
// What can be changed about an object by itself is an aspect: where it stands, how it is turned, its name, each saved member of
// its components. If two players change the same aspect, the later one counts.
namespace game {

// These aren't changed if the object has only gone along with its group.
inline constexpr const char *kPlace = "place", *kTurn = "turn", *kSize = "size";
inline constexpr const char* kOrigin = "origin";  // kPlace of a group whose members have stayed where they were
inline constexpr const char *kParent = "parent", *kName = "name";
inline constexpr const char* kKind = "kind";  // what it is made from, which only an undo can change
std::string MemberAspect(const std::string& dataGuid, const std::string& key);

Aspects Differences(const WorldTrees& before, const WorldTrees& after);  // about objects that stand in both
WorldTree ChangeBetween(const WorldTree& before, WorldTree after);       // `after`, with what its builder has done

// What has become of all objects, whoever has done it, and whether by itself or with a group.
struct WorldChanges {
    std::set<TreeId> gone;
    std::set<TreeId> different;  // new, or they stand or look otherwise
    std::set<TreeId> regrouped;  // they hang on something else, and are as before in all else
};
WorldChanges ChangesBetween(const WorldTrees& before, const WorldTrees& after);

bool Includes(const WorldTree& present, const WorldTree& change);  // whether the builder need not send this again

}  // namespace game
