#pragma once

#include <memory>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/failures/undo.h"

namespace engine {
class Cloth;
struct ClothPattern;
class Material;
}  // namespace engine

namespace game {

class Wheel;

// The rubber of a tyre that has lost air, as cloth: held at the rim, it sags and is squashed against the ground. The wheel
// sinks onto it, and can't spin fast any more. It sits on an object with the tread as a skinned mesh.
class MagicaTyreCarcass final : public engine::Behaviour {
public:
    using Pattern = std::shared_ptr<const engine::ClothPattern>;
    static Pattern Cut(const engine::MeshData& tread);  // takes longest, so do it before it is needed

    bool Setup(Wheel&, float pinRadiusFrac, Pattern);                  // false: nothing of this mesh could move
    void SetSeverity(int stage, float baseRadius, float radiusFloor);  // the wheel's radius stays between the two

    // Tells which points may move: those beyond this share of the way from the innermost to the outermost.
    static std::vector<bool> BuildPinning(const engine::MeshData&, float pinRadiusFrac);

    void OnPhysics() override;
    void OnLateUpdate() override;
    void OnDestroy() override { ground_ = {}; }

    static void Describe(engine::Type<MagicaTyreCarcass>&);

private:
    void PositionGround() const;
    void FeedCompression() const;
    void ApplyStrength(float strength);

    engine::Ref<Wheel> wheel_;
    engine::Ref<engine::Cloth> cloth_;
    Owned<engine::SceneObject> ground_;
    std::vector<bool> moving_;
    float baseRadius_ = 1, radiusFloor_ = 0, lastStrength_ = -1;
    int stage_ = 0;
};

// TireDeflateWobble and FlatTyreBounce stand in for the cloth where there is none. This one lets the tyre's shader flatten
// it.
class TireDeflateWobble final : public engine::Behaviour {
public:
    void Configure(Wheel&, engine::Material*, float steadyFlat, bool pop);

    void OnUpdate() override;

    static void Describe(engine::Type<TireDeflateWobble>&);

private:
    engine::Ref<Wheel> wheel_;
    engine::Ref<engine::Material> mat_;
    float steady_ = 0, flat_ = 0, flatVel_ = 0, pop_ = 0;
};

// Makes a flat tyre thump as the wheel turns.
class FlatTyreBounce final : public engine::Behaviour {
public:
    void Init(Wheel&, float baseRadius, float radiusFloor);

    void OnPhysics() override;

    static void Describe(engine::Type<FlatTyreBounce>&);

private:
    engine::Ref<Wheel> wheel_;
    float base_ = 0, floor_ = 0, seed_ = 0, spinPhase_ = 0;
};

}  // namespace game
