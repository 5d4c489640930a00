#pragma once

#include <functional>
#include <string>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "game/driving/livery/truck_dress.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/control_factory.h"

namespace game {

class TruckRoot;

// Marks a saved number of a part: the ends of its slider. Loaded values are limited to this range.
struct SliderRange {
    float least, most;
};

// One area of a truck that the player can customise: its flags, its neon, its paint. It keeps its own values, applies them
// to the truck and makes its own rows; the garage only shows them.
class TruckReward : public BaseInspectableData, public ITruckDress {
public:
    virtual std::string DisplayName() const = 0;  // in English; also the key of its translation

    // While the area is locked, this shows only what unlocks it. Its saved values are on the truck all the same.
    void CreateControlsUI(doc::Element& parent) final;
    void CreateControlsUI(engine::SceneObject& parent) final;

    virtual void FocusCamera() { OnDefaultCameraMode(); }
    // Shows the whole truck. Areas override this to end what they do only while they are edited
    virtual void OnDefaultCameraMode();

    static engine::Colour LimitColor(engine::Colour);  // makes the colour opaque, and not so black that shapes are lost

    void OnDataLoaded() override;
    static void Describe(engine::Type<TruckReward>&);

protected:
    using Name = std::string_view;

    virtual void CreateRows(RowParent) = 0;
    virtual std::string LockedMessage() const { return {}; }
    virtual std::string WayToUnlock() const { return {}; }  // where players get what unlocks it

    // A slider between the member's SliderRange: with its number, or with a mark where it was at first.
    void NumberRow(Name label, Name member, RowParent, RangeOptions = {});
    void MarkedRow(Name label, Name member, RowParent, RangeOptions = {});

    TruckRoot* Truck() const;  // the truck that this belongs to; nullptr: the body isn't on a truck yet

    // ---- The garage's camera. Nothing happens where the current one does not orbit.
    struct View {
        float x, y, distance;  // yaw and pitch in degrees; metres
        float clipPlane = 1;
        bool blockRotation = false;
        engine::Vec3 lookAtOffset = {};
    };
    void ChangeCameraMode(engine::Transform& target, const View&);
    void ShowTruck(View);  // shows the player's truck
    // Holds the view, and goes back to the whole truck once it has not been asked for so many seconds.
    void ChangeCamera(engine::Transform& target, View, int restoreCameraDelay);

private:
    engine::Task<> UpdateCameraMode(int restoreCameraDelay);

    engine::Routine updateCameraMode_;
};

// Unlocked by owning trucks.
class CollectionTruckReward : public TruckReward {
public:
    virtual int TrucksToUnlock() const = 0;
    bool IsUnlocked() const override;

    static void Describe(engine::Type<CollectionTruckReward>&);

protected:
    // The area's name in the message that says it is locked
    virtual std::string FeatureKey() const { return DisplayName(); }
    std::string LockedMessage() const final;
    std::string WayToUnlock() const final;
};

// Unlocked by social points, which only a player who is signed in has.
class SocialTruckReward : public TruckReward {
public:
    virtual int SocialPointsToUnlock() const = 0;
    bool IsUnlocked() const override;

    static void Describe(engine::Type<SocialTruckReward>&);

protected:
    virtual std::string FeatureKey() const { return DisplayName(); }
    std::string LockedMessage() const final;
    std::string WayToUnlock() const final;
};

bool HasClaimedSocialPoints(int least);

}  // namespace game
