#include "game/driving/damage/damage_controller.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static constexpr double kDentInterval = 0.02;  // seconds

CarController* DamageController::Car() const { return carController.Get(); }

void DamageController::Add(DamageTarget& target) {
    if (std::ranges::count(damageTargets, Ref<DamageTarget>(&target))) return;
    damageTargets.push_back(&target);
    target.controller = this;
}

void DamageController::Remove(DamageTarget& target) {
    if (std::erase(damageTargets, Ref<DamageTarget>(&target))) target.controller = nullptr;
}

float DamageController::Total() const {
    float sum = 0;
    int counted = 0;
    for (const Ref<DamageTarget>& target : damageTargets) {
        const float total = target ? target->Total() : kInfinity;
        if (!std::isfinite(total)) continue;
        sum += total;
        counted++;
    }
    return counted ? sum / float(counted) : 0;
}

bool DamageController::NeedsRepair() const {
    return Total() > 0 ||
           std::ranges::any_of(damageTargets, [](const auto& target) { return target && target->HasScrapeWear(); });
}

void DamageController::BodyCollision(const Collision& collision) {
    const bool fromAnother = !collision.other.GetTransform().IsUnder(GetTransform());
    if (fromAnother) hitCount++;
    if (collision.otherBody) OnRigidbodyCollision.Raise(*collision.otherBody);
    if (fromAnother && Time::Reached(_nextBodyCollisionTime)) {
        _nextBodyCollisionTime = Time::Now() + kDentInterval;
        const DentChance chance = DentChance::Draw();
        for (const Ref<DamageTarget>& target : damageTargets)
            if (target) target->DoCollision(false, collision, true, chance);
    }
}

void DamageController::BodyScrape(const Collision&) {}

void DamageController::ResetFailures() {
    OnRepaired.Raise();
    hitCount = 0;
}

void DamageController::Describe(Type<DamageController>& t) {
    t.Name("DamageController").Base<Behaviour>();
    t.Field("wheels", &DamageController::wheels);
    t.Field("carController", &DamageController::carController);
}

}  // namespace game
