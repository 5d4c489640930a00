#pragma once

#include "engine/core/list.h"
#include "engine/core/task.h"
#include "engine/scene/transform.h"

namespace game {

// The player's additions to a truck, as far as pictures of the truck and its paint need them.
class ITruckDress {
public:
    virtual ~ITruckDress() = default;

    virtual bool IsUnlocked() const { return true; }  // false: icons don't show it
    virtual bool IsLoading() const { return false; }
    virtual bool IsApplied() const { return true; }
    virtual engine::List<engine::Transform*> LooseObjects() { return {}; }  // parts that an icon need not show whole
    virtual void OnBodyRepainted() {}
};

// Waits for all that a truck wears, or a picture of it would lack what was made from words. False: some can't be had.
engine::Task<bool> IsDressed(engine::Ref<engine::SceneObject> truck, engine::Cancel);

}  // namespace game
