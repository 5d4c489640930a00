#pragma once

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/core/task.h"
#include "game/data/records/truck_asset.h"

namespace engine {
class Camera;
class Light;
class RenderTexture;
}  // namespace engine

namespace game {

class TruckRoot;

// Photographs the player's truck, away from all other cameras and in the same light in every scene. The truck exists as long
// as this object.
class TruckStudio {
public:
    struct View {
        float yaw = 222, pitch = 9;  // degrees; at 180 the truck looks into the camera
        float zoom = 1;              // 1: the truck fills the picture
    };

    // Loads the truck's files while the game goes on; without this call, the constructor waits for them
    static engine::Task<> Prepare(TruckAsset);

    // With `stock`, the truck is shown without the player's changes
    explicit TruckStudio(const TruckAsset&, bool stock = false);
    TruckStudio(const TruckStudio&) = delete;
    ~TruckStudio();

    TruckRoot* Truck() const;                              // nullptr: its scene has been unloaded
    void Draw(engine::RenderTexture&, const View&) const;  // the picture is transparent around the truck

private:
    engine::Ref<TruckRoot> truck_;
    engine::Ref<engine::Camera> camera_;
    engine::Ref<engine::Light> light_;
};

}  // namespace game
