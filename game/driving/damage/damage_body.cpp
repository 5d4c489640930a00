#include "game/driving/damage/damage_body.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/hud/crowd.h"
#include "game/framework/events/tagged_events.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

// Loose parts and rubble don't hold a truck up.
static bool IsRubble(const Collision& collision, int pieceLayer) {
    return collision.OtherObject().HasTag("Debris") || collision.other.GetObject().Layer() == pieceLayer;
}

void DamageBody::OnAwake() {
    pieceLayer_ = engine::Layers::Index("Piece");
    groundLayer_ = engine::Layers::Index("Ground");
}

bool DamageBody::Ignores(const Collision& collision) const { return ignoreLayer >> collision.OtherObject().Layer() & 1; }
bool DamageBody::IsSelf(const Collision& collision) const { return collision.other.GetTransform().IsUnder(GetTransform()); }

void DamageBody::OnCollisionEnter(const Collision& collision) {
    if (!damageController || Ignores(collision) || collision.points.empty()) return;
    TaggedEvents::Invoke("FireworkTrigger", "ObjectCollision");
    constexpr int kSilent = 24;         // the layer of rubble, which makes no sound here
    constexpr float kDeadened = 0.65f;  // hits on the ground sound softer, since the wheels take most of the blow
    const auto [point, normal, gap] = collision.points[0];
    const float speed = std::abs(Dot(collision.relativeVelocity, normal));
    const bool heard = collision.other.GetObject().Layer() != kSilent && !IsSelf(collision);
    damageController->BodyCollision(collision);
    const Body* body = Get<Body>();
    if (!heard || !body || body->Kinematic()) return;
    const bool onGround = collision.other.GetObject().Layer() == groundLayer_;
    SoundManager::PlayRandomMetalHitLarge(point, onGround ? std::min(speed, SoundManager::kCrash) * kDeadened : speed);
    Crowd::Stir(speed / SoundManager::kCrash);
}

void DamageBody::OnCollisionStay(const Collision& collision) {
    if (!damageController || Ignores(collision) || IsRubble(collision, pieceLayer_) || IsSelf(collision)) return;
    damageController->onGroundBody = true;
    damageController->BodyScrape(collision);
}

void DamageBody::OnCollisionExit(const Collision&) {
    if (damageController) damageController->onGroundBody = false;
}

void DamageBody::Describe(Type<DamageBody>& t) {
    t.Name("DamageBody").Base<Behaviour>();
    t.Field("damageController", &DamageBody::damageController);
    t.Field("ignoreLayer", &DamageBody::ignoreLayer);
}

void DamageWheel::OnAwake() { pieceLayer_ = engine::Layers::Index("Piece"); }

void DamageWheel::OnCollisionEnter(const Collision& collision) {
    if (!damageController) return;
    damageController->OnWheelPartCollisionEnter(collision);
    if (IsRubble(collision, pieceLayer_)) return;
    (front ? damageController->onGroundFront : damageController->onGroundBack) = true;
}

void DamageWheel::OnCollisionExit(const Collision&) {
    if (damageController) (front ? damageController->onGroundFront : damageController->onGroundBack) = false;
}

void DamageWheel::Describe(Type<DamageWheel>& t) {
    t.Name("DamageWheel").Base<Behaviour>();
    t.Field("damageController", &DamageWheel::damageController);
    t.Field("front", &DamageWheel::front);
}

}  // namespace game
