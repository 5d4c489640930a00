#pragma once

#include <span>

#include "engine/core/bytes.h"

// Packs bytes that are much like others into little more than what differs. Any thread.
namespace game {

engine::Bytes PackDifference(engine::Span, engine::Span before);
// With the same bytes before. False: damaged, or of another size.
bool UnpackDifference(engine::Span packed, engine::Span before, std::span<std::byte> into);

}  // namespace game
