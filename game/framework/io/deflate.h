#pragma once

#include <optional>

#include "engine/core/bytes.h"

// Raw Deflate, without header or checksum. Any thread.
namespace game {

enum class Packing { Fastest = 1, Smallest = 9 };
engine::Bytes Deflate(engine::Span, Packing);
engine::Bytes Gzip(engine::Span, Packing = Packing::Fastest);               // with head and check sum, for other programs
std::optional<engine::Bytes> Inflate(engine::Span, std::size_t mostBytes);  // nothing: damaged, cut short, or larger
engine::Bytes InflateStart(engine::Span, std::size_t bytes);                // fewer, if it ends or is damaged before

}  // namespace game
