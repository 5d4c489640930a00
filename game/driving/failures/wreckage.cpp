#include "game/driving/failures/wreckage.h"

#include <algorithm>
#include <vector>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/breakaway_part.h"

using namespace engine;

namespace game {

static constexpr float kLookEvery = 0.5f;                        // seconds
static constexpr float kStillMetres = 0.03f, kStillDegrees = 3;  // between two looks: thin plates tremble for ever

static constexpr float kLost = 50;  // metres below where it came off: it has left the level, and would fall for ever

static std::vector<Wreckage*> all;  // the oldest first

void Wreckage::OnAwake() {
    lostBelow_ = GetTransform().Position().y - kLost;
    all.push_back(this);
    for (std::size_t i = 0; i + most < all.size(); i++) Destroy(&all[i]->GetObject());
}

void Wreckage::OnDestroy() { std::erase(all, this); }

void Wreckage::OnPhysics() {
    if (!Time::Reached(nextLook_)) return;
    nextLook_ = Time::Now() + kLookEvery;
    auto* body = Get<Body>();
    if (!body) return SetEnabled(false);

    const Vec3 position = GetTransform().Position();
    if (position.y < lostBelow_) return Destroy(&GetObject());
    const Quat rotation = GetTransform().Rotation();
    const bool moved = Distance(position, lastPosition_) > kStillMetres || Angle(rotation, lastRotation_) > kStillDegrees;
    lastPosition_ = position;
    lastRotation_ = rotation;
    still_ = moved ? 0 : still_ + kLookEvery;
    if (moved || !LiesOnGround()) return;
    if (still_ >= kSceneryAfter) BecomeScenery();
    else if (!body->Asleep()) body->Sleep();
}

bool Wreckage::LiesOnGround() const {
    constexpr float kThickest = 1.5f;  // metres
    Collider* room[8];
    const auto* own = Get<Collider>(Where::Below);
    if (!own) return false;
    Bounds below = own->WorldBounds();
    below.centre.y -= 0.05f;
    if (below.half.y > kThickest) return false;
    bool held = false;
    for (const Collider* other : Physics::Overlap(Volume::Box(below.centre, below.half), room)) {
        if (other->GetTransform().IsUnder(GetTransform())) continue;
        const Body* carrier = other->AttachedBody();
        if (carrier && !carrier->Get<Wreckage>()) return false;
        held = true;
    }
    return held;
}

void Wreckage::BecomeScenery() {
    settled_ = true;
    for (Collider* collider : GetAll<Collider>(Where::Below, Inactive::Include)) Destroy(collider);
    Destroy(Get<DetachedWheelSeparationGuard>());
    Destroy(Get<Body>());
    SetEnabled(false);
}

void Wreckage::Describe(Type<Wreckage>& t) { t.Name("Wreckage").Base<Behaviour>(); }

}  // namespace game
