#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

class TruckRoot;

// Takes a truck out of the game, to pose it for a picture: the truck floats on a layer of its own, and its chassis sways on
// its axles. Only one exists at a time. When it is destroyed, everything is as it was.
class TruckPosePreview final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    static constexpr float MinDistanceMul = 0.675f, MaxDistanceMul = 1.4f, DefaultFov = 40, MinFov = 5, MaxFov = 120;

    struct Pose {
        Vec3 euler, offset;                       // degrees and metres, in the space that the truck had at first
        float distanceMul = 1, fov = DefaultFov;  // for the camera that films the truck
        std::array<float, 4> wheels{};            // how far each corner's shock is raised
    };

    static TruckPosePreview* Instance();  // nullptr: no truck is posed
    static TruckPosePreview& Begin(engine::Transform& truck);
    static void End();

    engine::Event<> onStateChanged;
    bool gestureInputEnabled = false;  // true: the player can pose the truck with mouse and fingers

    engine::Transform* Truck() const { return original_.transform.Get(); }  // nullptr: it was destroyed
    const Pose& Current() const { return current_; }
    engine::Quat OriginalRotation() const { return original_.rotation; }

    void SetEuler(Vec3);
    void SetPositionOffset(Vec3);
    void SetDistanceMul(float);
    void SetFov(float);
    void SetWheelOffset(int index, float);

    // These change the view gradually. A pose takes as long as its turn needs, at most so many seconds, and undoes offsets
    // and zoom.
    void SetFov(float, float seconds);
    void SetPose(Vec3 euler, float seconds, float fov = DefaultFov);

    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDestroy() override { Restore(); }
    static void Describe(engine::Type<TruckPosePreview>&);

private:
    struct Place {
        engine::Ref<engine::Transform> transform;
        Vec3 position;
        engine::Quat rotation;
    };
    struct Easing {
        Pose from, to;
        double start;
        float seconds;
    };

    void Take(engine::Transform& truck);
    void Restore();
    void Change(Pose);
    void Apply(const Pose&, bool alignChassis) const;
    void ReadMouse(Pose&) const;
    static void ReadFingers(Pose&);

    Place original_;
    std::vector<Place> axles_;     // places in the world; none: the truck is posed as one piece
    std::array<Place, 4> shocks_;  // in the space of their parents
    std::vector<std::pair<engine::Ref<engine::SceneObject>, int>> originalLayers_;
    std::vector<engine::Ref<engine::Collider>> disabledFloorColliders_;
    engine::Ref<TruckRoot> carController_;

    Pose current_;
    std::optional<Easing> easing_;
};

}  // namespace game
