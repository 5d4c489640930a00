#pragma once

#include <cstdint>

#include "engine/types/record.h"

namespace game {

// A single layer, for places where a plain number could be mistaken for a mask.
struct LayerSingle {
    static constexpr int kMinValue = 0, kMaxValue = 31;

    uint8_t value = 0;

    constexpr operator int() const { return value; }
    constexpr uint32_t ToMask() const { return 1u << (value & kMaxValue); }

    static void Describe(engine::Type<LayerSingle>&);
};

}  // namespace game
