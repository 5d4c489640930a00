#pragma once

#include "engine/assets/data_asset.h"
#include "engine/core/maths.h"

namespace engine {
class SceneObject;
class Transform;
}  // namespace engine

namespace game {

// The settings file "Damage/MechanicalFailureAssets".
class MechanicalFailureAssets final : public engine::DataAsset {
public:
    engine::Ref<engine::SceneObject> engineFireHR;

    static engine::SceneObject* LoadEngineFireHR();

    static void Describe(engine::Type<MechanicalFailureAssets>&);
};

// The fires of an engine. Without their templates these make nothing, and give nullptr.
namespace EngineFire {

void Prewarm();
engine::SceneObject* Smoulder(engine::Transform& mount);                         // embers and smoke
engine::SceneObject* Blaze(engine::Transform& mount, engine::Transform& truck);  // open flames
void Flare(engine::Vec3 point, engine::Vec3 up);                                 // a single flash
void EndFlares();                                                                // ends all flares at once

}  // namespace EngineFire
}  // namespace game
