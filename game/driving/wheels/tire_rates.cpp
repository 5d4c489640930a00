#include "game/driving/wheels/tire_rates.h"

#include "engine/scene/layers.h"

namespace game {

// Crushable cars and wheel props are soft: they give way under a truck, and their sides can be climbed.
static constexpr TireRateData kGround;
static constexpr TireRateData kCrushable{1000, 35000, 900, 1100, 0.75f, 0.75f, 0.8f, 0.85f};
static constexpr TireRateData kWheelProps{100, 35000, 900, 1100, 0.75f, 0.75f, 0.8f, 0.85f};

const TireRateData& TireRates::GetRates(int layer) {
    static const engine::LayerSet crushable{"Crushable"}, wheelProps{"WheelRaycastable"};
    return crushable.Has(layer) ? kCrushable : wheelProps.Has(layer) ? kWheelProps : kGround;
}

}  // namespace game
