#pragma once

#include <functional>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Renderer;
class Transform;
}  // namespace engine

namespace game {

class CameraRotate;
class TruckRoot;
class ZOZizizaData;
struct TruckAsset;

// The truck that is designed, where the player looks at it from all sides.
class LiveryStage {
public:
    using Vec3 = engine::Vec3;

    // Replaces the truck that stood here. Call Seat a frame after `built` was called.
    void Load(const TruckAsset&, Vec3 position, engine::Quat rotation, std::function<void()> built);
    void Seat();
    void Clear();

    TruckRoot* Truck() const { return truck_.Get(); }  // nullptr: there is none
    ZOZizizaData* Livery() const;                      // nullptr: this body cannot be painted
    CameraRotate* Camera() const { return camera_.Get(); }

    void ShowTruck();  // the camera comes round from the side
    void ResetView();
    void ShowWheel(engine::Renderer& tyre);
    void BlockRotation(bool) const;
    void ShowWall(const engine::Transform& middle);  // shows the wall instead of the truck, until LeaveWall
    void LeaveWall();

    // Call it each frame. The truck keeps clear of a panel that begins there; 1: there is no panel
    void Update(float panelLeft);

private:
    engine::Ref<TruckRoot> truck_;
    engine::Ref<CameraRotate> camera_;
    Vec3 position_;
    engine::Quat rotation_;
    int load_ = 0;  // number of the latest load; older ones are ignored
    double settlesSince_ = -1;
    float shift_ = 0;
};

}  // namespace game
