#include "game/editor/undo/modification_commands.h"

#include <fmt/format.h>

#include <algorithm>
#include <tuple>

#include "engine/scene/transform.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/entity_data/pose_data.h"
#include "game/editor/scopes/others_work.h"
#include "game/editor/scopes/tree_changes.h"
#include "game/framework/collections/dictionary_diff.h"

using namespace engine;

namespace game {
namespace {

std::string TextOf(const Value& value) {
    if (value.IsNone()) return "NULL";
    return value.As<std::string>() ? '"' + value.Text() + '"' : value.Text();
}

std::string TextOf(const TransformState& state) {
    return fmt::format("{{ position={} | rotation={} | scale={} }}", Value(state.position).Text(),
                       Value(state.rotation.Angles()).Text(), Value(state.scale).Text());
}

Value ValueIn(const PropertyMaps& maps, const std::string& guid, const std::string& key) {
    const auto component = maps.find(guid);
    if (component == maps.end()) return {};
    const auto member = component->second.find(key);
    return member == component->second.end() ? Value() : member->second;
}

TransformSnapshot Place(SceneObject& object, const TransformState& state) {
    object.GetTransform().SetPose(state.position, state.rotation);
    object.GetTransform().SetLocalScale(state.scale);
    return TransformSnapshot::Capture(object);
}

}  // namespace

UndoOperationPtr PropertyModificationCommand::TryCreateCommand(const SceneObject& object, const PropertyMaps& oldValues,
                                                               const PropertyMaps& newValues) {
    auto command = std::make_shared<PropertyModificationCommand>(ObjectIdentification::GetIdentifier(object));
    for (const auto& [guid, before] : oldValues)
        if (const auto after = newValues.find(guid); after != newValues.end())
            command->Compare(guid, before, after->second, false);
    return command->oldValues_.empty() ? nullptr : command;
}

UndoOperationPtr PropertyModificationCommand::TryCreateCommand(const SceneObject& object, const std::string& componentId,
                                                               const PropertyMap& oldValues, const PropertyMap& newValues) {
    auto command = std::make_shared<PropertyModificationCommand>(ObjectIdentification::GetIdentifier(object));
    command->Compare(componentId, oldValues, newValues, true);
    return command->oldValues_.empty() ? nullptr : command;
}

void PropertyModificationCommand::Compare(const std::string& guid, const PropertyMap& before, const PropertyMap& after,
                                          bool includeMismatchKeys) {
    for (const auto& [key, difference] : DiffDictionaryContent(before, after, includeMismatchKeys)) {
        oldValues_[guid][key] = difference.oldValue;
        newValues_[guid][key] = difference.newValue;
    }
}

bool PropertyModificationCommand::Load(const PropertyMaps& values) const {
    SceneObject* const object = ObjectIdentification::TryFind(objectId_);
    if (object) SerializationHelper::LoadDataFromPropertyMaps(*object, values);
    return object;
}

std::string PropertyModificationCommand::ToString() const {
    std::string components;
    for (const auto& [guid, before] : oldValues_) {
        std::string properties;
        for (const auto& [key, value] : before)
            properties += fmt::format("{}propertyGuid={} | value=[{}]->[{}]", properties.empty() ? "" : ", ", key,
                                      TextOf(value), TextOf(newValues_.at(guid).at(key)));
        components +=
            fmt::format("{}componentGuid={} | properties={{ {} }}", components.empty() ? "" : ", ", guid, properties);
    }
    return fmt::format("[PropertyModificationCommand] {{ objectId={} | changeMap={{ {} }} }}", objectId_, components);
}

bool PropertyModificationCommand::GiveWayTo(OthersWork& work) {
    if (work.HasDeleted(objectId_)) return false;
    const Thing* const now = work.Now(objectId_);
    if (!now) return true;
    auto& left = HasBeenUndone() ? oldValues_ : newValues_;
    auto& former = HasBeenUndone() ? newValues_ : oldValues_;
    const bool isMoved = work.MoveOf(objectId_);
    const auto keeps = [&](const std::string& guid, const std::string& key) {
        const Value value = ValueIn(now->record->propertyMaps, guid, key);
        const bool isAsLeft = IsSame(value, left.at(guid).at(key)), isAsBefore = IsSame(value, former.at(guid).at(key));
        if (guid != TransformData::kDataGuid) return work.Keeps(objectId_, MemberAspect(guid, key), isAsLeft, isAsBefore);
        if (isMoved && (isAsLeft || isAsBefore)) work.SettleMove(objectId_);
        return !isMoved || isAsLeft;  // it may have gone along with its group, so a typed place is out of date
    };
    for (auto& [guid, members] : left) {
        std::set<std::string> theirs;
        for (const auto& [key, value] : members)
            if (!keeps(guid, key)) theirs.insert(key);
        for (const std::string& key : theirs) members.erase(key), former.at(guid).erase(key);
    }
    return std::ranges::any_of(left, [](const auto& component) { return !component.second.empty(); });
}

UndoOperationPtr TransformModificationCommand::Create(const SceneObject& obj, const TransformState& oldState) {
    return std::make_shared<TransformModificationCommand>(ObjectIdentification::GetIdentifier(obj), oldState,
                                                          TransformState::Create(obj.GetTransform()));
}

UndoOperationPtr TransformModificationCommand::TryCreateIfChanged(const SceneObject& obj, const TransformState& oldState) {
    return TransformState::Create(obj.GetTransform()) == oldState ? nullptr : Create(obj, oldState);
}

bool TransformModificationCommand::Move(const TransformState& from, const TransformState& to) const {
    SceneObject* const object = ObjectIdentification::TryFind(objectId_);
    if (!object) {
        LogUndoMessage(true, fmt::format("Failed to find object with identifier {}", objectId_));
        return false;
    }
    const TransformSnapshot previous = Place(*object, from);
    const TransformSnapshot current = Place(*object, to);
    SceneObjectUtils::ResetObjectPosition(*object);
    RuntimeEditorEvents::NotifyEntityTransformChanged(
        EntityTransformChangeData{object->Get<RuntimeEntityBase>(), previous, current});
    return true;
}

// Goes on from where others have left the object. If they have moved its group, its own move is undone within that group.
bool TransformModificationCommand::GiveWayTo(OthersWork& work) {
    if (work.HasDeleted(objectId_)) return false;
    const OthersWork::Move* const move = work.MoveOf(objectId_);
    if (!move) return true;
    const auto& [before, after, inGroup] = *move;
    const auto turn = [](const Mat4& pose) { return Quat::Look(pose.Vector(Vec3::Forward()), pose.Vector(Vec3::Up())); };
    const Vec3 size{Length(inGroup.Vector(Vec3::Right())), Length(inGroup.Vector(Vec3::Up())),
                    Length(inGroup.Vector(Vec3::Forward()))};
    const TransformState now{turn(after), after.Point({}), size};
    const auto& [former, left] = HasBeenUndone() ? std::tie(newState_, oldState_) : std::tie(oldState_, newState_);
    if (now == former || now == left) {
        work.SettleMove(objectId_);
        return now == left;
    }
    const bool isMoved = work.HasChanged(objectId_, kPlace), isTurned = work.HasChanged(objectId_, kTurn),
               isResized = work.HasChanged(objectId_, kSize), hasAnotherOrigin = work.HasChanged(objectId_, kOrigin);
    for (TransformState* state : {&oldState_, &newState_}) {
        Mat4 pose = Mat4::Pose(state->position, state->rotation, state->scale);
        if (hasAnotherOrigin) pose = pose * Inverse(before) * after;
        else if (!isMoved && !isTurned && !isResized) pose = after * Inverse(before) * pose;
        state->position = (isMoved ? after : pose).Point({});
        state->rotation = turn(isTurned ? after : pose);
        if (isResized) state->scale = size;
    }
    return oldState_ != newState_;
}

std::string TransformModificationCommand::ToString() const {
    return fmt::format("TransformModificationCommand {{objectId={} | oldData={} | newData={} }}", objectId_,
                       TextOf(oldState_), TextOf(newState_));
}

void TransformModificationCommand::Builder::Add(const SceneObject& obj) {
    map_.try_emplace(ObjectIdentification::GetIdentifier(obj), TransformState::Create(obj.GetTransform()));
}

UndoOperationPtr TransformModificationCommand::Builder::Build() {
    std::vector<UndoOperationPtr> moves;
    for (const auto& [id, before] : map_)
        if (const SceneObject* object = ObjectIdentification::TryFind(id))
            if (UndoOperationPtr move = TryCreateIfChanged(*object, before)) moves.push_back(std::move(move));
    return moves.empty() ? nullptr : std::make_shared<AggregateUndoOperation>(std::move(moves));
}

}  // namespace game
