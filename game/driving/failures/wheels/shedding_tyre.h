#pragma once

#include <optional>

#include "game/driving/failures/wheels/torn_tire.h"

namespace game {

// A tyre on its way off its rim, and that rim once it is bare. The wheel is as before when this ends.
class SheddingTyre {
public:
    SheddingTyre(Wheel&, int corner);

    void Bulge();
    void Peel();                // it hangs beside the rim, and flaps until it drops
    void Burst();               // it flies off in pieces
    void PrepareDetachedRim();  // the wheel has come off: it rolls away on what it has left

    float RimRadius() const { return rimRadius; }

private:
    TyreModel Model() const;  // only with a dress
    void HideTireSlot();
    bool BuildFlap();
    void EnsureFlap();
    void PlayPeelFx() const;
    void RideOnRim();
    void ResolveRimDimensions();

    engine::Ref<Wheel> wheel;
    int corner;
    std::optional<TyreDress> dress;  // none: the wheel shows no tyre
    float rimRadius = 0, rimWidth = 0;
    bool hidden = false;
    Undo bulged, rimMode;
    Owned<engine::Mesh> flapMesh;
    Owned<engine::SceneObject> flap, sparks, rimCollider;
    std::vector<TornTire::Piece> tornPieces;
};

}  // namespace game
