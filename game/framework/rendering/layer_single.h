#pragma once

#include <cstdint>

#include "engine/types/record.h"
#include "game/framework/names.h"

namespace VYRFramework {

// One layer, where a number could be taken for a mask.
struct LayerSingle {
    static constexpr int kMinValue = 0, kMaxValue = 31;

    uint8_t m_value = 0;

    constexpr operator int() const { return m_value; }
    constexpr uint32_t ToMask() const { return 1u << (m_value & kMaxValue); }

    static void Describe(engine::Type<LayerSingle>&);
};

}  // namespace VYRFramework
