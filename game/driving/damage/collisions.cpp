// From a contact to a dent.
#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"

using namespace engine;

namespace game {

static constexpr float kLightDent = 2.5f;  // m/s

DentChance DentChance::Draw() {
    Random& chance = Random::Shared();
    const Vec3 jitter = chance.InSphere();
    return {jitter, chance.Range(0.f, 1.f)};
}

// A truck's controller hears of this collision too, and tells all parts of the truck at once.
void DamageTarget::OnCollisionEnter(const Collision& collision) {
    if (!controller) DoCollision(false, collision, false);
}

void DamageTarget::DoCollision(bool fromNeighbour, const Collision& collision, bool skipNeighbourPropagation,
                               const DentChance& chance) {
    if (!started || !meshFilter || collision.points.empty()) return;
    if (ignoreSelf && &collision.OtherObject().GetTransform().Root() == &GetTransform().Root()) return;
    if (!fromNeighbour) {
        if (Time::Now() - lastCollision <= collisionRate) return;
        if (!skipNeighbourPropagation)
            for (const Ref<DamageTarget>& neighbour : neighbours)
                if (neighbour) neighbour->DoCollision(true, collision, false, chance);
        lastCollision = Time::Now();
    }

    const Vec3 normal = collision.points[0].normal;
    const float speed = std::abs(Dot(collision.relativeVelocity, normal));
    if (speed > kLightDent) BumpRattle(0.03f * speed);
    if (!suppressStructuralDamage) Dent(collision, normal, speed, chance);
}

void DamageTarget::Dent(const Collision& collision, Vec3 normal, float speed, const DentChance& chance) {
    struct Kind {
        float jitter, power, least, most;  // power: for each m/s, times something between the last two
    };
    constexpr Kind kHeavy{0.22f, 0.035f, 0.85f, 1.3f}, kLight{0.6f, 0.016f, 0.6f, 1};
    const bool heavy = speed >= dentThreshold;
    if (!heavy && (speed <= kLightDent || heavyImpactsOnly)) return;

    const Kind& kind = heavy ? kHeavy : kLight;
    const Transform& place = GetTransform();
    DeformMesh({.position = place.PointToLocal(collision.points[0].point),
                .direction = Normalise(place.DirectionToLocal(normal) + chance.jitter * kind.jitter),
                .normal = normal,
                .velocity = collision.relativeVelocity,
                .power = speed * kind.power * collideMultiplier * Lerp(kind.least, kind.most, chance.power)});
}

}  // namespace game
