#include "game/driving/failures/respawn_targets.h"

#include <algorithm>
#include <vector>

#include "engine/physics/body.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game::RespawnTargets {

static std::vector<IRespawnTarget*> All;

void Add(IRespawnTarget& target) {
    if (!std::ranges::count(All, &target)) All.push_back(&target);
}

void Remove(IRespawnTarget& target) { std::erase(All, &target); }

void FollowTruck(const Transform& truck, Vec3 oldPosition, Quat oldRotation) {
    const Quat turn = truck.Rotation() * Inverse(oldRotation);
    for (std::size_t i = All.size(); i-- > 0;) {  // backwards: a target may remove itself
        const Body* holder = i < All.size() ? All[i]->AttachedBody() : nullptr;
        if (holder && holder->GetTransform().IsUnder(truck)) All[i]->OnRespawn(oldPosition, truck.Position(), turn);
    }
}

void Carry(Transform& part, Vec3 oldPivot, Vec3 newPivot, Quat deltaRot) {
    part.SetPose(newPivot + deltaRot * (part.Position() - oldPivot), deltaRot * part.Rotation());
    if (Body* body = part.Get<Body>()) {
        body->SetVelocity({});
        body->SetSpin({});
    }
}

}  // namespace game::RespawnTargets
