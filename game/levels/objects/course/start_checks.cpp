#include "game/levels/objects/course/start_checks.h"

#include <algorithm>
#include <array>

#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/levels/objects/course/triggers.h"

using namespace engine;

namespace game {

void CourseChecker::OnStart() {
    isValid_ = !FindsFault();
    if (!isValid_) Activate();
}

template <class Trigger> bool CourseChecker::Finds(const Volume& volume, bool below) const {
    const Filter filter{.layers = layerMask, .triggers = true, .except = &GetObject()};
    const auto carriesIt = [](const Collider* found) { return found->Get<Trigger>() != nullptr; };
    std::array<Collider*, 256> room;
    if (std::ranges::any_of(Physics::Overlap(volume, room, filter), carriesIt)) return true;
    const auto first = below ? Physics::Raycast({GetTransform().Position(), -Vec3::Up()}, kInfinity, filter) : std::nullopt;
    return first && carriesIt(first->collider);
}

bool StartFinishOverlapChecker::FindsFault() const {
    return Finds<FinishTrigger>(Volume::Ball(GetTransform().Position(), 3), true);
}

bool StartRestartOverlapChecker::FindsFault() const {
    return Finds<RestartTrigger>(Volume::Box(GetTransform().Position(), {3, 2, 3}, GetTransform().Rotation()), true);
}

bool StartAboveLavaChecker::FindsFault() const {
    if (!lavaCollider) return false;
    const Transform& area = lavaCollider->GetTransform();
    const Vec3 away = GetTransform().Position() - area.PointToWorld(lavaCollider->Centre());
    const Vec3 half = lavaCollider->Size() * area.WorldScale() / 2;
    return std::abs(away.x) > std::abs(half.x) || std::abs(away.z) > std::abs(half.z);
}

void FinishTriggerOverlapChecker::SetFinishTriggerCollider(Collider* finish) { collider_ = finish; }

bool FinishTriggerOverlapChecker::FindsFault() const {
    if (!collider_) return !IsValid();
    const Bounds box = collider_->WorldBounds();
    return Finds<RestartTrigger>(Volume::Ball(box.centre, Length(box.half)), false);
}

void CourseChecker::Describe(Type<CourseChecker>& t) {
    t.Name("CourseChecker").Base<SaveBlocker>();
    t.Field("layerMask", &CourseChecker::layerMask);
}

void StartFinishOverlapChecker::Describe(Type<StartFinishOverlapChecker>& t) {
    t.Name("StartFinishOverlapChecker").Base<CourseChecker>();
}

void StartRestartOverlapChecker::Describe(Type<StartRestartOverlapChecker>& t) {
    t.Name("StartRestartOverlapChecker").Base<CourseChecker>();
}

void StartAboveLavaChecker::Describe(Type<StartAboveLavaChecker>& t) {
    t.Name("StartAboveLavaChecker").Base<CourseChecker>();
    t.Field("lavaCollider", &StartAboveLavaChecker::lavaCollider);
}

void FinishTriggerOverlapChecker::Describe(Type<FinishTriggerOverlapChecker>& t) {
    t.Name("FinishTriggerOverlapChecker").Base<CourseChecker>();
}

}  // namespace game
