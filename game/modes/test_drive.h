#pragma once

#include <string>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"

namespace game {

class CarController;

// Opens an arena, puts the player's truck into it, and lets him drive at once.
class TestDrive final : public engine::Behaviour {
public:
    std::string level = "level_01";
    int truckOID = 74;  // in the catalogue

    engine::Ref<CarController> truck;

    void OnStart() override;

    static void Describe(engine::Type<TestDrive>&);

private:
    engine::Task<void> Begin();
    void PlaceTruck(const engine::Transform& start);
    void MakePauseMenu();

    engine::Subscription pauseTapped;
};

}  // namespace game
