#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// Marks a place on a truck where a camera can sit, or that it turns around. The name of its object says for which.
class CameraPivot final : public engine::Behaviour {
public:
    static void Describe(engine::Type<CameraPivot>&);
};

// Turns the camera in the main menu, for the view of a championship.
class CameraPivotChampionship final : public engine::Behaviour {
public:
    static void Describe(engine::Type<CameraPivotChampionship>&);
};

}  // namespace game
