#include "game/driving/failures/wreckage.h"

#include <algorithm>
#include <vector>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/physics/query.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/breakaway_part.h"

using namespace engine;

namespace game {

static constexpr float kLookEvery = 0.5f;  // seconds
static constexpr float kWrithes = 3;       // seconds in one place after which a chain counts as still
static constexpr float kLost = 50;         // metres below where it came off: it has left the level, and would fall for ever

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
    age_ += kLookEvery;
    const auto bodies = GetAll<Body>(Where::Below);
    if (bodies.empty()) return SetEnabled(false);
    if (bodies[0]->WorldCentreOfMass().y < lostBelow_) return Destroy(&GetObject());

    if (!LiesStill(bodies) || !LiesOnGround()) return;
    if (still_ >= kSceneryAfter) return BecomeScenery();
    for (Body* body : bodies)
        if (!body->Asleep()) body->Sleep();
}

// Some wrecks never come to rest by themselves, so any of these is enough:
// - since the last look, no piece has moved or turned, but for the trembling of thin plates;
// - no piece has moved for a while, though it turns: small ones dance from corner to corner;
// - the pieces move, but the wreck as a whole stays where it is: a torn tread is a chain that writhes.
// The older a wreck is, the more counts as staying.
bool Wreckage::LiesStill(std::span<Body* const> bodies) {
    constexpr float kDances = 1.5f;  // seconds
    auto [moved, turned] = SinceLastLook(bodies);
    if (StaysInPlace(bodies)) moved = turned = false;
    still_ = moved ? 0 : still_ + kLookEvery;
    return !moved && (!turned || still_ >= kDances);
}

float Wreckage::Patience() const { return 1 + age_ / 10; }

Wreckage::Motion Wreckage::SinceLastLook(std::span<Body* const> bodies) {
    constexpr float kStillMetres = 0.03f, kStillDegrees = 3;
    Motion motion;
    last_.resize(bodies.size());
    for (std::size_t i = 0; i < bodies.size(); i++) {
        const Place now{bodies[i]->WorldCentreOfMass(), bodies[i]->GetTransform().Rotation()};
        motion.moved |= Distance(now.centre, last_[i].centre) > kStillMetres * Patience();
        motion.turned |= Angle(now.turn, last_[i].turn) > kStillDegrees;
        last_[i] = now;
    }
    return motion;
}

bool Wreckage::StaysInPlace(std::span<Body* const> bodies) {
    constexpr float kMetres = 0.3f;
    Vec3 middle;
    for (const Body* body : bodies) middle += body->WorldCentreOfMass() / float(bodies.size());
    onSpot_ += kLookEvery;
    if (Distance(middle, spot_) > kMetres * Patience()) spot_ = middle, onSpot_ = 0;
    return onSpot_ >= kWrithes;
}

bool Wreckage::LiesOnGround() const {
    constexpr float kThickest = 1.5f;  // metres
    Collider* room[8];
    const auto own = GetAll<Collider>(Where::Below);
    if (own.empty()) return false;
    Bounds below = own[0]->WorldBounds();
    for (const Collider* part : own) below.Include(part->WorldBounds());
    if (below.half.y > kThickest && onSpot_ < 2 * kWrithes)
        return false;  // a chain may be caught in the ground, and hang there
    // higher, but not moved down: the box of a thin piece would lie under the ground, which has no inside
    below.half.y += 0.05f;
    const auto around = Physics::Overlap(Volume::Box(below.centre, below.half), room, {.except = &GetObject()});
    return !around.empty() && std::ranges::none_of(around, [](const Collider* other) {
        const Body* carrier = other->AttachedBody();
        return carrier && !carrier->Get<Wreckage>(Where::Above);
    });
}

void Wreckage::BecomeScenery() {
    settled_ = true;
    for (Joint* joint : GetAll<Joint>(Where::Below, Inactive::Include)) Destroy(joint);
    for (Collider* collider : GetAll<Collider>(Where::Below, Inactive::Include)) Destroy(collider);
    Destroy(Get<DetachedWheelSeparationGuard>());
    for (Body* body : GetAll<Body>(Where::Below, Inactive::Include)) Destroy(body);
    SetEnabled(false);
}

void Wreckage::Describe(Type<Wreckage>& t) { t.Name("Wreckage").Base<Behaviour>(); }

}  // namespace game
