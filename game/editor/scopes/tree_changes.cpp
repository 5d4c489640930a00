#include "game/editor/scopes/tree_changes.h"

#include <algorithm>
#include <array>
#include <map>
#include <typeinfo>

#include "game/editor/scopes/thing.h"
#include "game/editor/scopes/typed_pose.h"

using namespace engine;

namespace game {
namespace {

bool IsSameKind(const SavedEntity& a, const SavedEntity& b) {
    if (a.predefinedObjectId != b.predefinedObjectId || bool(a.data) != bool(b.data)) return false;
    if (!a.data) return true;
    const EntityRestoreData &data = *a.data, &other = *b.data;
    const auto *prop = dynamic_cast<const PropEntityRestorationData*>(&data),
               *otherProp = dynamic_cast<const PropEntityRestorationData*>(&other);
    return prop && otherProp ? prop->assetProxy == otherProp->assetProxy : typeid(data) == typeid(other);
}

bool IsWhereItWas(const Thing& before, const Thing& after) { return IsSame(before.pose, after.pose); }
bool HasItsPlaceInTheGroup(const Thing& before, const Thing& after) {
    return IsSame(PoseOf(*before.record), PoseOf(*after.record));
}

// An emptied group stands where its last member stood. That says nothing of those who may still be in it for the others.
std::set<TreeId> EmptiedGroups(const Things& before, const Things& after) {
    std::set<TreeId> groups;
    for (const auto& [id, member] : before)
        if (const auto group = after.find(member.parent); group != after.end())
            if (dynamic_cast<const EntityGroupRestorationData*>(group->second.record->data.get()))
                groups.insert(group->first);
    for (const auto& [id, member] : after) groups.erase(member.parent);
    return groups;
}

// When something joins or leaves a group, the group's origin moves to the new middle, and its members stay where they are.
std::set<TreeId> GroupsWithAnotherOrigin(const Things& before, const Things& after) {
    std::set<TreeId> groups = EmptiedGroups(before, after);
    for (const auto& [id, member] : before)
        if (const auto now = after.find(id); member.parent && now != after.end() && now->second.parent == member.parent)
            if (!groups.contains(member.parent) && IsWhereItWas(member, now->second) &&
                !HasItsPlaceInTheGroup(member, now->second))
                groups.insert(member.parent);
    return groups;
}

void Compare(TreeId id, const Thing& before, const Thing& after, bool hasAnotherOrigin, Aspects& differences) {
    const auto add = [&](const std::string& aspect) { differences.emplace(id, aspect); };
    if (before.parent != after.parent) add(kParent);
    // What has only gone along with its group has the same pose in there.
    const auto differs = [&](bool (*in)(const Mat4&, const Mat4&)) {
        return in(before.pose, after.pose) &&
               (before.parent != after.parent || in(PoseOf(*before.record), PoseOf(*after.record)));
    };
    if (differs(&IsMoved)) add(hasAnotherOrigin ? kOrigin : kPlace);
    if (differs(&IsTurned)) add(kTurn);
    if (differs(&IsResized)) add(kSize);
    if (NameOf(*before.record) != NameOf(*after.record)) add(kName);
    if (!IsSameKind(*before.record, *after.record)) add(kKind);
    const PropertyMaps &old = before.record->propertyMaps, &now = after.record->propertyMaps;
    const auto addAll = [&](const std::string& guid, const PropertyMap& values) {
        add(MemberAspect(guid, ""));
        for (const auto& [key, value] : values) add(MemberAspect(guid, key));
    };
    for (const auto& [guid, values] : old)
        if (!now.contains(guid) && guid != kTypedPose) addAll(guid, values);
    for (const auto& [guid, values] : now) {
        if (guid == kTypedPose) continue;
        const auto found = old.find(guid);
        if (found == old.end()) {
            addAll(guid, values);
            continue;
        }
        for (const auto& [key, value] : values)
            if (const auto was = found->second.find(key); was == found->second.end() || !IsSame(was->second, value))
                add(MemberAspect(guid, key));
        for (const auto& [key, value] : found->second)
            if (!values.contains(key)) add(MemberAspect(guid, key));
    }
}

}  // namespace

std::string MemberAspect(const std::string& dataGuid, const std::string& key) {
    if (dataGuid != kTypedPose) return dataGuid + "/" + key;
    return key == "positionData" ? kPlace : key == "rotationData" ? kTurn : kSize;
}

Aspects Differences(const WorldTrees& before, const WorldTrees& after) {
    const Things old = ThingsOf(before), now = ThingsOf(after);
    const std::set<TreeId> reset = GroupsWithAnotherOrigin(old, now);
    Aspects differences;
    for (const auto& [id, thing] : now)
        if (const auto was = old.find(id); was != old.end())
            Compare(id, was->second, thing, reset.contains(id), differences);
    return differences;
}

static std::set<TreeId> Missing(const std::vector<TreeId>& all, const std::vector<TreeId>& in) {
    std::set<TreeId> missing(all.begin(), all.end());
    for (const TreeId id : in) missing.erase(id);
    return missing;
}

static std::map<TreeId, std::set<TreeId>> MembersIn(const WorldTree& tree) {
    const std::vector<TreeId> ids = tree.Objects();
    std::map<TreeId, std::set<TreeId>> members;
    for (std::size_t i = 1; i < ids.size(); i++)
        members[ids[std::size_t(tree.objects->entities[i].parentIndex)]].insert(ids[i]);
    return members;
}

// Groups whose members are all new. Each goes when the last of its old ones does, which may be before this change arrives.
static std::set<TreeId> Refilled(const WorldTree& before, const WorldTree& after) {
    std::set<TreeId> refilled;
    const auto old = MembersIn(before);
    for (const auto& [group, now] : MembersIn(after)) {
        const auto were = old.find(group);
        if (were == old.end()) continue;
        if (std::ranges::none_of(were->second, [&](TreeId id) { return now.contains(id); })) refilled.insert(group);
    }
    return refilled;
}

WorldTree ChangeBetween(const WorldTree& before, WorldTree after) {
    const std::vector<TreeId> old = before.Objects(), now = after.Objects();
    after.brought = Missing(now, old), after.took = Missing(old, now);
    after.brought.merge(Refilled(before, after));
    if (after.objects) after.changed = Differences({before}, {after});
    return after;
}

static bool IsDifferent(TreeId id, const Thing& before, const Thing& after) {
    constexpr float kRounded = 0.02f;  // metres, of typed positions
    if (!IsWhereItWas(before, after)) return true;
    if (Distance(ShownAt(*before.record, before.pose), ShownAt(*after.record, after.pose)) > kRounded) return true;
    Aspects aspects;
    Compare(id, before, after, false, aspects);
    return std::ranges::any_of(aspects, [](const auto& aspect) {
        return !std::ranges::count(std::array<std::string, 4>{kParent, kPlace, kTurn, kSize}, aspect.second);
    });
}

WorldChanges ChangesBetween(const WorldTrees& before, const WorldTrees& after) {
    const Things old = ThingsOf(before), now = ThingsOf(after);
    WorldChanges changes;
    for (const auto& [id, thing] : old)
        if (!now.contains(id)) changes.gone.insert(id);
    for (const auto& [id, thing] : now)
        if (const auto was = old.find(id); was == old.end() || IsDifferent(id, was->second, thing))
            changes.different.insert(id);
        else if (was->second.parent != thing.parent) changes.regrouped.insert(id);
    return changes;
}

bool Includes(const WorldTree& present, const WorldTree& change) {
    if (!present.objects || !change.objects) return !present.objects && !change.objects;
    const std::vector<TreeId> objects = present.Objects();
    const std::set<TreeId> there(objects.begin(), objects.end());
    const std::vector<TreeId> wanted = change.Objects();
    if (!std::ranges::includes(there, std::set(wanted.begin(), wanted.end()))) return false;
    if (std::ranges::any_of(change.took, [&](TreeId id) { return there.contains(id); })) return false;
    return std::ranges::none_of(Differences({present}, {change}), [&](const auto& aspect) {
        const bool isOwn = !change.changed || change.changed->contains(aspect) || change.brought.contains(aspect.first);
        return isOwn && aspect.second != kOrigin;
    });
}

}  // namespace game
