#pragma once

#include <array>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

class CameraBase;
class CameraRotate;
class TruckRoot;
struct TruckAsset;

// The hall behind the main menu: one truck on the stage, the next two behind it, and the cameras. It stands in the scene
// "Game", on the spot where arenas come, so it is switched off whenever the menu is not open.
class Showroom final : public engine::Behaviour {
public:
    // Switches it on. Without one in the scene, or without its marks, trucks stand at the origin.
    static Showroom& Open();
    void Close();  // also removes all trucks and cameras

    // It becomes the factory's player truck, and slides in from the side unless the menu is still opening.
    void ShowTruck(const TruckAsset&, bool fromRight);
    // Loads them a little later than the shown truck
    void ShowSecondaryTrucks(const TruckAsset& next, const TruckAsset& afterNext);
    TruckRoot* Shown() const;     // nullptr: none
    bool IsTruckInPlace() const;  // false while it slides in

    void Orbit(bool);  // the player walks round the truck: by dragging, with keys or with a stick
    void SwitchLights(bool on);

    void OnUpdate() override;
    static void Describe(engine::Type<Showroom>&);

private:
    using Vec3 = engine::Vec3;

    void FindMarks();
    void CreateCamera();
    void TruckLoaded(TruckRoot&);
    engine::Task<> Arrive(engine::Ref<TruckRoot>);
    engine::Task<> CreateSecondaryTruck(std::size_t stand, const TruckAsset*);
    TruckRoot* FindSpareSecondary(const TruckAsset&, const TruckRoot* claimed) const;
    void CreateOrbitCamera();

    Vec3 truckTarget_;
    std::array<Vec3, 2> secondaryTargets_;
    std::vector<engine::Ref<engine::SceneObject>> mainmenuLights_;
    engine::Ref<CameraBase> truckCamera_;
    engine::Ref<CameraRotate> cameraRotate_;  // only set while the player turns the camera

    engine::Ref<TruckRoot> playerTruck_;
    engine::Routine arrival_;
    std::array<engine::Routine, 2> pendingSecondaryTrucks_;
};

}  // namespace game
