#include "game/editor/entities/object_identification.h"

#include <random>
#include <unordered_map>
#include <utility>

#include "engine/core/error.h"

using namespace engine;

namespace game::ObjectIdentification {
namespace {

std::unordered_map<ObjectId, int32_t> _lookupA;  // from ids to instance ids, and back
std::unordered_map<int32_t, ObjectId> _lookupB;
ObjectId _internalIdCounter = 0;
bool _isShared = false;

// Random, so that no other game can take a number before it is given here.
ObjectId Step() {
    static std::random_device random;
    return _isShared ? 1 + ObjectId(random()) : 1;
}

}  // namespace

ObjectId GetIdentifier(const SceneObject& obj) {
    if (const ObjectId id = GetIdentifierOrDefault(obj)) return id;
    SetIdentifier(obj, _internalIdCounter += Step());
    return _internalIdCounter;
}

// From here on, ids begin anywhere in the lower half of all positive numbers, so that those of several games don't meet.
void BeginSharing() {
    std::random_device random;
    if (!std::exchange(_isShared, true)) _internalIdCounter |= ObjectId(random() >> 2 | 1) << 32;
}

ObjectId GetIdentifierOrDefault(const SceneObject& obj) {
    if (obj.IsDestroyed()) throw InvalidOperation("Argument obj is destroyed.");
    const auto found = _lookupB.find(obj.InstanceId());
    return found == _lookupB.end() ? 0 : found->second;
}

void SetIdentifier(const SceneObject& obj, ObjectId id) {
    _lookupA.erase(GetIdentifierOrDefault(obj));
    if (const auto holder = _lookupA.find(id); holder != _lookupA.end()) _lookupB.erase(holder->second);
    _lookupA[id] = obj.InstanceId();
    _lookupB[obj.InstanceId()] = id;
}

SceneObject* TryFind(ObjectId id) {
    const auto found = _lookupA.find(id);
    return found == _lookupA.end() ? nullptr : static_cast<SceneObject*>(Object::Find(found->second));
}

}  // namespace game::ObjectIdentification
