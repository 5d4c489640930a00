#pragma once

#include <optional>

#include "engine/core/bytes.h"

// Packs bytes that are much like others into little more than what differs. Any thread.
namespace game {

engine::Bytes PackDifference(engine::Span, engine::Span before);
// With the same bytes before. Nothing: damaged, or of another size.
std::optional<engine::Bytes> UnpackDifference(engine::Span packed, engine::Span before, std::size_t size);

}  // namespace game
