#pragma once

#include <vector>

#include "game/driving/failures/undo.h"
#include "game/driving/failures/wheels/tyre_model.h"

// Bursts a tread into one to three arcs of rubber. Each is a chain of bodies under one skin, thrown off with the wheel's
// spin, so that it unwraps and flails. Hiding the tyre is the caller's business.
namespace game::TornTire {

struct Piece {  // lies about until this is dropped
    Owned<engine::Mesh> mesh;
    Owned<engine::SceneObject> root;
};

std::vector<Piece> Spawn(const Wheel&, const TyreModel&, engine::Material* rubber);  // empty if it fails, which is logged

}  // namespace game::TornTire
