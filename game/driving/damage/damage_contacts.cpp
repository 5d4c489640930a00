#include "game/driving/damage/damage_contacts.h"

#include <algorithm>

#include "engine/audio/source.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/particles.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_target.h"
#include "game/framework/scene/layers.h"

using namespace engine;

namespace game {

void DamageTargetCollisionProxy::AddReceiver(DamageTarget& target) {
    if (!std::ranges::count(receivers_, Ref(&target))) receivers_.push_back(&target);
}

void DamageTargetCollisionProxy::Forward(const Collision& collision, void (DamageTarget::*event)(const Collision&)) {
    std::erase_if(receivers_, [](const Ref<DamageTarget>& target) { return !target; });
    for (const Ref<DamageTarget>& target : receivers_)
        if (target && &target->GetObject() != &collision.own.GetObject()) (target.Get()->*event)(collision);
}

void DamageTargetCollisionProxy::OnCollisionEnter(const Collision& c) { Forward(c, &DamageTarget::OnCollisionEnter); }
void DamageTargetCollisionProxy::OnCollisionStay(const Collision& c) { Forward(c, &DamageTarget::OnCollisionStay); }
void DamageTargetCollisionProxy::OnCollisionExit(const Collision& c) { Forward(c, &DamageTarget::OnCollisionExit); }

void DamageTargetCollisionProxy::Describe(Type<DamageTargetCollisionProxy>& t) {
    t.Name("DamageTargetCollisionProxy").Base<Behaviour>();
}

void DamageTargetParent::OnCollisionEnter(const Collision& collision) {
    const DentChance chance = DentChance::Draw();
    for (const Ref<DamageTarget>& target : targets)
        if (target) target->DoCollision(true, collision, false, chance);
}

void DamageTargetParent::Describe(Type<DamageTargetParent>& t) {
    t.Name("DamageTargetParent").Base<Behaviour>();
    t.Field("targets", &DamageTargetParent::targets);
}

// ---- Sounds and sparks

static constexpr float kFullDamage = 100;

void DamageSound::OnStart() {
    for (AudioSource* source : GetAll<AudioSource>(Where::Below)) audioSources_.push_back(source);
}

void DamageSound::Play(float damage) {
    auto* const own = Get<AudioSource>();
    if (!own || audioSources_.empty() || Time::Now() - lastPlay_ <= 0.2) return;
    lastPlay_ = Time::Now();
    const AudioSource* chosen = audioSources_[std::size_t(Random::Shared().Range(0, int(audioSources_.size())))].Get();
    if (chosen && chosen->Clip()) own->PlayOnce(chosen->Clip(), std::clamp(damage * 0.1f, 0.1f, 1.f));
}

void DamageSound::Describe(Type<DamageSound>& t) { t.Name("DamageSound").Base<Behaviour>(); }

void DamageTrigger::OnTriggerEnter(Collider&) {
    if (damageSound) damageSound->Play(kFullDamage);
}

void DamageTrigger::OnCollisionEnter(const Collision& collision) {
    CollisionEnter(collision);
    if (damageSound) damageSound->Play(kFullDamage);
    onGround = true;
}

void DamageTrigger::CollisionEnter(const Collision& collision) {
    const Layers& layers = Layers::Instance();
    if (!spark || !((layers.metal & ~layers.wheels) >> collision.other.GetObject().Layer() & 1)) return;
    if (Length(collision.relativeVelocity) <= 1.5f || collision.points.empty()) return TurnOffSpark();
    spark->GetTransform().SetPosition(collision.points[0].point);
    spark->Settings().emits = true;
    Call(&DamageTrigger::TurnOffSpark, 0.5);
}

void DamageTrigger::TurnOffSpark() {
    if (spark) spark->Settings().emits = false;
}

float DamageTrigger::ClosestDistance(Vec3 position, const Mesh& mesh, const Transform& place) {
    float nearest = kInfinity;
    for (const Vec3 corner : mesh.Data().points) nearest = std::min(nearest, Distance(position, place.PointToWorld(corner)));
    return nearest;
}

void DamageTrigger::Describe(Type<DamageTrigger>& t) {
    t.Name("DamageTrigger").Base<Behaviour>();
    t.Field("spark", &DamageTrigger::spark);
    t.Field("damageSound", &DamageTrigger::damageSound);
}

void RegionDamageTriggerMessage::OnCollisionEnter(const Collision& collision) {
    const List<DamageTrigger*> triggers = GetAll<DamageTrigger>(Where::Above);
    if (triggers.empty()) Log::Error("CollisionEnter has no receiver", this);
    for (DamageTrigger* trigger : triggers) trigger->CollisionEnter(collision);
}

void RegionDamageTriggerMessage::OnCollisionExit(const Collision&) {
    for (DamageTrigger* trigger : GetAll<DamageTrigger>(Where::Above)) trigger->onGround = false;
}

void RegionDamageTriggerMessage::Describe(Type<RegionDamageTriggerMessage>& t) {
    t.Name("RegionDamageTriggerMessage").Base<Behaviour>();
}

}  // namespace game
