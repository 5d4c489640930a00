#pragma once

#include <span>
#include <string_view>

#include "engine/render/material.h"

// Helpers for answers about materials.
namespace game {

std::span<const engine::PropertyInfo> PropertiesOf(const engine::Material&);             // throws when its shader is gone
const engine::PropertyInfo& PropertyOf(const engine::Material&, std::string_view name);  // throws if there is none
std::string_view KindOf(const engine::PropertyInfo&);                                    // "Color", "Range"

}  // namespace game
