#pragma once

#include <optional>

#include "game/driving/failures/wheels/torn_tire.h"

namespace game {

// A tyre that is coming off, and later the bare rim. When this object is destroyed, the wheel is as before.
class SheddingTyre {
public:
    SheddingTyre(Wheel&, int corner);

    void Bulge();
    void Peel();                // the tyre comes off, hangs beside the rim and flaps until it drops
    void Burst();               // the tyre flies off in pieces
    void PrepareDetachedRim();  // the wheel has come off: it rolls away on what it has left

    float RimRadius() const { return rimRadius_; }

private:
    TyreModel Model() const;  // only call it while there is a dress
    void HideTireSlot();
    bool BuildFlap();
    void EnsureFlap();
    void PlayPeelFx() const;
    void RideOnRim();
    void ResolveRimDimensions();

    engine::Ref<Wheel> wheel_;
    int corner_;
    std::optional<TyreDress> dress_;  // none: the wheel shows no tyre
    float rimRadius_ = 0, rimWidth_ = 0;
    bool hidden_ = false;
    Undo bulged_, rimMode_;
    Owned<engine::Mesh> flapMesh_;
    Owned<engine::SceneObject> flap_, sparks_, rimCollider_;
    std::vector<TornTire::Piece> tornPieces_;
};

}  // namespace game
