#pragma once

#include <string>
#include <vector>

#include "game/framework/core/config.h"

namespace game {

// Switches for single events, each kept as a preference. They are off at first.
class ModeToggleConfig final : public Config {
public:
    static constexpr int kNoWheelDamage = 0;  // index of the toggle for practice
    static constexpr int kVehicles = 1;       // index of the toggle for drag races

    std::vector<std::string> toggleKeys;

    bool GetToggleData(int index) const;
    void SetToggleData(int index, bool on) const;

    static void Describe(engine::Type<ModeToggleConfig>&);
};

}  // namespace game
