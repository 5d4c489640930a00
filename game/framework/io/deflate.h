#pragma once

#include <optional>

#include "engine/core/bytes.h"

// Raw Deflate, without header or checksum. Any thread.
namespace VYRFramework {

enum class Packing { Fastest = 1, Smallest = 9 };
engine::Bytes Deflate(engine::Span, Packing);
std::optional<engine::Bytes> Inflate(engine::Span, std::size_t mostBytes);  // nothing: damaged, cut short, or larger

}  // namespace VYRFramework
