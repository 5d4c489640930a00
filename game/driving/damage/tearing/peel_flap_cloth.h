#pragma once

#include <span>

#include "game/driving/damage/tearing/damage_piece.h"
#include "game/driving/damage/tearing/torn_piece.h"

namespace engine {
class Cloth;
}

namespace game {

// A strip of bodywork that has peeled off but for one border. It flutters until a blow or two take it off.
class PeelFlapCloth final : public HangingPiece {
public:
    using Vec3 = engine::Vec3;

    void Init(std::span<const TornPiece::Edge> welds, Vec3 outwards);  // `outwards` is in the flap's space

    void Hit(float impulse) override;
    void OnRespawn(Vec3 oldPivot, Vec3 newPivot, engine::Quat deltaRot) override;

    void OnLateUpdate() override;

    static void Describe(engine::Type<PeelFlapCloth>&);

private:
    bool TakeHit();  // true: that was the last hit it could take
    void ComeLoose() override;

    engine::Ref<engine::Cloth> cloth_;
    Vec3 localNormal_;
    float minStay_ = 0;  // seconds in which blows don't count
    int hitsLeft_ = 1;
};

}  // namespace game
