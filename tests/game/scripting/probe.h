#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace game::Tests {

enum class Gear { Low, High = 5 };
void Describe(engine::Type<Gear>&);

// A host class with one member of each kind that scripts can reach: "Testing.Probe".
class Probe : public engine::Object {
public:
    static void Describe(engine::Type<Probe>&);

    // All probes, also those that scripts have created. The test destroys them.
    static inline std::vector<engine::Ref<Probe>> made;
    static void DestroyAll();
    Probe() { made.emplace_back(this); }

    int count = 0, hidden = 7;
    engine::Vec3 place;
    Gear gear = Gear::Low;
    std::vector<int> numbers{1, 2};
    engine::Ref<Probe> other;
    engine::Event<int> pinged;
    std::function<int(int)> kept;
};

}  // namespace game::Tests
