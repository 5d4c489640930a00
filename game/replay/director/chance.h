#pragma once

#include <cstdint>
#include <string_view>

// Choices that look random and are the same every time: a replay is directed and filmed alike wherever it is watched.
namespace game::directing {

int32_t StableHash(std::string_view text);  // FNV-1a over its UTF-16 units
float Hash(float x);                        // 0 up to 1
float Shake(float x, float seed);           // smooth in x; about -1.35 to 1.35

}  // namespace game::directing
